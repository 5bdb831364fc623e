#include <bit>

#include "platform/gdi/transfer.h"

namespace host {
namespace {

// The pixels of a caller's DIB. Rows count as in the call: from the first in memory.
Surface PixelsOf(const DIBDescription& dib, const void* bits, int rows) {
    return MakeSurface(const_cast<void*>(bits), dib.width, rows, dib.depth, dib.RowLength(), dib.bottomUp, dib.colours);
}

// Copies rows between a bitmap and a DIB that lists the same picture's rows from firstRow on.
int CopyRows(const Surface& to, const Surface& from, int toRow, int fromRow, int rows) {
    const int width = std::min(to.width, from.width);
    std::vector<uint32_t> pixels(to.depth == 32 || from.depth == 32 ? 0 : size_t(width));
    for (int row = 0; row < rows; ++row) {
        if (from.depth == 32) {
            WritePixels(to, 0, toRow + row, width, from.Row(fromRow + row));
        } else if (to.depth == 32) {
            ReadPixels(from, 0, fromRow + row, width, to.Row(toRow + row));
        } else {
            ReadPixels(from, 0, fromRow + row, width, pixels.data());
            WritePixels(to, 0, toRow + row, width, pixels.data());
        }
    }
    return rows;
}

// Rows firstRow to firstRow + rows of a DIB, as far as both pictures have them; each with its place from the top.
struct RowRange {
    int count = 0, dibTop = 0, bitmapTop = 0;
};
RowRange SharedRows(const DIBDescription& dib, int bitmapHeight, UINT firstRow, UINT rows) {
    const int height = std::min(dib.height, bitmapHeight);
    if (firstRow >= UINT(height)) return {};
    const int first = int(firstRow), count = int(std::min(rows, UINT(height - first)));
    return {count, 0, dib.bottomUp ? bitmapHeight - first - count : first};
}

// The colours for a DIB of at most 8 bits made from a picture: black and white, or a cube with a ramp of greys.
void FillColourTable(int depth, RGBQUAD* table) {
    const auto entry = [](int red, int green, int blue) { return RGBQUAD{BYTE(blue), BYTE(green), BYTE(red), 0}; };
    if (depth == 1) {
        table[0] = entry(0, 0, 0), table[1] = entry(255, 255, 255);
        return;
    }
    if (depth == 4) {
        for (int i = 0; i < 16; ++i) {
            const int on = i >= 8 ? 255 : 128;
            table[i] = entry(i & 1 ? on : 0, i & 2 ? on : 0, i & 4 ? on : 0);
        }
        table[7] = entry(192, 192, 192), table[8] = entry(128, 128, 128);
        return;
    }
    for (int i = 0; i < 216; ++i) table[i] = entry(i / 36 * 51, i / 6 % 6 * 51, i % 6 * 51);
    for (int i = 216; i < 256; ++i) table[i] = entry((i - 215) * 6, (i - 215) * 6, (i - 215) * 6);
}

constexpr DWORD kBitFields = 3;

// The masks of red, green and blue behind a header; none when they are no layout of 16 bits.
std::vector<uint32_t> ReadMasks(const uint8_t* place) {
    std::vector<uint32_t> masks(3);
    std::memcpy(masks.data(), place, 12);
    uint32_t used = 0;
    for (const uint32_t mask : masks) {
        const uint32_t bits = mask ? mask >> std::countr_zero(mask) : 0;
        if (!bits || (bits & (bits + 1)) || bits > 255 || mask > 0xFFFF || (used & mask)) return {};
        used |= mask;
    }
    return masks;
}

}  // namespace

bool DescribeDIB(const BITMAPINFO* info, DIBDescription& dib) {
    if (!info) return false;
    BITMAPINFOHEADER header;  // what comes from files and the clipboard may lie at any address
    std::memcpy(&header, static_cast<const void*>(info), sizeof header);
    const int depth = header.biBitCount;
    const bool known = depth == 1 || depth == 4 || depth == 8 || depth == 16 || depth == 24 || depth == 32;
    constexpr LONG kLongest = 1 << 20;
    const bool hasMasks = depth == 16 && header.biCompression == kBitFields;
    if (header.biSize < sizeof header || header.biSize > 1024 || !known ||
        (header.biCompression != BI_RGB && !hasMasks) || header.biWidth <= 0 || header.biWidth > kLongest ||
        header.biHeight == 0 || header.biHeight > kLongest || header.biHeight < -kLongest) {
        return false;
    }
    dib.width = header.biWidth, dib.height = std::abs(header.biHeight);
    dib.depth = depth, dib.bottomUp = header.biHeight > 0;

    if (hasMasks) {
        dib.colours = ReadMasks(reinterpret_cast<const uint8_t*>(info) + sizeof header);
        dib.headerBytes = header.biSize + (header.biSize == sizeof header ? 12 : 0);
        return !dib.colours.empty();
    }
    const DWORD most = depth <= 8 ? 1u << depth : 0;
    if (depth <= 8 && header.biClrUsed > most) return false;
    const DWORD listed = header.biClrUsed ? std::min(header.biClrUsed, 256u) : most;
    const auto* table = reinterpret_cast<const uint8_t*>(info) + header.biSize;
    dib.headerBytes = header.biSize + listed * sizeof(RGBQUAD);
    dib.colours.assign(most, 0);
    for (DWORD i = 0; i < std::min(listed, most); ++i, table += 4) {
        dib.colours[i] = table[0] | table[1] << 8 | table[2] << 16;
    }
    return true;
}

HBITMAP CreateDIBSection(HDC, const BITMAPINFO* info, UINT, void** bits, HANDLE, DWORD) {
    if (bits) *bits = nullptr;
    DIBDescription dib;
    if (!DescribeDIB(info, dib)) return nullptr;
    Bitmap* bitmap = MakeBitmap(dib.width, dib.height, dib.depth, 32, dib.bottomUp);
    if (!bitmap) return nullptr;
    if (!dib.colours.empty()) {
        bitmap->colours = std::move(dib.colours);
        bitmap->surface.colours = bitmap->colours;
    }
    bitmap->isSection = bitmap->hasOwnColours = true;
    bitmap->header = info->bmiHeader;
    bitmap->header.biSizeImage = DWORD(dib.RowLength() * dib.height);
    if (bits) *bits = bitmap->memory.get();
    return bitmap;
}

HBITMAP CreateDIBitmap(HDC dc, const BITMAPINFOHEADER* header, DWORD init, const void* bits, const BITMAPINFO* info,
                       UINT usage) {
    if (!header) return nullptr;
    const bool filled = (init & CBM_INIT) && bits && info;
    DIBDescription dib;
    if (filled && !DescribeDIB(info, dib)) return nullptr;
    const auto isBlackOrWhite = [](uint32_t colour) { return colour == 0 || colour == 0xFFFFFF; };
    const bool oneBit = filled && dib.depth == 1 && dib.colours[0] != dib.colours[1] &&
                        isBlackOrWhite(dib.colours[0]) && isBlackOrWhite(dib.colours[1]);
    Bitmap* bitmap = MakeBitmap(header->biWidth, std::abs(header->biHeight), oneBit ? 1 : 32, oneBit ? 16 : 32, false);
    if (bitmap && filled) SetDIBits(dc, bitmap, 0, UINT(dib.height), bits, info, usage);
    return bitmap;
}

int SetDIBits(HDC, HBITMAP handle, UINT firstRow, UINT rows, const void* bits, const BITMAPINFO* info, UINT) {
    const Bitmap* bitmap = ObjectBehind<Bitmap>(handle);
    DIBDescription dib;
    if (!bitmap || !bits || !DescribeDIB(info, dib)) return 0;
    const RowRange range = SharedRows(dib, bitmap->surface.height, firstRow, rows);
    return CopyRows(bitmap->surface, PixelsOf(dib, bits, range.count), range.bitmapTop, range.dibTop, range.count);
}

int GetDIBits(HDC, HBITMAP handle, UINT firstRow, UINT rows, void* bits, BITMAPINFO* info, UINT) {
    const Bitmap* bitmap = ObjectBehind<Bitmap>(handle);
    if (!bitmap || !info) return 0;
    const Surface& surface = bitmap->surface;
    BITMAPINFOHEADER& header = info->bmiHeader;
    if (!bits && header.biBitCount == 0) {
        header = {.biWidth = surface.width, .biHeight = surface.height, .biBitCount = WORD(surface.depth)};
        header.biSizeImage = DWORD(RowBytes(surface.width, surface.depth) * surface.height);
        return surface.height;
    }
    if (header.biBitCount <= 8) header.biClrUsed = 0;
    DIBDescription dib;
    if (!DescribeDIB(info, dib)) return 0;
    if (dib.depth <= 8) {
        auto* table = reinterpret_cast<RGBQUAD*>(reinterpret_cast<uint8_t*>(info) + header.biSize);
        if (surface.depth == header.biBitCount && bitmap->hasOwnColours) {
            for (size_t i = 0; i < bitmap->colours.size(); ++i) {
                const uint32_t colour = bitmap->colours[i];
                table[i] = {BYTE(colour), BYTE(colour >> 8), BYTE(colour >> 16), 0};
            }
        } else {
            FillColourTable(dib.depth, table);
        }
        DescribeDIB(info, dib);
    }
    header.biSizeImage = DWORD(dib.RowLength() * dib.height);
    if (!bits) return dib.height;

    const RowRange range = SharedRows(dib, surface.height, firstRow, rows);
    return CopyRows(PixelsOf(dib, bits, range.count), surface, range.dibTop, range.bitmapTop, range.count);
}

int SetDIBitsToDevice(HDC dc, int x, int y, DWORD width, DWORD height, int fromX, int fromY, UINT firstRow, UINT rows,
                      const void* bits, const BITMAPINFO* info, UINT) {
    DIBDescription dib;
    if (!dc || !bits || !DescribeDIB(info, dib) || firstRow >= UINT(dib.height)) return 0;
    rows = std::min(rows, UINT(dib.height) - firstRow);
    const Canvas* canvas = dc->Target();
    if (!canvas) return int(rows);

    // The band given holds rows firstRow to firstRow + rows; the picture's top row within the band:
    const int pictureTop = dib.bottomUp ? dib.height - fromY - int(height) : fromY;
    const int bandTop = dib.bottomUp ? dib.height - int(firstRow + rows) : int(firstRow);
    Transfer{.canvas = *canvas,
             .to = {x + canvas->offset.x, y + canvas->offset.y, int(width), int(height)},
             .source = PixelsOf(dib, bits, int(rows)),
             .from = {fromX, pictureTop - bandTop, int(width), int(height)},
             .operation = RasterOperation(kCopySource)}
        .Run();
    return int(rows);
}

int StretchDIBits(HDC dc, int x, int y, int width, int height, int fromX, int fromY, int fromWidth, int fromHeight,
                  const void* bits, const BITMAPINFO* info, UINT, DWORD code) {
    const RasterOperation operation(TruthTable(code));
    if (!operation.UsesSource()) return PatBlt(dc, x, y, width, height, code) ? std::abs(fromHeight) : 0;
    DIBDescription dib;
    if (!dc || !bits || !DescribeDIB(info, dib)) return 0;
    if (const Canvas* canvas = dc->Target()) {
        const int top = dib.bottomUp ? dib.height - fromY - fromHeight : fromY;
        Transfer{.canvas = *canvas,
                 .to = {x + canvas->offset.x, y + canvas->offset.y, width, height},
                 .source = PixelsOf(dib, bits, dib.height),
                 .from = {fromX, top, fromWidth, fromHeight},
                 .operation = operation,
                 .paint = operation.UsesBrush() ? PaintOf(*dc, *canvas, *dc->state.brush) : Paint{}}
            .Run();
    }
    return std::abs(fromHeight);
}

}  // namespace host
