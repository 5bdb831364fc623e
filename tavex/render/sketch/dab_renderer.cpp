#include "tavex/render/sketch/dab_renderer.h"

#include <algorithm>
#include <cmath>

#include "tavex/base/safe_numbers.h"
#include "tavex/base/vlcore/pixel_blend.h"
#include "tavex/render/spans/span_rows.h"

namespace {

// Places on the tip are in fixed point.
constexpr int kFractionBits = 22;
constexpr int64_t kOne = 1 << kFractionBits;
int64_t Fixed(float place) {
    return std::llrint(double(place) * kOne);
}

// Back from the target to the tip. False when the tip is flattened to a line.
bool Invert(const TVLMatrix& m, TVLMatrix& inverse) {
    const float area = m[0] * m[4] - m[1] * m[3];
    if (!(std::abs(area) > 1e-9f)) return false;
    inverse[0] = m[4] / area;
    inverse[1] = -m[1] / area;
    inverse[3] = -m[3] / area;
    inverse[4] = m[0] / area;
    inverse[9] = -(m[9] * inverse[0] + m[10] * inverse[3]);
    inverse[10] = -(m[9] * inverse[1] + m[10] * inverse[4]);
    return true;
}

uint32_t MixTexels(uint32_t a, uint32_t b, uint32_t weight) {
    return MixPixels(a, b, weight);
}
uint8_t MixTexels(uint8_t a, uint8_t b, uint32_t weight) {
    return MixBytes(a, b, weight);
}

template <typename Texel>
Texel Sample(const TVLPixelMap& tip, int64_t u, int64_t v, bool smooth) {
    if (!smooth) return *tip.At<Texel>(int32_t(u >> kFractionBits), int32_t(v >> kFractionBits));
    u = std::max<int64_t>(u - kOne / 2, 0);
    v = std::max<int64_t>(v - kOne / 2, 0);
    const int32_t x = int32_t(u >> kFractionBits), y = int32_t(v >> kFractionBits),
                  right = std::min(x + 1, tip.width - 1);
    const Texel *row = tip.At<Texel>(0, y), *below = tip.At<Texel>(0, std::min(y + 1, tip.height - 1));
    const uint32_t across = u >> (kFractionBits - 8) & 255, down = v >> (kFractionBits - 8) & 255;
    return MixTexels(MixTexels(row[x], row[right], across), MixTexels(below[x], below[right], across), down);
}

template <typename Pixel>
Pixel PixelFrom(uint32_t colour) {
    return sizeof(Pixel) == 1 ? Pixel(255) : Pixel(TargetPixel(colour, sizeof(Pixel) * 8));
}

}  // namespace

template <typename Pixel, typename Texel>
void TVLDabRenderer::Fill(const TVLPixelMap& target, const TVLPixelMap& tip, const TVLRect& area,
                          const TVLMatrix& toTip) const {
    constexpr bool kIsMask = sizeof(Texel) == 1;
    const Pixel own = PixelFrom<Pixel>(colour);
    const uint64_t endU = uint64_t(tip.width) << kFractionBits, endV = uint64_t(tip.height) << kFractionBits;
    const int64_t uStep = Fixed(toTip[0]), vStep = Fixed(toTip[1]);
    const VLPixelCallback callback = sizeof(Pixel) == 4 ? pixelCallback : nullptr;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        Vector3 first = {float(area.left) + 0.5f, float(y) + 0.5f, 0};
        VLTransformInPlace(toTip, first, true);
        int64_t u = Fixed(first.x), v = Fixed(first.y);
        const bool isOneToOne = std::abs(uStep) == kOne && vStep == 0 && (u & (kOne - 1)) == kOne / 2;
        const bool smooth = filter && !isOneToOne;
        Pixel* pixel = target.At<Pixel>(area.left, y);
        for (int32_t x = area.left; x < area.right; ++x, ++pixel, u += uStep, v += vStep) {
            if (uint64_t(u) >= endU || uint64_t(v) >= endV) continue;
            if (sizeof(Pixel) == 1) {  // a mask tells only where the dab is
                *pixel = own;
                continue;
            }
            const Texel texel = Sample<Texel>(tip, u, v, smooth);
            if (kIsMask && texel == 0) continue;
            const uint32_t weight = kIsMask ? (uint32_t(texel) * opacity >> 8) + (!smooth && !callback)
                                    : smooth || opacity >= 255 ? 256
                                                               : opacity;
            Pixel painted = kIsMask ? own : PixelFrom<Pixel>(texel);
            if (callback) painted = Pixel(callback(painted, *pixel));
            *pixel = BlendPixel(*pixel, painted, weight);
        }
    }
}

bool TVLDabRenderer::DrawDab(const TVLPixelMap& target, const TVLPixelMap& tip, const TVLMatrix& matrix) const {
    if (tip.Bounds().IsEmpty() || target.Bounds().IsEmpty()) return false;
    TVLMatrix toTip;
    if (!Invert(matrix, toTip)) return true;

    const auto spread = [](float side, float other) {
        return std::pair{std::min({0.0f, side, other, side + other}), std::max({0.0f, side, other, side + other})};
    };
    const auto [left, right] = spread(matrix[0] * float(tip.width), matrix[3] * float(tip.height));
    const auto [top, bottom] = spread(matrix[1] * float(tip.width), matrix[4] * float(tip.height));
    const auto pixel = [](float place) { return ToInt(std::floor(std::clamp(place, -24000.0f, 24000.0f))); };
    const TVLRect reach = {pixel(matrix[9] + left), pixel(matrix[10] + top), pixel(matrix[9] + right) + 1,
                           pixel(matrix[10] + bottom) + 1};
    const TVLRect area = Intersection(Intersection(reach, clipBox), target.Bounds());

    const bool isMask = tip.depth == 8;
    const auto fill = [&]<typename Pixel>(Pixel) {
        isMask ? Fill<Pixel, uint8_t>(target, tip, area, toTip) : Fill<Pixel, uint32_t>(target, tip, area, toTip);
    };
    if (target.depth == 32) fill(uint32_t{});
    if (target.depth == 16) fill(uint16_t{});
    if (target.depth == 8) fill(uint8_t{});
    return true;
}

void VLStampDabLine(const TVLPixelMap& target, const TVLPixelMap& tip, TVLDabRenderer& renderer, VLDabPlace from,
                    VLDabPlace to, float spacing, float opacity) {
    constexpr float kSmallest = 0.01f, kShortestStep = 0.05f;
    renderer.opacity = int32_t(std::clamp(opacity, kSmallest, 1.0f) * 256);
    renderer.filter = true;

    // Always in the same direction, so that a line back and forth paints the same dabs.
    const bool alongX = std::abs(to.x - from.x) > std::abs(to.y - from.y);
    const auto along = [&](const VLDabPlace& place) { return alongX ? place.x : place.y; };
    if (along(to) < along(from)) std::swap(from, to);
    const float length = along(to) - along(from);
    float done = 0;
    do {
        const float t = length > 0 ? done / length : 0;
        const auto between = [&](float a, float b) { return a + (b - a) * t; };
        const float size = std::max(between(from.size, to.size), kSmallest);
        TVLMatrix matrix;
        VLTranslateMatrix(matrix, {-0.5f * float(tip.width), -0.5f * float(tip.height), 0});
        VLScaleMatrix(matrix, {size, size, size});
        VLTranslateMatrix(matrix, {between(from.x, to.x), between(from.y, to.y), 0});
        renderer.DrawDab(target, tip, matrix);
        done += std::max(size * std::abs(spacing), kShortestStep);
    } while (done <= length);
}
