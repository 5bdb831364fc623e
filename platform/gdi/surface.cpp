#include "platform/gdi/surface.h"

#include <pixman.h>

#include <bit>

namespace host {
namespace {

template <int depth>
uint32_t IndexAt(const uint8_t* row, int x) {
    if constexpr (depth == 8) return row[x];
    constexpr int perByte = 8 / depth;
    return row[x / perByte] >> ((perByte - 1 - x % perByte) * depth) & ((1 << depth) - 1);
}

template <int depth>
void SetIndexAt(uint8_t* row, int x, uint32_t index) {
    if constexpr (depth == 8) {
        row[x] = uint8_t(index);
    } else {
        constexpr int perByte = 8 / depth;
        const int shift = (perByte - 1 - x % perByte) * depth;
        uint8_t& byte = row[x / perByte];
        byte = uint8_t((byte & ~(((1 << depth) - 1) << shift)) | index << shift);
    }
}

template <int depth>
void ReadIndexed(const Surface& surface, const uint8_t* row, int x, int count, uint32_t* pixels) {
    const auto colours = surface.colours;
    for (int i = 0; i < count; ++i) {
        const uint32_t index = IndexAt<depth>(row, x + i);
        pixels[i] = index < colours.size() ? colours[index] : 0;
    }
}

template <int depth>
void WriteIndexed(const Surface& surface, uint8_t* row, int x, int count, const uint32_t* pixels) {
    uint32_t colour = 0, index = 0;
    bool known = false;
    for (int i = 0; i < count; ++i) {
        const uint32_t wanted = pixels[i] & 0xFFFFFF;
        if (!known || wanted != colour) index = NearestColour(surface.colours, colour = wanted), known = true;
        SetIndexAt<depth>(row, x + i, index);
    }
}

// Where the three components stand in a pixel of 16 bits.
class Layout16 {
  public:
    explicit Layout16(std::span<const uint32_t> masks) {
        if (masks.size() != 3) return;
        for (size_t i = 0; i < 3; ++i) parts[i] = {std::countr_zero(masks[i]), std::popcount(masks[i])};
    }
    uint16_t Pixel(uint32_t colour) const {
        uint32_t pixel = 0;
        for (int i = 0; i < 3; ++i) pixel |= (colour >> (16 - 8 * i) & 255) >> (8 - parts[i].bits) << parts[i].shift;
        return uint16_t(pixel);
    }
    uint32_t Colour(uint32_t pixel) const {
        uint32_t colour = 0;
        for (const Part& part : parts) {
            const uint32_t top = (pixel >> part.shift << (8 - part.bits)) & 255;
            colour = colour << 8 | top | top >> part.bits;
        }
        return colour;
    }

  private:
    struct Part {
        int shift, bits;
    } parts[3] = {{10, 5}, {5, 5}, {0, 5}};
};

}  // namespace

Surface MakeSurface(void* memory, int width, int height, int depth, ptrdiff_t rowBytes, bool bottomUp,
                    std::span<const uint32_t> colours) {
    auto* first = static_cast<uint8_t*>(memory);
    return {bottomUp ? first + (height - 1) * rowBytes : first,
            bottomUp ? -rowBytes : rowBytes,
            width,
            height,
            depth,
            colours};
}

int NearestColour(std::span<const uint32_t> colours, uint32_t colour) {
    int nearest = 0, leastDistance = INT32_MAX;
    for (size_t i = 0; i < colours.size() && leastDistance > 0; ++i) {
        const int red = int(colours[i] >> 16 & 255) - int(colour >> 16 & 255);
        const int green = int(colours[i] >> 8 & 255) - int(colour >> 8 & 255);
        const int blue = int(colours[i] & 255) - int(colour & 255);
        const int distance = red * red + green * green + blue * blue;
        if (distance < leastDistance) leastDistance = distance, nearest = int(i);
    }
    return nearest;
}

void ReadPixels(const Surface& surface, int x, int y, int count, uint32_t* pixels) {
    const uint8_t* row = surface.Row<uint8_t>(y);
    switch (surface.depth) {
        case 32: std::memcpy(pixels, row + ptrdiff_t(x) * 4, size_t(count) * 4); break;
        case 24:
            row += ptrdiff_t(x) * 3;
            for (int i = 0; i < count; ++i, row += 3) pixels[i] = row[0] | row[1] << 8 | row[2] << 16;
            break;
        case 16: {
            const Layout16 layout(surface.colours);
            for (int i = 0; i < count; ++i) {
                const uint8_t* pixel = row + ptrdiff_t(x + i) * 2;
                pixels[i] = layout.Colour(pixel[0] | pixel[1] << 8);
            }
            break;
        }
        case 8: ReadIndexed<8>(surface, row, x, count, pixels); break;
        case 4: ReadIndexed<4>(surface, row, x, count, pixels); break;
        case 2: ReadIndexed<2>(surface, row, x, count, pixels); break;
        default: ReadIndexed<1>(surface, row, x, count, pixels);
    }
}

void WritePixels(const Surface& surface, int x, int y, int count, const uint32_t* pixels) {
    uint8_t* row = surface.Row<uint8_t>(y);
    switch (surface.depth) {
        case 32: std::memmove(row + ptrdiff_t(x) * 4, pixels, size_t(count) * 4); break;
        case 24:
            row += ptrdiff_t(x) * 3;
            for (int i = 0; i < count; ++i, row += 3) {
                row[0] = uint8_t(pixels[i]), row[1] = uint8_t(pixels[i] >> 8), row[2] = uint8_t(pixels[i] >> 16);
            }
            break;
        case 16: {
            const Layout16 layout(surface.colours);
            for (int i = 0; i < count; ++i) {
                const uint16_t pixel = layout.Pixel(pixels[i]);
                std::memcpy(row + ptrdiff_t(x + i) * 2, &pixel, 2);
            }
            break;
        }
        case 8: WriteIndexed<8>(surface, row, x, count, pixels); break;
        case 4: WriteIndexed<4>(surface, row, x, count, pixels); break;
        case 2: WriteIndexed<2>(surface, row, x, count, pixels); break;
        default: WriteIndexed<1>(surface, row, x, count, pixels);
    }
}

void FillPixels(const Surface& surface, int x, int y, int width, int height, uint32_t colour) {
    if (surface.depth == 32) {
        // Pixman's vector loops win on areas, not on the short runs of glyphs and lines.
        if (width >= 16 && surface.rowBytes > 0 && surface.rowBytes % 4 == 0 &&
            pixman_fill(surface.Row(0), int(surface.rowBytes / 4), 32, x, y, width, height, colour)) {
            return;
        }
        for (int row = y; row < y + height; ++row) std::fill_n(surface.Row(row) + x, width, colour);
        return;
    }
    const uint32_t index = surface.depth <= 8 ? NearestColour(surface.colours, colour) : 0;
    for (int row = y; row < y + height; ++row) {
        uint8_t* pixels = surface.Row<uint8_t>(row);
        if (surface.depth == 8) {
            std::memset(pixels + x, int(index), size_t(width));
        } else if (surface.depth == 1) {
            int from = x;
            const int end = x + width;
            while (from < end && from % 8) SetIndexAt<1>(pixels, from++, index);
            const int whole = (end - from) / 8;
            std::memset(pixels + from / 8, index ? 0xFF : 0, size_t(whole));
            for (from += whole * 8; from < end; ++from) SetIndexAt<1>(pixels, from, index);
        } else {
            for (int i = x; i < x + width; ++i) WritePixels(surface, i, row, 1, &colour);
        }
    }
}

}  // namespace host
