#include "tavex/scene/geometry/geometry_record.h"

#include <bit>

#include "tavex/base/safe_numbers.h"
#include "tavex/scene/geometry/mesh_arrays.h"
#include "tavex/scene/geometry/mesh_editing.h"

static_assert(std::endian::native == std::endian::little, "numbers are read as they lie");

namespace {

constexpr int32_t kVersion = 4;
constexpr int32_t kOldestVersion = 2;  // its files have no version number
constexpr int32_t kMostGroups = 1 << 16;
constexpr size_t kWrittenNameLength = 16;

// One mesh as the file lists it. Elements are kept in the newest form.
struct MeshImage {
    int32_t groupCapacity = 32;
    std::array<char, 32> name = {};
    std::vector<Vector3> verts;
    std::vector<int32_t> sets;
    std::vector<GeomElement> elems;
    std::vector<uint32_t> groupBits;
    int32_t hasTexture = 0;
    std::vector<GeomTexVertex> tverts;
    std::vector<int32_t> tsets;
    std::vector<GeomTexElement> telems;
    std::vector<std::array<char, 40>> materials;  // 32 for the name, the rest is unused
};

// The three ways to walk over the data share this: Bytes are taken as they lie, Words are numbers of 4 bytes. Once
// something doesn't fit, everything after it is skipped.

class Reader {
  public:
    explicit Reader(std::span<const uint8_t> data) : data(data) {}

    void Bytes(void* out, size_t size) {
        if (!Has(size) || size == 0) return;
        std::memcpy(out, data.data() + at, size);
        at += size;
    }
    void Words(void* out, size_t count) { Bytes(out, 4 * count); }
    void Skip(size_t size) { at += Has(size) ? size : 0; }

    bool Has(size_t size) { return ok = ok && size <= data.size() - at; }

    std::span<const uint8_t> data;
    size_t at = 0;
    bool ok = true;
};

class Swapper : public Reader {
  public:
    Swapper(std::span<uint8_t> data, bool fromBigEndian) : Reader(data), bytes(data), fromBigEndian(fromBigEndian) {}

    void Words(void* out, size_t count) {
        if (!Has(4 * count) || count == 0) return;
        if (!fromBigEndian) std::memcpy(out, bytes.data() + at, 4 * count);
        for (uint8_t* word = bytes.data() + at; word != bytes.data() + at + 4 * count; word += 4)
            std::reverse(word, word + 4);
        if (fromBigEndian) std::memcpy(out, bytes.data() + at, 4 * count);
        at += 4 * count;
    }

  private:
    std::span<uint8_t> bytes;
    bool fromBigEndian;
};

class Writer {
  public:
    void Bytes(const void* in, size_t size) {
        const auto* bytes = static_cast<const uint8_t*>(in);
        data.insert(data.end(), bytes, bytes + size);
    }
    void Words(const void* in, size_t count) { Bytes(in, 4 * count); }
    void Skip(size_t size) { data.resize(data.size() + size); }
    bool Has(size_t) const { return true; }

    std::vector<uint8_t> data;
};

// The number of items that follow, and room for them. A number that can't be true counts as the end of the data.
template <typename Stream, typename T>
void WalkCount(Stream& stream, std::vector<T>& items, size_t itemSize) {
    auto count = int32_t(items.size());
    stream.Words(&count, 1);
    const bool fits = stream.Has(count < 0 ? std::numeric_limits<size_t>::max() : size_t(count) * itemSize);
    items.resize(fits ? size_t(count) : 0);
}

template <typename Stream, typename T>
void WalkNumbers(Stream& stream, std::vector<T>& items) {
    WalkCount(stream, items, sizeof(T));
    stream.Words(items.data(), items.size() * sizeof(T) / 4);
}

template <typename Stream>
void WalkElements(Stream& stream, int32_t version, MeshImage& mesh) {
    const size_t groupWords = version >= 4 ? size_t(mesh.groupCapacity) / 32 : 1;
    WalkCount(stream, mesh.elems, version >= 4 ? 14 + 4 * groupWords : version == 3 ? 18 : 30);
    mesh.groupBits.resize(mesh.elems.size() * groupWords);
    uint32_t* groups = mesh.groupBits.data();
    for (GeomElement& element : mesh.elems) {
        stream.Words(&element.first, 2);
        if (version >= 4) {
            stream.Words(&element.elemFlags, 1);
            stream.Bytes(&element.kind, 1);
            stream.Bytes(&element.material, 1);
            stream.Words(groups, groupWords);
        } else if (version == 3) {
            stream.Words(&element.elemFlags, 1);
            stream.Words(groups, 1);
            stream.Bytes(&element.kind, 1);
            stream.Bytes(&element.material, 1);
        } else {
            stream.Bytes(&element.kind, 1);
            stream.Skip(1);
            stream.Words(&element.elemFlags, 1);
            stream.Words(groups, 1);
            stream.Skip(12);
        }
        groups += groupWords;
    }
}

// The one description of a mesh in the file.
template <typename Stream>
void WalkMesh(Stream& stream, int32_t version, MeshImage& mesh) {
    if (version >= 4) stream.Words(&mesh.groupCapacity, 1);
    if (mesh.groupCapacity < 0 || mesh.groupCapacity > kMostGroups) mesh.groupCapacity = 0;
    stream.Bytes(mesh.name.data(), mesh.name.size());
    WalkNumbers(stream, mesh.verts);
    WalkNumbers(stream, mesh.sets);
    WalkElements(stream, version, mesh);
    stream.Words(&mesh.hasTexture, 1);
    if (mesh.hasTexture) {
        WalkNumbers(stream, mesh.tverts);
        WalkNumbers(stream, mesh.tsets);
        WalkNumbers(stream, mesh.telems);
    }
    if (version < 3) return;
    WalkCount(stream, mesh.materials, sizeof(mesh.materials[0]));
    stream.Bytes(mesh.materials.data(), mesh.materials.size() * sizeof(mesh.materials[0]));
}

// Files from before version numbers begin with the count itself.
template <typename Stream>
void WalkHeader(Stream& stream, int32_t* count, int32_t* version) {
    stream.Words(count, 1);
    if (*count >= 0) {
        *version = kOldestVersion;
        return;
    }
    *count = -std::max(*count, -std::numeric_limits<int32_t>::max());
    stream.Words(version, 1);
}

template <typename T>
bool Store(const std::vector<T>& items, T*& array, int32_t& count) {
    return ReplaceItems(array, count, std::span<const T>(items));
}

bool AreFinite(const std::vector<Vector3>& points) {
    return std::ranges::all_of(points, [](const Vector3& p) { return std::isfinite(p.x + p.y + p.z); });
}

GeomMeshPtr MakeMesh(const MeshImage& image, const Vector3& offset) {
    GeomMeshPtr mesh(NewGeomMesh(image.groupCapacity / 32 * 32));  // as many as the elements have bits for
    int32_t groupBitCount = 0;
    if (!mesh || !Store(image.verts, mesh->verts, mesh->numbVerts) || !Store(image.sets, mesh->sets, mesh->numbSets) ||
        !Store(image.elems, mesh->elems, mesh->numbElems) || !Store(image.groupBits, mesh->groupBits, groupBitCount))
        return nullptr;
    for (Vector3& vertex : mesh->Vertices())
        for (int axis = 0; axis < 3; ++axis) vertex[axis] = Bounded(vertex[axis] + offset[axis], kLargestFileNumber);
    if (image.hasTexture) {
        GeomTexture* texture = mesh->texture = NewGeomTexture();
        if (!texture || !Store(image.tverts, texture->tverts, texture->numbTVerts) ||
            !Store(image.tsets, texture->tsets, texture->numbTSets) ||
            !Store(image.telems, texture->telems, texture->numbTElems))
            return nullptr;
    }

    std::vector<GeomMaterial> materials(image.materials.size());
    for (size_t i = 0; i < materials.size(); ++i)
        std::copy_n(image.materials[i].data(), sizeof(materials[i].name) - 1, materials[i].name);
    if (!Store(materials, mesh->materials, mesh->numbMaterials)) return nullptr;
    if (materials.empty() && GeomAddPreviewMaterial(mesh.get()) < 0) return nullptr;
    GeomValidateElements(mesh.get());
    GeomCompactMaterials(mesh.get());
    return mesh;
}

// The next mesh. Null when memory runs out, or, with the reader at fault, when the data is damaged.
GeomMeshPtr ReadGeomRecord(Reader& reader, int32_t version, const Vector3& offset, std::string* name) {
    MeshImage image;
    WalkMesh(reader, version, image);
    reader.ok = reader.ok && AreFinite(image.verts);
    if (!reader.ok) return nullptr;
    image.name.back() = 0;
    *name = image.name.data();
    return MakeMesh(image, offset);
}

template <typename T>
std::vector<T> Copied(const T* items, int32_t count) {
    return {items, items + count};
}

MeshImage ImageOf(const GeometryRecord& record) {
    const GeomMesh& mesh = *record.mesh;
    MeshImage image;
    image.groupCapacity = mesh.groupCapacity;
    std::copy_n(record.name.data(), std::min(record.name.size(), kWrittenNameLength), image.name.data());
    image.verts = Copied(mesh.verts, mesh.numbVerts);
    image.sets = Copied(mesh.sets, mesh.numbSets);
    image.elems = Copied(mesh.elems, mesh.numbElems);
    image.groupBits = Copied(mesh.groupBits, mesh.numbElems * mesh.GroupWords());
    if (const GeomTexture* texture = mesh.texture) {
        image.hasTexture = 1;
        image.tverts = Copied(texture->tverts, texture->numbTVerts);
        image.tsets = Copied(texture->tsets, texture->numbTSets);
        image.telems = Copied(texture->telems, texture->numbTElems);
    }
    for (const GeomMaterial& material : mesh.Materials())
        std::copy(std::begin(material.name), std::end(material.name), image.materials.emplace_back().data());
    return image;
}

}  // namespace

std::vector<GeometryRecord> ReadGeometryRecords(std::span<const uint8_t> data, const Vector3& offset,
                                                std::string* problem) {
    Reader reader(data);
    int32_t count = 0, version = 0;
    WalkHeader(reader, &count, &version);

    std::vector<GeometryRecord> records;
    for (int32_t i = 0; reader.ok && i < count; ++i) {
        GeometryRecord record;
        record.mesh = ReadGeomRecord(reader, version, offset, &record.name);
        if (!record.mesh && reader.ok) return {};
        if (reader.ok) records.push_back(std::move(record));
    }
    if (reader.ok) return records;
    if (problem)
        *problem = "The geometry is damaged in mesh " + std::to_string(records.size() + 1) + " of " +
                   std::to_string(count) + ".";
    return {};
}

std::vector<uint8_t> WriteGeometryRecords(std::span<const GeometryRecord> records) {
    Writer writer;
    const int32_t header[] = {-int32_t(records.size()), kVersion};
    writer.Words(header, 2);
    for (const GeometryRecord& record : records) {
        MeshImage image = ImageOf(record);
        WalkMesh(writer, kVersion, image);
    }
    return std::move(writer.data);
}

bool SwapGeometryRecords(std::span<uint8_t> data, bool fromBigEndian) {
    Swapper swapper(data, fromBigEndian);
    int32_t count = 0, version = 0;
    WalkHeader(swapper, &count, &version);
    for (int32_t i = 0; swapper.ok && i < count; ++i) {
        MeshImage image;
        WalkMesh(swapper, version, image);
    }
    return swapper.ok;
}
