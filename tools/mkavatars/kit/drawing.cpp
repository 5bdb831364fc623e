#include "tools/mkavatars/kit/drawing.h"

#include <librsvg/rsvg.h>

#include <memory>
#include <stdexcept>

#include "tools/mkcontent/text.h"

namespace {

Texel Straight(uint32_t pixel) {
    const double alpha = pixel >> 24;
    if (alpha == 0) return {{}, 0};
    return {Colour{double(pixel >> 16 & 255), double(pixel >> 8 & 255), double(pixel & 255)} / alpha, alpha / 255};
}

}  // namespace

Picture Draw(const std::string& elements, const Area& area, int width, int height) {
    const std::string svg =
        Format(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="%g %g %g %g" preserveAspectRatio="none">)",
               area.left, area.top, area.width, area.height) +
        elements + "</svg>";
    GError* error = nullptr;
    const std::unique_ptr<RsvgHandle, void (*)(gpointer)> drawing(
        rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(svg.data()), svg.size(), &error), g_object_unref);
    if (!drawing) throw std::runtime_error(error->message);

    std::vector<uint32_t> pixels(size_t(width * height));
    cairo_surface_t* surface = cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(pixels.data()),
                                                                   CAIRO_FORMAT_ARGB32, width, height, width * 4);
    cairo_t* context = cairo_create(surface);
    const RsvgRectangle viewport = {0, 0, double(width), double(height)};
    const bool isDrawn = rsvg_handle_render_document(drawing.get(), context, &viewport, &error);
    cairo_destroy(context);
    cairo_surface_destroy(surface);
    if (!isDrawn) throw std::runtime_error(error->message);

    Picture picture(width, height);
    std::ranges::transform(pixels, picture.texels.begin(), Straight);
    return picture;
}

double WidthOfText(const std::string& text, const std::string& fontFamily, double fontSize) {
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1);
    cairo_t* context = cairo_create(surface);
    cairo_select_font_face(context, fontFamily.c_str(), CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(context, fontSize);
    cairo_text_extents_t extents;
    cairo_text_extents(context, text.c_str(), &extents);
    cairo_destroy(context);
    cairo_surface_destroy(surface);
    return extents.x_advance;
}
