#include "tavex/render/sketch/sketch_images.h"

#include <algorithm>
#include <cmath>

#include "tavex/base/fast_loops.h"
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

FAST_LOOP int32_t DarkestOf(const uint32_t* pixels, int32_t count) {
    int32_t darkest = kCovered;
    for (int32_t i = 0; i < count; ++i) darkest = std::min(darkest, int32_t(pixels[i] >> 16 & 255));
    return darkest;
}

template <typename Function>
void ForEachPixel(const TVLPixelMap& map, Function&& function) {
    for (int32_t y = 0; y < map.height; ++y)
        for (uint32_t *pixel = map.At<uint32_t>(0, y), *end = pixel + map.width; pixel != end; ++pixel)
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

void ThresholdGrey(const TVLPixelMap& map, int32_t low, int32_t high) {
    if (map.depth != 32) return;
    ForEachPixel(map, [&](uint32_t& pixel) { pixel = Red(pixel) >= low && Red(pixel) <= high ? Grey(0) : kWhite; });
}

void NormalizeGreyRange(const TVLPixelMap& map) {
    if (map.depth != 32) return;
    int32_t darkest = 255, brightest = 0;
    ForEachPixel(map, [&](uint32_t pixel) {
        darkest = std::min(darkest, Red(pixel));
        brightest = std::max(brightest, Red(pixel));
    });
    const int32_t range = brightest - darkest;
    if (range <= 0) return;
    ForEachPixel(map, [&](uint32_t& pixel) { pixel = Grey((Red(pixel) - darkest) * 255 / range); });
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
        ThresholdGrey(image->PixelMap(), 0, faintest);
        VLBlurImage(image->PixelMap(), nullptr, kWidth);
        NormalizeGreyRange(image->PixelMap());
        return image;
    };
    edges = edgesOf(*edgeSource, 237);
    if (lights.empty()) return;
    const Image ofLight = edgesOf(*lights[0], 200);
    if (edges && ofLight) MinCombineImages(edges->PixelMap(), ofLight->PixelMap());
}

bool CSketchRenderer::MayStartStroke(int32_t brightness, bool isBackground) const {
    const StrokeParms& set = isBackground ? parms.background : parms.foreground;
    return brightness >= set.britenessLoSegCutOff && brightness <= set.britenessSegCutOff;
}

// Shows what is still to be drawn: the darker, the sooner.
void CSketchRenderer::PrepareDensityImage() {
    density = CopyOf(source->PixelMap());
    rows.assign(density ? size_t(density->Height()) : 0, {});
    if (!density) return;
    const TVLPixelMap &map = density->PixelMap(), &light = lights[0]->PixelMap();
    for (int32_t y = 0; y < map.height; ++y) {
        for (int32_t x = 0; x < map.width; ++x) {
            uint32_t& pixel = *map.At<uint32_t>(x, y);
            const int32_t brightness = Brightness(pixel);
            const bool isBackground = (*light.At<uint32_t>(x, y) & 0xFFFF00) == 0;
            pixel = !MayStartStroke(brightness, isBackground) ? kWhite
                                                              : Grey(parms.overBlack ? 255 - brightness : brightness);
        }
    }
    UpdateRows(0, map.height - 1);
}

void CSketchRenderer::UpdateRows(int32_t first, int32_t last) {
    const TVLPixelMap& map = density->PixelMap();
    const int32_t count = map.width - 1;
    for (int32_t y = std::max(first, 0); y <= std::min(last, map.height - 1); ++y) {
        Row& row = rows[size_t(y)];
        const uint32_t* pixels = map.At<uint32_t>(0, y);
        row.darkest = DarkestOf(pixels, count);
        row.isUsable = row.darkest < kCovered;
        row.key = uint32_t(RandomRange(0, 10012));
        // Of equal ones any, or strokes would always start at the left.
        row.x = int32_t(RandomRange(0, count - 1));
        while (row.isUsable && Red(pixels[row.x]) != row.darkest) row.x = row.x + 1 < count ? row.x + 1 : 0;
    }
}

CSketchRenderer::Row* CSketchRenderer::FirstRow() {
    Row* first = nullptr;
    for (Row& row : rows)
        if (row.isUsable && (!first || row.key < first->key)) first = &row;
    return first;
}
