// Smooth text and shapes: the system draws them four times as large in black and white, and every 4 x 4 block becomes
// one level of coverage. Also soft shadows of pictures.
#pragma once

#include <memory>

#include "tavex/base/small_blocks.h"
#include "tavex/base/vlcore/PublicAPI/image.h"

enum VLMaskResult : int32_t {
    kVLMaskDone = 0,
    kVLMaskNoSurface = -1,
    kVLMaskTooSmall = -3,
    kVLMaskNoMemory = -108,
};

// Which point of the mask stands at the given place. Rows from the top, each from the left.
enum class VLAnchor { TopLeft, Top, TopRight, Left, Centre, Right, BottomLeft, Bottom, BottomRight };

class TVLCoverageMask : public SmallBlockObject {
  public:
    uint32_t fillColor = 0;
    float transparency = 0;  // 0 = full strength.

    // An empty surface for a result of this size, rounded up to even numbers. Draw on it in white, with everything four
    // times as large, then release it. Null without memory.
    host::HDC Allocate(int32_t width, int32_t height);
    bool ReleaseDC() { return surface && surface->ReleaseDC(); }

    // The coverage as 8-bit pixels, in the map or in an image of the mask's own.
    VLMaskResult Reduce(const TVLPixelMap* map = nullptr);

    // The fill colour in the strength of the coverage, over the 32-bit map or an image of the mask's own.
    VLMaskResult ComposeColor(const TVLPixelMap* map = nullptr);

    // Paints the fill colour through an 8-bit mask (null: the coverage) turned by an angle in radians.
    void Place(const TVLPixelMap* source, const TVLPixelMap& dest, int32_t x, int32_t y, float angle,
               VLAnchor anchor) const;

    const TVLImage* CoverageImage() const { return coverageImage.get(); }
    const TVLImage* ColorImage() const { return colorImage.get(); }
    int32_t Width() const { return maskWidth; }
    int32_t Height() const { return maskHeight; }

  private:
    int32_t maskWidth = 0, maskHeight = 0;
    std::unique_ptr<TVLImage> surface, coverageImage, colorImage;
};

// Keeps an image that is large enough and has the depth, else makes a new one with its top row first.
bool VLEnsureImage(std::unique_ptr<TVLImage>& image, int32_t width, int32_t height, int32_t depth);

// The alpha of a 32-bit picture, or an 8-bit mask, blurred; with a margin of twice the radius on every side. Null when
// it can't be made.
std::unique_ptr<TVLImage> VLMakeShadowMask(const TVLPixelMap& source, const TVLRect* rect, int32_t radius);

// In place.
void VLBlurGray(const TVLPixelMap& map, float radius, bool horizontal, bool vertical);
