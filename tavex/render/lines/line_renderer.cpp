#include "tavex/render/lines/line_renderer.h"

#include "tavex/base/fast_loops.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/render/pixel_colors.h"
#include "tavex/render/spans/modulation_tables.h"
#include "tavex/render/spans/span_rows.h"

void TVLLineRenderer::SetOpacity(uint32_t newOpacity) {
    newOpacity = std::min(newOpacity, 256u);
    if (newOpacity == opacity) return;
    opacity = newOpacity;
    BuildRamp();
}

void TVLLineRenderer::BuildRamp() {
    for (uint32_t i = 0; i <= 256; ++i) ramp8[i] = uint8_t(std::min((i * opacity) >> 8, 255u));
}

void TVLLineRenderer::SetTexture(const TVLPixelMap* image) {
    const auto isPowerOfTwo = [](int side) { return side > 0 && (side & (side - 1)) == 0; };
    texture =
        image && image->depth == 32 && isPowerOfTwo(image->width) && isPowerOfTwo(image->height) ? image : nullptr;
}

int32_t TVLLineRenderer::FixedDepth(float depth) const {
    constexpr float kDepthOne = 1 << 27;
    return int32_t(std::lrint(std::clamp(depth, 0.0f, 1.0f) * kDepthOne)) + zOffset;
}

// --- Clipping ---

static Vector3 Between(const Vector3& a, const Vector3& b, float t) {
    return a + (b - a) * t;
}

// The part of the line from a to b inside the rectangle, as two positions along it. False when nothing is.
static bool ClipLine(const Vector3& a, const Vector3& b, const TVLRect& rect, float& start, float& end) {
    start = 0;
    end = 1;
    const auto isInside = [&](const Vector3& p) {
        return p.x >= rect.left && p.x <= rect.right && p.y >= rect.top && p.y <= rect.bottom;
    };
    if (isInside(a) && isInside(b)) return true;

    const auto cut = [&](float from, float to, float low, float high) {
        const float way = to - from;
        if (way == 0) return from >= low && from <= high;
        const float atLow = (low - from) / way, atHigh = (high - from) / way;
        start = std::max(start, std::min(atLow, atHigh));
        end = std::min(end, std::max(atLow, atHigh));
        return start <= end;
    };
    return cut(a.x, b.x, rect.left, rect.right) && cut(a.y, b.y, rect.top, rect.bottom);
}

template <typename ColorAt>
void TVLLineRenderer::Draw(End from, End to, ColorAt&& colorAt) {
    if (clipRect.IsEmpty()) return;
    float start, end;
    if (pickMode) {
        if (ClipLine(from.position, to.position, clipRect, start, end) && pickCallback) {
            pickCallback(pickId, FixedDepth(Between(from.position, to.position, start).z), pickOwner);
        }
        return;
    }
    // A line that runs just outside still covers part of the pixels at the border.
    const int beyond = ToInt(std::ceil(thickness));
    const TVLRect reach = {clipRect.left - beyond, clipRect.top - beyond, clipRect.right + beyond,
                           clipRect.bottom + beyond};
    if (!target || !ClipLine(from.position, to.position, reach, start, end)) return;

    const auto at = [&](float t) {
        return End{Between(from.position, to.position, t), Between(from.attribute, to.attribute, t)};
    };
    const End first = start > 0 ? at(start) : from, last = end < 1 ? at(end) : to;
    if (target->depth == 32) DrawSteps<uint32_t>(first, last, colorAt);
    if (target->depth == 16) DrawSteps<uint16_t>(first, last, colorAt);
}

// --- Drawing ---

namespace {

constexpr int32_t kOne = 1 << 16;

struct OneColor {
    uint32_t color;
    uint32_t operator()(const Vector3&, const Vector3&, float) const { return color; }
};
struct ShadowColor : OneColor {};

// As dark as a shadow, in its own colour, and darker than it was at any rate. Lines that cross or lie close together
// don't add up beyond that: what they fall on is kept in `plain`, with how much of it they cover in the upper byte.
uint32_t Shaded(uint32_t pixel, uint32_t& plain, uint32_t shadow, uint32_t leastDarkening, uint32_t weight) {
    if ((pixel & 0xFF000000) == kInShadow) return pixel;
    if (plain >> 24 == 0) plain = pixel & 0xFFFFFF;
    plain += (256 - (plain >> 24)) * weight >> 8 << 24;
    const auto brightest = [](uint32_t c) { return std::max({c >> 16 & 255, c >> 8 & 255, c & 255}); };
    const uint32_t own = brightest(plain), left = brightest(shadow);
    const uint32_t darkening = std::max(own > left ? 256 - 256 * left / own : 0, leastDarkening);
    return LeastChannels(pixel, BlendPixel(plain | 0xFF000000, 0, darkening * (plain >> 24) >> 8));
}

// The width of a smooth line, measured along the row or column that it crosses. It is looked at in two places of the
// step, a quarter before and behind its middle.
struct LineWidth {
    int32_t width, quarter;

    // How much of the line lies before a place, which counts from its edge: in both places of the step together.
    int32_t Before(int32_t place) const {
        return std::min(std::max(place + quarter, 0), width) + std::min(std::max(place - quarter, 0), width);
    }
};

// Smooth lines along the rows, like those of the floor, are drawn a portion at once.
constexpr int kPortion = 16;
struct LinePortion {
    int32_t edge, edgeStep;  // where the line begins across the rows
    int64_t depth, depthStep;
    LineWidth line;
    uint32_t color, opacity;
};

FAST_LOOP void DrawInRow(const LinePortion& portion, int row, uint32_t* pixels, const int32_t* depths) {
    for (int i = 0; i < kPortion; ++i) {
        const int32_t place = row * kOne - (portion.edge + i * portion.edgeStep);
        const uint32_t cover = uint32_t(portion.line.Before(place + kOne) - portion.line.Before(place)) >> 9;
        const uint32_t weight = std::min(cover * portion.opacity >> 8, 255u), old = pixels[i];
        const uint32_t drawn = weight == 255 ? portion.color : BlendPixel(old, portion.color, weight);
        const int32_t depth = int32_t(uint64_t(portion.depth + i * portion.depthStep) >> 16);
        pixels[i] = depth < depths[i] ? old : drawn;
    }
}

}  // namespace

// Walks along the longer side of the line, one row or column at a time. Places across it have 16 fraction bits.
template <typename Pixel, typename ColorAt>
void TVLLineRenderer::DrawSteps(const End& from, const End& to, ColorAt&& colorAt) {
    const float dx = to.position.x - from.position.x, dy = to.position.y - from.position.y;
    const bool steep = std::abs(dy) >= std::abs(dx);
    const int along = steep ? 1 : 0, across = 1 - along;
    const bool forward = from.position[along] <= to.position[along];
    const End &a = forward ? from : to, &b = forward ? to : from;

    const float startAt = a.position[along], endAt = b.position[along], length = endAt - startAt;
    const float slope = (b.position[across] - a.position[across]) / length, perLength = 1 / std::max(length, 1.0f);
    if (!std::isfinite(slope) || !std::isfinite(length)) return;
    const auto fixed = [](float value) { return int32_t(std::lrint(value * kOne)); };

    const int lowStep = steep ? clipRect.top : clipRect.left, highStep = steep ? clipRect.bottom : clipRect.right;
    const int low = steep ? clipRect.left : clipRect.top, high = steep ? clipRect.right : clipRect.bottom;
    const int firstStep = fixed(startAt) >> 16, lastStep = fixed(endAt) >> 16;
    int step = std::max(firstStep, lowStep);
    const int endStep = std::min(lastStep + 1, highStep);

    // At the middle of the step.
    const float way = float(step) + 0.5f - startAt;
    int32_t centre = fixed(a.position[across] + way * slope);
    const int32_t centreStep = fixed(slope);
    const int32_t firstDepth = FixedDepth(a.position.z), lastDepth = FixedDepth(b.position.z);
    const float depthSlope = float(lastDepth - firstDepth) * perLength;
    int64_t depth = int64_t(firstDepth) * kOne + int64_t(way * depthSlope * kOne);
    const int64_t depthStep = int64_t(depthSlope * kOne);
    float t = way * perLength;

    const LineWidth line = {fixed(std::sqrt(1 + slope * slope) * thickness), std::abs(centreStep) / 4};

    // Copies: through the object they would be read again for each pixel.
    int32_t* const depths = zBuffer;
    uint8_t* const firstRow = target->firstRow;
    const ptrdiff_t rowStep = target->rowStep, depthRow = target->width;

    const bool hasPortions = std::is_same_v<std::remove_cvref_t<ColorAt>, OneColor> && sizeof(Pixel) == 4 && smooth &&
                             !steep && depths && !dashMask;
    const auto drawPortion = [&] {
        const int32_t edge = centre - line.width / 2, lastEdge = edge + (kPortion - 1) * centreStep;
        const LinePortion portion = {edge, centreStep, depth, depthStep, line, color, opacity};
        const int firstSide = std::max((std::min(edge, lastEdge) - line.quarter) >> 16, low);
        const int endSide = std::min(((std::max(edge, lastEdge) + line.width + line.quarter) >> 16) + 1, high);
        for (int side = firstSide; side < endSide; ++side)
            DrawInRow(portion, side, reinterpret_cast<uint32_t*>(firstRow + side * rowStep) + step,
                      &depths[side * depthRow + step]);
    };

    int taken = 1;
    for (; step < endStep; step += taken, centre += taken * centreStep, depth += taken * depthStep, t += perLength) {
        // The ends of the line cover a part of their step.
        taken = hasPortions && step > firstStep && step + kPortion <= std::min(endStep, lastStep) ? kPortion : 1;
        if (taken == kPortion) {
            drawPortion();
            continue;
        }
        if (dashMask && uint32_t(float(step - firstStep) / thickness) & dashMask) continue;
        const uint32_t stepColor =
            TargetPixel(colorAt(a.attribute, b.attribute, std::clamp(t, 0.0f, 1.0f)), sizeof(Pixel) * 8);
        const auto plot = [&](int side, uint32_t weight) {
            if (side < low || side >= high) return;
            const int x = steep ? side : step, y = steep ? step : side;
            if (depths) {
                int32_t& stored = depths[y * depthRow + x];
                const int32_t own = int32_t(depth >> 16);
                if (own < stored) return;
                if (!smooth) stored = own;
            } else if (pixelCallback) {
                return pixelCallback(x, y, ramp8[weight], pixelCallbackData);
            }
            Pixel& pixel = reinterpret_cast<Pixel*>(firstRow + y * rowStep)[x];
            if constexpr (std::is_same_v<std::remove_cvref_t<ColorAt>, ShadowColor> && sizeof(Pixel) == 4)
                pixel = Shaded(pixel, shaded[y * depthRow + x], stepColor, uint32_t(darkening), ramp8[weight]);
            else
                pixel = ramp8[weight] == 255 ? Pixel(stepColor) : Pixel(BlendPixel(pixel, stepColor, ramp8[weight]));
        };

        if (!smooth) {
            plot(centre >> 16, 256);
            continue;
        }
        const bool isEnd = step == firstStep || step == lastStep;
        const float share = isEnd ? std::min(endAt, step + 1.0f) - std::max(startAt, float(step)) : 1;
        const int32_t stepCover = isEnd ? fixed(share) >> 8 : 256;
        const int32_t edge = centre - line.width / 2;
        int side = (edge - line.quarter) >> 16;
        for (int32_t covered = 0; covered < 2 * line.width; ++side) {
            const int32_t upToHere = line.Before((side + 1) * kOne - edge);
            const int32_t weight = (((upToHere - covered) >> 9) * stepCover + 128) >> 8;  // 0 to 256
            covered = upToHere;
            if (weight) plot(side, uint32_t(weight));
        }
    }
}

void TVLLineRenderer::DrawLine(const Vector3& p0, const Vector3& p1) {
    if (darkening < 0 || !target) return Draw({p0, {}}, {p1, {}}, OneColor{color});
    shaded.resize(size_t(target->width) * target->height);
    Draw({p0, {}}, {p1, {}}, ShadowColor{color});
}

void TVLLineRenderer::DrawSmoothLine(float x0, float y0, float x1, float y1) {
    int32_t* const depths = std::exchange(zBuffer, nullptr);
    Draw({{x0, y0, 0}, {}}, {{x1, y1, 0}, {}}, OneColor{color});
    zBuffer = depths;
}

void TVLLineRenderer::DrawShadedLine(const Vector3& p0, const Vector3& attribute0, const Vector3& p1,
                                     const Vector3& attribute1) {
    const End from{p0, attribute0}, to{p1, attribute1};
    if (!texture) {
        return Draw(from, to, [](const Vector3& first, const Vector3& last, float t) {
            return PackColor(Between(first, last, t));
        });
    }

    Draw(from, to, [this](const Vector3& first, const Vector3& last, float t) {
        const Vector3 value = Between(first, last, t);
        const int column = ToInt(std::floor(value.x * texture->width)) & (texture->width - 1);
        const int row = ToInt(std::floor(value.y * texture->height)) & (texture->height - 1);
        const uint32_t texel = *texture->At<uint32_t>(column, row) & 0xFFFFFF;
        if (!textureTint) return texel;
        return uint32_t(gModulate32[textureTint[0]][texel >> 16]) << 16 |
               uint32_t(gModulate32[textureTint[1]][texel >> 8 & 255]) << 8 | gModulate32[textureTint[2]][texel & 255];
    });
}

void TVLLineRenderer::DrawTexturedEdge(const Vector3* points, const TVLTexCoord* texCoords, const int pointEnds[2],
                                       const int texCoordEnds[2]) {
    const TVLTexCoord &first = texCoords[texCoordEnds[0]], &second = texCoords[texCoordEnds[1]];
    DrawShadedLine(points[pointEnds[0]], {first.u, first.v, 0}, points[pointEnds[1]], {second.u, second.v, 0});
}

// --- Dots ---

void TVLLineRenderer::DrawDot(const Vector3& p) {
    const TVLRect& clip = clipRect;
    const int32_t depth = FixedDepth(p.z);
    if (!(std::abs(p.x) < 1e6f && std::abs(p.y) < 1e6f)) return;
    const int x = int(std::floor(p.x)), y = int(std::floor(p.y));

    if (pickMode) {
        const TVLRect square = {x - 1, y - 1, x + 1, y + 1};
        if (square.Overlaps(clip) && pickCallback) pickCallback(pickId, depth, pickOwner);
        return;
    }
    if (!target || x < clip.left + 2 || x >= clip.right - 2 || y < clip.top + 2 || y >= clip.bottom - 2) return;

    if (zBuffer) {
        const auto eachOfBlock = [&](auto&& visit) {
            for (int row = y - 1; row <= y + 1; ++row) {
                for (int column = x - 1; column <= x + 1; ++column)
                    visit(zBuffer[ptrdiff_t(row) * target->width + column]);
            }
        };
        bool hidden = true;
        eachOfBlock([&](int32_t stored) { hidden &= stored > depth; });
        if (hidden) return;
        eachOfBlock([&](int32_t& stored) { stored = depth; });
    }

    constexpr struct {
        int8_t x, y;
    } kBlock[] = {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {0, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}},
      kArms[] = {{0, -2}, {0, 2}, {-2, 0}, {2, 0}};
    const auto plot = [&](int column, int row, uint32_t weight) {
        if (pixelCallback) return pixelCallback(column, row, ramp8[255], pixelCallbackData);
        const uint32_t pixel = TargetPixel(color, target->depth);
        if (target->depth == 32) {
            uint32_t& old = *target->At<uint32_t>(column, row);
            old = weight == 256 ? pixel : BlendPixel(old, pixel, weight);
        } else if (target->depth == 16) {
            uint16_t& old = *target->At<uint16_t>(column, row);
            old = weight == 256 ? uint16_t(pixel) : BlendPixel(old, pixel, weight);
        }
    };
    constexpr uint32_t kArmWeight = 65;
    for (auto [dx, dy] : kBlock) plot(x + dx, y + dy, 256);
    for (auto [dx, dy] : kArms) plot(x + dx, y + dy, smooth ? kArmWeight : 256);
}

void TVLLineRenderer::DrawDot2D(float x, float y) {
    int32_t* const depths = std::exchange(zBuffer, nullptr);
    DrawDot({x, y, 0});
    zBuffer = depths;
}
