#include "plugins/fmt3dmf/mf3d/geometry_objects.h"

#include <cstdlib>

void MF3DMesh::Fields(MF3DFormatOps& io) {
    MF3DVertexList::Fields(io);
    io.Value(faceCount);
    io.Heading("nFaces");
    io.Value(contourCount);
    io.Heading("nContours");
    for (size_t i = 0, first = 0; i < uint64_t(faceCount) + contourCount; ++i) {
        int32_t& size = io.ItemAt(sizes, i);
        size = int32_t(io.Count(uint32_t(size)));
        const auto count = uint64_t(std::abs(int64_t(size)));
        Require(count >= 3, kMF3DTooFewVertices);
        io.Row(indices, count, first);
        io.IndexComment(i);
        first += count;
    }
}

void MF3DMeshCorners::Fields(MF3DFormatOps& io) {
    io.NewLine();
    const uint32_t count = io.Count(corners.size(), 1, kMF3DNoCorners);
    io.Heading("nCorners");
    for (size_t i = 0, first = 0; i < count; ++i) {
        Corner& corner = io.ItemAt(corners, i);
        io.Value(corner.vertex);
        corner.faceCount = io.Count(corner.faceCount, 1, kMF3DCornerWithoutFaces);
        io.Row(faces, corner.faceCount, first);
        io.IndexComment(i);
        first += corner.faceCount;
    }
}

void MF3DMeshEdges::Fields(MF3DFormatOps& io) {
    io.NewLine();
    const uint32_t count = io.Count(edges.size(), 1, kMF3DNoEdges);
    io.Heading("nEdges");
    io.NumberedLines(edges, count);
}

void MF3DTriGrid::Fields(MF3DFormatOps& io) {
    io.Heading("numRows");
    rows = io.Count(rows, 2, kMF3DTooFewVertices);
    columns = io.Count(columns, 2, kMF3DTooFewVertices);
    io.Heading("numColumns");
    io.NumberedLines(vertices, uint64_t(rows) * columns);
}

void MF3DGeneralPolygon::Fields(MF3DFormatOps& io) {
    io.NewLine();
    const uint32_t count = io.Count(contours.size(), 1, kMF3DNoContours);
    io.Heading("nContours");
    for (size_t i = 0; i < count; ++i) {
        MF3DArray<Vector3>& contour = io.ItemAt(contours, i);
        const uint32_t vertices = io.Count(contour.size(), 3, kMF3DTooFewVertices);
        io.IndexComment(i);
        for (size_t vertex = 0; vertex < vertices; ++vertex) io.Value(io.ItemAt(contour, vertex)), io.NewLine();
    }
}

void MF3DMarker::Fields(MF3DFormatOps& io) {
    io.Values(location, width, height, rowBytes, xOffset, yOffset);
    Require(height && rowBytes, kMF3DEmptyImage);
    io.Raw(image, uint64_t(height) * rowBytes);
}

void MF3DNurbPatch::Fields(MF3DFormatOps& io) {
    io.NewLine();
    for (uint32_t* order : {&uOrder, &vOrder}) *order = io.Count(*order, 2, kMF3DOrderTooLow);
    for (uint32_t* count : {&rows, &columns}) *count = io.Count(*count, 2, kMF3DTooFewPoints);
    io.NewLine();
    io.NumberedLines(points, uint64_t(rows) * columns);
    io.NewLine();
    io.Heading("uKnots");
    io.NumberedLines(uKnots, uint64_t(uOrder) + columns);
    io.NewLine();
    io.Heading("vKnots");
    io.NumberedLines(vKnots, uint64_t(vOrder) + rows);
}
