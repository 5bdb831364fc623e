#include "tavex/render/context/mesh_edges.h"

bool TVLEdgeTable::Init(int newVertexCount) {
    const auto step = uint32_t(newVertexCount);
    if (!faceWords.Init(0, 0, step, true) || !edges.Init(0, 0, step, true) || !links.Init(0, step, step, true) ||
        !edgeFaceValues.Init(0, 0, step, true) || !vertexHeads.Init(step, step, step, true))
        return false;
    std::fill(vertexHeads.begin(), vertexHeads.end(), -1);
    vertexCount = newVertexCount;
    faceCount = 0;
    return true;
}

bool TVLEdgeTable::AddFaceEdge(int vertexA, int vertexB, int face, int value) {
    faceCount = std::max(faceCount, face + 1);
    for (int32_t link = vertexHeads[vertexA]; link >= 0; link = links[link].next) {
        Edge& edge = edges[links[link].edge];
        if (edge.face1 != -1 || (edge.vertex0 != vertexB && edge.vertex1 != vertexB)) continue;
        edge.face1 = face;
        edgeFaceValues[links[link].edge].value1 = value;
        return true;
    }

    const auto newEdge = int32_t(edges.Count());
    if (!edges.Append({face, -1, vertexA, vertexB, 0}) || !edgeFaceValues.Append({value, -1})) return false;
    for (int vertex : {vertexA, vertexB}) {
        if (!links.Append({newEdge, vertexHeads[vertex]})) return false;
        vertexHeads[vertex] = int32_t(links.Count()) - 1;
    }
    return true;
}

bool TVLEdgeTable::Finish() {
    edgeFaceValues.Release();
    return faceWords.SetCount(faceCount) && faceWords.SetCapacity(faceWords.Count()) &&
           links.SetCapacity(links.Count()) && edges.SetCapacity(edges.Count()) &&
           vertexHeads.SetCapacity(vertexHeads.Count());
}
