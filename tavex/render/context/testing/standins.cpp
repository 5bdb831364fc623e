#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/render/context/render_context.h"
#define W __attribute__((weak))
W VLPixelLayout16 gPixelLayout16;
W void VLSetPixelFormat16(int r, int g, int b) {
    if (r + g + b == 0) r = g = b = 5;
    auto& l = gPixelLayout16;
    l.blueShift = b - 5;
    l.greenShift = b + g - 5;
    l.redShift = r + g + b - 5;
    l.blueMask = (1 << b) - 1;
    l.redMask = ((1 << r) - 1) << (g + b);
    l.greenMask = ((1 << g) - 1) << b;
    l.redBlueMask = l.redMask | l.blueMask;
}
W TVLImage::TVLImage(int w, int h, int d, bool t, VLImageMemory) {
    pixelMap.Set({.base = malloc(w * h * 4), .rowBytes = w * 4, .width = w, .height = h});
}
W TVLImage::~TVLImage() {}
W std::vector<uint8_t> gTiles[3];
W void SwitchTilesByKeys() {}
W void TVLRenderContext::ReleaseDC() {}
