// Cutting polygons off at the near plane.
#pragma once

#include "tavex/render/context/render_context.h"

// A polygon as lists of indices: into the vertices, the normals and the texture coordinates of the mesh.
struct Corners {
    const int* points = nullptr;
    const int* normals = nullptr;
    const int* texCoords = nullptr;
    int count = 0;
};

class PolygonClipper {
  public:
    static constexpr int kMaxCorners = TVLRenderState::kSpare / 2;

    // The part of the polygon at the near distance or beyond. Where an edge crosses the plane, a vertex with all values
    // that the mesh has is made behind those of the mesh; it lives until the next polygon.
    Corners Clip(TVLRenderContext& context, const Corners& polygon);

  private:
    int points[2 * kMaxCorners], normals[2 * kMaxCorners], texCoords[2 * kMaxCorners];
};
