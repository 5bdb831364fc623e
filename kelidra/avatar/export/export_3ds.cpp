#include "kelidra/avatar/export/export_3ds.h"

#include <algorithm>
#include <numeric>

#include "kelidra/avatar/keyframer/posing.h"
#include "kelidra/engine/files/file_paths.h"
#include "platform/files.h"

namespace kelidra {
namespace {

constexpr char kLogFile[] = "3DSLog.txt";
constexpr size_t kLongestObjectName = 10, kLongestMaterialName = 16;
constexpr uint16_t kNodeFlags = 112, kTrackFlags = 64;
constexpr float kDummyRadius = 5;
constexpr float kSharpEdge = 0.3f;  // the cosine between the directions in which its two sides look

Point3ds ZUp(const CVector& point) {
    return {point.x, point.z, point.y};
}

// The end of a name tells left from right.
std::string Shortened(const std::string& name) {
    return name.size() <= kLongestObjectName ? name
                                             : name.substr(0, kLongestObjectName - 2) + name.substr(name.size() - 2);
}

// Readers find a node's mesh and parent by name, so the root must not take a member's.
void KeepRootNameUnique(CMesh& mesh) {
    std::string& name = mesh.parts[0].name;
    if (std::ranges::count(mesh.parts, name, &MeshPart::name) > 1) name = name.substr(0, kLongestObjectName - 1) + "_";
}

}  // namespace

void C3dsExporter::Release() {
    database = {};
    welded.clear();
}

bool C3dsExporter::Export3DS(const CSceneObject& object, const std::string& path, const std::string& textureFileName,
                             std::span<const std::string> /*textureNames*/, int atlasWidth, int atlasHeight,
                             CExportAtlas& atlas, host::FileReplacement& output) {
    Release();
    const MeshPtr mesh = object.mesh->CloneCopy();
    TurnHandsToRest(*mesh);
    MakeAbsolute(*mesh);
    // Not its title: that of "a.3ds" keeps the point, which parts the names of a parent.
    mesh->parts[0].name = RemoveExtension(GetFileName(path)).substr(0, kLongestObjectName);
    for (MeshPart& part : mesh->parts) {
        std::string name = part.name;
        if (memberNames) TranslatePartName(*memberNames, name, part.name);
        part.name = Shortened(name);
    }
    KeepRootNameUnique(*mesh);

    atlas.Build(*mesh, atlasWidth, atlasHeight);
    atlas.RemapTexCoords(*mesh);
    materialName = GetFileTitle(textureFileName).substr(0, kLongestMaterialName);
    database.materials.push_back(
        {.name = materialName, .selfIllumination = 1, .texture = GetFileName(textureFileName)});
    WriteMeshObjects(*mesh, 0);
    WriteNodes(*mesh, 0);

    std::vector<std::string> errors;
    const std::string bytes = WriteDatabase3ds(database, errors);
    if (errors.empty() && !output.Write(path, bytes))
        errors.push_back(path + " cannot be written. " + host::WhyNotWritten(host::GetLastError()));
    std::string log;
    for (const std::string& error : errors) log += error + "\n";
    host::ReplaceWholeFile(kLogFile, log);  // the answer does not depend on the log
    return errors.empty();
}

void C3dsExporter::WriteMeshObjects(const CMesh& mesh, int firstPart) {
    for (int index = firstPart; index != kNoPart; index = mesh.parts[index].nextSibling) {
        const MeshPart& part = mesh.parts[index];
        if (part.faceCount > 0) database.meshes.push_back(BuildPartMesh(part, mesh));
        WriteMeshObjects(mesh, part.firstChild);
    }
}

Mesh3ds C3dsExporter::BuildPartMesh(const MeshPart& part, const CMesh& mesh) {
    welded.clear();
    Mesh3ds object{part.name, ZUp(part.position)};
    for (const MeshFace& face : mesh.FacesOf(part)) {
        Face3ds& written = object.faces.emplace_back();
        const auto place = [&](int corner) { return mesh.vertices[face.vertices[corner]]; };
        const CVector facing = place(0).To(place(1)).Cross(place(0).To(place(2))).Normalized();
        for (int corner = 0; corner < 3; ++corner)
            written.vertices[corner] = Weld(object, place(corner), face.uv[corner], facing);
    }
    FillMaterialGroups(object);
    return object;
}

int C3dsExporter::Weld(Mesh3ds& object, const CVector& position, TexCoord uv, const CVector& facing) {
    const std::array<float, 5> key = {position.x, position.y, position.z, uv.u, uv.v};
    const auto [first, last] = welded.equal_range(key);
    const auto known =
        std::find_if(first, last, [&](const auto& each) { return each.second.facing.Dot(facing) >= kSharpEdge; });
    if (known != last) return known->second.index;

    const int index = static_cast<int>(object.vertices.size());
    welded.insert({key, {index, facing}});
    object.vertices.push_back(ZUp(position));
    object.texVertices.push_back({uv.u, uv.v});
    return index;
}

void C3dsExporter::FillMaterialGroups(Mesh3ds& object) const {
    std::vector<int> faces(object.faces.size());
    std::iota(faces.begin(), faces.end(), 0);
    object.groups = {{materialName, std::move(faces)}};
}

void C3dsExporter::WriteNodes(const CMesh& mesh, int firstPart) {
    const auto nodeFor = [](const MeshPart& part) {
        return part.faceCount > 0 ? ObjectNode3ds{part.name} : ObjectNode3ds{kDummyName3ds, part.name};
    };
    for (int index = firstPart; index != kNoPart; index = mesh.parts[index].nextSibling) {
        const MeshPart& part = mesh.parts[index];
        ObjectNode3ds node = nodeFor(part);
        CVector position = part.position;
        if (part.parent != kNoPart) {
            node.parent = nodeFor(mesh.parts[part.parent]).FullName();
            position.Sub(mesh.parts[part.parent].position);
        }
        if (part.faceCount == 0)
            node.bounds = {{{-kDummyRadius, -kDummyRadius, -kDummyRadius}, {kDummyRadius, kDummyRadius, kDummyRadius}}};
        node.flags1 = kNodeFlags;
        node.trackFlags = kTrackFlags;
        node.positions = {{0, ZUp(position)}};
        node.rotations = {RotationKey3ds()};
        node.scales = {{0, {1, 1, 1}}};
        database.nodes.push_back(std::move(node));
        WriteNodes(mesh, part.firstChild);
    }
}

}  // namespace kelidra
