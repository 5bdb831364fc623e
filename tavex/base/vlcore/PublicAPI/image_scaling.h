// Smooth pictures in other sizes.
#pragma once

#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

// Fills the destination with the whole source, as smooth as a photograph has to be: each pixel is a mean of all those
// that it stands for, and between the pixels of a small source colours run into each other. Both have 32 bits a pixel;
// false for others.
bool VLScaleImage(const TVLPixelMap& source, const TVLPixelMap& dest);
