#include "tavex/ui/toolkit/element.h"

#include "tavex/ui/toolkit/element_list.h"

void CInterfaceElement::Invalidate() const {
    if (list && isVisible) list->Invalidate(GetDrawRect());
}

// ---- Place ----

void CInterfaceElement::SetBounds(const TVLRect& place) {
    Change(bounds, place);
}

void CInterfaceElement::SetAnchor(Anchor horizontal, Anchor vertical) {
    anchors[0] = horizontal;
    anchors[1] = vertical;
    isAnchored = true;
    Layout();
}

void CInterfaceElement::Layout() {
    if (!isAnchored || !list) return;
    const TVLRect& area = list->Area();
    const int32_t width = bounds.Width(), height = bounds.Height();
    const auto start = [](const Anchor& anchor, int32_t first, int32_t end, int32_t size) {
        return anchor.side == Side::Near ? first + anchor.offset : end + anchor.offset - size;
    };
    const int32_t left = start(anchors[0], area.left, area.right, width);
    const int32_t top = start(anchors[1], area.top, area.bottom, height);
    SetBounds({left, top, left + width, top + height});
}

// ---- Look ----

void CInterfaceElement::SetNormalImage(ImageRef image) {
    if (image && bounds.IsEmpty())
        SetBounds({bounds.left, bounds.top, bounds.left + image->Width(), bounds.top + image->Height()});
    Change(normalImage, std::move(image));
}
void CInterfaceElement::SetRolloverImage(ImageRef image) {
    Change(rolloverImage, std::move(image));
}
void CInterfaceElement::SetTiled(bool on) {
    Change(isTiled, on);
}
void CInterfaceElement::SetColor(uint32_t argb) {
    Change(color, argb);
}
void CInterfaceElement::SetOpacity(float share) {
    Change(opacity, share);
}
void CInterfaceElement::SetState(bool on) {
    Change(isOn, on);
}
void CInterfaceElement::SetHovered(bool on) {
    Change(isHovered, on);
}
void CInterfaceElement::SetPressed(bool on) {
    Change(isPressed, on);
}
void CInterfaceElement::SetVisible(bool on) {
    Change(isVisible, on);
}

const TVLImage* CInterfaceElement::ShownImage() const {
    return (isOn || isHovered) && rolloverImage ? rolloverImage.get() : normalImage.get();
}

void CInterfaceElement::Draw(const TVLPixelMap& target, TVLPoint offset, TVLBlitter& blitter) const {
    TVLRect place = bounds;
    place.Offset(offset.x, offset.y);
    constexpr float kPressed = 0.6f;
    blitter.transparency = 1 - opacity * (isPressed ? kPressed : 1);
    if (const TVLImage* image = ShownImage()) {
        if (isTiled) return TileImageIntoRect(target, image->PixelMap(), place, 0, 0, blitter);
        blitter.Blit(target, &place, image->PixelMap(), nullptr, true, true);
    } else if (color) {
        blitter.FillRect(target, &place, color);
    }
}

bool CInterfaceElement::IsHit(TVLPoint point) const {
    if (!bounds.Contains(point)) return false;
    const TVLImage* image = ShownImage();
    if (!hitsPixels || !image) return true;
    const TVLPoint pixel = {point.x - bounds.left, point.y - bounds.top};
    return image->Bounds().Contains(pixel) && *image->PixelMap().At<uint32_t>(pixel.x, pixel.y) >> 24 != 0;
}
