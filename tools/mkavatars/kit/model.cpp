#include "tools/mkavatars/kit/model.h"

#include <set>
#include <stdexcept>

#include "tools/mkavatars/kit/bytes.h"

namespace {

enum Tag {
    kVersion = 0x0002,
    kColourBytes = 0x0011,
    kPercent = 0x0030,
    kMasterScale = 0x0100,
    kMeshData = 0x3D3D,
    kMeshVersion = 0x3D3E,
    kObject = 0x4000,
    kTriangles = 0x4100,
    kPoints = 0x4110,
    kFaces = 0x4120,
    kFacesOfMaterial = 0x4130,
    kTexturePoints = 0x4140,
    kMeshMatrix = 0x4160,
    kFile = 0x4D4D,
    kMaterialName = 0xA000,
    kAmbient = 0xA010,
    kDiffuse = 0xA020,
    kSpecular = 0xA030,
    kTransparency = 0xA050,
    kTwoSided = 0xA081,
    kShading = 0xA100,
    kTextureMap = 0xA200,
    kMapName = 0xA300,
    kMaterial = 0xAFFF,
    kKeyframes = 0xB000,
    kObjectNode = 0xB002,
    kKeyframesHeader = 0xB00A,
    kNodeHeader = 0xB010,
    kInstanceName = 0xB011,
    kPivot = 0xB013,
    kPositions = 0xB020,
    kRotations = 0xB021,
    kScales = 0xB022,
    kNodeNumber = 0xB030,
};

std::string Chunk(Tag tag, const Bytes& content) {
    return Bytes().Short(tag).Long(uint32_t(content.data.size() + 6)).Text(content.data).data;
}

// In the file z is up, and a figure looks along y.
std::string Place(const Vec& p) {
    return Bytes().Float(-p.x).Float(p.z).Float(p.y).data;
}

std::string MaterialChunk(const std::string& name, const Material& material) {
    constexpr int kFlat = 1;  // any smoother shading tints the texture
    Bytes colour, content;
    for (size_t i = 0; i < 3; ++i) colour.Byte(int(std::lround(material.colour[i] * 255)));
    content.Text(Chunk(kMaterialName, Bytes().Name(name)));
    for (Tag light : {kAmbient, kDiffuse}) content.Text(Chunk(light, {Chunk(kColourBytes, colour)}));
    if (material.isOfButton)
        content.Text(Chunk(kSpecular, {Chunk(kColourBytes, Bytes().Byte(255).Byte(255).Byte(255))}));
    content.Text(Chunk(kShading, Bytes().Short(kFlat)));
    if (material.isClear) content.Text(Chunk(kTransparency, {Chunk(kPercent, Bytes().Short(100))}));
    if (material.isTwoSided) content.Text(Chunk(kTwoSided, {}));
    if (!material.texture.empty())
        content.Text(Chunk(kTextureMap,
                           {Chunk(kPercent, Bytes().Short(100)) + Chunk(kMapName, Bytes().Name(material.texture))}));
    return Chunk(kMaterial, content);
}

std::string ObjectChunk(const Part& part) {
    constexpr int kEdgesShown = 7;
    std::map<std::string, int> numbers;
    std::map<std::string, Bytes> facesOfMaterials;
    Bytes points, uvs, faces;
    faces.Short(int(part.triangles.size()));
    for (const Triangle& triangle : part.triangles) {
        for (const Corner& corner : triangle.corners) {
            const std::string point = Place(Snapped(corner.point)),
                              uv = Bytes().Float(corner.uv.u).Float(1 - corner.uv.v).data;
            const auto [known, isNew] = numbers.emplace(point + uv, int(numbers.size()));
            if (isNew) points.Text(point), uvs.Text(uv);
            faces.Short(known->second);
        }
        faces.Short(kEdgesShown);
        facesOfMaterials[triangle.material].Short(int(&triangle - part.triangles.data()));
    }
    for (const auto& [material, list] : facesOfMaterials)
        faces.Text(Chunk(kFacesOfMaterial, Bytes().Name(material).Short(int(list.data.size() / 2)).Text(list.data)));

    const int count = int(numbers.size());
    const std::string matrix = Place({-1, 0, 0}) + Place({0, 0, 1}) + Place({0, 1, 0}) + Place(Snapped(part.pivot));
    const std::string mesh = Chunk(kPoints, Bytes().Short(count).Text(points.data)) +
                             Chunk(kTexturePoints, Bytes().Short(count).Text(uvs.data)) + Chunk(kMeshMatrix, {matrix}) +
                             Chunk(kFaces, faces);
    return Chunk(kObject, Bytes().Name(part.name).Text(Chunk(kTriangles, {mesh})));
}

std::string TrackOfOneKey(Tag tag, const std::string& value) {
    return Chunk(tag, Bytes().Short(0).Long(0).Long(0).Long(1).Long(0).Short(0).Text(value));
}

std::string NodeChunk(const Model& model, const Part& part) {
    const Part* const first = model.parts.data();
    const Part* const parent = std::ranges::find(first, &part, part.parent, &Part::name);
    const bool isRoot = &part == first, isEmpty = part.triangles.empty();
    if (!isRoot && parent == &part) throw std::runtime_error(part.name + " comes before its parent " + part.parent);

    Bytes node;
    node.Text(Chunk(kNodeNumber, Bytes().Short(int(&part - first))));
    node.Text(Chunk(kNodeHeader,
                    Bytes().Name(isEmpty ? "$$$DUMMY" : part.name).Long(0).Short(isRoot ? -1 : int(parent - first))));
    if (isEmpty) node.Text(Chunk(kInstanceName, Bytes().Name(part.name)));
    node.Text(Chunk(kPivot, {Place({})}));
    node.Text(TrackOfOneKey(kPositions, Place(Snapped(part.pivot) - (isRoot ? Vec{} : Snapped(parent->pivot)))));
    node.Text(TrackOfOneKey(kRotations, Bytes().Float(0).Text(Place({0, 1, 0})).data));
    node.Text(TrackOfOneKey(kScales, Bytes().Float(1).Float(1).Float(1).data));
    return Chunk(kObjectNode, node);
}

}  // namespace

void Part::AddFan(const std::vector<Corner>& outline, const std::string& material) {
    for (size_t i = 2; i < outline.size(); ++i) {
        const Vec a = Snapped(outline[0].point), b = Snapped(outline[i - 1].point), c = Snapped(outline[i].point);
        if (a != b && b != c && c != a) triangles.push_back({{outline[0], outline[i - 1], outline[i]}, material});
    }
}

Part* Model::Find(std::string_view name) {
    const auto part = std::ranges::find(parts, name, &Part::name);
    return part == parts.end() ? nullptr : &*part;
}

Vec Snapped(const Vec& point) {
    return Vec{std::round(point.x * 16), std::round(point.y * 16), std::round(point.z * 16)} / 16 + Vec{};  // no -0
}

std::string FileOf(const Model& model) {
    constexpr int kRelease = 3, kKeyframesRevision = 5;
    std::set<std::string> used;
    for (const Part& part : model.parts)
        for (const Triangle& triangle : part.triangles) used.insert(triangle.material);

    Bytes meshes, nodes;
    meshes.Text(Chunk(kMeshVersion, Bytes().Long(kRelease))).Text(Chunk(kMasterScale, Bytes().Float(1)));
    for (const std::string& name : used) meshes.Text(MaterialChunk(name, model.materials.at(name)));
    nodes.Text(Chunk(kKeyframesHeader, Bytes().Short(kKeyframesRevision).Name("").Long(1)));
    for (const Part& part : model.parts) {
        if (!part.triangles.empty()) meshes.Text(ObjectChunk(part));
        nodes.Text(NodeChunk(model, part));
    }
    return Chunk(kFile,
                 {Chunk(kVersion, Bytes().Long(kRelease)) + Chunk(kMeshData, meshes) + Chunk(kKeyframes, nodes)});
}
