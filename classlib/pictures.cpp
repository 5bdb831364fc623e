#include "classlib/pictures.h"

#include "classlib/geometry.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/appearance.h"

namespace {

constexpr uint32_t kOpaque = 0xFF000000;

}  // namespace

const InterfacePicture& LoadInterfacePicture(int16_t id) {
    static std::map<int16_t, InterfacePicture> decoded;
    InterfacePicture& picture = decoded[id];
    if (!picture && id) picture = MakeInterfacePicture(GetPicture(id));
    return picture;
}

InterfacePicture MakeInterfacePicture(Picture** stored) {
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
    if (picture) DrawTranslucentPixels(picture.pixels.data(), picture.width, picture.height, h, v);
}

void DrawPictureAt(int16_t id, int16_t h, int16_t v) {
    DrawInterfacePicture(LoadInterfacePicture(id), h, v);
}
