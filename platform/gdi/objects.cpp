#include "platform/gdi/objects.h"

#include "platform/gdi/area.h"
#include "platform/gdi/font.h"

namespace host {
namespace {

template <typename Object>
HGDIOBJ Stock(Object* object) {
    object->stock = true;
    return object;
}

HGDIOBJ StockBrush(uint32_t colour) {
    auto* brush = new Brush;
    brush->colour = colour;
    return Stock(brush);
}

HGDIOBJ StockPen(int style, uint32_t colour) {
    auto* pen = new Pen;
    pen->style = style, pen->colour = colour;
    return Stock(pen);
}

HGDIOBJ StockFont() {
    auto* font = new Font;
    font->request.lfHeight = -12;
    std::strcpy(font->request.lfFaceName, "System");
    return Stock(font);
}

HBRUSH PatternBrush(const Surface& pixels) {
    auto* brush = new Brush;
    brush->width = pixels.width, brush->height = pixels.height;
    brush->pattern.resize(size_t(pixels.width) * size_t(pixels.height));
    for (int y = 0; y < pixels.height; ++y) {
        ReadPixels(pixels, 0, y, pixels.width, &brush->pattern[size_t(y) * size_t(pixels.width)]);
    }
    for (uint32_t& pixel : brush->pattern) pixel &= 0xFFFFFF;
    return brush;
}

}  // namespace

void ReleaseObject(GdiObject* object) {
    if (--object->uses == 0) delete object;
}

BOOL DeleteObject(HGDIOBJ object) {
    if (!object) return 0;
    if (object->stock) return 1;
    if (std::exchange(object->deleted, true)) return 0;
    ReleaseObject(object);
    return 1;
}

HGDIOBJ GetStockObject(int index) {
    static HGDIOBJ const objects[] = {
        StockBrush(0xFFFFFF),
        StockBrush(0xC0C0C0),
        StockBrush(0x808080),
        StockBrush(0x404040),
        StockBrush(0x000000),
        [] {
            auto* brush = new Brush;
            brush->hollow = true;
            return Stock(brush);
        }(),
        StockPen(PS_SOLID, 0xFFFFFF),
        StockPen(PS_SOLID, 0x000000),
        StockPen(PS_NULL, 0),
    };
    static HGDIOBJ const font = StockFont(), palette = Stock(new Palette);
    if (index >= WHITE_BRUSH && index <= NULL_PEN) return objects[index];
    if (index == DEFAULT_PALETTE) return palette;
    return index >= 10 && index <= DEFAULT_GUI_FONT ? font : nullptr;
}

// ---- Pens and brushes ----------------------------------------------------------------------------------------------

HPEN CreatePen(int style, int width, COLORREF colour) {
    auto* pen = new Pen;
    pen->width = std::max(width, 1);
    pen->style = style != PS_NULL && pen->width > 1 ? PS_SOLID : style;
    pen->colour = PixelOf(colour);
    return pen;
}

const uint32_t* Brush::Pattern(uint32_t zeros, uint32_t ones) {
    if (!bits.empty() && (pattern.empty() || zeros != zeroColour || ones != oneColour)) {
        pattern.resize(bits.size());
        for (size_t i = 0; i < bits.size(); ++i) pattern[i] = bits[i] ? ones : zeros;
        zeroColour = zeros, oneColour = ones;
    }
    return pattern.data();
}

HBRUSH CreateSolidBrush(COLORREF colour) {
    auto* brush = new Brush;
    brush->colour = PixelOf(colour);
    return brush;
}

HBRUSH CreatePatternBrush(HBITMAP handle) {
    const Bitmap* bitmap = ObjectBehind<Bitmap>(handle);
    if (!bitmap) return nullptr;
    auto* brush = static_cast<Brush*>(PatternBrush(bitmap->surface));
    if (bitmap->surface.depth == 1 && !bitmap->hasOwnColours) {
        for (const uint32_t pixel : brush->pattern) brush->bits.push_back(pixel != 0);
        brush->pattern.clear();
    }
    return brush;
}

HBRUSH CreateDIBPatternBrush(const void* packedDIB, UINT) {
    DIBDescription dib;
    if (!packedDIB || !DescribeDIB(static_cast<const BITMAPINFO*>(packedDIB), dib)) return nullptr;
    auto* pixels = const_cast<uint8_t*>(static_cast<const uint8_t*>(packedDIB)) + dib.headerBytes;
    return PatternBrush(
        MakeSurface(pixels, dib.width, dib.height, dib.depth, dib.RowLength(), dib.bottomUp, dib.colours));
}

HBRUSH DuplicateBrush(HBRUSH handle) {
    const Brush* brush = ObjectBehind<Brush>(handle);
    if (!brush) return nullptr;
    auto* copy = new Brush;
    copy->hollow = brush->hollow, copy->colour = brush->colour;
    copy->width = brush->width, copy->height = brush->height;
    copy->pattern = brush->pattern, copy->bits = brush->bits;
    copy->zeroColour = brush->zeroColour, copy->oneColour = brush->oneColour;
    return copy;
}

BOOL UnrealizeObject(HGDIOBJ object) {
    return object != nullptr;
}

// ---- Bitmaps -------------------------------------------------------------------------------------------------------

Bitmap* MakeBitmap(int width, int height, int depth, int rowMultiple, bool bottomUp) {
    constexpr int64_t kMostBytes = int64_t(1) << 31;
    if (width <= 0 || height <= 0) return nullptr;
    const ptrdiff_t rowBytes = RowBytes(width, depth, rowMultiple);
    if (rowBytes > kMostBytes / height) return nullptr;
    std::unique_ptr<uint8_t, decltype(&std::free)> memory(
        static_cast<uint8_t*>(std::calloc(size_t(rowBytes), size_t(height))), std::free);
    if (!memory) return nullptr;

    auto* bitmap = new Bitmap;
    if (depth == 1) bitmap->colours.assign(std::begin(kBlackAndWhite), std::end(kBlackAndWhite));
    bitmap->memory = std::move(memory);
    bitmap->surface = MakeSurface(bitmap->memory.get(), width, height, depth, rowBytes, bottomUp, bitmap->colours);
    return bitmap;
}

HBITMAP CreateCompatibleBitmap(HDC, int width, int height) {
    return MakeBitmap(width, height, 32, 32, false);
}

HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitsPerPixel, const void* rows) {
    if (planes != 1 || (bitsPerPixel != 1 && bitsPerPixel != 32)) return nullptr;
    Bitmap* bitmap = MakeBitmap(width, height, int(bitsPerPixel), 16, false);
    if (bitmap && rows) std::memcpy(bitmap->surface.top, rows, size_t(bitmap->surface.rowBytes) * size_t(height));
    return bitmap;
}

HBITMAP CreateBitmapIndirect(const BITMAP* bitmap) {
    return bitmap
               ? CreateBitmap(bitmap->bmWidth, bitmap->bmHeight, bitmap->bmPlanes, bitmap->bmBitsPixel, bitmap->bmBits)
               : nullptr;
}

int GetObject(HGDIOBJ object, int size, void* record) {
    const auto answer = [&](const auto& value) {
        if (!record) return int(sizeof value);
        const int bytes = std::clamp(size, 0, int(sizeof value));
        std::memcpy(record, &value, size_t(bytes));
        return bytes;
    };
    if (const Bitmap* bitmap = ObjectBehind<Bitmap>(object)) {
        const Surface& surface = bitmap->surface;
        const BITMAP head = {.bmWidth = surface.width,
                             .bmHeight = surface.height,
                             .bmWidthBytes = LONG(std::abs(surface.rowBytes)),
                             .bmBitsPixel = WORD(surface.depth),
                             .bmBits = bitmap->isSection ? bitmap->memory.get() : nullptr};
        if (bitmap->isSection && (!record || size >= int(sizeof(DIBSECTION)))) {
            return answer(DIBSECTION{head, bitmap->header});
        }
        return answer(head);
    }
    if (const Font* font = ObjectBehind<Font>(object)) return answer(font->request);
    return 0;
}

bool GetBitmapPixels(HBITMAP handle, PixelBlock* pixels) {
    const Bitmap* bitmap = ObjectBehind<Bitmap>(handle);
    if (!bitmap) return false;
    const Surface& surface = bitmap->surface;
    *pixels = {surface.top, surface.rowBytes, surface.width, surface.height, surface.depth, bitmap->colours};
    return true;
}

LONG GetBitmapBits(HBITMAP handle, LONG size, void* rows) {
    const Bitmap* bitmap = ObjectBehind<Bitmap>(handle);
    if (!bitmap) return 0;
    const Surface& surface = bitmap->surface;
    const LONG rowBytes = LONG(std::abs(surface.rowBytes)), all = rowBytes * surface.height;
    if (!rows) return all;
    size = std::clamp(size, 0, all);
    for (LONG done = 0; done < size; done += rowBytes) {
        std::memcpy(static_cast<uint8_t*>(rows) + done, surface.Row<uint8_t>(done / rowBytes),
                    size_t(std::min(rowBytes, size - done)));
    }
    return size;
}

DWORD SetBitmapBits(HBITMAP handle, DWORD size, const void* rows) {
    const Bitmap* bitmap = ObjectBehind<Bitmap>(handle);
    if (!bitmap || !rows) return 0;
    const Surface& surface = bitmap->surface;
    const DWORD rowBytes = DWORD(std::abs(surface.rowBytes));
    size = std::min(size, rowBytes * DWORD(surface.height));
    for (DWORD done = 0; done < size; done += rowBytes) {
        std::memcpy(surface.Row<uint8_t>(int(done / rowBytes)), static_cast<const uint8_t*>(rows) + done,
                    std::min(rowBytes, size - done));
    }
    return size;
}

// ---- Colours -------------------------------------------------------------------------------------------------------

namespace {

constexpr int kSystemColours = 21;

// Windows are white, although the program is dark: a port's background until it is told otherwise.
constinit std::array<COLORREF, kSystemColours> systemColours = [] {
    std::array<COLORREF, kSystemColours> colours{};
    colours[COLOR_WINDOW] = colours[COLOR_HIGHLIGHTTEXT] = RGB(0xFF, 0xFF, 0xFF);
    colours[COLOR_BTNFACE] = RGB(0x33, 0x33, 0x33);
    colours[COLOR_BTNTEXT] = colours[COLOR_WINDOWTEXT] = RGB(0xE2, 0xE2, 0xE2);
    colours[COLOR_HIGHLIGHT] = RGB(0x1F, 0x7A, 0x87);
    colours[COLOR_ACTIVECAPTION] = RGB(0x4A, 0x4A, 0x4A);
    colours[COLOR_INACTIVECAPTION] = RGB(0x3D, 0x3D, 0x3D);
    colours[COLOR_APPWORKSPACE] = RGB(0x22, 0x22, 0x22);
    return colours;
}();

bool IsSystemColour(int index) {
    return index >= 0 && index < kSystemColours;
}

}  // namespace

COLORREF GetSysColor(int index) {
    return IsSystemColour(index) ? systemColours[size_t(index)] : 0;
}

BOOL SetSysColors(int count, const int* indices, const COLORREF* colours) {
    for (int i = 0; i < count; ++i) {
        if (IsSystemColour(indices[i])) systemColours[size_t(indices[i])] = colours[i];
    }
    return 1;
}
COLORREF GetNearestColor(HDC, COLORREF colour) {
    return ColourOf(PixelOf(colour));
}

}  // namespace host
