#include "cvkwriter/simplify/proximity_grid.h"

#include <algorithm>
#include <cmath>

namespace kvo {

ProximityGrid::ProximityGrid(const std::vector<Vec3>& vertices, float threshold)
    : vertices_(vertices), threshold_(std::max(double(threshold), 0x1p-23)) {
    Vec3 low = vertices.at(0);
    for (const Vec3& p : vertices) low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
    const auto step = [&](double at, double from) { return int64_t(std::min((at - from) / threshold_, 0x1p62)); };
    sorted_.reserve(vertices.size());
    for (const Vec3& p : vertices)
        sorted_.emplace_back(Cell{step(p.x, low.x), step(p.y, low.y), step(p.z, low.z)}, int(sorted_.size()));
    std::sort(sorted_.begin(), sorted_.end());
}

// Each looks at those after it: in its own row of cells, which follows, and in the four rows beyond.
void ProximityGrid::ForEachPair(const std::function<void(int a, int b)>& visit) const {
    constexpr int kMostNeighbours = 32;
    constexpr int64_t kRows[][2] = {{0, 0}, {0, 1}, {1, -1}, {1, 0}, {1, 1}};
    for (auto home = sorted_.begin(); home != sorted_.end(); ++home) {
        const auto& [cell, vertex] = *home;
        int neighbours = 0;
        for (const auto& [x, y] : kRows) {
            const Cell first = {cell[0] + x, cell[1] + y, cell[2] - 1}, last = {first[0], first[1], cell[2] + 1};
            auto near = x || y ? std::lower_bound(home, sorted_.end(), std::pair(first, 0)) : home + 1;
            for (; near != sorted_.end() && near->first <= last && neighbours < kMostNeighbours; ++near) {
                const Vec3 gap = vertices_[size_t(near->second)] - vertices_[size_t(vertex)];
                if (Dot(gap, gap) <= threshold_ * threshold_) visit(vertex, near->second), ++neighbours;
            }
        }
    }
}

}  // namespace kvo
