#include "tavex/app/shell/program_icon.h"

#include <cairo.h>

#include "platform/ui/theme.h"

namespace {

constexpr int kSide = 128;

struct Joint {
    double x, y;
};
struct Limb {
    double thickness;
    Joint from, bend, to;
};

// A lay figure in the middle of a leap.
constexpr Limb kFigure[] = {
    {21, {71, 25}, {71, 25}, {71, 25}}, {15, {66, 47}, {63, 58}, {62, 70}},  {8, {68, 45}, {88, 51}, {103, 33}},
    {8, {64, 45}, {43, 43}, {29, 59}},  {10, {64, 72}, {87, 82}, {84, 107}}, {10, {60, 72}, {49, 93}, {26, 103}},
};

void DrawIcon(cairo_t* drawing) {
    constexpr double kEdge = 28, kCorner = 24;
    const host::COLORREF ground = host::look::kAccentFill;
    cairo_set_line_cap(drawing, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(drawing, CAIRO_LINE_JOIN_ROUND);
    cairo_set_source_rgb(drawing, host::GetRValue(ground) / 255.0, host::GetGValue(ground) / 255.0,
                         host::GetBValue(ground) / 255.0);
    cairo_rectangle(drawing, kEdge, kEdge, kSide - 2 * kEdge, kSide - 2 * kEdge);
    cairo_fill_preserve(drawing);
    cairo_set_line_width(drawing, 2 * kCorner);
    cairo_stroke(drawing);

    cairo_set_source_rgb(drawing, 1, 1, 1);
    for (const Limb& limb : kFigure) {
        for (const Joint& joint : {limb.from, limb.bend, limb.to}) cairo_line_to(drawing, joint.x, joint.y);
        cairo_set_line_width(drawing, limb.thickness);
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

host::IconImage MakeIcon() {
    host::IconImage icon{kSide, kSide, {}, std::vector<uint32_t>(kSide * kSide)};
    cairo_surface_t* surface = cairo_image_surface_create_for_data(reinterpret_cast<uint8_t*>(icon.pixels.data()),
                                                                   CAIRO_FORMAT_ARGB32, kSide, kSide, 4 * kSide);
    cairo_t* drawing = cairo_create(surface);
    DrawIcon(drawing);
    cairo_destroy(drawing);
    cairo_surface_destroy(surface);
    for (uint32_t& pixel : icon.pixels) pixel = Unmultiplied(pixel);
    return icon;
}

}  // namespace

host::HICON ProgramIcon() {
    static host::IconImage icon = MakeIcon();
    return &icon;
}
