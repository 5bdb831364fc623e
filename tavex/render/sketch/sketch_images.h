// The pictures that a sketch is drawn from. All are 32 bits deep; a grey stands in red, green and blue.
#pragma once

#include <cstdint>

#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

// 0 to 255. The share of green is in 256ths.
constexpr int32_t Brightness(uint32_t pixel, uint32_t green = 153) {
    return int32_t(green * (pixel >> 8 & 255) / 256 + 78 * (pixel >> 16 & 255) / 256 + 25 * (pixel & 255) / 256);
}
constexpr uint32_t kLessGreen = 152;  // where a stroke starts, and over black

// White where neighbours are equal, the darker the more they differ in red.
void GradientMagnitudeFilter(const TVLPixelMap& map);

// With `inside` black from one red value to the other and white elsewhere; without it the other way round. The first
// two rows and the last column stay.
void ThresholdGrey(const TVLPixelMap& map, int32_t low, int32_t high, bool inside);

// Stretches a range of greys from black to white; 0 to 0 stands for that of the picture. The first row and the last
// column stay, and so does a plain picture.
void NormalizeGreyRange(const TVLPixelMap& map, int32_t low, int32_t high);

// Each channel of a becomes the darker one of both. Of pictures of one size only.
void MinCombineImages(const TVLPixelMap& a, const TVLPixelMap& b);
