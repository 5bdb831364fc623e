// Paints a brush tip: once, or as a row of overlapping dabs along a piece of a stroke.
#pragma once

#include <cstdint>

#include "tavex/base/vlcore/PublicAPI/matrix_4x3.h"
#include "tavex/render/sketch/coverage_writer.h"

class TVLDabRenderer {
  public:
    uint32_t colour = 0;                      // 0xAARRGGBB
    bool filter = false;                      // smooth between the pixels of the tip
    int32_t opacity = 256;                    // a coloured tip that is filtered is always opaque
    TVLDabPixelProc pixelCallback = nullptr;  // on 32-bit targets
    TVLRect clipBox = {-32768, -32768, 32767, 32767};

    // The tip is an 8-bit mask, which paints the colour, or a 32-bit image; the matrix places it on the target. False
    // when one of them is empty.
    bool DrawDab(const TVLPixelMap& target, const TVLPixelMap& tip, const TVLMatrix& matrix) const;

  private:
    template <typename Pixel, typename Texel>
    void Fill(const TVLPixelMap& target, const TVLPixelMap& tip, const TVLRect& area, const TVLMatrix& toTip) const;
};

struct VLDabPlace {
    float x = 0, y = 0;
    float size = 1;  // scale of the tip
};

// Smooth dabs from one place to the other, as many pixels of the tip apart as the spacing says. Opacity from 0 to 1.
void VLStampDabLine(const TVLPixelMap& target, const TVLPixelMap& tip, TVLDabRenderer& renderer, VLDabPlace from,
                    VLDabPlace to, float spacing, float opacity);
