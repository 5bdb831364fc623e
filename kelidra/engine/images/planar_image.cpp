#include "kelidra/engine/images/planar_image.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "kelidra/engine/images/image_file.h"

namespace kelidra {
namespace {

constexpr int kColours = 3;  // the planes before alpha
constexpr int kFaintestOpacity = 45;

using ByteTable = std::array<std::array<uint8_t, 256>, 256>;

template <typename Formula>
ByteTable TableOf(Formula formula) {
    ByteTable table;
    for (int a = 0; a < 256; ++a) {
        for (int b = 0; b < 256; ++b) table[a][b] = static_cast<uint8_t>(formula(a, b));
    }
    return table;
}

alignas(64) const ByteTable kProduct = TableOf([](int a, int b) { return a * b / 255; });

// [level][byte]: the byte, darkened down to 5 % at level 0.
alignas(64) const ByteTable kShade = TableOf([](int level, int byte) {
    constexpr float kUnit = 1.0f / 255;
    return (0.05f + level * kUnit * 0.95f) * (byte * kUnit) * 255;
});

// Lays the source's colours over the target's with the weight that `weightOf` makes of its alpha.
template <typename Weight>
void Blend(CImage& target, const CImage& source, Weight weightOf) {
    const uint8_t* alpha = source.Alpha();
    const size_t count = target.PixelCount();
    for (int plane = 0; plane < kColours; ++plane) {
        const uint8_t* from = source.Plane(plane);
        uint8_t* to = target.Plane(plane);
        for (size_t i = 0; i < count; ++i) {
            if (alpha[i] == 0) continue;
            const int weight = weightOf(alpha[i]);
            to[i] = kProduct[weight][from[i]] + kProduct[255 - weight][to[i]];
        }
    }
}

// Sets every byte of the planes in the mask to `byteAt(plane, pixel)`.
template <typename Source>
void FillPlanes(CImage& image, int mask, Source byteAt) {
    const size_t count = image.PixelCount();
    for (int plane = 0; plane < CImage::kPlanes; ++plane) {
        if (!(mask & 1 << plane)) continue;
        uint8_t* to = image.Plane(plane);
        for (size_t i = 0; i < count; ++i) to[i] = byteAt(plane, i);
    }
}

}  // namespace

CImage CImage::CImageSized(int width, int height) {
    CImage image;
    image.Create(width, height);
    return image;
}

bool CImage::Create(int newWidth, int newHeight, bool fill, uint8_t r, uint8_t g, uint8_t b, uint8_t a) {
    if (std::min(newWidth, newHeight) <= 0 || std::max(newWidth, newHeight) > kLargestImageSide) return false;
    if (newWidth != Width() || newHeight != Height()) {
        width = newWidth;
        height = newHeight;
        block.assign(static_cast<size_t>(width) * height * kPlanes, 0);
    }
    if (fill) {
        FillColor(r, g, b);
        FillAlpha(a);
    }
    return true;
}

void CImage::Free() {
    *this = CImage();
}

void CImage::FillColor(uint8_t r, uint8_t g, uint8_t b) {
    std::fill_n(Red(), PixelCount(), r);
    std::fill_n(Green(), PixelCount(), g);
    std::fill_n(Blue(), PixelCount(), b);
}

void CImage::FillAlpha(uint8_t a) {
    std::fill_n(Alpha(), PixelCount(), a);
}

void CImage::CopyFrom(const CImage& source) {
    width = source.width;
    height = source.height;
    block = source.block;
}

void CImage::CopyPixels(const CImage& source) {
    if (HasSizeOf(source)) block = source.block;
}

bool CImage::CopyPlanes(const CImage& source, int mask) {
    if (IsEmpty() || !HasSizeOf(source)) return false;
    for (int plane = 0; plane < kPlanes; ++plane) {
        if (mask & 1 << plane) std::memmove(Plane(plane), source.Plane(plane), PixelCount());
    }
    return true;
}

bool CImage::CopyRect(const CImage& source, int sx, int sy, int dx, int dy, int w, int h) {
    if (w <= 0 || h <= 0 || dx <= -w || dy <= -h) return false;
    if (sx < 0 || sy < 0) sx = sy = 0;
    if (sx > source.Width() || sy > source.Height()) return false;

    const int cutLeft = std::max(-dx, 0), cutTop = std::max(-dy, 0);
    dx += cutLeft;
    dy += cutTop;
    w = std::min({w - cutLeft, source.Width() - sx - std::min(cutLeft, source.Width()), Width() - dx});
    h = std::min({h - cutTop, source.Height() - sy - std::min(cutTop, source.Height()), Height() - dy});
    if (w <= 0 || h <= 0) return false;

    for (int plane = 0; plane < kPlanes; ++plane) {
        const uint8_t* from = source.Plane(plane) + (sy + cutTop) * source.width + sx + cutLeft;
        uint8_t* to = Plane(plane) + dy * width + dx;
        for (int row = 0; row < h; ++row) std::memmove(to + row * width, from + row * source.width, w);
    }
    return true;
}

void CImage::PasteMasked(const CImage& source) {
    if (HasSizeOf(source)) Blend(*this, source, [](int) { return 255; });
}

void CImage::BlendOver(const CImage& source) {
    if (!HasSizeOf(source)) return;
    Blend(*this, source, [](int alpha) { return alpha; });
    CopyPlanes(source, kAlphaPlane);
}

void CImage::BlendOverFaded(const CImage& source, float opacity) {
    if (!HasSizeOf(source)) return;
    const int level = opacity > 0 ? static_cast<int>(std::min(opacity, 1.0f) * 255) : 0;
    Blend(*this, source, [scale = std::max(level, kFaintestOpacity)](int alpha) { return scale * alpha >> 8; });
}

void CImage::Modulate(const CImage& source) {
    if (!HasSizeOf(source)) return;
    std::transform(Red(), Alpha(), source.Red(), Red(), [](uint8_t own, uint8_t other) { return kShade[own][other]; });
}

void CImage::Tint(uint8_t r, uint8_t g, uint8_t b) {
    const uint8_t levels[kColours] = {r, g, b};
    for (int plane = 0; plane < kColours; ++plane) {
        const auto& shade = kShade[levels[plane]];
        std::transform(Plane(plane), Plane(plane + 1), Plane(plane), [&](uint8_t byte) { return shade[byte]; });
    }
}

void CImage::HalveFrom(const CImage& source) {
    if (source.Width() != 2 * Width() || source.Height() != 2 * Height()) return;
    for (size_t row = 0; row < static_cast<size_t>(kPlanes) * Height(); ++row) {
        const uint8_t* upper = source.Red() + 2 * row * source.width;
        const uint8_t* lower = upper + source.width;
        uint8_t* to = Red() + row * width;
        for (int x = 0; x < width; ++x)
            to[x] = (upper[2 * x] + upper[2 * x + 1] + lower[2 * x] + lower[2 * x + 1]) >> 2;
    }
}

void CImage::MirrorLeftToRight() {
    for (auto row = block.begin(); row != block.end(); row += width) {
        std::reverse_copy(row, row + width / 2, row + width - width / 2);
    }
}

void CImage::MirrorRightToLeft() {
    for (auto row = block.begin(); row != block.end(); row += width) {
        std::reverse_copy(row + width - width / 2, row + width, row);
    }
}

bool CImage::CanBeFilledFrom(int w, int h) const {
    if (IsEmpty() || (width < w && height < h)) return false;
    return w > 0 && h > 0 && PixelCount() <= static_cast<size_t>(w) * h;
}

bool CImage::FromChannels(const uint8_t* r, const uint8_t* g, const uint8_t* b, const uint8_t* a, int mask, int step,
                          int w, int h) {
    if (!CanBeFilledFrom(w, h)) return false;
    const uint8_t* const channels[kPlanes] = {r, g, b, a};
    FillPlanes(*this, mask, [&](int plane, size_t pixel) { return channels[plane][pixel * step]; });
    return true;
}

bool CImage::FromRgb(const uint8_t* r, const uint8_t* g, const uint8_t* b, int mask, int step, int w, int h) {
    if (!FromChannels(r, g, b, nullptr, mask & kColourPlanes, step, w, h)) return false;
    if (mask & kAlphaPlane) FillAlpha(0);
    return true;
}

bool CImage::FromGrey(const uint8_t* grey, int mask, int step, int w, int h) {
    return FromChannels(grey, grey, grey, grey, mask, step, w, h);
}

bool CImage::FromIndexed(const uint8_t* pixels, const uint32_t* palette, int mask, int step, int w, int h) {
    if (!CanBeFilledFrom(w, h)) return false;
    static constexpr int kShifts[kPlanes] = {16, 8, 0, 16};
    FillPlanes(*this, mask, [&](int plane, size_t pixel) {
        return static_cast<uint8_t>(palette[pixels[pixel * step]] >> kShifts[plane]);
    });
    return true;
}

}  // namespace kelidra
