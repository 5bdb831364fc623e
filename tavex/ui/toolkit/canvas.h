// What elements draw on: a piece of their list's picture. Places are those of the list, colours 0xAARRGGBB.
#pragma once

#include <string_view>

#include "platform/ui/theme.h"
#include "tavex/base/vlcore/PublicAPI/interface_images.h"

namespace look = host::look;

// A colour of the look, with a strength.
constexpr uint32_t Argb(host::COLORREF colour, float opacity = 1) {
    return uint32_t(opacity * 255) << 24 | look::Pixel(colour);
}

constexpr TVLRect Inset(const TVLRect& rect, int32_t dx, int32_t dy) {
    return {rect.left + dx, rect.top + dy, rect.right - dx, rect.bottom - dy};
}

constexpr TVLRect RectAt(int32_t left, int32_t top, int32_t width, int32_t height) {
    return {left, top, left + width, top + height};
}

struct TextStyle {
    host::COLORREF colour = look::kText;
    look::Align align = look::Align::Left;
    look::TextSize size = look::TextSize::Normal;
    bool bold = false;
    bool operator==(const TextStyle&) const = default;
};

class ElementCanvas {
  public:
    // The image has 32 bits and a device context. Its top left pixel is that of the piece.
    ElementCanvas(TVLImage& image, const TVLRect& piece) : image(image), corner(piece.TopLeft()), clip(piece) {}
    ElementCanvas Within(const TVLRect& rect) const;  // draws nothing outside of it
    bool Shows(const TVLRect& rect) const { return clip.Overlaps(rect); }

    void Fill(const TVLRect& rect, uint32_t colour) const;
    void FillRounded(const TVLRect& rect, int32_t radius, uint32_t colour) const;  // with soft edges
    void FillRounded(const TVLRect& rect, int32_t radius, uint32_t colour, uint32_t line) const;
    void DrawImage(const TVLImage& picture, TVLPoint topLeft, float opacity = 1) const;
    void DrawCentred(const TVLImage& picture, const TVLRect& rect, float opacity = 1) const;
    void Tile(const TVLImage& picture, const TVLRect& rect) const;
    void PaintThroughMask(const TVLImage& mask, const TVLRect& rect, uint32_t colour) const;
    // One line in the middle of the rectangle's height, cut with an ellipsis where it is too long.
    void DrawText(const TVLRect& rect, std::string_view text, const TextStyle& style) const;

  private:
    TVLRect InImage(TVLRect rect) const;
    TVLBlitter Blitter(float opacity) const;

    TVLImage& image;
    TVLPoint corner;
    TVLRect clip;
};
