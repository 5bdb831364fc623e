// Changes to the elements, groups and vertices of a mesh, for the grouping tool, imports and generated geometry.
// Groups and materials are given by their exact names; an unknown or empty name changes nothing.
#pragma once

#include <cstdint>

#include "tavex/base/math_types.h"
#include "tavex/scene/geometry/mesh.h"

// A new mesh of the elements of one group, which are in no group there. Null for an unknown group.
GeomMesh* GeomExtractGroup(const GeomMesh* mesh, const char* groupName);

// Drops vertices, or texture corners and vertices, that no element uses.
void GeomRemoveUnused(GeomMesh* mesh, bool vertices, bool texture);

// Makes a mesh of unknown origin safe: elements with missing vertices are removed, doubled corners joined, wrong
// texture corners dropped, wrong materials replaced by the first. Elements of which too little is left are hidden.
void GeomValidateElements(GeomMesh* mesh);

// Marks the visible elements that are in no group or in several.
void GeomClassifyGroupMembership(GeomMesh* mesh);

void GeomAddMaterialToGroup(GeomMesh* mesh, const char* materialName, const char* groupName);
void GeomAddGroupToGroup(GeomMesh* mesh, const char* sourceName, const char* targetName);
void GeomRemoveGroupFromGroup(GeomMesh* mesh, const char* sourceName, const char* targetName);
void GeomSetGroupMaterial(GeomMesh* mesh, const char* materialName, const char* groupName);
void GeomReverseGroup(GeomMesh* mesh, const char* groupName);

// Merges vertices at exactly the same place; those that are left are sorted. A cloth and its lining stay apart. False
// when memory runs out.
bool GeomWeldVertices(GeomMesh* mesh);

int GeomMaxElementSize(const GeomMesh* mesh);
void GeomReverseWinding(GeomMesh* mesh);
// Turns the elements whose corner order disagrees with the given normals, one normal index for each corner.
void GeomOrientToNormals(GeomMesh* mesh, bool clockwise, const Vector3* normals, const int32_t* normalIndices);

// The box of the texture coordinates, which always holds the unit square. False without any.
bool GeomTextureBounds(const GeomMesh* mesh, GeomTexVertex* minimum, GeomTexVertex* maximum);
void GeomFlipTextureCoords(GeomMesh* mesh, bool flipU, bool flipV);

// A triangle with corners and texture vertices of its own. It is a face: many programs pass over outlines in OBJ files.
// False when memory runs out.
bool GeomAddTriangle(GeomMesh* mesh, const Vector3 corners[3], const GeomTexVertex texCorners[3], int material);
// An element over new vertices.
bool GeomAddPolyline(GeomMesh* mesh, const Vector3* points, int count, GeomElementKind kind);
