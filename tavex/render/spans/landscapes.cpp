// Textures that rise out of their plane.
#include "tavex/render/spans/span_rows.h"
#include "tavex/render/spans/texture_sampling.h"

void TVLDecalSpanDrawer::StartLandscape(const TVLPixelMap* heights) {
    heightMap = heights ? *heights : TVLPixelMap{};
    horizon.assign(size_t(std::max(target.width, 0)), target.height);
}

namespace {

// Between four neighbours, in quarters, as textures are smoothed.
float HeightAt(const TVLPixelMap& heights, uint32_t u, uint32_t v, int uShift, int vShift) {
    struct Axis {
        Axis(uint32_t coordinate, int shift) {
            const uint32_t half = 1u << shift >> 1, before = (coordinate << 7) - half;
            low = before >> shift, high = (before + 2 * half) >> shift;
            weight = int(before >> (shift - 2) & 3);
        }
        uint32_t low, high;
        int weight;
    };
    const Axis x(u, uShift), y(v, vShift);
    const auto row = [&](uint32_t at) {
        const uint8_t* values = heights.Row(int(at));
        return values[x.low] * (4 - x.weight) + values[x.high] * x.weight;
    };
    return float(row(y.low) * (4 - y.weight) + row(y.high) * y.weight) / 16;
}

}  // namespace

template <bool perspective>
void TVLDecalSpanDrawer::FillHeightRow(int row, int x, int end) {
    const TextureSampler<Sampling::WrapBilinear> sampler(*this);
    TextureWalk<perspective> walk(*this);
    walk.StartSpan(row, x);
    uint32_t depth = zOrigin + uint32_t(x - originX) * zStepX + uint32_t(row - originY) * zStepY;
    while (x < end) {
        for (const int runEnd = walk.StartRun(x, end); x < runEnd; ++x, walk.Step(), depth += zStepX) {
            const float height = HeightAt(heightMap, walk.u, walk.v, uShift, vShift);
            const int top = std::max(clipTop, row - int(std::lrint(height * float(int32_t(depth)) / kDepthOne)));
            const int lowest = std::min(row, horizon[size_t(x)] - 1);
            if (lowest < top) continue;
            const uint32_t texel = sampler.TexelAt(walk.u, walk.v);
            for (int y = lowest; y >= top; --y) *target.At<uint32_t>(x, y) = texel;
            horizon[size_t(x)] = top;
        }
    }
}

int TVLDecalSpanDrawer::FillHeightSpans(int edgeA, int edgeB, int firstRow, int endRow) {
    const bool fits = heightMap.valid && heightMap.depth == 8 && heightMap.width == texture.width &&
                      heightMap.height == texture.height && uShift < 32 && vShift < 32;
    if (!fits || target.depth != 32 || texture.depth != 32 || horizon.size() != size_t(target.width)) return endRow;
    constexpr int64_t kHalf = 1 << (kEdgeBits - 1);
    for (int row = endRow - 1; row >= firstRow; --row) {
        edgeX[edgeA] -= edgeStep[edgeA];
        edgeX[edgeB] -= edgeStep[edgeB];
        const auto [left, right] = std::minmax(edgeX[edgeA], edgeX[edgeB]);
        const int first = int(std::max<int64_t>(clipLeft, (left + kHalf) >> kEdgeBits));
        const int end = int(std::min<int64_t>(clipRight, (right + kHalf) >> kEdgeBits));
        if (first >= end) continue;
        inPerspective ? FillHeightRow<true>(row, first, end) : FillHeightRow<false>(row, first, end);
    }
    return endRow;
}
