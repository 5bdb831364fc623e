#include "kelidra/engine/mesh/mesh_cache.h"

#include <zlib.h>

#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/mesh/materials.h"
#include "kelidra/outside/toolkit_3ds/byte_reader.h"
#include "platform/files.h"

namespace kelidra {
namespace {

constexpr uint32_t kMagic = 0xEFF1CACE, kCompressed = 1;
constexpr size_t kPartSize = 120, kVertexSize = 16, kSlotSize = 4, kFaceSize = 52, kNameSize = 16;
constexpr uint32_t kLargestBlock = 64 << 20, kMostParts = 256;
constexpr uint8_t kFaceHidden = 4;

void Require(bool sound) {
    if (!sound) throw DamagedData();
}

CVector ReadVector(ByteReader& in) {
    return {in.Float(), in.Float(), in.Float()};
}

// One of the arrays in the block, as the header gives it.
struct Array {
    uint32_t address = 0, count = 0;
    size_t itemSize = 0;

    // The place of a run of items that begins at another address.
    int IndexOf(uint32_t itemAddress, uint32_t items) const {
        if (items == 0) return 0;
        const uint32_t offset = itemAddress - address;
        Require(offset % itemSize == 0 && offset / itemSize + items <= count);
        return static_cast<int>(offset / itemSize);
    }
};

struct Block {
    uint32_t address = 0;  // that it had when it was written
    std::vector<uint8_t> bytes;

    ByteReader ItemsOf(const Array& array) const {
        ByteReader in(bytes);
        if (array.count) in.Take(array.address - address);
        return ByteReader(in.Take(array.count * array.itemSize));
    }
};

Block ReadBlock(ByteReader& in) {
    Require(in.Read<uint32_t>() == kMagic && in.Read<char>() == 'A' && in.Read<char>() == '1');
    in.Take(2);
    const bool compressed = in.Read<uint32_t>() & kCompressed;
    Block block{in.Read<uint32_t>()};
    if (compressed) in.Take(4);
    uLongf size = in.Read<uint32_t>();
    Require(size <= kLargestBlock);
    const auto stored = in.Take(compressed ? in.Read<uint32_t>() : size);
    if (!compressed) return {block.address, {stored.begin(), stored.end()}};
    block.bytes.resize(size);
    Require(uncompress(block.bytes.data(), &size, stored.data(), stored.size()) == Z_OK && size == block.bytes.size());
    return block;
}

MeshPart ReadPart(ByteReader& in, const Array& parts, const Array& vertices, const Array& faces) {
    MeshPart part;
    in.Take(4);
    part.name = in.Text(kNameSize);
    part.position = ReadVector(in);
    in.Take(4);
    part.rotation = {in.Float(), in.Float(), in.Float(), in.Float()};
    part.scale = ReadVector(in);
    struct Links {
        uint32_t unused1, vertexCount, unused2, faceCount, firstVertex, slots, firstFace, parent, child, sibling;
    };
    const auto links = in.Read<Links>();
    part.firstVertex = vertices.IndexOf(links.firstVertex, links.vertexCount);
    part.vertexCount = static_cast<int>(links.vertexCount);
    part.firstFace = faces.IndexOf(links.firstFace, links.faceCount);
    part.faceCount = static_cast<int>(links.faceCount);
    part.parent = links.parent ? parts.IndexOf(links.parent, 1) : kNoPart;
    part.positionCopy = ReadVector(in);
    in.Take(4);
    return part;
}

MeshFace ReadFace(ByteReader& in, const Array& parts, const Array& vertices) {
    MeshFace face;
    in.Take(4);
    face.material = in.Read<uint16_t>();
    face.part = in.Read<uint8_t>();
    face.hidden = in.Read<uint8_t>() & kFaceHidden;
    Require(std::cmp_less(face.part, parts.count));
    for (int& vertex : face.vertices) {
        vertex = in.Read<uint16_t>();
        Require(std::cmp_less(vertex, vertices.count));
        in.Take(4);
    }
    in.Take(2);
    for (TexCoord& uv : face.uv) uv = {in.Float(), in.Float()};
    return face;
}

// The parts share out all vertices and faces, in their order.
void CheckRuns(CMesh& mesh) {
    int vertices = 0, faces = 0;
    for (MeshPart& part : mesh.parts) {
        Require((!part.vertexCount || part.firstVertex == vertices) && (!part.faceCount || part.firstFace == faces));
        part.firstVertex = std::exchange(vertices, vertices + part.vertexCount);
        part.firstFace = std::exchange(faces, faces + part.faceCount);
    }
    Require(vertices == std::ssize(mesh.vertices) && faces == std::ssize(mesh.faces));
}

MeshPtr ReadMesh(const Block& block) {
    auto mesh = std::make_shared<CMesh>();
    ByteReader in(block.bytes);
    in.Take(4);
    mesh->name = in.Text(kNameSize);
    mesh->offset = ReadVector(in);
    in.Take(40);
    struct Arrays {
        uint32_t faceCount, vertexCount, unused1, partCount, unused2, slotCount, vertices, slotsAgain, parts, slots,
            faces;
    };
    const auto at = in.Read<Arrays>();
    mesh->scale = in.Float();
    Require(at.partCount > 0 && at.partCount <= kMostParts && at.slotCount <= CMesh::kMaxMaterials && mesh->scale != 0);

    const Array parts{at.parts, at.partCount, kPartSize}, vertices{at.vertices, at.vertexCount, kVertexSize};
    const Array slots{at.slots, at.slotCount, kSlotSize}, faces{at.faces, at.faceCount, kFaceSize};
    for (in = block.ItemsOf(vertices); !in.AtEnd(); in.Take(4)) mesh->vertices.push_back(ReadVector(in));
    for (in = block.ItemsOf(slots); !in.AtEnd();) mesh->materials.push_back(in.Read<int32_t>());
    for (in = block.ItemsOf(faces); !in.AtEnd();) mesh->faces.push_back(ReadFace(in, parts, vertices));
    for (in = block.ItemsOf(parts); !in.AtEnd();) mesh->parts.push_back(ReadPart(in, parts, vertices, faces));
    CheckRuns(*mesh);
    mesh->LinkParts();
    return mesh;
}

struct CachedMaterial {
    std::string name, texture;
    MaterialValues values;
    int storedSlot = 0;
};

CachedMaterial ReadMaterial(ByteReader& in) {
    CachedMaterial material{in.Text(32), in.Text(32)};
    MaterialValues& values = material.values;
    values.sourceIndex = in.Read<int32_t>();
    for (MaterialColour* colour : {&values.ambient, &values.diffuse, &values.specular})
        *colour = {in.Read<float>(), in.Float(), in.Float(), in.Float()};
    in.Take(sizeof values.tint);
    values.flags = in.Read<uint32_t>();
    values.factor = in.Read<float>();
    material.storedSlot = in.Read<int32_t>();
    return material;
}

void EnterMaterials(CMesh& mesh, const std::vector<CachedMaterial>& materials) {
    std::map<int, int> newSlots;
    for (const CachedMaterial& material : materials)
        newSlots.try_emplace(material.storedSlot, gMaterialTable.Add(material.name, material.values, material.texture));
    const auto renumber = [&](int& slot) {
        if (const auto found = newSlots.find(slot); found != newSlots.end()) slot = found->second;
    };
    for (MeshFace& face : mesh.faces) renumber(face.material);
    for (int& slot : mesh.materials) renumber(slot);
}

}  // namespace

MeshPtr ReadMeshCache(const std::string& path) try {
    const std::optional<std::string> bytes = host::ReadWholeFile(path);
    if (!bytes) return nullptr;
    ByteReader in(*bytes);
    MeshPtr mesh = ReadMesh(ReadBlock(in));
    std::vector<CachedMaterial> materials;
    for (auto count = in.Read<uint32_t>(); count > 0; --count) materials.push_back(ReadMaterial(in));

    if (!materials.empty()) gMaterialTable.textureFolder = GetFileFolder(path);
    EnterMaterials(*mesh, materials);
    return mesh;
} catch (const DamagedData&) {
    return nullptr;
}

}  // namespace kelidra
