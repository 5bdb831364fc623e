#include "platform/standins/wing.h"

#include "platform/gdi/context.h"
#include "platform/modules.h"

namespace host {
namespace {

WinGCounts counts;

HDC MakeContext() {
    ++counts.contexts;
    return CreateCompatibleDC(nullptr);
}

BOOL Recommend(BITMAPINFO* info) {
    info->bmiHeader = {.biWidth = 1, .biHeight = -1, .biBitCount = 8};
    return 1;
}

HBITMAP Make(HDC dc, const BITMAPINFO* info, void** bits) {
    ++counts.bitmaps;
    return CreateDIBSection(dc, info, DIB_RGB_COLORS, bits);
}

void* Pixels(HBITMAP bitmap, BITMAPINFO*) {
    PixelBlock block;
    return GetBitmapPixels(bitmap, &block) ? block.topRow : nullptr;
}

UINT SetColours(HDC dc, UINT first, UINT count, const RGBQUAD* colours) {
    Bitmap& bitmap = *dc->state.bitmap;
    for (UINT i = 0; i < count && first + i < bitmap.colours.size(); ++i) {
        const RGBQUAD& colour = colours[i];
        bitmap.colours[first + i] = uint32_t(colour.rgbRed << 16 | colour.rgbGreen << 8 | colour.rgbBlue);
    }
    counts.colours += int(count);
    return count;
}

BOOL Copy(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY) {
    ++counts.copies;
    return BitBlt(to, x, y, width, height, from, fromX, fromY, SRCCOPY);
}

template <typename Procedure>
void* Address(Procedure* procedure) {
    return reinterpret_cast<void*>(procedure);
}

}  // namespace

WinGCounts& PlugWinG() {
    PlugModule("wing.dll", {{.name = "WinGCreateDC", .address = Address(MakeContext)},
                            {.name = "WinGRecommendDIBFormat", .address = Address(Recommend)},
                            {.name = "WinGCreateBitmap", .address = Address(Make)},
                            {.name = "WinGGetDIBPointer", .address = Address(Pixels)},
                            {.name = "WinGSetDIBColorTable", .address = Address(SetColours)},
                            {.name = "WinGBitBlt", .address = Address(Copy)}});
    return counts = {};
}

void UnplugWinG() {
    UnplugModule("wing.dll");
}

}  // namespace host
