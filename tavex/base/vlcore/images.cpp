#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/base/vlcore/PublicAPI/interface_resources.h"
#include "tavex/base/vlcore/PublicAPI/memory.h"
#include "tavex/base/vlcore/PublicAPI/windows_and_events.h"
#include "tavex/base/vlcore/platform_state.h"

VLPictureSource gPictureSource;
int32_t gInterfaceLanguage = 1;
VLPixelLayout16 gPixelLayout16;

// ---- 16-bit pixels -------------------------------------------------------------------------------------------------

namespace {

struct ComponentBits {
    int32_t red = 5, green = 5, blue = 5;
    bool operator==(const ComponentBits&) const = default;
};

// How many bits of a component a bitmap keeps: ever darker colours, until one reads back as black.
int32_t CountComponentBits(host::HDC dc, int shift) {
    const host::RECT pixel = {0, 0, 1, 1};
    for (int bit = 7; bit >= 0; --bit) {
        const host::HBRUSH brush = host::CreateSolidBrush(((1 << bit) + (1 << bit) / 2) << shift);
        host::FillRect(dc, &pixel, brush);
        host::DeleteObject(brush);
        if ((host::GetPixel(dc, 0, 0) >> shift & 0xFF) == 0) return 7 - bit;
    }
    return 8;
}

ComponentBits ScreenComponentBits() {
    ComponentBits bits;
    const host::HDC screen = host::GetDC(nullptr), dc = host::CreateCompatibleDC(screen);
    const host::HBITMAP bitmap = host::CreateCompatibleBitmap(screen, 32, 32);
    if (dc && bitmap) {
        const host::HBITMAP saved = host::SelectObject(dc, bitmap);
        bits = {CountComponentBits(dc, 0), CountComponentBits(dc, 8), CountComponentBits(dc, 16)};
        host::SelectObject(dc, saved);
    }
    if (bitmap) host::DeleteObject(bitmap);
    if (dc) host::DeleteDC(dc);
    host::ReleaseDC(nullptr, screen);
    return bits;
}

VLPixelFormat FormatOf(const ComponentBits& bits) {
    if (bits == ComponentBits{6, 5, 5}) return kPixelFormat655;
    if (bits == ComponentBits{5, 5, 6}) return kPixelFormat556;
    if (bits == ComponentBits{5, 6, 5}) return kPixelFormat565;
    return kPixelFormat555;
}

}  // namespace

void VLSetPixelFormat16(int32_t redBits, int32_t greenBits, int32_t blueBits) {
    if (redBits + greenBits + blueBits == 0) redBits = greenBits = blueBits = 5;
    VLPixelLayout16& layout = gPixelLayout16;
    layout.blueShift = blueBits - 5;
    layout.greenShift = blueBits + greenBits - 5;
    layout.redShift = blueBits + greenBits + redBits - 5;
    layout.blueMask = (1u << blueBits) - 1;
    layout.greenMask = ((1u << greenBits) - 1) << blueBits;
    layout.redMask = ((1u << redBits) - 1) << (greenBits + blueBits);
    layout.redBlueMask = layout.redMask | layout.blueMask;
    layout.averagingMask = ~(1u << layout.redShift | 1u << layout.greenShift | 1u << layout.blueShift);
}

// ---- Images --------------------------------------------------------------------------------------------------------

namespace {

constexpr int32_t kBitFields = 3;

size_t ColourCount(int32_t depth) {
    return depth <= 8 ? size_t{1} << depth : 0;
}

int64_t RowBytes(int64_t width, int32_t depth) {
    return (width * depth + 31) / 32 * 4;
}

}  // namespace

TVLImage::TVLImage(int32_t width, int32_t height, int32_t depth, bool topDown, VLImageMemory memory) {
    CreateBits(width, height, depth, topDown, memory);
}

TVLImage::TVLImage(int32_t pictureId, int32_t depth, std::optional<bool> topDown, VLImageMemory memory) {
    const host::BITMAPINFOHEADER* picture = nullptr;
    const void* pixels = nullptr;
    if (!gPictureSource.load) return;
    if (gPictureSource.load(pictureId, &picture, &pixels) == 0) CopyPicture(*picture, pixels, depth, topDown, memory);
    gPictureSource.release();
}

TVLImage::TVLImage(const TVLImage* source) {
    if (!source || !source->IsValid()) return;
    const TVLPixelMap& from = source->pixelMap;
    const VLImageMemory memory = source->bitmap ? VLImageMemory::DibSection : VLImageMemory::Plain;
    if (!CreateBits(from.width, from.height, from.depth, from.topDown, memory)) return;
    header = source->header;
    std::memcpy(pixelMap.base, from.base, ByteCount());
}

TVLImage::~TVLImage() {
    if (dc) {
        dcNesting = 1;
        ReleaseDC();
    }
    if (bitmap) {
        host::DeleteObject(bitmap);
        VLMemAdjustCount(-static_cast<ptrdiff_t>(ByteCount()));
    }
    VLMemFree(plainBits);
}

bool TVLImage::CreateBits(int32_t width, int32_t height, int32_t depth, bool topDown, VLImageMemory memory) {
    ComponentBits components;
    const bool isScreenDepth = depth == 0;
    if (isScreenDepth) depth = VLScreenDepth();
    const bool hasMasks = isScreenDepth && depth == 16;
    if (hasMasks) components = ScreenComponentBits();
    const VLPixelFormat format = hasMasks ? FormatOf(components) : kPixelFormatNone;

    const int64_t rowBytes = RowBytes(width, depth);
    if (width <= 0 || height <= 0 || depth <= 0 || rowBytes > INT32_MAX || rowBytes * height > INT32_MAX) return false;
    const size_t size = size_t(rowBytes) * height;

    host::BITMAPINFOHEADER info;
    info.biWidth = width;
    info.biHeight = topDown ? -height : height;
    info.biBitCount = static_cast<host::WORD>(depth);
    info.biCompression = hasMasks ? kBitFields : host::BI_RGB;
    info.biSizeImage = static_cast<host::DWORD>(size);
    info.biClrUsed = static_cast<host::DWORD>(ColourCount(depth));
    header.resize(sizeof info + (hasMasks ? 3 : std::max<size_t>(ColourCount(depth), 1)) * sizeof(host::RGBQUAD));
    std::memcpy(header.data(), &info, sizeof info);
    if (hasMasks) {
        if (format == kPixelFormat555) components = {};
        const auto [r, g, b] = components;
        const uint32_t masks[] = {((1u << r) - 1) << (g + b), ((1u << g) - 1) << b, (1u << b) - 1};
        std::memcpy(header.data() + sizeof info, masks, sizeof masks);
    }
    for (size_t i = 0; i < ColourCount(depth); ++i) {
        const auto grey = static_cast<uint8_t>(ColourCount(depth) - 1 - i);
        ColorTable()[i] = {grey, grey, grey, 0};
    }

    void* bits = nullptr;
    if (memory == VLImageMemory::DibSection) {
        VLMemReserve(size);
        bitmap = host::CreateDIBSection(nullptr, Info(), host::DIB_RGB_COLORS, &bits);
        if (!bitmap) return false;
        VLMemAdjustCount(static_cast<ptrdiff_t>(size));
        std::memset(bits, 0, size);
        // The section keeps the table it was made with: nearly black for 0 bits, black for 1 bits, so that what is
        // drawn in white becomes 0 bits. Whoever draws the image sees 0 bits black and 1 bits white.
        if (depth == 1) ColorTable()[0] = {0, 0, 0, 0}, ColorTable()[1] = {255, 255, 255, 0};
    } else {
        bits = plainBits = VLMemAlloc(size, true);
        if (!bits) return false;
    }
    pixelMap.Set({.base = bits,
                  .rowBytes = static_cast<int32_t>(rowBytes),
                  .width = width,
                  .height = height,
                  .depth = depth,
                  .topDown = topDown,
                  .pixelFormat = format});
    return true;
}

void TVLImage::CopyPicture(const host::BITMAPINFOHEADER& picture, const void* pixels, int32_t depth,
                           std::optional<bool> topDown, VLImageMemory memory) {
    if (picture.biPlanes != 1 || picture.biCompression != host::BI_RGB || picture.biHeight == INT32_MIN) return;
    const TVLPixelMap from({.base = const_cast<void*>(pixels),
                            .rowBytes = static_cast<int32_t>(RowBytes(picture.biWidth, picture.biBitCount)),
                            .width = picture.biWidth,
                            .height = picture.biHeight,
                            .depth = picture.biBitCount,
                            .topDown = picture.biHeight <= 0});
    if (depth == 0) depth = from.depth;
    const bool converts = depth != from.depth && std::min(depth, from.depth) == 24 && std::max(depth, from.depth) == 32;
    if (depth != from.depth && !converts) return;
    if (!CreateBits(from.width, from.height, depth, topDown.value_or(from.topDown), memory)) return;

    for (int32_t y = 0; y < from.height; ++y) {
        const uint8_t* source = from.Row(y);
        uint8_t* dest = pixelMap.Row(y);
        if (!converts) {
            std::memcpy(dest, source, from.rowBytes);
            continue;
        }
        for (int32_t x = 0; x < from.width; ++x, source += from.bytesPerPixel, dest += pixelMap.bytesPerPixel) {
            std::copy_n(source, 3, dest);
            if (depth == 32) dest[3] = 255;
        }
    }
}

std::span<host::RGBQUAD> TVLImage::ColorTable() {
    auto* info = reinterpret_cast<host::BITMAPINFO*>(header.data());
    return info ? std::span(info->bmiColors, info->bmiHeader.biClrUsed) : std::span<host::RGBQUAD>();
}

host::HDC TVLImage::GetDC() {
    if (!dc && bitmap) {
        dc = host::CreateCompatibleDC(nullptr);
        if (dc) savedBitmap = host::SelectObject(dc, bitmap);
    }
    if (dc) ++dcNesting;
    return dc;
}

bool TVLImage::ReleaseDC() {
    if (!dc) return false;
    if (--dcNesting == 0) {
        host::SelectObject(dc, savedBitmap);
        host::DeleteDC(dc);
        dc = nullptr;
    }
    return true;
}

bool TVLImage::SetDrawMode(VLDrawMode mode) {
    const TVLPlatformState* platform = VLCurrentPlatform();
    if (mode == VLDrawMode::DrawDib && (!platform || !platform->drawDib || pixelMap.topDown)) return false;
    drawMode = mode;
    return true;
}

bool TVLImage::DrawPart(host::HDC target, const TVLRect& dest, const TVLRect& source) const {
    if (!IsValid()) return false;
    if (drawMode == VLDrawMode::DrawDib) {
        const TVLPlatformState* platform = VLCurrentPlatform();
        return platform && platform->drawDib && platform->drawDib->Draw(target, dest, Info(), pixelMap.base, source);
    }
    if (bitmap) {
        // A bitmap is in one context at a time: the image's own, when somebody draws into it.
        const host::HDC from = dc ? dc : host::CreateCompatibleDC(target);
        if (!from) return false;
        const host::HBITMAP saved = dc ? nullptr : host::SelectObject(from, bitmap);
        const bool drawn = VLStretchCopy(target, from, dest, source);
        if (!dc) {
            host::SelectObject(from, saved);
            host::DeleteDC(from);
        }
        return drawn;
    }
    // The rows of a bottom-up image count from below.
    const int32_t fromY = pixelMap.topDown ? source.top : pixelMap.height - source.bottom;
    return host::StretchDIBits(target, dest.left, dest.top, dest.Width(), dest.Height(), source.left, fromY,
                               source.Width(), source.Height(), pixelMap.base, Info(), host::DIB_RGB_COLORS,
                               host::SRCCOPY) != 0;
}

bool TVLImage::DrawInto(TVLImage& target) const {
    const host::HDC to = target.GetDC();
    if (!to) return false;
    const bool drawn = DrawPart(to, target.Bounds(), Bounds());
    target.ReleaseDC();
    return drawn;
}

// ---- Inverse square roots ------------------------------------------------------------------------------------------

uint32_t VLInvSqrtTable[1024];

void VLBuildInverseSqrtTable() {
    constexpr uint32_t kHalf = 0x3F000000, kMantissaBits = 0x007FE000, kOne = 512;
    if (VLInvSqrtTable[kOne]) return;
    for (uint32_t i = 0; i < std::size(VLInvSqrtTable); ++i) {
        const float v = std::bit_cast<float>(kHalf | i << 14);
        VLInvSqrtTable[i] = std::bit_cast<uint32_t>(1 / std::sqrt(v)) & kMantissaBits;
    }
    VLInvSqrtTable[kOne] = kMantissaBits;
}
