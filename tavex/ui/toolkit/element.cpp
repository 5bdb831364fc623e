#include "tavex/ui/toolkit/element.h"

#include "tavex/ui/toolkit/element_list.h"

void CInterfaceElement::Invalidate() const {
    if (list && IsShown()) list->Invalidate(GetDrawRect());
}

// ---- Place ----

void CInterfaceElement::SetBounds(const TVLRect& place) {
    Change(bounds, place);
}

void CInterfaceElement::SetAnchors(const std::array<Anchor, 4>& edges, int key) {
    anchors = edges;
    anchorKey = key;
    Layout();
}

void CInterfaceElement::SetAnchor(Anchor horizontal, Anchor vertical, int key) {
    if (horizontal.side == Side::Far) horizontal.offset -= bounds.Width();
    if (vertical.side == Side::Far) vertical.offset -= bounds.Height();
    SetAnchors({horizontal, vertical, Anchor{horizontal.side, horizontal.offset + bounds.Width()},
                Anchor{vertical.side, vertical.offset + bounds.Height()}},
               key);
}

void CInterfaceElement::PlaceIn(int key, const TVLRect& place) {
    using enum Side;
    SetAnchors({{{Near, place.left}, {Near, place.top}, {Near, place.right}, {Near, place.bottom}}}, key);
}

void CInterfaceElement::SetStretchAnchors(int key, const TVLRect& offsets) {
    using enum Side;
    SetAnchors({{{Near, offsets.left}, {Near, offsets.top}, {Far, offsets.right}, {Far, offsets.bottom}}}, key);
}

void CInterfaceElement::Layout() {
    if (drawHandler && drawHandler(*this, {ElementMessage::Kind::Layout})) return;
    if (!anchorKey || !list) return;
    const TVLRect area = list->NamedRect(anchorKey);
    const auto edge = [](const Anchor& anchor, int32_t first, int32_t end) {
        return anchor.offset + (anchor.side == Side::Near ? first : anchor.side == Side::Far ? end : (first + end) / 2);
    };
    SetBounds({edge(anchors[0], area.left, area.right), edge(anchors[1], area.top, area.bottom),
               edge(anchors[2], area.left, area.right), edge(anchors[3], area.top, area.bottom)});
}

// ---- Look ----

void CInterfaceElement::SetNormalImage(ImageRef image) {
    if (image && bounds.IsEmpty() && !anchorKey)
        SetBounds(RectAt(bounds.left, bounds.top, image->Width(), image->Height()));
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

void CInterfaceElement::SetEnabled(bool on) {
    Change(isEnabled, on);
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

void CInterfaceElement::SetHidden(bool on) {
    Change(isHidden, on);
}

void CInterfaceElement::SetDrawHandler(ElementHandler handler) {
    drawHandler = std::move(handler);
    Layout();
    Invalidate();
}

const TVLImage* CInterfaceElement::ShownImage() const {
    return (isOn || isHovered) && rolloverImage ? rolloverImage.get() : normalImage.get();
}

void CInterfaceElement::Draw(const ElementCanvas& canvas) const {
    constexpr float kPressed = 0.6f;
    const TVLImage* image = ShownImage();
    if (!image) return canvas.Fill(bounds, color);
    if (isTiled) return canvas.Tile(*image, bounds);
    canvas.DrawCentred(*image, bounds, opacity * (isPressed ? kPressed : 1));
}

// ---- Mouse ----

bool CInterfaceElement::IsHit(TVLPoint point) const {
    if (!bounds.Contains(point)) return false;
    const TVLImage* image = ShownImage();
    if (!hitsPixels || !image) return true;
    const TVLPoint pixel = {point.x - bounds.left, point.y - bounds.top};
    return image->Bounds().Contains(pixel) && *image->PixelMap().At<uint32_t>(pixel.x, pixel.y) >> 24 != 0;
}

bool CInterfaceElement::Track(const ElementClick& click) {
    TVLPoint point = click.point;
    do SetPressed(IsHit(point));
    while (list->Host().TrackMove(point));
    SetPressed(false);
    return IsHit(point);
}

void CInterfaceElement::ListNames(std::vector<ElementName>& names) const {
    if (!caption.empty()) names.push_back({caption, bounds});
    if (number != kNoNumber) names.push_back({"#" + std::to_string(number), bounds});
}
