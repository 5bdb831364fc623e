#include "tavex/base/vlcore/PublicAPI/interface_images.h"

ImageRef LoadInterfaceImage(int32_t id) {
    auto image = std::make_shared<TVLImage>(id, 32, true, VLImageMemory::Plain);
    return image->IsValid() ? image : nullptr;
}

ImageRef LoadInterfaceMask(int32_t id) {
    const ImageRef picture = LoadInterfaceImage(id);
    if (!picture) return nullptr;
    auto mask = std::make_shared<TVLImage>(picture->Width(), picture->Height(), 8, true, VLImageMemory::Plain);
    if (!mask->IsValid()) return nullptr;
    for (int32_t y = 0; y < mask->Height(); ++y) {
        const uint32_t* from = picture->PixelMap().At<uint32_t>(0, y);
        uint8_t* to = mask->PixelMap().At<uint8_t>(0, y);
        for (int32_t x = 0; x < mask->Width(); ++x) to[x] = uint8_t(255 - (from[x] >> 16 & 255));
    }
    return mask;
}

void TileImageIntoRect(const TVLPixelMap& map, const TVLPixelMap& tile, const TVLRect& rect, int32_t dx, int32_t dy,
                       const TVLBlitter& blitter) {
    if (tile.Bounds().IsEmpty()) return;
    TVLBlitter clipped = blitter;
    clipped.clipBox = Intersection(blitter.clipBox, rect);
    const auto firstBefore = [](int32_t start, int32_t offset, int32_t size) {
        const int32_t place = offset % size;
        return start + (place > 0 ? place - size : place);
    };
    for (int32_t y = firstBefore(rect.top, dy, tile.height); y < rect.bottom; y += tile.height) {
        for (int32_t x = firstBefore(rect.left, dx, tile.width); x < rect.right; x += tile.width) {
            const TVLRect place = {x, y, x + tile.width, y + tile.height};
            clipped.Blit(map, &place, tile, nullptr, false, false);
        }
    }
}

void DrawImageCentred(const TVLPixelMap& map, const TVLImage& image, int32_t x, int32_t y) {
    const int32_t left = x - image.Width() / 2, top = y - image.Height() / 2;
    const TVLRect place = {left, top, left + image.Width(), top + image.Height()};
    TVLBlitter().Blit(map, &place, image.PixelMap(), nullptr, false, true);
}
