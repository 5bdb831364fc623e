#include <algorithm>
#include <bit>
#include <cmath>

#include "tavex/base/vlcore/PublicAPI/blitter.h"
#include "tavex/base/vlcore/PublicAPI/coverage_mask.h"
#include "tavex/base/vlcore/PublicAPI/matrix_4x3.h"
#include "tavex/base/vlcore/pixel_blend.h"

constexpr int32_t kScale = 4;  // Of the surface to the mask.

bool VLEnsureImage(std::unique_ptr<TVLImage>& image, int32_t width, int32_t height, int32_t depth) {
    if (image && image->Width() >= width && image->Height() >= height && image->Depth() == depth) return true;
    const VLImageMemory memory = depth == 8 ? VLImageMemory::Plain : VLImageMemory::DibSection;
    image = std::make_unique<TVLImage>(width, height, depth, true, memory);
    if (!image->IsValid()) image.reset();
    return image != nullptr;
}

host::HDC TVLCoverageMask::Allocate(int32_t width, int32_t height) {
    width = (width + 1) & ~1;
    height = (height + 1) & ~1;
    maskWidth = maskHeight = 0;
    if (!VLEnsureImage(surface, width * kScale, height * kScale, 1)) return nullptr;
    maskWidth = width;
    maskHeight = height;
    const TVLPixelMap& bits = surface->PixelMap();
    std::fill_n(bits.base, size_t(bits.rowBytes) * bits.height, uint8_t{255});
    return surface->GetDC();
}

namespace {

// Calls for each pixel of the result that is not empty, with how much of its block is covered: 1 to 16. Drawn bits are
// 0; a byte of four rows holds two blocks.
template <typename Function>
void ForEachCovered(const TVLPixelMap& surface, Function function) {
    for (int32_t y = 0; y < surface.height / kScale; ++y) {
        const uint8_t* rows[kScale];
        for (int32_t i = 0; i < kScale; ++i) rows[i] = surface.Row(y * kScale + i);
        for (int32_t column = 0; column < surface.width / (2 * kScale); ++column) {
            const uint32_t drawn =
                ~(rows[0][column] | rows[1][column] << 8 | rows[2][column] << 16 | uint32_t{rows[3][column]} << 24);
            if (drawn == 0) continue;
            const int left = std::popcount(drawn & 0xF0F0F0F0), right = std::popcount(drawn & 0x0F0F0F0F);
            if (left) function(2 * column, y, left);
            if (right) function(2 * column + 1, y, right);
        }
    }
}

}  // namespace

VLMaskResult TVLCoverageMask::Reduce(const TVLPixelMap* map) {
    if (!surface) return kVLMaskNoSurface;
    const int32_t width = surface->Width() / kScale, height = surface->Height() / kScale;
    if (!map) {
        if (!VLEnsureImage(coverageImage, width, height, 8)) return kVLMaskNoMemory;
        map = &coverageImage->PixelMap();
    }
    if (map->width < width || map->height < height || map->depth != 8) return kVLMaskTooSmall;

    for (int32_t y = 0; y < map->height; ++y) std::fill_n(map->Row(y), map->width, uint8_t{0});
    ForEachCovered(surface->PixelMap(), [map](int32_t x, int32_t y, int covered) {
        *map->At<uint8_t>(x, y) = static_cast<uint8_t>(covered * 16 - 1);
    });
    return kVLMaskDone;
}

VLMaskResult TVLCoverageMask::ComposeColor(const TVLPixelMap* map) {
    if (!surface) return kVLMaskNoSurface;
    const int32_t width = surface->Width() / kScale, height = surface->Height() / kScale;
    if (!map) {
        if (!VLEnsureImage(colorImage, width, height, 32)) return kVLMaskNoMemory;
        map = &colorImage->PixelMap();
        for (int32_t y = 0; y < map->height; ++y) std::fill_n(map->At<uint32_t>(0, y), map->width, 0);
    }
    if (map->width < width || map->height < height || map->depth != 32) return kVLMaskTooSmall;

    ForEachCovered(surface->PixelMap(), [this, map](int32_t x, int32_t y, int covered) {
        uint32_t& pixel = *map->At<uint32_t>(x, y);
        pixel = MixPixels(pixel, fillColor, covered * 16);
    });
    return kVLMaskDone;
}

namespace {

// A position in the source that moves by the same step from pixel to pixel, in 65536ths.
struct Walk {
    int64_t start, step;

    Walk(float from, float to, int32_t count) : start(Fixed(from)), step((Fixed(to) - start) / count) {}

    // A 4096th of a pixel is fine enough.
    static int64_t Fixed(float position) { return std::llrint(position * 65536.0) & ~int64_t{15}; }

    // Leaves out most of the pixels that lie outside a source of this size.
    void Narrow(int32_t size, int32_t& first, int32_t& end) const {
        if (step == 0) return;
        const double atStart = -double(start) / step, atEnd = (size * 65536.0 - start) / step;
        first = static_cast<int32_t>(std::clamp(std::min(atStart, atEnd) - 1, double(first), double(end)));
        end = static_cast<int32_t>(std::clamp(std::max(atStart, atEnd) + 2, double(first), double(end)));
    }
};

// The mask between four of its pixels.
uint32_t CoverageAt(const TVLPixelMap& mask, int64_t x, int64_t y) {
    const auto column = static_cast<int32_t>(x >> 16), row = static_cast<int32_t>(y >> 16);
    const int32_t nextColumn = std::min(column + 1, mask.width - 1), nextRow = std::min(row + 1, mask.height - 1);
    const uint8_t *above = mask.Row(row), *below = mask.Row(nextRow);
    const uint32_t xFraction = x >> 8 & 255, yFraction = y >> 8 & 255;
    return MixBytes(MixBytes(above[column], above[nextColumn], xFraction),
                    MixBytes(below[column], below[nextColumn], xFraction), yFraction);
}

}  // namespace

void TVLCoverageMask::Place(const TVLPixelMap* source, const TVLPixelMap& dest, int32_t x, int32_t y, float angle,
                            VLAnchor anchor) const {
    if (!source && coverageImage) source = &coverageImage->PixelMap();
    if (!source || source->depth != 8 || dest.depth != 32 || dest.Bounds().IsEmpty()) return;

    TVLMatrix toSource;
    const float column = static_cast<int>(anchor) % 3 * 0.5f, row = static_cast<int>(anchor) / 3 * 0.5f;
    VLTranslateMatrix(toSource, {float(-x), float(-y), 0});
    VLRotateMatrixZ(toSource, angle);
    VLTranslateMatrix(toSource, {column * source->width, row * source->height, 0});

    const uint32_t strength = 256 - static_cast<uint32_t>(std::clamp(transparency, 0.0f, 1.0f) * 256);
    for (int32_t line = 0; line < dest.height; ++line) {
        Vector3 from, to;
        VLTransformPoint(from, {0, float(line), 0}, toSource);
        VLTransformPoint(to, {float(dest.width), float(line), 0}, toSource);
        const Walk sourceX(from.x, to.x, dest.width), sourceY(from.y, to.y, dest.width);
        int32_t first = 0, end = dest.width;
        sourceX.Narrow(source->width, first, end);
        sourceY.Narrow(source->height, first, end);

        uint32_t* const pixels = dest.At<uint32_t>(0, line);
        for (int32_t i = first; i < end; ++i) {
            const int64_t atX = sourceX.start + sourceX.step * i, atY = sourceY.start + sourceY.step * i;
            if (atX < 0 || atY < 0 || atX >> 16 >= source->width || atY >> 16 >= source->height) continue;
            const uint32_t coverage = CoverageAt(*source, atX, atY) * strength >> 8;
            if (coverage) pixels[i] = MixPixels(pixels[i], fillColor, coverage + 1);
        }
    }
}

// ---- Shadows -------------------------------------------------------------------------------------------------------

std::unique_ptr<TVLImage> VLMakeShadowMask(const TVLPixelMap& source, const TVLRect* rect, int32_t radius) {
    if (radius <= 0 || !source.valid || (source.depth != 8 && source.depth != 32)) return nullptr;
    const TVLRect from = rect ? *rect : source.Bounds();
    auto image = std::make_unique<TVLImage>(from.Width() + 4 * radius, from.Height() + 4 * radius, 8, source.topDown,
                                            VLImageMemory::Plain);
    if (!image->IsValid()) return nullptr;

    const TVLPixelMap& mask = image->PixelMap();
    const TVLRect inner = {2 * radius, 2 * radius, mask.width - 2 * radius, mask.height - 2 * radius};
    if (source.depth == 32) {
        TVLBlitter().ExtractAlpha(mask, &inner, source, &from);
    } else {
        TVLBlitter().PaintThroughMask8(mask, &inner, source, &from, 255);
    }
    for (int pass = 0; pass < 2; ++pass) VLBlurGray(mask, radius * 0.5f, true, true);
    return image;
}

namespace {

// Every pixel follows its neighbour from both sides, the faster the smaller the radius. 8 bits of fraction.
void BlurLine(uint8_t* pixels, int32_t count, ptrdiff_t step, int32_t speed) {
    uint8_t* const last = pixels + (count - 1) * step;
    int32_t value = *pixels * 256, back = *last * 256;
    for (uint8_t* pixel = pixels; pixel != last; pixel += step) {
        *pixel = static_cast<uint8_t>(value >> 8);
        value += (pixel[step] * 256 - value) * int64_t{speed} >> 15;
    }
    for (uint8_t* pixel = last; pixel != pixels; pixel -= step) {
        *pixel = static_cast<uint8_t>(back >> 8);
        back += (pixel[-step] * 256 - back) * int64_t{speed} >> 15;
    }
}

}  // namespace

void VLBlurGray(const TVLPixelMap& map, float radius, bool horizontal, bool vertical) {
    if (map.depth != 8 || map.Bounds().IsEmpty() || !(radius > 0)) return;
    const auto speed = static_cast<int32_t>((1 - std::pow(0.1, 1 / (2.0 * radius))) * 32768);
    if (horizontal) {
        for (int32_t y = 0; y < map.height; ++y) BlurLine(map.Row(y), map.width, 1, speed);
    }
    if (vertical) {
        for (int32_t x = 0; x < map.width; ++x) BlurLine(map.Row(0) + x, map.height, map.rowStep, speed);
    }
}
