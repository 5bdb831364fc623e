// The edges of a mesh, each once, with the one or two faces that share it: outlines lie where a face that looks towards
// the eye meets one that looks away. The table also draws the edges (edge_drawing.cpp).
#pragma once

#include <cstdint>

#include "tavex/base/math_types.h"
#include "tavex/base/vlcore/PublicAPI/grow_array.h"

class TVLRenderContext;

class TVLEdgeTable {
  public:
    struct Edge {
        int32_t face0 = 0;
        int32_t face1 = -1;  // -1 = a free border
        int32_t vertex0 = 0;
        int32_t vertex1 = 0;
        int32_t flags = 0;  // marks of whoever uses the table
    };
    // One entry of the list of edges that start or end at a vertex.
    struct Link {
        int32_t edge = 0;
        int32_t next = -1;
    };
    struct FaceValues {
        int32_t value0 = -1;
        int32_t value1 = -1;
    };

    // To fill: Init, AddFaceEdge for every side of every face, Finish. False when memory runs out.
    bool Init(int vertexCount);
    bool AddFaceEdge(int vertexA, int vertexB, int face, int value);
    bool Finish();

    // Calls the function with the index of every edge at a vertex.
    template <typename Function>
    void ForEachEdgeAt(int vertex, Function function) const {
        for (int32_t link = vertexHeads[vertex]; link >= 0; link = links[link].next) function(links[link].edge);
    }

    // Between two vertices of the mesh that the context transformed last.
    void DrawEdge(int vertexA, int vertexB);
    // Between points in eye space, cut off at the near plane, or, without clipping, between points on the screen.
    void DrawSegment(const Vector3* p0, const Vector3* p1, bool clip);

    CGrowArray<int32_t> faceWords;  // a word for each face, for whoever uses the table
    CGrowArray<Edge> edges;
    CGrowArray<int32_t> vertexHeads;  // the first link of each vertex, -1 = none
    CGrowArray<Link> links;
    CGrowArray<FaceValues> edgeFaceValues;  // what AddFaceEdge was given with each face of an edge, until Finish
    int32_t vertexCount = 0;
    int32_t faceCount = 0;

    // How the edges are drawn.
    Vector3 thickness = {1, 1, 1};
    Vector3 color = {};
    int32_t style = 2;  // 0 = a line of one pixel, others are thick
    TVLRenderContext* context = nullptr;
};
