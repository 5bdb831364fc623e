#include "cvkwriter/mesh/material.h"

#include <algorithm>

namespace kvo {

uint32_t PackColour(const float* rgb) {
    uint32_t packed = 0;
    for (int i = 0; i < 3; ++i) packed |= (rgb[i] > 0 ? uint32_t(std::min(rgb[i] * 255, 255.0f)) : 0) << 8 * i;
    return packed;
}

}  // namespace kvo
