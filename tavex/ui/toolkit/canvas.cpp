#include "tavex/ui/toolkit/canvas.h"

#include "tavex/base/vlcore/pixel_blend.h"

namespace {

float OpacityOf(uint32_t colour) {
    return float(colour >> 24) / 255;
}

uint32_t Opaque(uint32_t colour) {
    return colour | 0xFF000000;
}

}  // namespace

ElementCanvas ElementCanvas::Within(const TVLRect& rect) const {
    ElementCanvas narrower = *this;
    narrower.clip = Intersection(clip, rect);
    return narrower;
}

TVLRect ElementCanvas::InImage(TVLRect rect) const {
    rect.Offset(-corner.x, -corner.y);
    return rect;
}

TVLBlitter ElementCanvas::Blitter(float opacity) const {
    TVLBlitter blitter;
    blitter.clipBox = InImage(clip);
    blitter.transparency = 1 - opacity;
    return blitter;
}

void ElementCanvas::Fill(const TVLRect& rect, uint32_t colour) const {
    if (!Shows(rect)) return;
    const TVLRect place = InImage(Intersection(rect, clip));
    Blitter(OpacityOf(colour)).FillRect(image.PixelMap(), &place, Opaque(colour));
}

void ElementCanvas::FillRounded(const TVLRect& rect, int32_t radius, uint32_t colour) const {
    if (!Shows(rect)) return;
    radius = std::min({radius, rect.Width() / 2, rect.Height() / 2});
    Fill(Inset(rect, 0, radius), colour);
    Fill({rect.left + radius, rect.top, rect.right - radius, rect.top + radius}, colour);
    Fill({rect.left + radius, rect.bottom - radius, rect.right - radius, rect.bottom}, colour);

    for (int32_t y = 0; y < radius; ++y) {
        for (int32_t x = 0; x < radius; ++x) {
            const float distance = std::hypot(float(radius - x) - 0.5f, float(radius - y) - 0.5f);
            const int strength = int(std::clamp(float(radius) + 0.5f - distance, 0.0f, 1.0f) * OpacityOf(colour) * 256);
            for (const int32_t row : {rect.top + y, rect.bottom - 1 - y}) {
                for (const int32_t column : {rect.left + x, rect.right - 1 - x}) {
                    if (!clip.Contains({column, row})) continue;
                    uint32_t& pixel = *image.PixelMap().At<uint32_t>(column - corner.x, row - corner.y);
                    pixel = MixPixels(pixel, Opaque(colour), uint32_t(strength));
                }
            }
        }
    }
}

void ElementCanvas::FillRounded(const TVLRect& rect, int32_t radius, uint32_t colour, uint32_t line) const {
    FillRounded(rect, radius, line);
    FillRounded(Inset(rect, 1, 1), radius - 1, colour);
}

void ElementCanvas::DrawImage(const TVLImage& picture, TVLPoint topLeft, float opacity) const {
    const TVLRect place = InImage(RectAt(topLeft.x, topLeft.y, picture.Width(), picture.Height()));
    Blitter(opacity).Blit(image.PixelMap(), &place, picture.PixelMap(), nullptr, false, true);
}

void ElementCanvas::DrawCentred(const TVLImage& picture, const TVLRect& rect, float opacity) const {
    const TVLRect place = Inset(rect, (rect.Width() - picture.Width()) / 2, (rect.Height() - picture.Height()) / 2);
    DrawImage(picture, place.TopLeft(), opacity);
}

void ElementCanvas::Tile(const TVLImage& picture, const TVLRect& rect) const {
    const ElementCanvas inside = Within(rect);
    for (int32_t y = rect.top; y < rect.bottom; y += picture.Height())
        for (int32_t x = rect.left; x < rect.right; x += picture.Width())
            if (inside.Shows(RectAt(x, y, picture.Width(), picture.Height()))) inside.DrawImage(picture, {x, y});
}

void ElementCanvas::PaintThroughMask(const TVLImage& mask, const TVLRect& rect, uint32_t colour) const {
    const TVLRect place = InImage(rect);
    Blitter(OpacityOf(colour)).PaintThroughMask(image.PixelMap(), &place, mask.PixelMap(), nullptr, Opaque(colour));
}

void ElementCanvas::DrawText(const TVLRect& rect, std::string_view text, const TextStyle& style) const {
    if (text.empty() || !Shows(rect)) return;
    const host::HDC dc = image.GetDC();
    if (!dc) return;
    const TVLRect place = InImage(rect), shown = InImage(Intersection(rect, clip));
    host::SaveDC(dc);
    host::SetTextSmoothing(dc, true);
    host::IntersectClipRect(dc, shown.left, shown.top, shown.right, shown.bottom);
    look::DrawLabel(dc, {place.left, place.top, place.right, place.bottom}, text, style.colour, style.align, style.size,
                    style.bold);
    host::RestoreDC(dc, -1);
    image.ReleaseDC();
}
