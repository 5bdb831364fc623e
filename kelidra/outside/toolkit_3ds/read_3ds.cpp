#include <bit>

#include "kelidra/outside/toolkit_3ds/byte_reader.h"
#include "kelidra/outside/toolkit_3ds/chunk_ids.h"
#include "kelidra/outside/toolkit_3ds/database_3ds.h"

namespace kelidra {
namespace {

struct ChunkData {
    Chunk id;
    ByteReader in;
};

ChunkData NextChunk(ByteReader& in) {
    const auto id = in.Read<Chunk>();
    const size_t length = in.Read<uint32_t>();
    if (length < kChunkHeaderSize) throw DamagedData();
    return {id, ByteReader(in.Take(length - kChunkHeaderSize))};
}

std::vector<ChunkData> Children(ByteReader in) {
    std::vector<ChunkData> children;
    while (!in.AtEnd()) children.push_back(NextChunk(in));
    return children;
}

Point3ds ReadPoint(ByteReader& in) {
    return {in.Float(), in.Float(), in.Float()};
}

// A list with a 16-bit count in front.
template <typename ReadItem>
auto ReadList(ByteReader& in, ReadItem readItem) {
    std::vector<decltype(readItem(in))> items;
    for (int count = in.Read<uint16_t>(); count > 0; --count) items.push_back(readItem(in));
    return items;
}

// The first of the forms in which a colour may stand.
Colour3ds ReadColour(ByteReader chunks) {
    for (auto& [id, in] : Children(chunks)) {
        if (id == Chunk::ColourFloats || id == Chunk::LinearColourFloats) return {in.Float(), in.Float(), in.Float()};
        if (id == Chunk::ColourBytes || id == Chunk::LinearColourBytes)
            return {in.Read<uint8_t>() / 255.0f, in.Read<uint8_t>() / 255.0f, in.Read<uint8_t>() / 255.0f};
    }
    return {};
}

float ReadShare(ByteReader chunks, float otherwise = 0) {
    for (auto& [id, in] : Children(chunks)) {
        if (id == Chunk::PercentWord) return in.Read<int16_t>() / 100.0f;
        if (id == Chunk::PercentFloat) return in.Float() / 100;
    }
    return otherwise;
}

Material3ds ReadMaterial(ByteReader chunks) {
    Material3ds material;
    for (auto& [id, in] : Children(chunks)) {
        switch (id) {
            case Chunk::MaterialName: material.name = in.Text(); break;
            case Chunk::Ambient: material.ambient = ReadColour(in); break;
            case Chunk::Diffuse: material.diffuse = ReadColour(in); break;
            case Chunk::Specular: material.specular = ReadColour(in); break;
            case Chunk::Transparency: material.transparency = ReadShare(in); break;
            case Chunk::SelfIllumination: material.selfIllumination = ReadShare(in); break;
            case Chunk::TwoSided: material.twoSided = true; break;
            case Chunk::Shading: material.shading = in.Read<uint16_t>(); break;
            case Chunk::TextureMap:
                material.textureStrength = ReadShare(in, 1);
                for (ChunkData& detail : Children(in))
                    if (detail.id == Chunk::MapName) material.texture = detail.in.Text();
                break;
            default: break;
        }
    }
    return material;
}

void ReadFaces(ByteReader list, Mesh3ds& mesh) {
    const auto readIndex = [](ByteReader& in) -> int { return in.Read<uint16_t>(); };
    mesh.faces = ReadList(list, [&](ByteReader& in) {
        return Face3ds{{readIndex(in), readIndex(in), readIndex(in)}, in.Read<uint16_t>()};
    });
    for (auto& [id, in] : Children(list)) {
        if (id == Chunk::MaterialGroup) mesh.groups.push_back({in.Text(), ReadList(in, readIndex)});
        if (id != Chunk::Smoothing) continue;
        for (Face3ds& face : mesh.faces) face.smoothingGroup = in.Read<uint32_t>();
    }
}

void CheckIndices(const std::span<const int> indices, size_t count) {
    if (std::ranges::any_of(indices, [&](size_t index) { return index >= count; })) throw DamagedData();
}

Mesh3ds ReadMesh(const std::string& name, ByteReader chunks) {
    Mesh3ds mesh{name};
    for (auto& [id, in] : Children(chunks)) {
        switch (id) {
            case Chunk::Vertices: mesh.vertices = ReadList(in, ReadPoint); break;
            case Chunk::TexVertices:
                mesh.texVertices = ReadList(in, [](ByteReader& uv) { return TexVertex3ds{uv.Float(), uv.Float()}; });
                break;
            case Chunk::Faces: ReadFaces(in, mesh); break;
            case Chunk::MeshMatrix:
                in.Take(3 * sizeof(Point3ds));
                mesh.origin = ReadPoint(in);
                break;
            default: break;
        }
    }
    if (!mesh.texVertices.empty()) mesh.texVertices.resize(mesh.vertices.size());
    for (const Face3ds& face : mesh.faces) CheckIndices(face.vertices, mesh.vertices.size());
    for (const MaterialGroup3ds& group : mesh.groups) CheckIndices(group.faces, mesh.faces.size());
    return mesh;
}

Camera3ds ReadCamera(const std::string& name, ByteReader in) {
    Camera3ds camera{name, ReadPoint(in), ReadPoint(in), in.Float()};
    if (const float lens = in.Float(); lens >= 1) camera.fieldOfView = kLensTimesFieldOfView / lens;
    return camera;
}

void ReadEditor(ByteReader chunks, Database3ds& database) {
    for (auto& [id, in] : Children(chunks)) {
        if (id == Chunk::Material) database.materials.push_back(ReadMaterial(in));
        if (id != Chunk::NamedObject) continue;
        const std::string name = in.Text();
        for (const ChunkData& kind : Children(in)) {
            if (kind.id == Chunk::Mesh) database.meshes.push_back(ReadMesh(name, kind.in));
            if (kind.id == Chunk::Camera) database.cameras.push_back(ReadCamera(name, kind.in));
        }
    }
}

template <typename ReadKey>
auto ReadTrack(ByteReader in, uint16_t& flags, ReadKey readKey) {
    constexpr unsigned kSplineValues = 0x1F;  // a float follows for each of these bits
    flags = in.Read<uint16_t>();
    in.Take(8);
    std::vector<decltype(readKey(0, in))> keys;
    for (auto count = in.Read<uint32_t>(); count > 0; --count) {
        const int frame = in.Read<int32_t>();
        in.Take(sizeof(float) * std::popcount(in.Read<uint16_t>() & kSplineValues));
        keys.push_back(readKey(frame, in));
    }
    return keys;
}

struct NumberedNode {
    ObjectNode3ds node;
    int number = 0, parentNumber = kNoParentNode;
    bool isObject = false;  // cameras and lights have numbers too
};

NumberedNode ReadNode(const ChunkData& chunk, int place) {
    const auto pointKey = [](int frame, ByteReader& in) { return PointKey3ds{frame, ReadPoint(in)}; };
    const auto turnKey = [](int frame, ByteReader& in) { return RotationKey3ds{frame, in.Float(), ReadPoint(in)}; };
    const auto morphKey = [](int, ByteReader& in) { return in.Text(); };

    NumberedNode read{.number = place, .isObject = chunk.id == Chunk::ObjectNode};
    ObjectNode3ds& node = read.node;
    for (auto& [id, in] : Children(chunk.in)) {
        switch (id) {
            case Chunk::NodeId: read.number = in.Read<uint16_t>(); break;
            case Chunk::NodeHeader:
                node.name = in.Text();
                node.flags1 = in.Read<uint16_t>();
                node.flags2 = in.Read<uint16_t>();
                read.parentNumber = in.Read<uint16_t>();
                break;
            case Chunk::InstanceName: node.instance = in.Text(); break;
            case Chunk::Pivot: node.pivot = ReadPoint(in); break;
            case Chunk::Bounds: node.bounds = {ReadPoint(in), ReadPoint(in)}; break;
            case Chunk::PositionTrack: node.positions = ReadTrack(in, node.trackFlags, pointKey); break;
            case Chunk::RotationTrack: node.rotations = ReadTrack(in, node.trackFlags, turnKey); break;
            case Chunk::ScaleTrack: node.scales = ReadTrack(in, node.trackFlags, pointKey); break;
            case Chunk::MorphTrack: node.morphKeyCount = int(ReadTrack(in, node.trackFlags, morphKey).size()); break;
            default: break;
        }
    }
    return read;
}

void ReadKeyframer(ByteReader chunks, Database3ds& database) {
    KeyframeSettings3ds& settings = database.keyframes;
    std::vector<NumberedNode> nodes;
    for (ChunkData& chunk : Children(chunks)) {
        if (chunk.id == Chunk::KeyframerHeader) {
            chunk.in.Take(2);
            chunk.in.Text();
            settings.length = chunk.in.Read<int32_t>();
        } else if (chunk.id == Chunk::Segment) {
            settings = {settings.length, true, chunk.in.Read<int32_t>(), chunk.in.Read<int32_t>()};
        } else if (chunk.id > Chunk::Keyframer && chunk.id <= Chunk::LastNodeKind) {
            nodes.push_back(ReadNode(chunk, static_cast<int>(nodes.size())));
        }
    }
    std::map<int, std::string> names;
    for (const NumberedNode& read : nodes) names.try_emplace(read.number, read.node.FullName());
    for (NumberedNode& read : nodes) {
        if (read.parentNumber != kNoParentNode) read.node.parent = names[read.parentNumber];
        if (read.isObject) database.nodes.push_back(std::move(read.node));
    }
}

template <typename Record>
const Record* FindNamed(const std::vector<Record>& records, std::string_view name) {
    const auto found = std::ranges::find(records, name, &Record::name);
    return found == records.end() ? nullptr : &*found;
}

}  // namespace

const Material3ds* Database3ds::FindMaterial(std::string_view name) const {
    return FindNamed(materials, name);
}

const Mesh3ds* Database3ds::FindMesh(std::string_view name) const {
    return FindNamed(meshes, name);
}

std::optional<Database3ds> ReadDatabase3ds(std::string_view bytes) try {
    ByteReader file(bytes);
    const ChunkData main = NextChunk(file);
    if (main.id != Chunk::Main) return std::nullopt;
    Database3ds database;
    for (const auto& [id, in] : Children(main.in)) {
        if (id == Chunk::Editor) ReadEditor(in, database);
        if (id == Chunk::Keyframer) ReadKeyframer(in, database);
    }
    return database;
} catch (const DamagedData&) {
    return std::nullopt;
}

}  // namespace kelidra
