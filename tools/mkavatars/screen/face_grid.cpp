#include "tools/mkavatars/screen/face_grid.h"

#include "tools/mkcontent/text.h"

namespace {

constexpr int kColumns = 6, kRows = 8, kSize = 256;
enum Zone { kBorder = 1, kRightEye, kLeftEye, kNose, kMouth, kZoneEnd };

// In texels of the face texture; the right half mirrors the left.
constexpr struct {
    int v, u[kColumns / 2];
    Zone inner;
} kGrid[kRows] = {{40, {66, 92, 116}, kBorder}, {112, {56, 76, 116}, kRightEye}, {138, {56, 76, 116}, kRightEye},
                  {146, {57, 106, 120}, kNose}, {166, {60, 106, 120}, kNose},    {176, {62, 96, 116}, kMouth},
                  {202, {70, 96, 116}, kMouth}, {244, {92, 106, 120}, kBorder}};

Zone ZoneOf(int vertex) {
    const int column = vertex % kColumns;
    const Zone inner = kGrid[vertex / kColumns].inner;
    if (column == 0 || column == kColumns - 1) return kBorder;
    return inner == kRightEye && column >= kColumns / 2 ? kLeftEye : inner;
}

// Three for each face, clockwise.
std::vector<std::array<int, 2>> Edges() {
    std::vector<std::array<int, 2>> edges;
    const auto addFace = [&](int a, int b, int c) { edges.insert(edges.end(), {{a, b}, {b, c}, {c, a}}); };
    for (int row = 0; row + 1 < kRows; ++row) {
        for (int column = 0; column + 1 < kColumns; ++column) {
            const int corner = row * kColumns + column, below = corner + kColumns;
            if (column < kColumns / 2) {
                addFace(corner, corner + 1, below + 1), addFace(corner, below + 1, below);
            } else {
                addFace(corner, corner + 1, below), addFace(corner + 1, below + 1, below);
            }
        }
    }
    return edges;
}

std::string GridText() {
    const auto edges = Edges();
    std::string text = Format("[TYPE]\nDeformer\n[Infos]\nnbVertices,%d\nnbEdges,%zu\nnbFaces,%zu\n[Vertices]\n",
                              kColumns * kRows, edges.size(), edges.size() / 3);
    for (const auto& row : kGrid) {
        for (int column = 0; column < kColumns; ++column) {
            const int u = column < kColumns / 2 ? row.u[column] : kSize - row.u[kColumns - 1 - column];
            text += Format("%d,%d,%d,%d\n", u, row.v, u, row.v);
        }
    }
    text += "[Edges]\n";
    for (const auto& [from, to] : edges) text += Format("%d,%d,1\n", from, to);
    text += "[Faces]\n";
    for (size_t first = 0; first < edges.size(); first += 3)
        text += Format("%zu,%zu,%zu,1\n", first, first + 1, first + 2);
    text += "[Zones]\n";
    for (int zone = kBorder; zone < kZoneEnd; ++zone) {
        std::string list;
        int count = 0;
        for (size_t i = 0; i < edges.size(); ++i)
            if (ZoneOf(edges[i][0]) == zone && ZoneOf(edges[i][1]) == zone) list += Format(count++ ? ",%zu" : "%zu", i);
        text += Format("Zone,%d,%d,1\n%s\n", zone, count, list.c_str());
    }
    return text;
}

// A photo fades out before the forehead ends and the skin of the head begins.
Picture Mask() {
    constexpr double kMiddle = 142, kUp = 85, kDown = 98;
    return Picture(kSize, kSize, [](int x, int y) {
        return Texel{kWhite *
                     Smooth(1, 0.72, std::hypot((x - 127.5) / 66, (y - kMiddle) / (y < kMiddle ? kUp : kDown)))};
    });
}

}  // namespace

void MakeFaceGrid(const DataFolder& data) {
    data.WriteText("face.GRD", GridText());
    data.Write("mask.tga", Mask());
}
