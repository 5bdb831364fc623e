// Composites pixel maps: fills, inversion, copies and scaled blends, painting through masks; and two image filters.
#pragma once

#include <vector>

#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

// Combines a source colour with the pixel that is there already. 32-bit pixels are 0xAARRGGBB.
using VLPixelCallback = uint32_t (*)(uint32_t source, uint32_t dest);

// Made for one or a few operations; set the fields directly. A null rectangle is the whole map. Nothing is drawn
// outside clipBox and outside the maps. False: depths that don't go together, no strength, or nothing left of a
// rectangle within its map.
class TVLBlitter {
  public:
    TVLRect clipBox = {-32768, -32768, 32767, 32767};
    VLPixelCallback pixelCallback = nullptr;
    float transparency = 0;  // 0 = full strength, 1 = no effect.

    bool FillRect(const TVLPixelMap& map, const TVLRect* rect, uint32_t colour) const;

    // Only the alpha channel. The value is a pixel whose top byte counts.
    bool FillAlpha(const TVLPixelMap& map, const TVLRect* rect, uint32_t value) const;

    bool InvertRect(const TVLPixelMap& map, const TVLRect* rect, bool invertColour, bool invertAlpha) const;

    // Scales when the rectangles differ in size: smoothly, or by the nearest pixel. With useAlpha the source's alpha is
    // its strength.
    bool Blit(const TVLPixelMap& dest, const TVLRect* destRect, const TVLPixelMap& source, const TVLRect* sourceRect,
              bool smooth, bool useAlpha) const;

    // The colour in the strength of an 8-bit mask, which is stretched to the rectangle.
    bool PaintThroughMask(const TVLPixelMap& dest, const TVLRect* destRect, const TVLPixelMap& mask,
                          const TVLRect* maskRect, uint32_t colour) const;
    bool PaintThroughMask8(const TVLPixelMap& dest, const TVLRect* destRect, const TVLPixelMap& mask,
                           const TVLRect* maskRect, uint8_t value) const;

    // Into an 8-bit map.
    bool ExtractAlpha(const TVLPixelMap& dest, const TVLRect* destRect, const TVLPixelMap& source,
                      const TVLRect* sourceRect) const;

  private:
    int32_t Strength() const;  // 0 to 256.
    bool Fill(const TVLPixelMap& map, const TVLRect* rect, uint32_t colour, uint32_t channels) const;
    void CombineRow(uint32_t* dest, const uint32_t* source, int32_t count, bool smooth, bool useAlpha) const;
};

// Lets a caller that blurs again and again keep the memory, and choose the directions.
struct VLBlurWork {
    bool horizontal = true, vertical = true;
    std::vector<uint16_t> memory;
};

// Blurs a 32-bit map in place, with a bell curve about as wide as the radius in pixels.
bool VLBlurImage(const TVLPixelMap& map, const TVLRect* rect, float radius, VLBlurWork* work = nullptr);

// Each pixel becomes the mean of four. The destination has half the size, or less, and the same depth: 16 or 32.
bool VLHalveImage(const TVLPixelMap& source, const TVLPixelMap& dest);

// Pixel callbacks. The alpha is that of the first pixel.
uint32_t VLMultiplyPixels(uint32_t a, uint32_t b);
uint32_t VLScreenPixels(uint32_t a, uint32_t b);
uint32_t VLLuminancePixel(uint32_t a, uint32_t b);
