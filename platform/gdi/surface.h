// A block of pixels, wherever it lies: the screen, a bitmap, a caller's DIB.
// Work is done on rows of 32-bit pixels, 0x??RRGGBB; other depths are read and written through them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace host {

struct Surface {
    uint8_t* top = nullptr;  // the top row
    ptrdiff_t rowBytes = 0;  // to the row below it; negative when the bottom row comes first in memory
    int width = 0, height = 0;
    int depth = 32;                     // 1, 2, 4, 8, 16, 24, 32; the leftmost pixel is in the high bits
    std::span<const uint32_t> colours;  // what the pixels of depth 1 to 8 stand for; of depth 16 the masks of red,
                                        // green and blue, none: 5 bits each

    template <typename Pixel = uint32_t>
    Pixel* Row(int y) const {
        return reinterpret_cast<Pixel*>(top + y * rowBytes);
    }
};

inline constexpr uint32_t kBlackAndWhite[2] = {0x000000, 0xFFFFFF};

// Bytes of a row whose length is a multiple of so many bits.
constexpr ptrdiff_t RowBytes(int width, int depth, int multipleOf = 32) {
    return (ptrdiff_t(width) * depth + multipleOf - 1) / multipleOf * (multipleOf / 8);
}

// A surface over rows that follow each other in memory.
Surface MakeSurface(void* memory, int width, int height, int depth, ptrdiff_t rowBytes, bool bottomUp,
                    std::span<const uint32_t> colours = {});

// All inside the surface. Only 32-bit surfaces have a fourth byte; it reads as 0 elsewhere.
void ReadPixels(const Surface& surface, int x, int y, int count, uint32_t* pixels);
void WritePixels(const Surface& surface, int x, int y, int count, const uint32_t* pixels);  // nearest colours
void FillPixels(const Surface& surface, int x, int y, int width, int height, uint32_t colour);

// One colour laid over another, opacity 0 to 255.
constexpr uint32_t Blend(uint32_t under, uint32_t over, uint32_t opacity) {
    const uint32_t cover = opacity + (opacity >> 7), rest = 256 - cover;
    const uint32_t redBlue = (under & 0xFF00FF) * rest + (over & 0xFF00FF) * cover;
    const uint32_t green = (under & 0xFF00) * rest + (over & 0xFF00) * cover;
    return (redBlue >> 8 & 0xFF00FF) | (green >> 8 & 0xFF00);
}

int NearestColour(std::span<const uint32_t> colours, uint32_t colour);

}  // namespace host
