// What an actor draws from: room for the deformed and transformed vertices of a mesh, its normals, and its edges, each
// knowing the edge of the neighbouring element. Built once for each mesh, then written in place at every update.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "tavex/base/math_types.h"
#include "tavex/scene/geometry/mesh_measures.h"

struct GeomMesh;
class TVLEdgeTable;

struct DisplayEdge {
    int32_t startVertex = 0;
    int32_t endVertex = 0;
    int32_t element = 0;
    int32_t oppositeIndex = -1;  // the neighbouring element's edge between the same vertices, -1 = none
    uint32_t marks = 0;          // visible-edge and silhouette marks of the scene
    DisplayEdge* next = nullptr;
    DisplayEdge* previous = nullptr;
    DisplayEdge* opposite = nullptr;
};

struct GeomDisplayMesh {
    DisplayEdge* edges = nullptr;
    int32_t numbEdges = 0;
    Vector3* positions = nullptr;   // deformed and transformed vertices
    Vector3* positions2 = nullptr;  // working space of the scene
    float* vertexValues = nullptr;  // w or depth of each projected vertex
    bool isProjected = false;       // positions are on the screen, before the division by w, and no longer in the world
    int32_t numbVerts = 0;
    int32_t numbElems = 0;
    Vector3* faceNormals = nullptr;  // of the transformed elements
    uint8_t* faceAway = nullptr;     // 1 where a transformed element turns away from the eye
    TextureBasis* elemBasis = nullptr;
    Vector3* elemNormals = nullptr;
    Vector3* vertexNormals = nullptr;
    TVLEdgeTable* edgeTable = nullptr;
    uint8_t* elemMarks = nullptr;

    std::span<DisplayEdge> Edges() const { return {edges, size_t(numbEdges)}; }
    std::span<Vector3> Positions() const { return {positions, size_t(numbVerts)}; }
};

// Also brings the facing bits of the mesh's elements up to date. Null when memory runs out.
GeomDisplayMesh* NewDisplayMesh(GeomMesh* mesh);
void DisposeDisplayMesh(GeomDisplayMesh* displayMesh);

struct GeomDisplayMeshDisposer {
    void operator()(GeomDisplayMesh* displayMesh) const { DisposeDisplayMesh(displayMesh); }
};
using GeomDisplayMeshPtr = std::unique_ptr<GeomDisplayMesh, GeomDisplayMeshDisposer>;

// The smallest and the largest z of the positions.
void DisplayMeshDepthRange(const GeomDisplayMesh* displayMesh, float* minimum, float* maximum);
