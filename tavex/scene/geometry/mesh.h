// The polygon mesh of the system: every body part, prop and imported model is a GeomMesh.
//
// The arrays are arrays of the memory layer (tavex/base/arrays.h); the counts beside them always agree. Whoever makes
// a mesh disposes it; meshes that come from the geometry cache go back there instead.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "tavex/base/math_types.h"

struct MaterialRecord;

enum GeomElementKind : uint8_t {
    kOutlineElement = 0,  // a closed polygon drawn as a face
    kLineElement = 1,     // an open polyline
    kFaceElement = 2,
    kPointElement = 3,
};

enum GeomElementFlag : uint32_t {
    kElementHidden = 1,       // takes no part in drawing, bounds and export
    kElementFacesAway = 2,    // turned away from the eye
    kElementNoGroup = 8,      // set by GeomClassifyGroupMembership
    kElementManyGroups = 16,  // set by GeomClassifyGroupMembership
};

struct GeomElement {
    int32_t first = 0;  // index of the first corner in GeomMesh::sets
    int32_t count = 0;  // number of corners
    uint32_t elemFlags = 0;
    uint8_t kind = kOutlineElement;
    uint8_t material = 0;  // index into GeomMesh::materials

    bool IsHidden() const { return elemFlags & kElementHidden; }
    bool IsFace() const { return kind == kOutlineElement || kind == kFaceElement; }
};

struct GeomTexVertex {
    float u = 0, v = 0;
};

// The texture corners of one element: a range of GeomTexture::tsets, empty for an element without texture coordinates.
struct GeomTexElement {
    int32_t first = 0;
    int32_t count = 0;
};

struct GeomTexture {
    GeomTexVertex* tverts = nullptr;
    int32_t numbTVerts = 0;
    int32_t* tsets = nullptr;
    int32_t numbTSets = 0;
    GeomTexElement* telems = nullptr;  // parallel to the mesh's elements, but may end earlier
    int32_t numbTElems = 0;
};

// A material name used by the elements, with the scene's records of that name (null until the scene binds them).
struct GeomMaterial {
    char name[32] = {};
    MaterialRecord* material = nullptr;
    MaterialRecord* presetMaterial = nullptr;
};

struct GeomGroupName {
    char text[16] = {};  // no white space; empty in a free slot
};

enum GeomMeshFlag : uint32_t {
    kMeshMarked = 1,          // the actor is marked: writers of marked items take this mesh
    kMeshBlockSuiteVerts = 2  // the verts array belongs to the block suite of a plug-in
};

struct GeomMesh {
    Vector3* verts = nullptr;
    int32_t numbVerts = 0;
    int32_t* sets = nullptr;  // vertex indices of all elements, element after element
    int32_t numbSets = 0;
    GeomElement* elems = nullptr;
    int32_t numbElems = 0;
    GeomTexture* texture = nullptr;
    int32_t numbMaterials = 0;
    GeomMaterial* materials = nullptr;
    int32_t groupCapacity = 0;  // slots in groupNames, a multiple of 32
    GeomGroupName* groupNames = nullptr;
    uint32_t* groupBits = nullptr;  // GroupWords() words for each element; bit b of word w is group slot 32 w + b
    uint32_t flags = 0;

    int GroupWords() const { return groupCapacity / 32; }

    std::span<Vector3> Vertices() const { return {verts, size_t(numbVerts)}; }
    std::span<GeomElement> Elements() const { return {elems, size_t(numbElems)}; }
    std::span<GeomMaterial> Materials() const { return {materials, size_t(numbMaterials)}; }
    std::span<int32_t> Corners(const GeomElement& element) const {
        return {sets + element.first, size_t(element.count)};
    }
    std::span<uint32_t> Groups(int element) const {
        return {groupBits + size_t(element) * GroupWords(), size_t(GroupWords())};
    }
    // The texture corners of an element: as many as it has corners, or none.
    std::span<int32_t> TexCorners(int element) const {
        if (!texture || element >= texture->numbTElems) return {};
        const GeomTexElement& range = texture->telems[element];
        return {texture->tsets + range.first, size_t(range.count)};
    }
    bool IsInGroup(int element, int slot) const { return Groups(element)[slot / 32] >> (slot % 32) & 1; }
};

// Null when memory runs out, as for every function here that makes something.
GeomMesh* NewGeomMesh(int groupCount);
GeomMesh* NewGeomMeshDefault();
GeomTexture* NewGeomTexture();
void DisposeGeomMesh(GeomMesh* mesh);
void DisposeGeomTexture(GeomMesh* mesh);

struct GeomMeshDisposer {
    void operator()(GeomMesh* mesh) const { DisposeGeomMesh(mesh); }
};
using GeomMeshPtr = std::unique_ptr<GeomMesh, GeomMeshDisposer>;

// A copy of everything but the links to the scene's material records.
GeomMesh* CopyGeomMesh(const GeomMesh* mesh);
// The same with two new material records for each material. They belong to the caller, who chains them into the
// material lists of the new actor.
GeomMesh* CopyGeomMeshWithMaterials(const GeomMesh* mesh);
void GeomClear(GeomMesh* mesh);

// Appends an element. The indices are stored as they are given: GeomValidateElements checks a whole mesh.
// Without texture indices the element gets no texture coordinates; without group words it is in no group.
bool GeomAddElement(GeomMesh* mesh, const int32_t* vertexIndices, int vertexCount, const int32_t* textureIndices,
                    int textureCount, GeomElementKind kind, const uint32_t* groupWords, int material);

// Groups. Names are compared exactly; white space is left out and the first 15 characters count.
bool GeomSetGroupCapacity(GeomMesh* mesh, int capacity);
uint32_t GeomGroupBit(GeomMesh* mesh, const char* name, int* wordIndex);  // adds the group when absent
int GeomFindGroup(const GeomMesh* mesh, const char* name);                // slot, or -1
uint32_t GeomFindGroupBit(const GeomMesh* mesh, const char* name, int* wordIndex);
void GeomAddElementToGroup(GeomMesh* mesh, const char* groupName, int element);

// Materials. An element can name the first 256 of a mesh.
int GeomAddMaterial(GeomMesh* mesh, const char* name);  // index of the new or present one, -1 without memory
int GeomAddPreviewMaterial(GeomMesh* mesh);
void GeomCompactMaterials(GeomMesh* mesh);
