#include "macshim/quickdraw/dib_turns.h"

#include "macshim/quickdraw/rectangles.h"
#include "macshim/toolbox_globals.h"

namespace {

uint32_t ValueAt(const host::PixelBlock& block, int x, int y) {
    const auto* row = static_cast<const uint8_t*>(block.topRow) + y * block.rowBytes;
    if (block.depth >= 8) {
        uint32_t value = 0;
        std::memcpy(&value, row + ptrdiff_t(x) * block.depth / 8, size_t(block.depth / 8));
        return value;
    }
    const int bit = x * block.depth, shift = 8 - block.depth - bit % 8;
    return uint32_t(row[bit / 8] >> shift & ((1 << block.depth) - 1));
}

void SetValueAt(const host::PixelBlock& block, int x, int y, uint32_t value) {
    auto* row = static_cast<uint8_t*>(block.topRow) + y * block.rowBytes;
    if (block.depth >= 8) {
        std::memcpy(row + ptrdiff_t(x) * block.depth / 8, &value, size_t(block.depth / 8));
        return;
    }
    const int bit = x * block.depth, shift = 8 - block.depth - bit % 8, mask = ((1 << block.depth) - 1) << shift;
    row[bit / 8] = uint8_t((row[bit / 8] & ~mask) | int(value << shift));
}

// An empty bitmap like another one, with sides of its own.
host::HBITMAP BitmapLike(const host::PixelBlock& block, int width, int height) {
    std::vector<uint8_t> info(sizeof(host::BITMAPINFOHEADER) + 256 * sizeof(host::RGBQUAD));
    auto* header = reinterpret_cast<host::BITMAPINFO*>(info.data());
    header->bmiHeader = {.biWidth = width, .biHeight = height, .biBitCount = host::WORD(block.depth)};
    for (size_t i = 0; i < block.colours.size() && i < 256; ++i) {
        std::memcpy(info.data() + sizeof(host::BITMAPINFOHEADER) + i * 4, &block.colours[i], 4);
    }
    return host::CreateDIBSection(nullptr, header, host::DIB_RGB_COLORS, nullptr);
}

}  // namespace

host::HBITMAP RotatedBitmap(host::HBITMAP bitmap, int angle) {
    host::PixelBlock from, to;
    if ((angle != 90 && angle != -90) || !host::GetBitmapPixels(bitmap, &from)) return nullptr;
    const host::HBITMAP turned = BitmapLike(from, from.height, from.width);
    if (!turned) return nullptr;
    host::GetBitmapPixels(turned, &to);
    for (int y = 0; y < from.height; ++y) {
        for (int x = 0; x < from.width; ++x) {
            const uint32_t value = ValueAt(from, x, y);
            if (angle == 90) {
                SetValueAt(to, from.height - 1 - y, x, value);
            } else {
                SetValueAt(to, y, from.width - 1 - x, value);
            }
        }
    }
    return turned;
}

bool FlipBitmap(host::HBITMAP bitmap, bool horizontally) {
    host::PixelBlock block;
    if (!host::GetBitmapPixels(bitmap, &block)) return false;
    const auto swap = [&](int x1, int y1, int x2, int y2) {
        const uint32_t value = ValueAt(block, x1, y1);
        SetValueAt(block, x1, y1, ValueAt(block, x2, y2));
        SetValueAt(block, x2, y2, value);
    };
    const int columns = horizontally ? block.width / 2 : block.width;
    const int rows = horizontally ? block.height : block.height / 2;
    for (int y = 0; y < rows; ++y) {
        for (int x = 0; x < columns; ++x) {
            if (horizontally) {
                swap(x, y, block.width - 1 - x, y);
            } else {
                swap(x, y, x, block.height - 1 - y);
            }
        }
    }
    return true;
}

bool SwapPixelValues(host::HBITMAP bitmap, const HighlightValues& values, const BitMap* mask) {
    host::PixelBlock block;
    if (!host::GetBitmapPixels(bitmap, &block)) return false;
    // Bits of a pixel that are no colour stay.
    const uint32_t colourBits = block.depth == 32 ? 0xFFFFFF : block.depth == 16 ? 0x7FFF : ~0u;
    const uint32_t background = values.background & colourBits, highlight = values.highlight & colourBits;
    const uint32_t text = values.text & colourBits;
    const bool oneWay = !mask && (block.depth == 8 || block.depth == 16), marks = *toolboxGlobals.HiliteMode & 0x40;
    const auto swapped = [&](uint32_t colour) {
        if (colour == highlight) return background;
        if (colour == background) return oneWay && !marks ? colour : highlight;
        if (oneWay && colour == (marks ? 0 : text)) return marks ? text : 0;
        return colour;
    };
    const int width = mask ? std::min(block.width, Width(mask->bounds)) : block.width;
    const int height = mask ? std::min(block.height, Height(mask->bounds)) : block.height;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            if (mask && !(uint8_t(mask->baseAddr[y * RowBytesOf(*mask) + x / 8]) >> (7 - x % 8) & 1)) continue;
            const uint32_t value = ValueAt(block, x, y);
            SetValueAt(block, x, y, (value & ~colourBits) | swapped(value & colourBits));
        }
    }
    return true;
}

void ReplaceBitmap(PixMap& map, host::HBITMAP bitmap) {
    if (map.pmMemoryDC && map.pmSavedObject) host::SelectObject(map.pmMemoryDC, bitmap);
    host::DeleteObject(std::exchange(map.pmBitmap, bitmap));
}
