#include "tavex/ui/toolkit/images.h"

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

void CPictureSet::DrawAround(const TVLPixelMap& map, const TVLRect& inner, const TVLBlitter& blitter) const {
    if (!corners[0]) return;
    const TVLRect outer = GetOuterRect(inner);
    const auto paint = [&](const ImageRef& mask, const TVLRect& place) {
        constexpr uint32_t kShadow = 0xFF000000;
        blitter.PaintThroughMask(map, &place, mask->PixelMap(), nullptr, kShadow);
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
