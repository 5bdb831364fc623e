// A picture in memory that the Toolbox draws into like into a window, and the renderer of the views like onto the
// screen. Its pixels are always 32 bits wide.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "macshim/quickdraw/port_types.h"
#include "tavex/base/small_blocks.h"
#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

class TVLImage;
class TVLRenderContext;

// Lines of 255 in a plane of bytes, for what is to be told apart by where lines run.
class CLineMask {
  public:
    CLineMask(int width, int height) : width(width), height(height), bytes(size_t(width) * height) {}

    // Points outside move to the edge. Lines stand one column to the left.
    void MoveTo(int x, int y);
    void LineTo(int x, int y);

    uint8_t At(int x, int y) const { return bytes[size_t(y) * width + x]; }

  private:
    int width, height;
    int penX = 0, penY = 0;
    std::vector<uint8_t> bytes;
};

class CGWorldBuffer : public SmallBlockObject {
  public:
    // What Create takes besides a number of bits, which makes no difference.
    static constexpr int16_t kScreenDepth = 0, kWithRenderContext = -1;

    CGWorldBuffer();
    ~CGWorldBuffer();
    CGWorldBuffer(const CGWorldBuffer&) = delete;
    CGWorldBuffer& operator=(const CGWorldBuffer&) = delete;

    // False, with gMemoryFailed set, when there is no memory; the buffer then has no pixels.
    bool Create(int width, int height, int16_t requestedDepth);
    void Dispose();
    bool IsValid() const { return gworld; }

    // A new, empty picture; false leaves the one there is.
    bool Resize(int newWidth, int newHeight);
    int16_t GetDepth() const { return 32; }

    int Width() const { return width; }
    int Height() const { return height; }
    GWorldPtr World() const { return gworld; }
    TVLRenderContext* RenderContext() const { return renderContext.get(); }

    // The coordinates of its pixels.
    Rect GetBounds() const;
    void SetOrigin(int16_t h, int16_t v);

    // In between the buffer is the current port, and its render context gCurrentRenderContext: not while a finished
    // image is shown, and not for shadow maps. Pairs may stand inside each other.
    void BeginDrawing();
    void EndDrawing();
    bool IsDrawing() const { return !savedStates.empty(); }

    // Between the buffer and the current port. Mode 0 copies, 64 dithers; without a mask region all is copied.
    void SetTransferMode(int16_t mode) { transferMode = mode; }
    void CopyFromPort(const Rect& from, const Rect& to, RgnHandle mask = nullptr);
    void CopyToPort(const Rect& from, const Rect& to, RgnHandle mask = nullptr);
    // The whole picture, smooth in any size, as a photograph needs it. It stays in that size until somebody draws into
    // the buffer: a view that shows it again and again scales it once. A colour behind it shows where it is clear.
    void CopyScaledToPort(const Rect& to, std::optional<RGBColor> behind = std::nullopt);

    // The pixels themselves, as long as the buffer has this size; null without a picture.
    const TVLPixelMap* LockPixelMap() const { return gworld ? &pixelView : nullptr; }
    void UnlockPixelMap() const {}

    // Red, green and blue from 0 to 255. False outside; they are then 0xFFFF.
    bool GetPixel(int x, int y, uint16_t& red, uint16_t& green, uint16_t& blue) const;

    // While an image is rendered pixel by pixel.
    void Use32BitShadow();
    void DropShadow();

    // Keeps a part of the picture as it is now, in another size if need be.
    const TVLImage* Make32BitCopy(const Rect& from, const Rect& to);
    void FreeCopy();

    // Made when it is first asked for.
    CLineMask& LineMask();
    bool HasLineMask() const { return lineMask != nullptr; }

  private:
    struct SavedState {
        CGrafPtr port = nullptr;
        GDHandle device = nullptr;
        TVLRenderContext* context = nullptr;
    };

    bool MakeWorld(int newWidth, int newHeight);
    bool IsCurrent() const;
    void MakeCurrent();
    void AttachContext();

    int16_t transferMode = 0;
    bool hasShadow = false;
    int width = 0, height = 0;
    GWorldPtr gworld = nullptr;
    std::vector<SavedState> savedStates;
    std::unique_ptr<TVLRenderContext> renderContext;
    TVLPixelMap pixelView;
    std::unique_ptr<TVLImage> copy;
    std::unique_ptr<CGWorldBuffer> scaled;
    std::optional<RGBColor> behindScaled;
    std::unique_ptr<CLineMask> lineMask;
};

// Between two Toolbox pictures, scaled when the rectangles differ in size.
bool BlitPixMaps(PixMapHandle source, PixMapHandle dest, const Rect& from, const Rect& to);

extern bool gBufferResizeFailed;  // By the last Resize.
