#include "tavex/scene/geometry/bump_slopes.h"

namespace {

int Height(const TVLPixelMap& image, int x, int y) {
    const uint32_t pixel = *image.At<uint32_t>(x, y);
    return int(std::max({pixel & 0xFF, pixel >> 8 & 0xFF, pixel >> 16 & 0xFF}));
}

uint32_t Slope(int difference) {
    return uint32_t(float(difference) * 0.25f + 127);
}

}  // namespace

// No blue anywhere, and something else: a black picture is level ground.
bool HoldsSlopes(const TVLPixelMap& image) {
    uint32_t seen = 0;
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x) seen |= *image.At<uint32_t>(x, y);
    return !(seen & 0xFF) && seen & 0xFFFF00;
}

bool HeightsToSlopes(const TVLPixelMap& image, const std::function<bool(float done)>& progress) {
    const int lastColumn = image.width - 1, lastRow = image.height - 1;
    for (int y = 0; y <= lastRow; ++y) {
        if (progress && !progress(float(y) / float(image.height))) return false;
        for (int x = 0; x <= lastColumn; ++x) {
            uint32_t& pixel = *image.At<uint32_t>(x, y);
            if (y == lastRow && y > 0) {
                pixel = *image.At<uint32_t>(x, y - 1);
            } else if (x == lastColumn && x > 0) {
                pixel = *image.At<uint32_t>(x - 1, y);
            } else {
                const int right = std::min(x + 1, lastColumn), below = std::min(y + 1, lastRow);
                const int a = Height(image, x, y), b = Height(image, right, y);
                const int c = Height(image, x, below), d = Height(image, right, below);
                pixel = Slope(d - c + b - a) << 16 | Slope(b - d + a - c) << 8;
            }
        }
    }
    return true;
}
