#include "kelidra/engine/mesh/import_3ds.h"

#include "kelidra/avatar/motion/gestures.h"
#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/mesh/materials.h"
#include "kelidra/engine/mesh/mesh_cache.h"
#include "kelidra/engine/mesh/welding.h"
#include "kelidra/engine/scene/camera.h"
#include "kelidra/outside/toolkit_3ds/database_3ds.h"
#include "platform/files.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr char kMeshFailure[] = "Import 3DS :error #", kCameraFailure[] = "Import Camera 3DS :error #";
constexpr size_t kMostParts = 256, kMostListedMaterials = 4096;

// The numbers that a failure shows.
enum class Step { Open = 1, Read = 3, Nodes = 4 };

CVector YUp(const Point3ds& point) {
    return {point.x, point.z, point.y};
}

CQuaternion TurnOf(const RotationKey3ds& key) {
    CQuaternion turn;
    turn.FromAxisAngle(YUp(key.axis).Normalized(), key.angle);
    return turn;
}

const std::string& PartName(const ObjectNode3ds& node) {
    return node.instance.empty() ? node.name : node.instance;
}

bool IsDummy(const ObjectNode3ds& node) {
    return node.name == kDummyName3ds || host::EqualIgnoringCase(std::string_view(node.name).substr(0, 5), "DUMMY");
}

MaterialValues ValuesOf(const Material3ds& material) {
    const auto colour = [](const Colour3ds& c) { return MaterialColour{0, c.red, c.green, c.blue}; };
    MaterialValues values{0, colour(material.ambient), colour(material.diffuse), colour(material.specular)};
    if (!material.texture.empty()) values.flags |= kMaterialTextured;
    if (material.shading > 1) values.flags |= kMaterialSmooth;
    if (material.twoSided) values.flags |= kMaterialTwoSided;
    if (material.transparency > 0) values.flags |= kMaterialTransparent, values.factor = material.transparency;
    return values;
}

class C3DSImporter {
  public:
    C3DSImporter(const std::string& path, const char* failureText) : path(path), failureText(failureText) {
        gMaterialTable.textureFolder = GetFileFolder(path);
    }

    bool Read();
    const Database3ds& Database() const { return database; }
    MeshPtr BuildMesh();  // absolute, not yet welded

  private:
    struct ListedMaterial {
        std::string name, texture;
        MaterialValues values;
    };

    bool Fail(Step step) const;
    bool CheckNodes() const;
    void AddPart(const ObjectNode3ds& node, CMesh& mesh);
    void AddGeometry(const Mesh3ds& object, CMesh& mesh);
    int SlotForGroup(const std::string& name, CMesh& mesh);
    int Get3DSMaterial(const std::string& name);

    std::string path;
    const char* failureText;
    Database3ds database;
    std::vector<ListedMaterial> materials{{"DEFAULT", "", {0, {0.5f, 0, 0, 0}, {1, 0, 0, 0}, {1, 1, 1, 0}}}};
};

bool C3DSImporter::Fail(Step step) const {
    ShowWarning({path, failureText + std::to_string(static_cast<int>(step))});
    return false;
}

bool C3DSImporter::Read() {
    const std::optional<std::string> bytes = host::ReadWholeFile(path);
    if (!bytes) return Fail(Step::Open);
    std::optional<Database3ds> read = ReadDatabase3ds(*bytes);
    if (!read) return Fail(Step::Read);
    database = std::move(*read);
    return true;
}

bool C3DSImporter::CheckNodes() const {
    const auto hasItsMesh = [&](const ObjectNode3ds& node) { return IsDummy(node) || database.FindMesh(node.name); };
    const auto& nodes = database.nodes;
    return (!nodes.empty() && nodes.size() <= kMostParts && std::ranges::all_of(nodes, hasItsMesh)) ||
           Fail(Step::Nodes);
}

MeshPtr C3DSImporter::BuildMesh() {
    if (!CheckNodes()) return nullptr;
    auto mesh = std::make_shared<CMesh>();
    for (const ObjectNode3ds& node : database.nodes) AddPart(node, *mesh);

    for (size_t index = 0; index < mesh->parts.size(); ++index) {
        const std::string& fullName = database.nodes[index].parent;
        const auto parent = std::ranges::find(mesh->parts, fullName.substr(fullName.rfind('.') + 1), &MeshPart::name);
        if (!fullName.empty() && parent != mesh->parts.end())
            mesh->parts[index].parent = static_cast<int>(parent - mesh->parts.begin());
    }
    mesh->LinkParts();
    for (const int index : mesh->PartsParentsFirst()) {
        MeshPart& part = mesh->parts[index];
        if (part.parent != kNoPart) part.position.Add(mesh->parts[part.parent].position);
    }
    return mesh;
}

void C3DSImporter::AddPart(const ObjectNode3ds& node, CMesh& mesh) {
    MeshPart& part = mesh.parts.emplace_back();
    part.name = PartName(node);
    if (!node.positions.empty()) part.position = part.positionCopy = YUp(node.positions[0].value);
    if (!node.rotations.empty()) part.rotation = TurnOf(node.rotations[0]);
    if (!node.scales.empty()) part.scale = YUp(node.scales[0].value);
    part.firstVertex = static_cast<int>(mesh.vertices.size());
    part.firstFace = static_cast<int>(mesh.faces.size());
    if (!IsDummy(node)) AddGeometry(*database.FindMesh(node.name), mesh);
}

void C3DSImporter::AddGeometry(const Mesh3ds& object, CMesh& mesh) {
    if (object.faces.empty()) return;
    MeshPart& part = mesh.parts.back();
    part.vertexCount = static_cast<int>(object.vertices.size());
    part.faceCount = static_cast<int>(object.faces.size());
    for (const Point3ds& point : object.vertices)
        mesh.vertices.push_back(YUp({SnapToSixteenths(point.x), SnapToSixteenths(point.y), SnapToSixteenths(point.z)}));

    for (const Face3ds& read : object.faces) {
        MeshFace& face = mesh.faces.emplace_back();
        face.part = static_cast<int>(mesh.parts.size()) - 1;
        for (int corner = 0; corner < 3; ++corner) {
            const int vertex = read.vertices[corner];
            face.vertices[corner] = part.firstVertex + vertex;
            if (!object.texVertices.empty())
                face.uv[corner] = {object.texVertices[vertex].u, 1 - object.texVertices[vertex].v};
        }
    }
    for (const MaterialGroup3ds& group : object.groups) {
        const int slot = SlotForGroup(group.material, mesh);
        for (const int face : group.faces) mesh.FacesOf(part)[face].material = slot;
    }
}

int C3DSImporter::SlotForGroup(const std::string& name, CMesh& mesh) {
    int slot = Get3DSMaterial(name);
    if (slot < 0) {
        ShowWarning({name, "Material Not Loaded"});
        slot = 0;
    }
    if (std::ranges::count(mesh.materials, slot)) return slot;
    if (mesh.materials.size() < CMesh::kMaxMaterials) {
        mesh.materials.push_back(slot);
    } else {
        ShowWarning({"Too Much 3DS Materials"});
    }
    return slot;
}

int C3DSImporter::Get3DSMaterial(const std::string& name) {
    if (materials.size() == kMostListedMaterials) return 0;
    auto listed =
        std::ranges::find_if(materials, [&](const auto& known) { return host::EqualIgnoringCase(known.name, name); });
    if (listed == materials.end()) {
        const Material3ds* material = database.FindMaterial(name);
        if (!material) return 0;
        listed = materials.insert(listed, {name, material->texture, ValuesOf(*material)});
    }
    const bool isNew = gMaterialTable.Find(name) < 0;
    const int slot = gMaterialTable.AddFrom3DS(listed->name, listed->values, listed->texture,
                                               static_cast<int>(listed - materials.begin()));
    if (isNew && slot >= 0 && gDriver && !listed->texture.empty() && !gMaterialTable.At(slot)->texture)
        ShowWarning({"CANNOT LOAD", gMaterialTable.textureFolder + listed->texture});
    return slot;
}

MeshPtr ImportMesh(const std::string& path, bool weldAll) {
    if (MeshPtr cached = ReadMeshCache(ChangeExtension(path, "QKO"))) {
        if (weldAll) WeldVertices(*cached, Welding::FirstPartOwns);
        return cached;
    }
    C3DSImporter importer(path, kMeshFailure);
    MeshPtr mesh = importer.Read() ? importer.BuildMesh() : nullptr;
    if (mesh) WeldVertices(*mesh, weldAll ? Welding::SiblingsToParent : Welding::EachPart);
    return mesh;
}

bool Moves(const ObjectNode3ds& node) {
    return node.positions.size() > 1 || node.rotations.size() > 1 || node.scales.size() > 1 || node.morphKeyCount > 0;
}

// The first key of each kind is the rest pose.
CAnimTrack TrackOf(const ObjectNode3ds& node, const CMesh& skeleton, int member) {
    CAnimTrack track{member};
    for (size_t k = 1; k < node.positions.size(); ++k) {
        const CVector way = YUp(node.positions[0].value).To(YUp(node.positions[k].value));
        track.SetPositionKey(skeleton.parts[member].positionCopy.Plus(way).Scaled(skeleton.scale),
                             float(node.positions[k].frame));
    }
    CQuaternion turn;
    for (size_t k = 1; k < node.rotations.size(); ++k) {
        turn = TurnOf(node.rotations[k]).Times(turn);
        track.SetRotationKey(turn, float(node.rotations[k].frame));
    }
    for (size_t k = 1; k < node.scales.size(); ++k)
        track.SetScaleKey(YUp(node.scales[k].value), float(node.scales[k].frame));
    return track;
}

}  // namespace

MeshPtr ImportMesh3DS(const std::string& path) {
    return ImportMesh(path, false);
}

MeshPtr ImportSceneMesh3DS(const std::string& path, bool weldAll) {
    MeshPtr mesh = ImportMesh(path, weldAll);
    if (mesh) MakeRelative(*mesh);
    return mesh;
}

int ImportCameras3DS(const std::string& path, std::span<CCamera> cameras) {
    C3DSImporter importer(path, kCameraFailure);
    if (!importer.Read()) return 0;
    const size_t count = std::min(cameras.size(), importer.Database().cameras.size());
    for (size_t i = 0; i < count; ++i) {
        const Camera3ds& read = importer.Database().cameras[i];
        CCamera& camera = cameras[i];
        camera.position = YUp(read.position);
        camera.target = YUp(read.target);
        camera.SetFieldOfView(read.fieldOfView);
        camera.angles.z = read.roll * -2048 / 360;
        camera.LookAtTarget();
    }
    return static_cast<int>(count);
}

std::unique_ptr<CAnimation> ImportAnimation3DS(const std::string& path, const CMesh* skeleton) {
    C3DSImporter importer(path, kMeshFailure);
    if (!skeleton || !importer.Read() || !importer.BuildMesh()) return nullptr;

    auto animation = std::make_unique<CAnimation>();
    const auto& nodes = importer.Database().nodes;
    for (int member = 0; member < std::ssize(skeleton->parts); ++member) {
        const auto drives = [&](const ObjectNode3ds& node) {
            return Moves(node) && PartName(node) == skeleton->parts[member].name;
        };
        if (const auto node = std::ranges::find_if(nodes, drives); node != nodes.end())
            animation->tracks.push_back(TrackOf(*node, *skeleton, member));
    }
    if (animation->tracks.empty()) return nullptr;

    const KeyframeSettings3ds& frames = importer.Database().keyframes;
    animation->name = path;
    animation->length = static_cast<float>(frames.length);
    animation->start = static_cast<float>(frames.hasSegment ? frames.segmentStart : 1);
    animation->end = static_cast<float>(frames.hasSegment ? frames.segmentEnd : frames.length);
    return animation;
}

}  // namespace kelidra
