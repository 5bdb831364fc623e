#include "platform/standins/draw_dib.h"

#include "platform/gdi.h"
#include "platform/modules.h"

namespace host {
namespace {

DrawDibCounts counts;

void* Open() {
    ++counts.opened;
    return &counts;
}

BOOL Close(void*) {
    return ++counts.closed;
}

// Source rectangles count from the top of the image.
BOOL Draw(void*, HDC dc, int x, int y, int width, int height, const BITMAPINFOHEADER* header, void* bits, int fromX,
          int fromY, int fromWidth, int fromHeight, UINT) {
    ++counts.drawn;
    return StretchDIBits(dc, x, y, width, height, fromX, header->biHeight - fromY - fromHeight, fromWidth, fromHeight,
                         bits, reinterpret_cast<const BITMAPINFO*>(header), DIB_RGB_COLORS, SRCCOPY);
}

template <typename Procedure>
void* Address(Procedure* procedure) {
    return reinterpret_cast<void*>(procedure);
}

}  // namespace

DrawDibCounts& PlugDrawDib() {
    PlugModule("MSVFW32.DLL", {{.name = "DrawDibOpen", .address = Address(Open)},
                               {.name = "DrawDibClose", .address = Address(Close)},
                               {.name = "DrawDibDraw", .address = Address(Draw)}});
    return counts = {};
}

void UnplugDrawDib() {
    UnplugModule("MSVFW32.DLL");
}

}  // namespace host
