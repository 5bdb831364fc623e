#include "plugins/fmt3ds/packed_mesh.h"

#include <cstring>

#include "macshim/memory/memory_manager.h"
#include "plugins/kit/suite_acquisition.h"

namespace {

constexpr int16_t kAllEdges = 7;

// Takes the arrays of the block one after the other.
class PackedBlock {
  public:
    explicit PackedBlock(Handle block) : next(*block), left(size_t(GetHandleSize(block))) {}

    template <typename Item>
    bool Take(int64_t count, std::vector<Item>& items) {
        if (count < 0 || size_t(count) > left / sizeof(Item)) return false;
        items.resize(size_t(count));
        const size_t bytes = items.size() * sizeof(Item);
        if (bytes) memcpy(static_cast<void*>(items.data()), next, bytes);
        next += bytes;
        left -= bytes;
        return true;
    }

  private:
    const char* next;
    size_t left;
};

// What the mesh has none of stays zero.
template <typename Item>
bool Resolve(const int32_t (&indices)[3], const std::vector<Item>& items, Item (&corners)[3]) {
    for (int i = 0; i < 3 && !items.empty(); ++i) {
        if (indices[i] < 0 || size_t(indices[i]) >= items.size()) return false;
        corners[i] = items[size_t(indices[i])];
    }
    return true;
}

}  // namespace

int32_t ReadPackedMesh(std::vector<ResolvedTriangle>& triangles) {
    Handle handle = nullptr;
    if (const int32_t result = gSuite3D->GetExportOption(&handle)) return result;
    if (!handle) return kPlugInBadParameter;

    PackedBlock block(handle);
    std::vector<PackedMesh> head;
    std::vector<PackedTriangle> packed;
    std::vector<Vector3> coordinates, normals;
    std::vector<GeomTexVertex> textureCoordinates;
    if (!block.Take(1, head) || !block.Take(head[0].triangles, packed) ||
        !block.Take(head[0].coordinates, coordinates) || !block.Take(head[0].normals, normals) ||
        !block.Take(head[0].textureCoordinates, textureCoordinates))
        return kPlugInBadParameter;

    int16_t objectOfRecord = 0;
    ObjectRecord record;
    for (const PackedTriangle& triangle : packed) {
        ResolvedTriangle& out = triangles.emplace_back();
        out.object = int16_t(triangle.objectAndEdges);
        out.edges = int16_t(triangle.objectAndEdges >> 29);
        if (!out.edges) out.edges = kAllEdges;
        if (!Resolve(triangle.coordinates, coordinates, out.coordinates) ||
            !Resolve(triangle.normals, normals, out.normals) ||
            !Resolve(triangle.textureCoordinates, textureCoordinates, out.textureCoordinates))
            return kPlugInBadParameter;
        if (out.object < 1) continue;
        if (out.object != std::exchange(objectOfRecord, out.object))
            if (const int32_t result = gSuite3D->GetObject(out.object, &record)) return result;
        out.photometry = record.photometry;
    }
    return kPlugInDone;
}
