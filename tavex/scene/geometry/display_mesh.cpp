#include "tavex/scene/geometry/display_mesh.h"

#include "tavex/base/arrays.h"
#include "tavex/render/context/mesh_edges.h"
#include "tavex/scene/geometry/mesh.h"

namespace {

int EdgeCount(const GeomElement& element) {
    if (element.kind == kPointElement || element.count < 2) return 0;
    return element.IsFace() ? element.count : element.count - 1;
}

// One edge for each side of each element, in a chain.
void FillEdges(GeomDisplayMesh* displayMesh, const GeomMesh* mesh) {
    DisplayEdge* edge = displayMesh->edges;
    for (int i = 0; i < mesh->numbElems; ++i) {
        const std::span<int32_t> corners = mesh->Corners(mesh->elems[i]);
        for (int side = 0; side < EdgeCount(mesh->elems[i]); ++side, ++edge) {
            *edge = {.startVertex = corners[side], .endVertex = corners[(side + 1) % corners.size()], .element = i};
            if (edge == displayMesh->edges) continue;
            edge->previous = edge - 1;
            edge[-1].next = edge;
        }
    }
}

bool LinkOppositeEdges(GeomDisplayMesh* displayMesh) {
    TVLEdgeTable& table = *displayMesh->edgeTable;
    if (!table.Init(displayMesh->numbVerts)) return false;
    for (int i = 0; i < displayMesh->numbEdges; ++i) {
        const DisplayEdge& edge = displayMesh->edges[i];
        if (!table.AddFaceEdge(edge.startVertex, edge.endVertex, edge.element, i)) return false;
    }
    for (const TVLEdgeTable::FaceValues& pair : table.edgeFaceValues) {
        if (pair.value1 < 0) continue;
        DisplayEdge &a = displayMesh->edges[pair.value0], &b = displayMesh->edges[pair.value1];
        a.opposite = &b;
        a.oppositeIndex = pair.value1;
        b.opposite = &a;
        b.oppositeIndex = pair.value0;
    }
    return table.Finish();
}

}  // namespace

GeomDisplayMesh* NewDisplayMesh(GeomMesh* mesh) {
    GeomDisplayMeshPtr built(new GeomDisplayMesh);
    GeomDisplayMesh& made = *built;
    made.numbVerts = mesh->numbVerts;
    made.numbElems = mesh->numbElems;
    for (const GeomElement& element : mesh->Elements()) made.numbEdges += EdgeCount(element);

    made.edges = NewArrayOf<DisplayEdge>(made.numbEdges);
    made.positions = NewArrayOf<Vector3>(made.numbVerts);
    made.positions2 = NewArrayOf<Vector3>(made.numbVerts);
    made.vertexValues = NewArrayOfZeroed<float>(made.numbVerts);
    made.faceNormals = NewArrayOfZeroed<Vector3>(made.numbElems);
    made.faceAway = NewArrayOfZeroed<uint8_t>(made.numbElems);
    made.elemNormals = NewArrayOfZeroed<Vector3>(made.numbElems);
    made.elemMarks = NewArrayOfZeroed<uint8_t>(made.numbElems);
    made.edgeTable = new TVLEdgeTable;
    if (!made.edges || !made.positions || !made.positions2 || !made.vertexValues || !made.faceNormals ||
        !made.faceAway || !made.elemNormals || !made.elemMarks)
        return nullptr;

    std::copy_n(mesh->verts, made.numbVerts, made.positions);
    std::copy_n(mesh->verts, made.numbVerts, made.positions2);
    FillEdges(&made, mesh);
    GeomElementNormalsFacing(mesh, made.elemNormals);
    made.vertexNormals = GeomVertexNormals(mesh, made.elemNormals, nullptr);
    if (!made.vertexNormals) return nullptr;
    if (!LinkOppositeEdges(&made)) {
        gMemoryFailed = true;
        return nullptr;
    }
    return built.release();
}

void DisposeDisplayMesh(GeomDisplayMesh* displayMesh) {
    if (!displayMesh) return;
    FreeArray(displayMesh->edges);
    FreeArray(displayMesh->positions);
    FreeArray(displayMesh->positions2);
    FreeArray(displayMesh->vertexValues);
    FreeArray(displayMesh->faceNormals);
    FreeArray(displayMesh->faceAway);
    FreeArray(displayMesh->elemBasis);
    FreeArray(displayMesh->elemNormals);
    FreeArray(displayMesh->vertexNormals);
    FreeArray(displayMesh->elemMarks);
    delete displayMesh->edgeTable;
    delete displayMesh;
}

void DisplayMeshDepthRange(const GeomDisplayMesh* displayMesh, float* minimum, float* maximum) {
    *minimum = 1000000;
    *maximum = -1000000;
    for (const Vector3& position : displayMesh->Positions()) {
        *minimum = std::min(*minimum, position.z);
        *maximum = std::max(*maximum, position.z);
    }
}
