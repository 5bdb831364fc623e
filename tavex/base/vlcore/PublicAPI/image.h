// The core library's own images: device-independent bitmaps with a view of their pixels.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "platform/gdi.h"
#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

// Only a DIB section has a device context, so only into one can text and shapes be drawn.
enum class VLImageMemory { Plain, DibSection };

// How an image reaches a device context.
enum class VLDrawMode { Stretch, DrawDib };

class TVLImage {
  public:
    // A depth of 0 is the screen's. Check IsValid: an image that could not be made has no pixels.
    TVLImage(int32_t width, int32_t height, int32_t depth, bool topDown, VLImageMemory memory);

    // From a picture resource. Depth 0 and no row order keep the picture's.
    TVLImage(int32_t pictureId, int32_t depth, std::optional<bool> topDown, VLImageMemory memory);

    explicit TVLImage(const TVLImage* source);
    ~TVLImage();
    TVLImage(const TVLImage&) = delete;
    TVLImage& operator=(const TVLImage&) = delete;

    bool IsValid() const { return pixelMap.valid; }
    const TVLPixelMap& PixelMap() const { return pixelMap; }
    int32_t Width() const { return pixelMap.width; }
    int32_t Height() const { return pixelMap.height; }
    int32_t Depth() const { return pixelMap.depth; }
    TVLRect Bounds() const { return pixelMap.Bounds(); }

    // Header and colour table, as drawing calls and files want them.
    const host::BITMAPINFO* Info() const { return reinterpret_cast<const host::BITMAPINFO*>(header.data()); }

    // Of images with up to 8 bits a pixel: greys from white down, until the caller changes them.
    std::span<host::RGBQUAD> ColorTable();

    // Null for plain memory. Calls nest: as many releases give the context back.
    host::HDC GetDC();
    bool ReleaseDC();

    bool SetDrawMode(VLDrawMode mode);
    VLDrawMode DrawMode() const { return drawMode; }

    bool DrawPart(host::HDC dc, const TVLRect& dest, const TVLRect& source) const;
    bool Draw(host::HDC dc, const TVLRect& dest) const { return DrawPart(dc, dest, Bounds()); }
    bool DrawAtOrigin(host::HDC dc) const { return DrawPart(dc, Bounds(), Bounds()); }

    // Over the whole of the other image, which has to be a DIB section.
    bool DrawInto(TVLImage& target) const;

  private:
    bool CreateBits(int32_t width, int32_t height, int32_t depth, bool topDown, VLImageMemory memory);
    void CopyPicture(const host::BITMAPINFOHEADER& picture, const void* pixels, int32_t depth,
                     std::optional<bool> topDown, VLImageMemory memory);
    size_t ByteCount() const { return size_t(pixelMap.rowBytes) * pixelMap.height; }

    TVLPixelMap pixelMap;
    VLDrawMode drawMode = VLDrawMode::Stretch;
    std::vector<uint8_t> header;
    void* plainBits = nullptr;
    host::HBITMAP bitmap = nullptr;
    host::HDC dc = nullptr;
    host::HBITMAP savedBitmap = nullptr;
    int32_t dcNesting = 0;
};

// The layout of 16-bit pixels that 16-bit drawing uses.
struct VLPixelLayout16 {
    int32_t redShift = 10, greenShift = 5, blueShift = 0;  // Where a 5-bit component goes.
    uint32_t redMask = 0x7C00, greenMask = 0x03E0, blueMask = 0x001F;
    uint32_t redBlueMask = 0x7C1F;
    uint32_t averagingMask = 0xFFFFFBDE;  // All but the lowest bit of each component.
};
extern VLPixelLayout16 gPixelLayout16;

// Bits of red, green and blue. All 0 is 5 each.
void VLSetPixelFormat16(int32_t redBits, int32_t greenBits, int32_t blueBits);

// 1 / square root of numbers from 0.5 to 2, by the upper bits of their single-precision form: entry i is for the
// number with the bits 0x3F000000 | i << 14 and holds the upper mantissa bits of the result.
extern uint32_t VLInvSqrtTable[1024];
void VLBuildInverseSqrtTable();
