#include "kelidra/outside/toolkit_3ds/chunk_ids.h"
#include "kelidra/outside/toolkit_3ds/database_3ds.h"

namespace kelidra {
namespace {

constexpr uint32_t kFileVersion = 3;
constexpr uint16_t kKeyframerRevision = 5, kTiled = 0;
constexpr size_t kMostItems = 0xFFFF;

// Plain values and texts, as they stand in a file.
template <typename... Values>
std::string Bytes(const Values&... values) {
    std::string bytes;
    const auto append = [&]<typename Value>(const Value& value) {
        if constexpr (std::is_same_v<Value, std::string>) {
            bytes.append(value.c_str(), value.size() + 1);
        } else {
            static_assert(std::is_trivially_copyable_v<Value>);
            bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
        }
    };
    (append(values), ...);
    return bytes;
}

std::string Wrap(Chunk id, const std::string& contents = {}) {
    return Bytes(id, static_cast<uint32_t>(kChunkHeaderSize + contents.size())) + contents;
}

template <typename Item, typename WriteItem>
std::string List(const std::vector<Item>& items, WriteItem writeItem) {
    std::string bytes = Bytes(static_cast<uint16_t>(items.size()));
    for (const Item& item : items) bytes += writeItem(item);
    return bytes;
}

std::string Colour(const Colour3ds& colour) {
    const auto byte = [](float share) {
        return static_cast<uint8_t>(std::lround(std::clamp(share, 0.0f, 1.0f) * 255));
    };
    return Wrap(Chunk::ColourBytes, Bytes(byte(colour.red), byte(colour.green), byte(colour.blue)));
}

std::string Share(float share) {
    return Wrap(Chunk::PercentWord, Bytes(static_cast<int16_t>(std::lround(share * 100))));
}

std::string WriteMaterial(const Material3ds& material) {
    std::string bytes = Wrap(Chunk::MaterialName, Bytes(material.name));
    bytes += Wrap(Chunk::Ambient, Colour(material.ambient)) + Wrap(Chunk::Diffuse, Colour(material.diffuse));
    const Colour3ds& shine = material.specular;
    bytes += Wrap(Chunk::Specular, Colour(shine));
    // Without it programs choose a highlight of their own.
    bytes += Wrap(Chunk::ShininessStrength, Share(std::max({shine.red, shine.green, shine.blue})));
    bytes += Wrap(Chunk::Transparency, Share(material.transparency));
    bytes += Wrap(Chunk::Shading, Bytes(static_cast<uint16_t>(material.shading)));
    bytes += Wrap(Chunk::SelfIllumination, Share(material.selfIllumination));
    if (material.twoSided) bytes += Wrap(Chunk::TwoSided);
    if (!material.texture.empty()) {
        bytes +=
            Wrap(Chunk::TextureMap, Share(material.textureStrength) + Wrap(Chunk::MapName, Bytes(material.texture)) +
                                        Wrap(Chunk::MapTiling, Bytes(kTiled)));
    }
    return Wrap(Chunk::Material, bytes);
}

std::string WriteFaces(const Mesh3ds& mesh) {
    const auto index = [](int value) { return Bytes(static_cast<uint16_t>(value)); };
    std::string bytes = List(mesh.faces, [&](const Face3ds& face) {
        return index(face.vertices[0]) + index(face.vertices[1]) + index(face.vertices[2]) + Bytes(face.flags);
    });
    for (const MaterialGroup3ds& group : mesh.groups)
        bytes += Wrap(Chunk::MaterialGroup, Bytes(group.material) + List(group.faces, index));
    if (std::ranges::any_of(mesh.faces, &Face3ds::smoothingGroup)) {
        std::string groups;
        for (const Face3ds& face : mesh.faces) groups += Bytes(face.smoothingGroup);
        bytes += Wrap(Chunk::Smoothing, groups);
    }
    return Wrap(Chunk::Faces, bytes);
}

std::string WriteMesh(const Mesh3ds& mesh, std::vector<std::string>& errors) {
    if (mesh.vertices.size() > kMostItems || mesh.faces.size() > kMostItems)
        errors.push_back("The mesh object " + mesh.name + " has more than 65535 vertices or faces");
    std::string bytes = Wrap(Chunk::Vertices, List(mesh.vertices, Bytes<Point3ds>));
    if (!mesh.texVertices.empty()) bytes += Wrap(Chunk::TexVertices, List(mesh.texVertices, Bytes<TexVertex3ds>));
    bytes += Wrap(Chunk::MeshMatrix, Bytes(Point3ds{1, 0, 0}, Point3ds{0, 1, 0}, Point3ds{0, 0, 1}, mesh.origin));
    return Wrap(Chunk::NamedObject, Bytes(mesh.name) + Wrap(Chunk::Mesh, bytes + WriteFaces(mesh)));
}

std::string WriteCamera(const Camera3ds& camera) {
    const float lens = kLensTimesFieldOfView / camera.fieldOfView;
    return Wrap(Chunk::NamedObject,
                Bytes(camera.name) + Wrap(Chunk::Camera, Bytes(camera.position, camera.target, camera.roll, lens)));
}

std::string KeyValue(const PointKey3ds& key) {
    return Bytes(key.value);
}
std::string KeyValue(const RotationKey3ds& key) {
    return Bytes(key.angle, key.axis);
}

template <typename Key>
std::string WriteTrack(Chunk id, uint16_t flags, const std::vector<Key>& keys) {
    std::string bytes = Bytes(flags, uint64_t{0}, static_cast<uint32_t>(keys.size()));
    for (const Key& key : keys) bytes.append(Bytes(int32_t{key.frame}, uint16_t{0})).append(KeyValue(key));
    return Wrap(id, bytes);
}

std::string WriteNode(const std::vector<ObjectNode3ds>& nodes, uint16_t number, std::vector<std::string>& errors) {
    const ObjectNode3ds& node = nodes[number];
    uint16_t parent = kNoParentNode;
    if (!node.parent.empty()) {
        parent = static_cast<uint16_t>(std::ranges::find(nodes, node.parent, &ObjectNode3ds::FullName) - nodes.begin());
        if (parent == nodes.size()) errors.push_back("The node " + node.FullName() + " has no parent " + node.parent);
    }
    std::string bytes = Wrap(Chunk::NodeId, Bytes(number));
    bytes += Wrap(Chunk::NodeHeader, Bytes(node.name, node.flags1, node.flags2, parent));
    bytes += Wrap(Chunk::Pivot, Bytes(node.pivot));
    if (!node.instance.empty()) bytes += Wrap(Chunk::InstanceName, Bytes(node.instance));
    if (node.bounds) bytes += Wrap(Chunk::Bounds, Bytes(*node.bounds));
    bytes += WriteTrack(Chunk::PositionTrack, node.trackFlags, node.positions);
    bytes += WriteTrack(Chunk::RotationTrack, node.trackFlags, node.rotations);
    bytes += WriteTrack(Chunk::ScaleTrack, node.trackFlags, node.scales);
    return Wrap(Chunk::ObjectNode, bytes);
}

std::string WriteKeyframer(const Database3ds& database, std::vector<std::string>& errors) {
    const KeyframeSettings3ds& settings = database.keyframes;
    std::string bytes = Wrap(Chunk::KeyframerHeader, Bytes(kKeyframerRevision, std::string(), settings.length));
    if (settings.hasSegment) bytes += Wrap(Chunk::Segment, Bytes(settings.segmentStart, settings.segmentEnd));
    bytes += Wrap(Chunk::CurrentFrame, Bytes(int32_t{0}));
    if (database.nodes.size() >= kMostItems) errors.push_back("There are more than 65534 nodes");
    for (uint16_t number = 0; number < database.nodes.size() && errors.empty(); ++number)
        bytes += WriteNode(database.nodes, number, errors);
    return Wrap(Chunk::Keyframer, bytes);
}

}  // namespace

std::string WriteDatabase3ds(const Database3ds& database, std::vector<std::string>& errors) {
    std::string editor = Wrap(Chunk::MeshVersion, Bytes(kFileVersion));
    for (const Material3ds& material : database.materials) editor += WriteMaterial(material);
    editor += Wrap(Chunk::MasterScale, Bytes(1.0f));
    for (const Mesh3ds& mesh : database.meshes) editor += WriteMesh(mesh, errors);
    for (const Camera3ds& camera : database.cameras) editor += WriteCamera(camera);
    return Wrap(Chunk::Main, Wrap(Chunk::Version, Bytes(kFileVersion)) + Wrap(Chunk::Editor, editor) +
                                 WriteKeyframer(database, errors));
}

}  // namespace kelidra
