#include "macshim/quickdraw/highlighting.h"

#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/dib_turns.h"
#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/toolbox_globals.h"

namespace {

RGBColor HighlightColour() {
    const GrafPort& port = *current.port;
    return IsColorPort(&port) && HasRecord(port.grafVars) ? (*port.grafVars)->rgbHiliteColor
                                                          : *toolboxGlobals.HiliteRGB;
}

// Works on a copy of the pixels, so that clipping and windows in front hold as for any other drawing.
bool SwapOnDevice(const host::RECT& r, const BitMap* mask) {
    const int width = r.right - r.left, height = r.bottom - r.top;
    const host::HBITMAP bitmap = host::CreateCompatibleBitmap(current.dc, width, height);
    if (!bitmap) return false;
    const host::HDC copy = host::CreateCompatibleDC(current.dc);
    host::SelectObject(copy, bitmap);
    host::BitBlt(copy, 0, 0, width, height, current.dc, r.left, r.top, host::SRCCOPY);
    const HighlightValues values = {PixelOf(DrawnBackground()), PixelOf(HighlightColour()),
                                    PixelOf(ColorOf(host::GetSysColor(host::COLOR_HIGHLIGHTTEXT)))};
    const bool done = SwapPixelValues(bitmap, values, mask);
    host::BitBlt(current.dc, r.left, r.top, width, height, copy, 0, 0, host::SRCCOPY);
    host::DeleteDC(copy), host::DeleteObject(bitmap);
    return done;
}

}  // namespace

bool HiliteRect(const host::RECT& r) {
    if (current.record->depth == 1) return false;
    return r.left >= r.right || r.top >= r.bottom || SwapOnDevice(r, nullptr);
}

bool HiliteCopyBits(const PixMap& image, const Rect& from, const Rect& to) {
    if (image.pixelSize != 1 || Width(from) != Width(to) || Height(from) != Height(to) || current.record->depth == 1) {
        return false;
    }
    // The part of the image by itself, its first pixel first.
    const int rowBytes = (Width(from) + 15) / 16 * 2;
    std::vector<char> rows(size_t(rowBytes) * size_t(std::max(Height(from), 0)));
    const host::PixelBlock part = {rows.data(), rowBytes, Width(from), Height(from), 1, {0xFFFFFF, 0x000000}};
    const host::HDC dc = host::CreatePixelDC(part);
    if (!dc) return false;
    const PixelOperand operand(image);
    const ContextOf source(operand);
    host::BitBlt(dc, 0, 0, Width(from), Height(from), source.dc, from.left, from.top, host::SRCCOPY);
    host::DeleteDC(dc);
    const BitMap mask = {rows.data(), int16_t(rowBytes), {0, 0, int16_t(Height(from)), int16_t(Width(from))}};
    return SwapOnDevice(MapRectToDevice(ToRECT(to)), &mask);
}
