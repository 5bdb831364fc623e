// The pictures that a sketch is drawn from. All are 32 bits deep; a grey stands in red, green and blue.
#pragma once

#include <cstdint>

#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

// 0 to 255, with a stronger share of green.
constexpr int32_t Brightness(uint32_t pixel) {
    return int32_t((153 * (pixel >> 8 & 255) + 78 * (pixel >> 16 & 255) + 25 * (pixel & 255)) / 256);
}

// White where neighbours are equal, the darker the more they differ in red.
void GradientMagnitudeFilter(const TVLPixelMap& map);

// Black from one red value to the other, white elsewhere.
void ThresholdGrey(const TVLPixelMap& map, int32_t low, int32_t high);

// Stretches the greys so that they reach from black to white. A plain picture stays as it is.
void NormalizeGreyRange(const TVLPixelMap& map);

// Each channel of a becomes the darker one of both. Of pictures of one size only.
void MinCombineImages(const TVLPixelMap& a, const TVLPixelMap& b);
