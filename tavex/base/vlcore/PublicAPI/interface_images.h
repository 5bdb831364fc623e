// Pictures from the program's resources as images of the core library, shared by all who show them.
#pragma once

#include <memory>

#include "tavex/base/vlcore/PublicAPI/blitter.h"
#include "tavex/base/vlcore/PublicAPI/image.h"

using ImageRef = std::shared_ptr<TVLImage>;

// Null when there is no such picture.
ImageRef LoadInterfaceImage(int32_t id);
// How much each pixel is covered, in 8 bits: black covers, white does not.
ImageRef LoadInterfaceMask(int32_t id);

// Copies of the tile over the rectangle, one of them with its corner at (dx, dy) from the rectangle's.
void TileImageIntoRect(const TVLPixelMap& map, const TVLPixelMap& tile, const TVLRect& rect, int32_t dx, int32_t dy,
                       const TVLBlitter& blitter);

// With the strength of its own alpha.
void DrawImageCentred(const TVLPixelMap& map, const TVLImage& image, int32_t x, int32_t y);
