// Copies pixels between surfaces of any depth: moved, scaled, combined by any raster operation.
#pragma once

#include "platform/gdi/context.h"

namespace host {

// A rectangle whose width or height may be negative: then the picture is mirrored.
struct TransferRect {
    int x = 0, y = 0, width = 0, height = 0;
};

struct Transfer {
    const Canvas& canvas;
    TransferRect to;  // on the canvas's surface
    Surface source;
    TransferRect from;
    RasterOperation operation;
    Paint paint{};  // for operations that use the brush

    // Pixels of this colour become white, all others black: how a picture turns into bits.
    std::optional<uint32_t> keyColour{};

    void Run();
};

}  // namespace host
