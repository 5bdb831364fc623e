#include "tavex/render/sketch/stroke_rasterizer.h"

#include <algorithm>
#include <cmath>

// Far outside of every picture.
constexpr float kFarthest = 24000;

void TVLStrokeRasterizer::SetOpacity(uint32_t newOpacity) {
    opacity = std::min(newOpacity, 256u);
    coverage.SetOpacity(opacity);
}

void TVLStrokeRasterizer::AddEdge(float x0, float y0, float x1, float y1) {
    if (!(std::isfinite(x0) && std::isfinite(y0) && std::isfinite(x1) && std::isfinite(y1))) return;
    const int32_t direction = y0 < y1 ? 1 : -1;
    if (direction < 0) {
        std::swap(x0, x1);
        std::swap(y0, y1);
    }
    const auto scaled = [&](float place) { return std::clamp(place, -kFarthest, kFarthest) * float(samples); };
    x0 = scaled(x0), y0 = scaled(y0), x1 = scaled(x1), y1 = scaled(y1);

    // The rows whose middle it crosses.
    const int32_t firstRow = std::max(int32_t(std::floor(y0 + 0.5f)), clipBox.top * samples);
    const int32_t endRow = std::min(int32_t(std::floor(y1 + 0.5f)), clipBox.bottom * samples);
    if (firstRow >= endRow) return;
    const float slope = (x1 - x0) / (y1 - y0), x = x0 + slope * (float(firstRow) + 0.5f - y0);
    edges.push_back({.x = int64_t(x * 65536),
                     .step = int64_t(slope * 65536),
                     .firstRow = firstRow,
                     .endRow = endRow,
                     .direction = direction});
}

bool TVLStrokeRasterizer::End() {
    if (edges.size() < 2 || opacity == 0 || !target || !coverage.Prepare(target->width, samples)) return false;
    std::ranges::sort(edges, {}, &Edge::firstRow);
    active.clear();

    auto next = edges.begin();
    for (int32_t row = next->firstRow; next != edges.end() || !active.empty(); ++row) {
        std::erase_if(active, [&](const Edge& edge) { return edge.endRow <= row; });
        for (; next != edges.end() && next->firstRow == row; ++next) active.push_back(*next);
        AddRowOfSamples();
        const bool isLast = next == edges.end() && active.empty();
        if ((row + 1) % samples == 0 || isLast) coverage.WriteRow(*target, row / samples, color);
    }
    return true;
}

void TVLStrokeRasterizer::AddRowOfSamples() {
    // From one row to the next the order hardly changes.
    for (size_t i = 1; i < active.size(); ++i)
        for (size_t k = i; k > 0 && active[k].x < active[k - 1].x; --k) std::swap(active[k], active[k - 1]);

    int32_t winding = 0, left = 0;
    for (Edge& edge : active) {
        const int32_t x = int32_t((edge.x + 0x8000) >> 16);
        if (winding == 0) left = x;
        winding += edge.direction;
        if (winding == 0)
            coverage.AddSpan(std::max(left, clipBox.left * samples), std::min(x, clipBox.right * samples));
        edge.x += edge.step;
    }
}
