#include "platform/ui/stroke_icon.h"

#include <cairo.h>

namespace host {

namespace {

constexpr int kSide = kStrokeIconSide;

void UseColour(cairo_t* drawing, COLORREF colour) {
    cairo_set_source_rgb(drawing, GetRValue(colour) / 255.0, GetGValue(colour) / 255.0, GetBValue(colour) / 255.0);
}

void Draw(cairo_t* drawing, COLORREF ground, const std::vector<IconStroke>& strokes) {
    constexpr double kEdge = 28, kCorner = 24;
    cairo_set_line_cap(drawing, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(drawing, CAIRO_LINE_JOIN_ROUND);
    UseColour(drawing, ground);
    cairo_rectangle(drawing, kEdge, kEdge, kSide - 2 * kEdge, kSide - 2 * kEdge);
    cairo_fill_preserve(drawing);
    cairo_set_line_width(drawing, 2 * kCorner);
    cairo_stroke(drawing);

    for (const IconStroke& stroke : strokes) {
        UseColour(drawing, stroke.colour);
        for (const POINT& point : stroke.points) cairo_line_to(drawing, point.x, point.y);
        cairo_set_line_width(drawing, stroke.thickness);
        cairo_stroke(drawing);
    }
}

// Cairo multiplies colours by their opacity.
uint32_t Unmultiplied(uint32_t pixel) {
    const uint32_t opacity = pixel >> 24;
    uint32_t plain = opacity << 24;
    for (int shift = 0; opacity && shift < 24; shift += 8) plain |= (pixel >> shift & 255) * 255 / opacity << shift;
    return plain;
}

}  // namespace

IconImage MakeStrokeIcon(COLORREF ground, const std::vector<IconStroke>& strokes) {
    IconImage icon{kSide, kSide, {}, std::vector<uint32_t>(kSide * kSide)};
    cairo_surface_t* surface = cairo_image_surface_create_for_data(reinterpret_cast<uint8_t*>(icon.pixels.data()),
                                                                   CAIRO_FORMAT_ARGB32, kSide, kSide, 4 * kSide);
    cairo_t* drawing = cairo_create(surface);
    Draw(drawing, ground, strokes);
    cairo_destroy(drawing);
    cairo_surface_destroy(surface);
    for (uint32_t& pixel : icon.pixels) pixel = Unmultiplied(pixel);
    return icon;
}

}  // namespace host
