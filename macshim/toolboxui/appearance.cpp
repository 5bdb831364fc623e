#include "macshim/toolboxui/appearance.h"

#include <cairo.h>

#include "macshim/quickdraw/colour_state.h"
#include "macshim/toolboxui/internal.h"
#include "platform/ui/theme.h"

RGBColor GetLookColor(LookColor which) {
    switch (which) {
        case LookColor::Panel: return ColorOf(host::look::kPanel);
        case LookColor::Field: return ColorOf(host::look::kSunken);
        case LookColor::Line: return ColorOf(host::look::kPanelLine);
        case LookColor::Label: return ColorOf(host::look::kTextSecondary);
        case LookColor::DisabledField: return ColorOf(host::look::kSunkenDisabled);
        case LookColor::DisabledText: return ColorOf(host::look::kTextDisabled);
        case LookColor::Text: break;
    }
    return ColorOf(host::look::kText);
}

void DrawFieldBox(const Rect* frame, Boolean active, Boolean focused) {
    host::look::DrawFieldFrame(PortContext(), OnDevice(*frame), {.disabled = !active, .focused = bool(focused)});
}

void DrawKeyboardFrame(const Rect* frame) {
    host::look::FrameRounded(PortContext(), OnDevice(*frame), host::look::kButtonCorner, host::look::kAccentLine);
}

void DrawButtonGround(const Rect* frame, ButtonGround ground) {
    EraseRect(frame);
    if (ground == ButtonGround::None) return;
    host::look::FillRounded(PortContext(), OnDevice(*frame), host::look::kButtonCorner,
                            ground == ButtonGround::Chosen ? host::look::kAccentFill : host::look::kPressed);
}

void DrawSlider(const Rect* groove, int16_t thumb, Boolean active, Boolean dragged) {
    const host::RECT track = OnDevice(*groove);
    host::look::DrawSlider(PortContext(), track, track.left + thumb - groove->left,
                           {.pressed = bool(dragged), .disabled = !active});
}

void DrawStepArrow(const Rect* frame, Boolean forward, Boolean active) {
    constexpr int kSize = 12;
    const host::RECT place = OnDevice(*frame);
    host::look::DrawGlyph(PortContext(), forward ? host::look::Glyph::ArrowRight : host::look::Glyph::ArrowLeft,
                          (place.left + place.right - kSize) / 2, (place.top + place.bottom - kSize) / 2, kSize,
                          active ? host::look::kTextSecondary : host::look::kTextDisabled);
}

void DrawColorBox(const Rect* frame, const RGBColor* color, Boolean active) {
    const host::RECT place = OnDevice(*frame);
    host::look::FillRounded(
        PortContext(), place, host::look::kFieldCorner,
        active ? host::RGB(color->red >> 8, color->green >> 8, color->blue >> 8) : host::look::kSunkenDisabled);
    host::look::FrameRounded(PortContext(), place, host::look::kFieldCorner, host::look::kOutline);
}

void DrawSmallLabel(const Rect* frame, ConstStringPtr text, LookColor color, int16_t justification) {
    const RGBColor wanted = GetLookColor(color);
    host::look::DrawLabel(PortContext(), OnDevice(*frame), WindowsText(TextIn(text)),
                          host::RGB(wanted.red >> 8, wanted.green >> 8, wanted.blue >> 8),
                          justification == teFlushRight ? host::look::Align::Right
                          : justification == teCenter   ? host::look::Align::Centre
                                                        : host::look::Align::Left,
                          host::look::TextSize::Small);
}

void DrawTranslucentPixels(const uint32_t* pixels, int width, int height, int h, int v) {
    const auto multiplied = [](uint32_t pixel) {
        const uint32_t alpha = pixel >> 24;
        const auto component = [&](int shift) { return ((pixel >> shift & 255) * alpha + 127) / 255 << shift; };
        return alpha << 24 | component(16) | component(8) | component(0);
    };
    std::vector<uint32_t> rows(size_t(width) * size_t(height));
    std::transform(pixels, pixels + rows.size(), rows.begin(), multiplied);
    const Rect place{int16_t(v), int16_t(h), int16_t(v + height), int16_t(h + width)};
    host::look::DrawSmooth(PortContext(), OnDevice(place), [&](cairo_t* drawing) {
        cairo_surface_t* image = cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(rows.data()),
                                                                     CAIRO_FORMAT_ARGB32, width, height, width * 4);
        cairo_set_source_surface(drawing, image, 0, 0);
        cairo_paint(drawing);
        cairo_set_source_rgb(drawing, 0, 0, 0);  // lets go of the image before its rows are gone
        cairo_surface_destroy(image);
    });
}

void DrawOpaquePixels(const uint32_t* pixels, int rowLength, int width, int height, int h, int v) {
    host::BITMAPINFO info = {};
    info.bmiHeader.biSize = sizeof info.bmiHeader;
    info.bmiHeader.biWidth = rowLength;
    info.bmiHeader.biHeight = -height;
    info.bmiHeader.biPlanes = 1;
    info.bmiHeader.biBitCount = 32;
    const host::RECT place = OnDevice({int16_t(v), int16_t(h), int16_t(v + height), int16_t(h + width)});
    host::StretchDIBits(PortContext(), place.left, place.top, width, height, 0, 0, width, height, pixels, &info,
                        host::DIB_RGB_COLORS, host::SRCCOPY);
}

void DrawFineLine(const FinePoint* points, int count, float width, RGBColor colour, const Rect* frame) {
    if (count < 2 || EmptyRect(frame)) return;
    host::look::DrawSmooth(PortContext(), OnDevice(*frame), [&](cairo_t* drawing) {
        constexpr double kFull = 0xFFFF;
        cairo_set_source_rgb(drawing, colour.red / kFull, colour.green / kFull, colour.blue / kFull);
        cairo_set_line_width(drawing, width);
        cairo_set_line_join(drawing, CAIRO_LINE_JOIN_ROUND);
        cairo_set_line_cap(drawing, CAIRO_LINE_CAP_ROUND);
        for (int i = 0; i < count; ++i) cairo_line_to(drawing, points[i].h - frame->left, points[i].v - frame->top);
        cairo_stroke(drawing);
    });
}
