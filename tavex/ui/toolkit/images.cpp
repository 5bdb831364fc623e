#include "tavex/ui/toolkit/images.h"

#include <map>

#include "macshim/toolbox.h"

namespace {

ImageRef Mirrored(const TVLImage& mask, bool sideways, bool upsideDown) {
    auto mirrored = std::make_shared<TVLImage>(mask.Width(), mask.Height(), 8, true, VLImageMemory::Plain);
    for (int32_t y = 0; y < mask.Height(); ++y)
        for (int32_t x = 0; x < mask.Width(); ++x)
            *mirrored->PixelMap().At<uint8_t>(x, y) = *mask.PixelMap().At<uint8_t>(
                sideways ? mask.Width() - 1 - x : x, upsideDown ? mask.Height() - 1 - y : y);
    return mirrored;
}

}  // namespace

ImageRef SharedImage(int32_t id) {
    static std::map<int32_t, std::weak_ptr<TVLImage>> inUse;
    ImageRef image = inUse[id].lock();
    if (!image) inUse[id] = image = LoadInterfaceImage(id);
    return image;
}

ImageRef AcquireScratchImage() {
    constexpr int32_t kSide = 256;
    static std::weak_ptr<TVLImage> inUse;
    ImageRef image = inUse.lock();
    if (!image) inUse = image = std::make_shared<TVLImage>(kSide, kSide, 32, true, VLImageMemory::DibSection);
    return image->IsValid() ? image : nullptr;
}

ImageRef WithDropShadow(const TVLImage& picture) {
    constexpr int32_t kFall = 5, kRadius = 4;
    const int32_t width = picture.Width(), height = picture.Height();
    auto result =
        std::make_shared<TVLImage>(width + kFall + kRadius, height + kFall + kRadius, 32, true, VLImageMemory::Plain);
    if (!result->IsValid()) return nullptr;
    const TVLPixelMap &from = picture.PixelMap(), &to = result->PixelMap();

    // The shadow is blurred as a grey, and becomes the alpha of black afterwards.
    TVLBlitter().FillRect(to, nullptr, 0);
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x) *to.At<uint32_t>(x + kFall, y + kFall) = *from.At<uint32_t>(x, y) >> 24;
    VLBlurImage(to, nullptr, kRadius);
    for (int32_t y = 0; y < to.height; ++y) {
        for (int32_t x = 0; x < to.width; ++x) {
            const uint32_t above = x < width && y < height ? *from.At<uint32_t>(x, y) : 0, own = above >> 24;
            const uint32_t alpha = own + (*to.At<uint32_t>(x, y) & 255) * (255 - own) / (2 * 255);
            const auto part = [&](int shift) { return alpha ? (above >> shift & 255) * own / alpha << shift : 0; };
            *to.At<uint32_t>(x, y) = alpha << 24 | part(16) | part(8) | part(0);
        }
    }
    return result;
}

bool CPictureSet::Load() {
    constexpr int32_t kFirstPicture = 18500;
    for (int piece = 0; piece < kPieceCount; ++piece) {
        pieces[piece] = LoadInterfaceMask(kFirstPicture + piece);
        if (!pieces[piece]) return false;
    }
    for (int i = 0; i < 4; ++i) corners[i] = Mirrored(*pieces[kCorner], i & 1, i & 2);
    return true;
}

TVLRect CPictureSet::GetOuterRect(const TVLRect& inner) const {
    if (!corners[0]) return inner;
    return {inner.left - pieces[kLeft]->Width(), inner.top - pieces[kTop]->Height(),
            inner.right + pieces[kRight]->Width(), inner.bottom + pieces[kBottom]->Height()};
}

void CPictureSet::DrawAround(const ElementCanvas& canvas, const TVLRect& inner) const {
    if (!corners[0]) return;
    const TVLRect outer = GetOuterRect(inner);
    const auto paint = [&](const ImageRef& mask, const TVLRect& place) {
        constexpr uint32_t kShadow = 0xFF000000;
        canvas.PaintThroughMask(*mask, place, kShadow);
    };
    paint(pieces[kTop], {inner.left, outer.top, inner.right, inner.top});
    paint(pieces[kBottom], {inner.left, inner.bottom, inner.right, outer.bottom});
    paint(pieces[kLeft], {outer.left, inner.top, inner.left, inner.bottom});
    paint(pieces[kRight], {inner.right, inner.top, outer.right, inner.bottom});
    paint(corners[0], {outer.left, outer.top, inner.left, inner.top});
    paint(corners[1], {inner.right, outer.top, outer.right, inner.top});
    paint(corners[2], {outer.left, inner.bottom, inner.left, outer.bottom});
    paint(corners[3], {inner.right, inner.bottom, outer.right, outer.bottom});
}

void SetInterfaceCursor(int32_t id) {
    Cursor** const cursor = id ? GetCursor(int16_t(id)) : nullptr;
    cursor ? SetCursor(*cursor) : InitCursor();
}
