// Shapes, and what belongs to their corners and edges.
#pragma once

#include <optional>

#include "plugins/fmt3dmf/mf3d/objects.h"

// Points or vectors, each on a line of its own.
template <size_t count>
struct MF3DPoints : MF3DObject {
    std::array<Vector3, count> points;

    void Fields(MF3DFormatOps& io) {
        io.NewLine();
        for (Vector3& point : points) io.Value(point), io.NewLine();
    }
};
using MF3DTriangle = MF3DPoints<3>;

// Boxes and round shapes: their axes and their origin, or nothing at all.
template <size_t count, bool hasRatio = false>
struct MF3DPrimitive : MF3DPoints<count> {
    bool hasData = false;
    float ratio = 0;

    void Fields(MF3DFormatOps& io) {
        if (io.IsReading()) hasData = !io.IsBodyFinished();
        if (!hasData) return;
        MF3DPoints<count>::Fields(io);
        if (hasRatio) io.Value(ratio), io.NewLine();
    }
};

template <uint32_t least>
struct MF3DVertexList : MF3DObject {
    MF3DArray<Vector3> vertices;

    void Fields(MF3DFormatOps& io) {
        io.NewLine();
        const uint32_t count = io.Count(vertices.size(), least, kMF3DTooFewVertices);
        io.Heading("nVertices");
        io.NumberedLines(vertices, count);
    }
};

struct MF3DMesh : MF3DVertexList<3> {
    uint32_t faceCount = 0, contourCount = 0;
    MF3DArray<int32_t> sizes;     // of faces, and below 0 of the holes in the face before
    MF3DArray<uint32_t> indices;  // of them all, one after the other

    void Fields(MF3DFormatOps& io);
};

struct MF3DMeshCorners : MF3DObject {
    struct Corner {
        uint32_t vertex = 0, faceCount = 0;
    };
    MF3DArray<Corner> corners;
    MF3DArray<uint32_t> faces;  // of them all, one after the other

    void Fields(MF3DFormatOps& io);
};

struct MF3DMeshEdges : MF3DObject {
    MF3DArray<std::array<uint32_t, 2>> edges;

    void Fields(MF3DFormatOps& io);
};

struct MF3DTriGrid : MF3DObject {
    uint32_t rows = 0, columns = 0;
    MF3DArray<Vector3> vertices;

    void Fields(MF3DFormatOps& io);
};

struct MF3DGeneralPolygon : MF3DObject {
    MF3DArray<MF3DArray<Vector3>> contours;

    void Fields(MF3DFormatOps& io);
};

struct MF3DMarker : MF3DObject {
    Vector3 location;
    uint32_t width = 0, height = 0, rowBytes = 0;
    int32_t xOffset = 0, yOffset = 0;
    MF3DArray<uint8_t> image;

    void Fields(MF3DFormatOps& io);
};

template <size_t dimensions>
struct MF3DNurbCurve : MF3DObject {
    uint32_t order = 0;
    MF3DArray<std::array<float, dimensions + 1>> points;  // with their weights
    MF3DArray<float> knots;

    void Fields(MF3DFormatOps& io) {
        if (dimensions == 3) io.NewLine();
        order = io.Count(order, 2, kMF3DOrderTooLow);
        io.Heading("order");
        const uint32_t count = io.Count(points.size(), 2, kMF3DTooFewPoints);
        io.Heading("nPoints");
        io.NumberedLines(points, count);
        io.Heading("knots");
        io.NumberedLines(knots, uint64_t(order) + count);
    }
};

struct MF3DNurbPatch : MF3DObject {
    uint32_t uOrder = 0, vOrder = 0, rows = 0, columns = 0;
    MF3DArray<std::array<float, 4>> points;
    MF3DArray<float> uKnots, vKnots;

    void Fields(MF3DFormatOps& io);
};
