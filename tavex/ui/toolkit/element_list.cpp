#include "tavex/ui/toolkit/element_list.h"

#include <ranges>

#include "macshim/toolboxui/appearance.h"
#include "tavex/ui/toolkit/images.h"

// ---- Elements ----

void CElementList::AddElements(int count) {
    for (; count > 0; --count) {
        const int number = int(elements.size());
        Add().number = number;
    }
}

CInterfaceElement* CElementList::GetElement(int number) const {
    const auto found = std::ranges::find(elements, number, &CInterfaceElement::number);
    return found == elements.end() ? nullptr : found->get();
}

std::vector<ElementName> CElementList::Names() const {
    std::vector<ElementName> names;
    for (const auto& element : elements)
        if (element->IsShown()) element->ListNames(names);
    return names;
}

void CElementList::Clear() {
    hovered = nullptr;
    elements.clear();
    Invalidate(NamedRect());
}

void CElementList::SetNamedRect(const TVLRect& rect, int key) {
    if (std::exchange(namedRects[key], rect) == rect) return;
    for (const auto& element : elements)
        if (element->anchorKey == key) element->Layout();
}

TVLRect CElementList::NamedRect(int key) const {
    const auto found = namedRects.find(key);
    return found == namedRects.end() ? TVLRect{} : found->second;
}

// ---- Painting ----

void CElementList::Invalidate(const TVLRect& rect) {
    if (rect.IsEmpty()) return;
    const auto other = std::ranges::find_if(dirtyRects, [&](const TVLRect& dirty) { return dirty.Overlaps(rect); });
    if (other == dirtyRects.end()) return dirtyRects.push_back(rect);
    const TVLRect both = {std::min(rect.left, other->left), std::min(rect.top, other->top),
                          std::max(rect.right, other->right), std::max(rect.bottom, other->bottom)};
    dirtyRects.erase(other);
    Invalidate(both);
}

bool CElementList::NextDirtyRect(TVLRect* out) {
    if (dirtyRects.empty()) return false;
    *out = dirtyRects.back();
    dirtyRects.pop_back();
    return true;
}

void CElementList::Paint(const ElementCanvas& canvas) const {
    for (const auto& element : elements) {
        if (!element->IsShown() || !canvas.Shows(element->GetDrawRect())) continue;
        const ElementHandler& handler = element->drawHandler;
        if (!handler || !handler(*element, {ElementMessage::Kind::Draw, &canvas})) element->Draw(canvas);
    }
}

template <typename PaintGround>
void CElementList::PaintTiles(const TVLRect& rect, PaintGround paintGround) {
    if (!scratch) scratch = AcquireScratchImage();
    if (!scratch) return;
    const TVLPixelMap& pixels = scratch->PixelMap();
    for (int32_t top = rect.top; top < rect.bottom; top += pixels.height) {
        for (int32_t left = rect.left; left < rect.right; left += pixels.width) {
            const TVLRect tile = Intersection(RectAt(left, top, pixels.width, pixels.height), rect);
            paintGround(tile, RectAt(0, 0, tile.Width(), tile.Height()));
            Paint(ElementCanvas(*scratch, tile));
            DrawOpaquePixels(pixels.At<uint32_t>(0, 0), pixels.width, tile.Width(), tile.Height(), left, top);
        }
    }
}

void CElementList::PaintRect(const TVLRect& rect, uint32_t ground) {
    PaintTiles(rect,
               [&](const TVLRect&, const TVLRect& to) { TVLBlitter().FillRect(scratch->PixelMap(), &to, ground); });
}

void CElementList::PaintRect(const TVLRect& rect, const TVLPixelMap& ground) {
    PaintTiles(Intersection(rect, ground.Bounds()), [&](const TVLRect& from, const TVLRect& to) {
        TVLBlitter().Blit(scratch->PixelMap(), &to, ground, &from, false, false);
    });
}

// ---- Mouse ----

CInterfaceElement* CElementList::FindElementAt(TVLPoint point) const {
    for (const auto& element : elements | std::views::reverse)
        if (element->IsShown() && !element->ignoresMouse && element->IsHit(point)) return element.get();
    return nullptr;
}

void CElementList::TrackHover(const TVLPoint* point) {
    CInterfaceElement* const now = point ? FindElementAt(*point) : nullptr;
    if (drawHandler && (point || hovered)) drawHandler(point);
    if (now == hovered) return;
    if (hovered) hovered->SetHovered(false);
    hovered = now;
    if (hovered) hovered->SetHovered(true);
    if (showCaption) showCaption(hovered ? hovered->caption : std::string());
}

// Handlers are copied: what they do may close the window that they belong to.
void CElementList::SendEvent(const ElementClick& click) {
    CInterfaceElement* const element = FindElementAt(click.point);
    if (!element || !element->IsEnabled()) return;
    if (const auto pressed = element->pressed) return pressed(click);
    if (!element->Track(click)) return;
    if (const auto clicked = element->clicked) return clicked(click);
    if (const auto handler = eventHandler) handler(*element, click);
}
