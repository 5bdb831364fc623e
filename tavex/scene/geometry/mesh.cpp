#include "tavex/scene/geometry/mesh.h"

#include <cctype>
#include <string>

#include "tavex/scene/geometry/material.h"
#include "tavex/scene/geometry/mesh_arrays.h"

namespace {

constexpr int RoundedUpTo32(int count) {
    return (count + 31) / 32 * 32;
}

// A group name as the table keeps it: without white space, cut to its room.
GeomGroupName StoredGroupName(const char* name) {
    GeomGroupName stored;
    size_t length = 0;
    for (; *name && length < sizeof(stored.text) - 1; ++name)
        if (!std::isspace(uint8_t(*name))) stored.text[length++] = *name;
    return stored;
}

template <typename T>
bool CopyItems(T*& array, int32_t& count, const T* source, int sourceCount) {
    return ReplaceItems(array, count, std::span<const T>(source, size_t(sourceCount)));
}

MaterialRecord* NewMaterialCopy(const MaterialRecord* source) {
    auto* copy = new MaterialRecord;
    if (source) CopyMaterial(copy, *source);
    return copy;
}

}  // namespace

void CopyMaterial(MaterialRecord* destination, const MaterialRecord& source) {
    MaterialRecord* next = destination->next;
    *destination = source;
    destination->next = next;
}

GeomMesh* NewGeomMesh(int groupCount) {
    GeomMeshPtr mesh(new GeomMesh);
    mesh->groupCapacity = RoundedUpTo32(std::max(groupCount, 0));
    mesh->verts = NewArrayOf<Vector3>(0);
    mesh->sets = NewArrayOf<int32_t>(0);
    mesh->elems = NewArrayOf<GeomElement>(0);
    mesh->groupBits = NewArrayOf<uint32_t>(0);
    mesh->groupNames = NewArrayOfZeroed<GeomGroupName>(mesh->groupCapacity);
    const bool complete = mesh->verts && mesh->sets && mesh->elems && mesh->groupBits && mesh->groupNames;
    return complete ? mesh.release() : nullptr;
}

GeomMesh* NewGeomMeshDefault() {
    return NewGeomMesh(32);
}

GeomTexture* NewGeomTexture() {
    auto* texture = new GeomTexture;
    texture->tverts = NewArrayOf<GeomTexVertex>(0);
    texture->tsets = NewArrayOf<int32_t>(0);
    texture->telems = NewArrayOf<GeomTexElement>(0);
    if (texture->tverts && texture->tsets && texture->telems) return texture;

    GeomMesh owner;
    owner.texture = texture;
    DisposeGeomTexture(&owner);
    return nullptr;
}

void DisposeGeomTexture(GeomMesh* mesh) {
    if (!mesh->texture) return;
    FreeArray(mesh->texture->tverts);
    FreeArray(mesh->texture->tsets);
    FreeArray(mesh->texture->telems);
    delete mesh->texture;
    mesh->texture = nullptr;
}

void DisposeGeomMesh(GeomMesh* mesh) {
    if (!mesh) return;
    DisposeGeomTexture(mesh);
    FreeArray(mesh->materials);
    FreeArray(mesh->verts);
    FreeArray(mesh->elems);
    FreeArray(mesh->sets);
    FreeArray(mesh->groupBits);
    FreeArray(mesh->groupNames);
    delete mesh;
}

GeomMesh* CopyGeomMesh(const GeomMesh* mesh) {
    if (!mesh) return nullptr;
    GeomMeshPtr copy(NewGeomMesh(mesh->groupCapacity));
    int32_t groupBitCount = 0;
    if (!copy || !CopyItems(copy->verts, copy->numbVerts, mesh->verts, mesh->numbVerts) ||
        !CopyItems(copy->sets, copy->numbSets, mesh->sets, mesh->numbSets) ||
        !CopyItems(copy->elems, copy->numbElems, mesh->elems, mesh->numbElems) ||
        !CopyItems(copy->groupBits, groupBitCount, mesh->groupBits, mesh->numbElems * mesh->GroupWords()))
        return nullptr;
    std::copy_n(mesh->groupNames, mesh->groupCapacity, copy->groupNames);

    if (const GeomTexture* texture = mesh->texture) {
        GeomTexture* copied = copy->texture = NewGeomTexture();
        if (!copied || !CopyItems(copied->tverts, copied->numbTVerts, texture->tverts, texture->numbTVerts) ||
            !CopyItems(copied->tsets, copied->numbTSets, texture->tsets, texture->numbTSets) ||
            !CopyItems(copied->telems, copied->numbTElems, texture->telems, texture->numbTElems))
            return nullptr;
    }
    if (mesh->materials && !CopyItems(copy->materials, copy->numbMaterials, mesh->materials, mesh->numbMaterials))
        return nullptr;
    for (GeomMaterial& material : copy->Materials()) material.material = material.presetMaterial = nullptr;
    return copy.release();
}

GeomMesh* CopyGeomMeshWithMaterials(const GeomMesh* mesh) {
    GeomMesh* copy = CopyGeomMesh(mesh);
    if (!copy) return nullptr;
    for (int i = 0; i < copy->numbMaterials; ++i) {
        copy->materials[i].material = NewMaterialCopy(mesh->materials[i].material);
        copy->materials[i].presetMaterial = NewMaterialCopy(mesh->materials[i].presetMaterial);
    }
    return copy;
}

void GeomClear(GeomMesh* mesh) {
    DisposeGeomTexture(mesh);
    mesh->verts = ArrayClear(mesh->verts);
    mesh->sets = ArrayClear(mesh->sets);
    mesh->elems = ArrayClear(mesh->elems);
    mesh->groupBits = ArrayClear(mesh->groupBits);
    mesh->materials = ArrayClear(mesh->materials);
    mesh->numbVerts = mesh->numbSets = mesh->numbElems = mesh->numbMaterials = 0;
    std::fill_n(mesh->groupNames, mesh->groupCapacity, GeomGroupName());
}

bool GeomAddElement(GeomMesh* mesh, const int32_t* vertexIndices, int vertexCount, const int32_t* textureIndices,
                    int textureCount, GeomElementKind kind, const uint32_t* groupWords, int material) {
    GeomElement element;
    element.first = mesh->numbSets;
    element.count = vertexCount;
    element.kind = kind;
    element.material = uint8_t(material);

    const std::vector<uint32_t> noGroups(groupWords ? 0 : mesh->GroupWords());
    int32_t groupBitCount = ArrayCount(mesh->groupBits);
    if (!AppendItems(mesh->sets, mesh->numbSets, vertexIndices, vertexCount) ||
        !AppendItems(mesh->groupBits, groupBitCount, groupWords ? groupWords : noGroups.data(), mesh->GroupWords()) ||
        !AppendItems(mesh->elems, mesh->numbElems, &element, 1))
        return false;

    GeomTexture* texture = mesh->texture;
    if (!texture) return true;
    // Elements from before the mesh had texture coordinates have none, and keep the two tables parallel.
    while (texture->numbTElems < mesh->numbElems - 1) {
        const GeomTexElement none;
        if (!AppendItems(texture->telems, texture->numbTElems, &none, 1)) return false;
    }
    const GeomTexElement range = {texture->numbTSets, textureIndices && textureCount == vertexCount ? vertexCount : 0};
    return AppendItems(texture->tsets, texture->numbTSets, textureIndices, range.count) &&
           AppendItems(texture->telems, texture->numbTElems, &range, 1);
}

bool GeomSetGroupCapacity(GeomMesh* mesh, int capacity) {
    if (capacity <= mesh->groupCapacity) return true;
    const int oldWords = mesh->GroupWords(), newWords = RoundedUpTo32(capacity) / 32;
    uint32_t* newBits = NewArrayOfZeroed<uint32_t>(mesh->numbElems * newWords);
    if (!newBits) return false;
    int32_t newCapacity = mesh->groupCapacity;
    if (!ResizeItems(mesh->groupNames, newCapacity, newWords * 32)) {
        FreeArray(newBits);
        return false;
    }

    std::fill(mesh->groupNames + mesh->groupCapacity, mesh->groupNames + newCapacity, GeomGroupName());
    for (int i = 0; i < mesh->numbElems; ++i)
        std::copy_n(mesh->groupBits + size_t(i) * oldWords, oldWords, newBits + size_t(i) * newWords);
    FreeArray(mesh->groupBits);
    mesh->groupBits = newBits;
    mesh->groupCapacity = newCapacity;
    return true;
}

int GeomFindGroup(const GeomMesh* mesh, const char* name) {
    if (!mesh || !name || !*name) return -1;
    for (int slot = 0; slot < mesh->groupCapacity; ++slot)
        if (std::strcmp(mesh->groupNames[slot].text, name) == 0) return slot;
    return -1;
}

uint32_t GeomFindGroupBit(const GeomMesh* mesh, const char* name, int* wordIndex) {
    const int slot = GeomFindGroup(mesh, name);
    *wordIndex = slot < 0 ? 0 : slot / 32;
    return slot < 0 ? 0 : 1u << (slot % 32);
}

uint32_t GeomGroupBit(GeomMesh* mesh, const char* name, int* wordIndex) {
    *wordIndex = 0;
    if (!mesh || !name || !*name) return 0;
    const GeomGroupName stored = StoredGroupName(name);
    if (!stored.text[0]) return 0;

    int slot = GeomFindGroup(mesh, stored.text);
    if (slot < 0) {
        slot = 0;
        while (slot < mesh->groupCapacity && mesh->groupNames[slot].text[0]) ++slot;
        if (slot == mesh->groupCapacity && !GeomSetGroupCapacity(mesh, slot + 32)) return 0;
        mesh->groupNames[slot] = stored;
        // Geometry records keep memberships without names: the new group must not inherit them.
        for (int i = 0; i < mesh->numbElems; ++i) mesh->Groups(i)[slot / 32] &= ~(1u << (slot % 32));
    }
    *wordIndex = slot / 32;
    return 1u << (slot % 32);
}

void GeomAddElementToGroup(GeomMesh* mesh, const char* groupName, int element) {
    int wordIndex = 0;
    const uint32_t bit = GeomGroupBit(mesh, groupName, &wordIndex);
    if (bit) mesh->Groups(element)[wordIndex] |= bit;
}

int GeomAddMaterial(GeomMesh* mesh, const char* name) {
    GeomMaterial material;
    std::strncpy(material.name, name, sizeof(material.name) - 1);
    for (int i = 0; i < mesh->numbMaterials; ++i)
        if (std::strcmp(mesh->materials[i].name, material.name) == 0) return i;

    if (!mesh->materials) mesh->materials = NewArrayOf<GeomMaterial>(0);
    if (!mesh->materials || !AppendItems(mesh->materials, mesh->numbMaterials, &material, 1)) return -1;
    return mesh->numbMaterials - 1;
}

int GeomAddPreviewMaterial(GeomMesh* mesh) {
    return GeomAddMaterial(mesh, "Preview");
}

void GeomCompactMaterials(GeomMesh* mesh) {
    if (!mesh || mesh->numbMaterials <= 0) return;
    std::array<bool, 256> used = {};
    for (const GeomElement& element : mesh->Elements()) used[element.material] = true;

    std::array<uint8_t, 256> newIndex = {};
    int kept = 0;
    for (int i = 0; i < std::min(mesh->numbMaterials, 256); ++i) {
        if (!used[i]) continue;
        newIndex[i] = uint8_t(kept);
        mesh->materials[kept++] = mesh->materials[i];
    }
    ResizeItems(mesh->materials, mesh->numbMaterials, kept);
    for (GeomElement& element : mesh->Elements()) element.material = newIndex[element.material];
}
