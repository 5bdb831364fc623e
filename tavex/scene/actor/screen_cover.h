// The pixels that the front of a mesh covers in the picture. The outline of a selected part goes around all of it:
// where the mesh overlaps itself, as hair does, there are no lines.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "tavex/base/math_types.h"

struct GeomDisplayMesh;
struct GeomMesh;

class ScreenCover {
  public:
    // The display mesh is projected. Only what lies inside the picture counts.
    ScreenCover(const GeomMesh& mesh, const GeomDisplayMesh& display, int width, int height);

    bool Covers(float x, float y) const;

    // The pieces of a line that lie at the rim: within the reach beside them the mesh ends.
    using Piece = std::pair<Vector3, Vector3>;
    std::vector<Piece> AtRim(const Vector3& from, const Vector3& to, float reach = 2.5f) const;

  private:
    void Fill(const std::vector<Vector3>& corners);

    int left = 0, top = 0, width = 0, height = 0;
    std::vector<uint8_t> covered;
};
