// Bounds, normals and texture directions of meshes, simple moves, and cutting polygons into triangles.
//
// The normal functions run on every update of every actor, on a mesh whose verts pointer is turned to the deformed
// positions for the time of the call: they keep nothing between calls.
#pragma once

#include <cstdint>
#include <span>

#include "tavex/base/math_types.h"

struct GeomMesh;
struct GeomElement;

struct BoundingBox {
    Vector3 minimum, maximum;

    bool IsEmpty() const { return minimum.x > maximum.x; }
};

// The directions in which the texture coordinates u and v grow across an element or around a vertex.
struct TextureBasis {
    Vector3 u, v;
};

void InitBounds(BoundingBox* box);  // an empty box: minimum 1e24, maximum -1e24
void ExtendBounds(const Vector3* points, int count, BoundingBox* box);
// Bottom then top in z, each counter-clockwise from the minimum corner.
void BoundsCorners(Vector3 corners[8], const BoundingBox& box);

// Box and centre of all vertices: all zero without vertices.
void GeomBounds(const GeomMesh* mesh, Vector3* minimum, Vector3* maximum, Vector3* centre);
// Of the vertices of visible faces only; the box stays inverted when there is none.
void GeomFaceBounds(const GeomMesh* mesh, Vector3* minimum, Vector3* maximum, Vector3* centre);

void GeomNormalizeSize(GeomMesh* mesh);  // centred on the origin, largest extent 0.75
void GeomScale(GeomMesh* mesh, float factor);
void GeomTranslate(GeomMesh* mesh, float dx, float dy, float dz);
void GeomSetFloor(GeomMesh* mesh, float height);

// Copies the corner positions of an element; the points need room for its count.
const GeomElement* GeomElementPoints(const GeomMesh* mesh, int element, Vector3* points, int* count);

// The normal of a polygon by Newell's method: right also for corners that do not lie in one plane.
void NewellNormal(const Vector3* points, int count, Vector3* normal, bool normalize);

// One normal for each element; entries of lines and points stay as they are. The second form also sets or clears the
// elements' facing-away bits for an eye at (0, 0, 1.1).
void GeomElementNormals(const GeomMesh* mesh, Vector3* normals);
void GeomElementNormalsFacing(GeomMesh* mesh, Vector3* normals);

// Sums of the element normals around each vertex, of length 1, in a new array of the memory layer when none is given.
// Null when memory runs out.
Vector3* GeomVertexNormals(const GeomMesh* mesh, const Vector3* elementNormals, Vector3* vertexNormals);
// The same into a new array, and into the given vertex basis the averaged element bases. False without memory.
bool GeomVertexNormalsAndBasis(const GeomMesh* mesh, const Vector3* elementNormals, Vector3** vertexNormals,
                               const TextureBasis* elementBasis, TextureBasis* vertexBasis);
// A new array, one entry for each element; null without texture coordinates or memory.
TextureBasis* GeomTextureBasis(const GeomMesh* mesh);

// Hides every visible polygon of more than three corners and adds triangles in its place.
void GeomTriangulate(GeomMesh* mesh);
