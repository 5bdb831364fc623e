// An image in memory. Row 0 is the lowest; components lie side by side, a byte each.
#pragma once

#include <cstddef>
#include <cstdint>

#include "cvkwriter/stream/byte_block.h"

namespace kvo {

struct Snap {
    int width = 0, height = 0, components = 0;
    ptrdiff_t rowBytes = 0;
    ByteBlock pixels;

    Snap() = default;
    // Rows are padded to a multiple of 4 bytes, unless their length is given.
    Snap(int width, int height, int components, ptrdiff_t rowBytes = 0);
    uint8_t* Row(int row) { return pixels.data() + rowBytes * row; }
    const uint8_t* Row(int row) const { return pixels.data() + rowBytes * row; }
};

}  // namespace kvo
