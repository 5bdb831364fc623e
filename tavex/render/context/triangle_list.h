// Triangles of a mesh, as TVLPrimitiveDrawer::DrawTriangles takes them.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "tavex/base/math_types.h"

class TVLRenderContext;

class TriangleList {
  public:
    // Begins a new list. Texture corners and normals are kept only where they are needed.
    void Start(bool withTexCorners, bool withNormals);

    // First room for so many triangles, then those of each polygon.
    void MakeRoom(size_t triangles);
    void Add(std::span<const int> polygon, const int* texPolygon, const Vector3& normal) {
        const auto cut = [&](const int* from, std::array<int, 3>* to) {
            for (size_t k = 2; k < polygon.size(); ++k) *to++ = {from[0], from[k - 1], from[k]};
        };
        cut(polygon.data(), &corners[count]);
        if (hasTexCorners) cut(texPolygon, &texCorners[count]);
        const size_t triangles = polygon.size() < 2 ? 0 : polygon.size() - 2;
        if (hasNormals) std::fill_n(&normals[count], triangles, normal);
        count += triangles;
    }

    // Takes over a part of another list: what turns to the viewer and may have pixels in the clip rectangle, in a fine
    // mesh less than half. The mesh is the one that the context transformed last.
    void TakeSeen(const TVLRenderContext& context, const TriangleList& all, size_t first, size_t end);

    size_t count = 0;  // the lists are longer
    std::vector<std::array<int, 3>> corners, texCorners;
    std::vector<Vector3> normals;

  private:
    bool hasTexCorners = false, hasNormals = false;
    std::vector<int> places;  // of what is seen, in the other list
};
