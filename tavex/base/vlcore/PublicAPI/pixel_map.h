// A view of a block of pixels that belongs to somebody else.
#pragma once

#include <cstddef>
#include <cstdint>

#include "tavex/base/vlcore/PublicAPI/geometry.h"

// Layout of 16-bit pixels: bits of red, green and blue.
enum VLPixelFormat : int32_t {
    kPixelFormatNone = 0,
    kPixelFormat555 = 9,
    kPixelFormat655 = 10,
    kPixelFormat556 = 11,
    kPixelFormat565 = 12,
};

// Row 0 is always the top one, whichever comes first in memory. 32-bit pixels are 0xAARRGGBB.
struct TVLPixelMap {
    struct Layout {
        void* base = nullptr;  // Lowest address.
        int32_t rowBytes = 0;  // From one row to the next in memory, never negative.
        int32_t width = 0, height = 0;
        int32_t depth = 32;  // Bits of a pixel: 1, 8, 16, 24 or 32.
        bool topDown = true;
        VLPixelFormat pixelFormat = kPixelFormatNone;
    };

    uint8_t* base = nullptr;
    int32_t rowBytes = 0;
    int32_t width = 0, height = 0;
    int32_t depth = 0;
    int32_t bytesPerPixel = 0;  // 0 for one-bit pixels.
    bool topDown = false;
    bool valid = false;
    VLPixelFormat pixelFormat = kPixelFormatNone;

    uint8_t* firstRow = nullptr;  // The top one.
    ptrdiff_t rowStep = 0;        // To the row below; negative when the bottom row comes first in memory.

    TVLPixelMap() = default;
    explicit TVLPixelMap(const Layout& layout) { Set(layout); }

    // The sign of the height does not matter.
    void Set(const Layout& layout);

    // After a change of the fields above firstRow.
    void UpdateLayout();

    TVLRect Bounds() const { return {0, 0, width, height}; }
    uint8_t* Row(int32_t y) const { return firstRow + y * rowStep; }
    template <typename Pixel>
    Pixel* At(int32_t x, int32_t y) const {
        return reinterpret_cast<Pixel*>(Row(y)) + x;
    }
};
