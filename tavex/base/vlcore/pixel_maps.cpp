#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

#include <cstdlib>

void TVLPixelMap::Set(const Layout& layout) {
    base = static_cast<uint8_t*>(layout.base);
    rowBytes = layout.rowBytes;
    width = layout.width;
    height = std::abs(layout.height);
    depth = layout.depth;
    bytesPerPixel = depth / 8;
    topDown = layout.topDown;
    pixelFormat = layout.pixelFormat;
    valid = true;
    UpdateLayout();
}

void TVLPixelMap::UpdateLayout() {
    if (!valid) return;
    firstRow = topDown || height == 0 ? base : base + ptrdiff_t{rowBytes} * (height - 1);
    rowStep = topDown ? rowBytes : -ptrdiff_t{rowBytes};
}
