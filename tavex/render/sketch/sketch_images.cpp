#include "tavex/render/sketch/sketch_images.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "tavex/base/random_numbers.h"
#include "tavex/base/vlcore/PublicAPI/blitter.h"
#include "tavex/render/sketch/sketch_renderer.h"

namespace {

constexpr uint32_t kWhite = 0xFFFFFFFF;
constexpr int32_t kCovered = 255;  // no stroke starts on white

int32_t Red(uint32_t pixel) {
    return int32_t(pixel >> 16 & 255);
}
uint32_t Grey(int32_t value) {
    return 0xFF000000 | uint32_t(value) * 0x010101;
}

// Without the last column.
template <typename Function>
void ForEachPixel(const TVLPixelMap& map, int32_t firstRow, Function&& function) {
    for (int32_t y = firstRow; y < map.height; ++y)
        for (uint32_t *pixel = map.At<uint32_t>(0, y), *end = pixel + map.width - 1; pixel < end; ++pixel)
            function(*pixel);
}

}  // namespace

void GradientMagnitudeFilter(const TVLPixelMap& map) {
    if (map.depth != 32 || map.width < 2 || map.height < 2) return;
    // From the bottom up each pixel still sees its neighbours above and to the right as they were.
    for (int32_t y = map.height - 1; y > 0; --y) {
        uint32_t *row = map.At<uint32_t>(0, y), *above = map.At<uint32_t>(0, y - 1);
        for (int32_t x = 0; x < map.width - 1; ++x) {
            const float up = float(Red(row[x]) - Red(above[x])), right = float(Red(row[x]) - Red(row[x + 1]));
            row[x] = Grey(int32_t(255 - std::min(std::sqrt(up * up + right * right), 255.0f)));
        }
        row[map.width - 1] = row[map.width - 2];
    }
    std::copy_n(map.At<uint32_t>(0, 1), map.width, map.At<uint32_t>(0, 0));
}

void ThresholdGrey(const TVLPixelMap& map, int32_t low, int32_t high, bool inside) {
    if (map.depth != 32) return;
    ForEachPixel(map, 2,
                 [&](uint32_t& pixel) { pixel = (Red(pixel) >= low && Red(pixel) <= high) == inside ? 0 : kWhite; });
}

void NormalizeGreyRange(const TVLPixelMap& map, int32_t low, int32_t high) {
    if (map.depth != 32) return;
    if (low == 0 && high == 0) {
        low = 255;
        ForEachPixel(map, 1, [&](uint32_t pixel) {
            low = std::min(low, Red(pixel));
            high = std::max(high, Red(pixel));
        });
    }
    if (high <= low) return;
    ForEachPixel(
        map, 1, [&](uint32_t& pixel) { pixel = Grey((std::clamp(Red(pixel), low, high) - low) * 255 / (high - low)); });
}

void MinCombineImages(const TVLPixelMap& a, const TVLPixelMap& b) {
    if (a.depth != 32 || b.depth != 32 || a.width != b.width || a.height != b.height) return;
    TVLBlitter darker;
    darker.pixelCallback = [](uint32_t source, uint32_t dest) {
        const auto channel = [&](uint32_t mask) { return std::min(source & mask, dest & mask); };
        return (dest & 0xFF000000) | channel(0xFF0000) | channel(0xFF00) | channel(0xFF);
    };
    darker.Blit(a, nullptr, b, nullptr, false, false);
}

// ---- The pictures of the renderer ----

// Dark where the silhouette ends or a surface turns away from the first light.
void CSketchRenderer::ComputeEdgeImage() {
    if (!edgeSource) return;
    const auto edgesOf = [&](const TVLImage& picture, int32_t faintest) {
        Image image = CopyOf(picture.PixelMap());
        if (!image) return image;
        GradientMagnitudeFilter(image->PixelMap());
        if (!parms.thresholdGradient) return image;
        constexpr float kWidth = 2;  // strokes may stray from the edge a little
        ThresholdGrey(image->PixelMap(), 0, faintest, true);
        VLBlurImage(image->PixelMap(), nullptr, kWidth);
        NormalizeGreyRange(image->PixelMap(), 0, 0);
        return image;
    };
    edges = edgesOf(*edgeSource, 237);
    if (lights.empty()) return;
    const Image ofLight = edgesOf(*lights[0], 200);
    if (edges && ofLight) MinCombineImages(edges->PixelMap(), ofLight->PixelMap());
}

void CSketchRenderer::RecomputeEdgeImage() {
    parms.thresholdGradient = true;
    ComputeEdgeImage();
}

bool CSketchRenderer::MayStartStroke(int32_t brightness, bool isBackground) const {
    const StrokeParms& set = isBackground ? parms.background : parms.foreground;
    return brightness >= set.britenessLoSegCutOff && brightness <= set.britenessSegCutOff;
}

// Shows what is still to be drawn: the darker, the sooner.
void CSketchRenderer::PrepareDensityImage() {
    density = CopyOf(source->PixelMap());
    usableRows = {};
    rows.assign(density ? size_t(density->Height()) : 0, {});
    if (!density) return;
    const TVLPixelMap &map = density->PixelMap(), &light = lights[0]->PixelMap();
    for (int32_t y = 0; y < map.height; ++y) {
        for (int32_t x = 0; x < map.width; ++x) {
            uint32_t& pixel = *map.At<uint32_t>(x, y);
            const int32_t brightness = parms.overBlack ? Brightness(pixel, kLessGreen) : Brightness(pixel);
            const bool isBackground = (*light.At<uint32_t>(x, y) & 0xFFFF00) == 0;
            pixel = !MayStartStroke(brightness, isBackground) ? kWhite
                                                              : Grey(parms.overBlack ? 255 - brightness : brightness);
        }
    }
    UpdateRows(0, map.height - 1);
}

// With one more row on each side. They get new places in the order, or leave it when nothing can start in them.
void CSketchRenderer::UpdateRows(int32_t first, int32_t last) {
    constexpr double kChanceOfEqual = 0.08;  // that a pixel takes the place of one as dark
    constexpr double kLargestKey = 10012;
    int32_t low = std::min(parms.background.britenessLoSegCutOff, parms.foreground.britenessLoSegCutOff);
    int32_t high = std::max(parms.background.britenessSegCutOff, parms.foreground.britenessSegCutOff);
    if (parms.overBlack) low = 255 - std::exchange(high, 255 - low);
    high = std::min(high, kCovered - 1);

    const TVLPixelMap& map = density->PixelMap();
    for (int32_t y = std::min(last + 1, map.height - 1); y >= std::max(first - 1, 0); --y) {
        SketchRow& row = rows[size_t(y)];
        usableRows.RemoveRow(row);
        row = {.darkest = kCovered + 1, .y = y};
        int32_t brightest = 0;
        const uint32_t* pixels = map.At<uint32_t>(0, y);
        for (int32_t x = 0; x < map.width; ++x) {
            const int32_t value = Red(pixels[x]);
            brightest = std::max(brightest, value);
            if (value > row.darkest || (value == row.darkest && RandomRange(0, 1) >= kChanceOfEqual)) continue;
            row.darkest = value;
            row.x = x;
        }
        row.key = uint32_t(RandomRange(0, kLargestKey));
        if (row.darkest <= high && brightest >= low) usableRows.Insert(row);
    }
}
