#include "tavex/base/vlcore/PublicAPI/image_scaling.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "tavex/base/fast_loops.h"
#include "tavex/base/four_numbers.h"

namespace {

// The columns or rows of the source that one of the destination stands for: those nearest to its middle count most.
struct Share {
    int32_t first = 0;
    std::vector<float> weights;

    int32_t End() const { return first + int32_t(weights.size()); }
};

std::vector<Share> SharesOf(int32_t from, int32_t to) {
    const double step = double(from) / to, reach = std::max(step, 1.0);
    std::vector<Share> shares(to);
    for (int32_t i = 0; i < to; ++i) {
        const double middle = (i + 0.5) * step - 0.5;
        const int32_t first = std::clamp(int32_t(std::floor(middle - reach)) + 1, 0, from - 1),
                      last = std::clamp(int32_t(std::ceil(middle + reach)) - 1, first, from - 1);
        float sum = 0;
        for (int32_t k = first; k <= last; ++k)
            sum += shares[i].weights.emplace_back(float(std::max(1 - std::abs(k - middle) / reach, 1e-6)));
        for (float& weight : shares[i].weights) weight /= sum;
        shares[i].first = first;
    }
    return shares;
}

Float4 Channels(uint32_t pixel) {
    const __m128i zero = {}, bytes = _mm_cvtsi32_si128(int(pixel));
    return _mm_cvtepi32_ps(_mm_unpacklo_epi16(_mm_unpacklo_epi8(bytes, zero), zero));
}

uint32_t Pixel(Float4 channels) {
    const __m128i wide = _mm_cvtps_epi32(channels), words = _mm_packs_epi32(wide, wide);
    return uint32_t(_mm_cvtsi128_si32(_mm_packus_epi16(words, words)));
}

FAST_LOOP void ScaleRow(const uint32_t* pixels, const std::vector<Share>& columns, Float4* out) {
    for (const Share& share : columns) {
        Float4 sum = {};
        const uint32_t* pixel = &pixels[share.first];
        for (const float weight : share.weights) sum += Channels(*pixel++) * weight;
        *out++ = sum;
    }
}

FAST_LOOP void AddRow(const std::vector<Float4>& row, float weight, std::vector<Float4>& sums) {
    for (size_t x = 0; x < sums.size(); ++x) sums[x] += row[x] * weight;
}

}  // namespace

bool VLScaleImage(const TVLPixelMap& source, const TVLPixelMap& dest) {
    if (source.depth != 32 || dest.depth != 32 || source.width < 1 || source.height < 1) return false;
    const std::vector<Share> columns = SharesOf(source.width, dest.width), rows = SharesOf(source.height, dest.height);

    // Rows of the source in the new width, as long as they are needed.
    size_t most = 1;
    for (const Share& share : rows) most = std::max(most, share.weights.size());
    std::vector<std::vector<Float4>> kept(most, std::vector<Float4>(dest.width));
    std::vector<Float4> sums(dest.width);
    int32_t made = 0;
    for (int32_t y = 0; y < dest.height; ++y) {
        const Share& share = rows[y];
        for (made = std::max(made, share.first); made < share.End(); ++made)
            ScaleRow(source.At<uint32_t>(0, made), columns, kept[made % most].data());
        std::fill(sums.begin(), sums.end(), Float4{});
        for (size_t k = 0; k < share.weights.size(); ++k)
            AddRow(kept[(share.first + k) % most], share.weights[k], sums);
        std::transform(sums.begin(), sums.end(), dest.At<uint32_t>(0, y), Pixel);
    }
    return true;
}
