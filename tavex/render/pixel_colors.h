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

// The colour that a half covered pixel has of its own: on the same background it looks as before. The upper byte says
// how much is covered. Highlights on glass are brighter than what little of it is there: they cover more.
inline uint32_t WithoutBackground(uint32_t pixel, uint32_t background) {
    const auto channel = [](uint32_t colour, int shift) { return int(colour >> shift & 255); };
    int covered = int(pixel >> 24);
    for (const int shift : {0, 8, 16}) {
        const int behind = channel(background, shift), change = channel(pixel, shift) - behind;
        const int room = change > 0 ? 255 - behind : behind;
        if (change) covered = std::max(covered, (255 * std::abs(change) + room - 1) / room);
    }
    if (covered == 0) return pixel;
    uint32_t result = uint32_t(covered) << 24;
    for (const int shift : {0, 8, 16}) {
        const int behind = channel(background, shift), change = channel(pixel, shift) - behind;
        result |= uint32_t(std::clamp(int(std::lrint(behind + change * 255.0 / covered)), 0, 255)) << shift;
    }
    return result;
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
