// Finds the vertices that lie close together.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

#include "cvkwriter/mesh/vectors.h"

namespace kvo {

class ProximityGrid {
  public:
    ProximityGrid(const std::vector<Vec3>& vertices, float threshold);  // they have to stay
    // Any two that are no farther apart than the threshold, once. Where thousands lie in one spot, each gets only so
    // many partners: all their pairs would take hours.
    void ForEachPair(const std::function<void(int a, int b)>& visit) const;

  private:
    using Cell = std::array<int64_t, 3>;

    const std::vector<Vec3>& vertices_;
    const double threshold_;
    std::vector<std::pair<Cell, int>> sorted_;  // the vertices by their cells
};

}  // namespace kvo
