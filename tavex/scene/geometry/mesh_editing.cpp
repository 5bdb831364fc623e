#include "tavex/scene/geometry/mesh_editing.h"

#include <compare>

#include "tavex/scene/geometry/mesh_arrays.h"
#include "tavex/scene/geometry/mesh_measures.h"

namespace {

// Calls the function with the index of every element of a group.
template <typename Function>
void ForEachInGroup(const GeomMesh* mesh, const char* groupName, Function function) {
    const int slot = GeomFindGroup(mesh, groupName);
    if (slot < 0) return;
    for (int i = 0; i < mesh->numbElems; ++i)
        if (mesh->IsInGroup(i, slot)) function(i);
}

void ReverseElement(GeomMesh* mesh, int element) {
    std::ranges::reverse(mesh->Corners(mesh->elems[element]));
    std::ranges::reverse(mesh->TexCorners(element));
}

// Keeps the items that are named by the indices, in their order, and renumbers the indices.
template <typename T>
void KeepUsedItems(T*& items, int32_t& count, std::span<int32_t> indices) {
    std::vector<int32_t> newIndex(count, -1);
    for (int32_t index : indices)
        if (index >= 0 && index < count) newIndex[index] = 0;
    std::vector<T> kept;
    for (int i = 0; i < count; ++i) {
        if (newIndex[i] < 0) continue;
        newIndex[i] = int32_t(kept.size());
        kept.push_back(items[i]);
    }
    const int32_t oldCount = count;
    if (!ReplaceItems(items, count, std::span<const T>(kept))) return;
    for (int32_t& index : indices)
        if (index >= 0 && index < oldCount) index = newIndex[index];
}

void RemoveUnusedTexture(GeomTexture* texture) {
    std::vector<int32_t> kept;
    for (GeomTexElement& range : std::span(texture->telems, size_t(texture->numbTElems))) {
        const int32_t* corners = texture->tsets + range.first;
        range.first = int32_t(kept.size());
        kept.insert(kept.end(), corners, corners + range.count);
    }
    if (!ReplaceItems(texture->tsets, texture->numbTSets, std::span<const int32_t>(kept))) return;
    KeepUsedItems(texture->tverts, texture->numbTVerts, {texture->tsets, size_t(texture->numbTSets)});
}

// A range that lies inside its table and names only existing items.
bool IsValidRange(int32_t first, int32_t count, std::span<const int32_t> table, int32_t itemCount) {
    if (first < 0 || count < 0 || first > int64_t(table.size()) - count) return false;
    return std::ranges::all_of(table.subspan(first, count), [=](int32_t i) { return i >= 0 && i < itemCount; });
}

// Elements without corners, or with one that does not exist. Whoever walks a mesh may then rely on both.
void RemoveStrayElements(GeomMesh* mesh) {
    const std::span<const int32_t> sets(mesh->sets, size_t(mesh->numbSets));
    int32_t kept = 0, keptTexElems = 0;
    for (int32_t i = 0; i < mesh->numbElems; ++i) {
        const GeomElement element = mesh->elems[i];
        if (element.count < 1 || !IsValidRange(element.first, element.count, sets, mesh->numbVerts)) continue;
        mesh->elems[kept] = element;
        std::ranges::copy(mesh->Groups(i), mesh->Groups(kept).begin());
        if (mesh->texture && i < mesh->texture->numbTElems)
            mesh->texture->telems[keptTexElems++] = mesh->texture->telems[i];
        ++kept;
    }
    if (kept == mesh->numbElems) return;
    int32_t groupBitCount = 0;
    ResizeItems(mesh->elems, mesh->numbElems, kept);
    ResizeItems(mesh->groupBits, groupBitCount, kept * mesh->GroupWords());
    if (mesh->texture && mesh->texture->telems)
        ResizeItems(mesh->texture->telems, mesh->texture->numbTElems, keptTexElems);
}

void DropStrayTextureCorners(GeomMesh* mesh) {
    GeomTexture* texture = mesh->texture;
    if (!texture) return;
    texture->numbTElems = std::min(texture->numbTElems, mesh->numbElems);
    const std::span<const int32_t> tsets(texture->tsets, size_t(texture->numbTSets));
    for (int i = 0; i < texture->numbTElems; ++i) {
        GeomTexElement& range = texture->telems[i];
        const bool valid =
            range.count == mesh->elems[i].count && IsValidRange(range.first, range.count, tsets, texture->numbTVerts);
        if (!valid) range = {};
    }
}

// Where the faces at each vertex look together; nowhere at lines and where no face has a surface. The elements need not
// be valid yet.
std::vector<Vector3> FacingOfVertices(const GeomMesh& mesh) {
    std::vector<Vector3> facing(size_t(mesh.numbVerts)), points;
    const std::span<const int32_t> sets(mesh.sets, size_t(mesh.numbSets));
    for (const GeomElement& element : mesh.Elements()) {
        if (!IsValidRange(element.first, element.count, sets, mesh.numbVerts)) continue;
        const std::span<const int32_t> corners = sets.subspan(element.first, element.count);
        points.clear();
        for (int32_t corner : corners) points.push_back(mesh.verts[corner]);
        Vector3 normal;
        NewellNormal(points.data(), int(points.size()), &normal, true);
        for (int32_t corner : corners) facing[corner] += normal;
    }
    for (Vector3& each : facing) each = Normalized(each);
    return facing;
}

// As a cloth and its lining do: what they shared would be black, as their normals cancel each other out.
bool LookApart(const Vector3& a, const Vector3& b) {
    constexpr float kOpposite = -0.7f;  // the cosine between the two
    return Dot(a, b) < kOpposite;
}

// A face of four with two corners in one is a triangle: so are those at the poles of spheres whose points were welded.
// What is left without a surface, or a length, is hidden.
void JoinDoubledCorners(GeomMesh* mesh, int index) {
    GeomElement& element = mesh->elems[index];
    const std::span<int32_t> corners = mesh->Corners(element), texCorners = mesh->TexCorners(index);
    size_t kept = 1;
    for (size_t i = 1; i < corners.size(); ++i) {
        if (corners[i] == corners[kept - 1]) continue;
        corners[kept] = corners[i];
        if (!texCorners.empty()) texCorners[kept] = texCorners[i];
        ++kept;
    }
    if (kept == corners.size()) return;
    element.count = int32_t(kept);
    if (!texCorners.empty()) mesh->texture->telems[index].count = element.count;
    if (element.count < (element.IsFace() ? 3 : 2)) element.elemFlags |= kElementHidden;
}

// By x, then y, then z; a total order also for numbers that are none.
std::strong_ordering ComparePlaces(const Vector3& a, const Vector3& b) {
    for (int axis = 0; axis < 3; ++axis) {
        const auto order = std::strong_order(a[axis] + 0.0f, b[axis] + 0.0f);
        if (order != 0) return order;
    }
    return std::strong_ordering::equal;
}

}  // namespace

GeomMesh* GeomExtractGroup(const GeomMesh* mesh, const char* groupName) {
    if (GeomFindGroup(mesh, groupName) < 0) return nullptr;
    GeomMeshPtr part(NewGeomMeshDefault());
    if (!part) return nullptr;
    if (mesh->texture) part->texture = NewGeomTexture();
    if (mesh->texture && (!part->texture || !ReplaceItems(part->texture->tverts, part->texture->numbTVerts,
                                                          std::span<const GeomTexVertex>(mesh->texture->tverts,
                                                                                         mesh->texture->numbTVerts))))
        return nullptr;
    if (!ReplaceItems(part->verts, part->numbVerts, std::span<const Vector3>(mesh->Vertices())) ||
        (mesh->materials &&
         !ReplaceItems(part->materials, part->numbMaterials, std::span<const GeomMaterial>(mesh->Materials()))))
        return nullptr;

    bool complete = true;
    ForEachInGroup(mesh, groupName, [&](int i) {
        const GeomElement& element = mesh->elems[i];
        const std::span<int32_t> texCorners = mesh->TexCorners(i);
        complete = complete &&
                   GeomAddElement(part.get(), mesh->sets + element.first, element.count, texCorners.data(),
                                  int(texCorners.size()), GeomElementKind(element.kind), nullptr, element.material);
    });
    if (!complete) return nullptr;
    GeomRemoveUnused(part.get(), true, true);
    return part.release();
}

void GeomRemoveUnused(GeomMesh* mesh, bool vertices, bool texture) {
    if (vertices) KeepUsedItems(mesh->verts, mesh->numbVerts, {mesh->sets, size_t(mesh->numbSets)});
    if (texture && mesh->texture) RemoveUnusedTexture(mesh->texture);
}

void GeomValidateElements(GeomMesh* mesh) {
    RemoveStrayElements(mesh);
    DropStrayTextureCorners(mesh);
    for (int i = 0; i < mesh->numbElems; ++i) {
        GeomElement& element = mesh->elems[i];
        if (element.material >= mesh->numbMaterials) element.material = 0;
        JoinDoubledCorners(mesh, i);
    }
}

void GeomClassifyGroupMembership(GeomMesh* mesh) {
    for (int i = 0; i < mesh->numbElems; ++i) {
        GeomElement& element = mesh->elems[i];
        element.elemFlags &= ~(kElementNoGroup | kElementManyGroups);
        if (element.IsHidden()) continue;
        int groupCount = 0;
        for (uint32_t word : mesh->Groups(i)) groupCount += std::popcount(word);
        if (groupCount != 1) element.elemFlags |= groupCount == 0 ? kElementNoGroup : kElementManyGroups;
    }
}

void GeomAddMaterialToGroup(GeomMesh* mesh, const char* materialName, const char* groupName) {
    const int slot = GeomFindGroup(mesh, groupName);
    if (slot < 0 || !materialName) return;
    for (int i = 0; i < mesh->numbElems; ++i) {
        const int material = mesh->elems[i].material;
        if (material < mesh->numbMaterials && std::strcmp(mesh->materials[material].name, materialName) == 0)
            mesh->Groups(i)[slot / 32] |= 1u << (slot % 32);
    }
}

void GeomAddGroupToGroup(GeomMesh* mesh, const char* sourceName, const char* targetName) {
    const int target = GeomFindGroup(mesh, targetName);
    if (target < 0) return;
    ForEachInGroup(mesh, sourceName, [=](int i) { mesh->Groups(i)[target / 32] |= 1u << (target % 32); });
}

void GeomRemoveGroupFromGroup(GeomMesh* mesh, const char* sourceName, const char* targetName) {
    const int target = GeomFindGroup(mesh, targetName);
    if (target < 0) return;
    ForEachInGroup(mesh, sourceName, [=](int i) { mesh->Groups(i)[target / 32] &= ~(1u << (target % 32)); });
}

void GeomSetGroupMaterial(GeomMesh* mesh, const char* materialName, const char* groupName) {
    if (!materialName) return;
    const auto materials = mesh->Materials().first(std::min(mesh->numbMaterials, 256));
    const auto found = std::ranges::find_if(
        materials, [=](const GeomMaterial& material) { return std::strcmp(material.name, materialName) == 0; });
    if (found == materials.end()) return;
    ForEachInGroup(mesh, groupName, [&](int i) { mesh->elems[i].material = uint8_t(found - materials.begin()); });
}

void GeomReverseGroup(GeomMesh* mesh, const char* groupName) {
    ForEachInGroup(mesh, groupName, [=](int i) { ReverseElement(mesh, i); });
}

bool GeomWeldVertices(GeomMesh* mesh) {
    const std::span<Vector3> verts = mesh->Vertices();
    const std::vector<Vector3> facing = FacingOfVertices(*mesh);
    std::vector<int32_t> order(verts.size());
    for (size_t i = 0; i < order.size(); ++i) order[i] = int32_t(i);
    std::ranges::sort(order, [&](int a, int b) { return ComparePlaces(verts[a], verts[b]) < 0; });

    std::vector<int32_t> newIndex(verts.size());
    std::vector<Vector3> merged, mergedFacing;
    merged.reserve(verts.size());
    size_t firstHere = 0;  // of the merged vertices at one place
    for (int32_t vertex : order) {
        if (merged.empty() || ComparePlaces(merged.back(), verts[vertex]) != 0) firstHere = merged.size();
        const auto same = std::find_if(mergedFacing.begin() + firstHere, mergedFacing.end(),
                                       [&](const Vector3& each) { return !LookApart(each, facing[vertex]); });
        newIndex[vertex] = int32_t(same - mergedFacing.begin());
        if (same != mergedFacing.end()) continue;
        merged.push_back(verts[vertex]);
        mergedFacing.push_back(facing[vertex]);
    }

    // The block of a plug-in can't be resized here: it keeps its length and is used up to the new count.
    std::ranges::copy(merged, mesh->verts);
    if (mesh->flags & kMeshBlockSuiteVerts) {
        mesh->numbVerts = int32_t(merged.size());
    } else if (!ResizeItems(mesh->verts, mesh->numbVerts, int(merged.size()))) {
        return false;
    }
    for (int32_t& vertex : std::span(mesh->sets, size_t(mesh->numbSets)))
        if (vertex >= 0 && size_t(vertex) < newIndex.size()) vertex = newIndex[vertex];
    return true;
}

int GeomMaxElementSize(const GeomMesh* mesh) {
    int largest = 0;
    for (const GeomElement& element : mesh->Elements()) largest = std::max(largest, element.count);
    return largest;
}

void GeomReverseWinding(GeomMesh* mesh) {
    for (int i = 0; i < mesh->numbElems; ++i) ReverseElement(mesh, i);
}

void GeomOrientToNormals(GeomMesh* mesh, bool clockwise, const Vector3* normals, const int32_t* normalIndices) {
    if (!normals || !normalIndices) return;
    for (int i = 0; i < mesh->numbElems; ++i) {
        const GeomElement& element = mesh->elems[i];
        if (element.count < 3) continue;
        const int32_t* corners = mesh->sets + element.first;
        const int32_t* cornerNormals = normalIndices + element.first;
        const Vector3 &c0 = mesh->verts[corners[0]], &c1 = mesh->verts[corners[1]], &c2 = mesh->verts[corners[2]];
        const Vector3 given = normals[cornerNormals[0]] + normals[cornerNormals[1]] + normals[cornerNormals[2]];
        const Vector3 own = clockwise ? Cross(c1 - c2, c0 - c2) : Cross(c1 - c0, c2 - c0);
        if (Dot(own, given) < 0) ReverseElement(mesh, i);
    }
}

bool GeomTextureBounds(const GeomMesh* mesh, GeomTexVertex* minimum, GeomTexVertex* maximum) {
    if (!mesh->texture) return false;
    *minimum = {0, 0};
    *maximum = {1, 1};
    for (const GeomTexVertex& vertex : std::span(mesh->texture->tverts, size_t(mesh->texture->numbTVerts))) {
        *minimum = {std::min(minimum->u, vertex.u), std::min(minimum->v, vertex.v)};
        *maximum = {std::max(maximum->u, vertex.u), std::max(maximum->v, vertex.v)};
    }
    return true;
}

void GeomFlipTextureCoords(GeomMesh* mesh, bool flipU, bool flipV) {
    GeomTexVertex minimum, maximum;
    if (!GeomTextureBounds(mesh, &minimum, &maximum)) return;
    for (GeomTexVertex& vertex : std::span(mesh->texture->tverts, size_t(mesh->texture->numbTVerts))) {
        if (flipU) vertex.u = minimum.u + maximum.u - vertex.u;
        if (flipV) vertex.v = minimum.v + maximum.v - vertex.v;
    }
}

bool GeomAddTriangle(GeomMesh* mesh, const Vector3 corners[3], const GeomTexVertex texCorners[3], int material) {
    if (!mesh->texture && !(mesh->texture = NewGeomTexture())) return false;
    GeomTexture* texture = mesh->texture;
    const int32_t v = mesh->numbVerts, t = texture->numbTVerts;
    const int32_t vertices[] = {v, v + 1, v + 2}, texVertices[] = {t, t + 1, t + 2};
    return AppendItems(mesh->verts, mesh->numbVerts, corners, 3) &&
           AppendItems(texture->tverts, texture->numbTVerts, texCorners, 3) &&
           GeomAddElement(mesh, vertices, 3, texVertices, 3, kFaceElement, nullptr, material);
}

bool GeomAddPolyline(GeomMesh* mesh, const Vector3* points, int count, GeomElementKind kind) {
    std::vector<int32_t> vertices(count);
    for (int i = 0; i < count; ++i) vertices[i] = mesh->numbVerts + i;
    return AppendItems(mesh->verts, mesh->numbVerts, points, count) &&
           GeomAddElement(mesh, vertices.data(), count, nullptr, 0, kind, nullptr, 0);
}
