#include "classlib/pictures.h"

#include <cairo.h>

#include "classlib/geometry.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/toolbox.h"
#include "platform/ui/theme.h"

namespace {

constexpr uint32_t kOpaque = 0xFF000000;

host::RECT OnDevice(int left, int top, int width, int height) {
    return MapRectToDevice({left, top, left + width, top + height});
}

uint32_t Multiplied(uint32_t pixel) {
    const uint32_t alpha = pixel >> 24;
    const auto component = [&](int shift) { return ((pixel >> shift & 255) * alpha + 127) / 255 << shift; };
    return alpha << 24 | component(16) | component(8) | component(0);
}

}  // namespace

InterfacePicture LoadInterfacePicture(int16_t id) {
    PicHandle stored = id ? GetPicture(id) : nullptr;
    if (!stored || !*stored) return {};
    Rect frame = (*stored)->picFrame;
    OffsetRect(&frame, ToShort(-frame.left), ToShort(-frame.top));
    GWorldPtr world = nullptr;
    if (EmptyRect(&frame) || NewGWorld(&world, 32, &frame, nullptr, nullptr, 0) != noErr) return {};

    CGrafPtr port = nullptr;
    GDHandle device = nullptr;
    GetGWorld(&port, &device);
    SetGWorld(world, nullptr);
    const host::PixelBlock block = GetWorldPixels(world);
    InterfacePicture picture{frame.right, frame.bottom, {}};
    const auto row = [&](int y) {
        return reinterpret_cast<uint32_t*>(static_cast<char*>(block.topRow) + y * block.rowBytes);
    };
    EraseRect(&frame);
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) row(y)[x] &= ~kOpaque;
    DrawPicture(stored, &frame);
    SetGWorld(port, device);

    bool hasAlpha = false;
    for (int y = 0; y < picture.height; ++y) {
        picture.pixels.insert(picture.pixels.end(), row(y), row(y) + picture.width);
        for (int x = 0; x < picture.width; ++x) hasAlpha |= row(y)[x] >= 0x01000000;
    }
    DisposeGWorld(world);
    if (!hasAlpha)
        for (uint32_t& pixel : picture.pixels) pixel |= kOpaque;
    return picture;
}

void DrawInterfacePicture(const InterfacePicture& picture, int h, int v) {
    if (!picture) return;
    std::vector<uint32_t> pixels(picture.pixels.size());
    std::transform(picture.pixels.begin(), picture.pixels.end(), pixels.begin(), Multiplied);
    host::look::DrawSmooth(MSH_GetCurrentDC(), OnDevice(h, v, picture.width, picture.height), [&](cairo_t* drawing) {
        cairo_surface_t* image =
            cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(pixels.data()), CAIRO_FORMAT_ARGB32,
                                                picture.width, picture.height, picture.width * 4);
        cairo_set_source_surface(drawing, image, 0, 0);
        cairo_paint(drawing);
        cairo_set_source_rgb(drawing, 0, 0, 0);
        cairo_surface_destroy(image);
    });
}

void DrawPictureAt(int16_t id, int16_t h, int16_t v) {
    DrawInterfacePicture(LoadInterfacePicture(id), h, v);
}

void DrawPictureGround(const Rect& area, PictureGround ground) {
    EraseRect(&area);
    if (ground == PictureGround::None) return;
    host::look::FillRounded(
        MSH_GetCurrentDC(), OnDevice(area.left, area.top, area.right - area.left, area.bottom - area.top),
        host::look::kButtonCorner, ground == PictureGround::Chosen ? host::look::kAccentFill : host::look::kPressed);
}
