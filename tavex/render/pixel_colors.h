// Colours of three floats as pixels.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "tavex/base/math_types.h"
#include "tavex/base/vlcore/PublicAPI/image.h"

// 0 to 1 becomes 0 to 255.
inline uint32_t ColorChannel(float value) {
    const long fixed = std::lrint(std::min(std::max(0.0f, value), 1.0f) * 65536);
    return uint32_t(std::min(fixed, 65535L) >> 8);
}

// 0x00RRGGBB
inline uint32_t PackColor(const Vector3& color) {
    return ColorChannel(color.x) << 16 | ColorChannel(color.y) << 8 | ColorChannel(color.z);
}

// Five bits for each channel, in the layout of 16-bit pixels.
inline uint32_t Pack16(uint32_t red, uint32_t green, uint32_t blue) {
    return red << gPixelLayout16.redShift | green << gPixelLayout16.greenShift | blue << gPixelLayout16.blueShift;
}

// From 0x00RRGGBB to a pixel of a target.
inline uint32_t TargetPixel(uint32_t color, int targetDepth) {
    if (targetDepth == 16) return Pack16(color >> 19 & 31, color >> 11 & 31, color >> 3 & 31);
    return targetDepth == 32 ? color : 0;
}
