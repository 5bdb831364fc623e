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

    // Adds those of a polygon.
    void Add(std::span<const int> polygon, const int* texPolygon, const Vector3& normal) {
        MakeRoom(polygon.size());
        for (size_t k = 2; k < polygon.size(); ++k, ++count) {
            corners[count] = {polygon[0], polygon[k - 1], polygon[k]};
            if (hasTexCorners) texCorners[count] = {texPolygon[0], texPolygon[k - 1], texPolygon[k]};
            if (hasNormals) normals[count] = normal;
        }
    }

    // Takes over a part of another list: what turns to the viewer and may have pixels in the clip rectangle, in a fine
    // mesh less than half. The mesh is the one that the context transformed last.
    void TakeSeen(const TVLRenderContext& context, const TriangleList& all, size_t first, size_t end);

    size_t count = 0;  // the lists are longer
    std::vector<std::array<int, 3>> corners, texCorners;
    std::vector<Vector3> normals;

  private:
    void MakeRoom(size_t more) {
        if (corners.size() <= count + more) Grow(more);
    }
    void Grow(size_t more);

    bool hasTexCorners = false, hasNormals = false;
    std::vector<int> places;  // of what is seen, in the other list
};
