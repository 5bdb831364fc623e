#include "tavex/ui/toolkit/element_list.h"

#include <ranges>

void CElementList::Clear() {
    hovered = nullptr;
    elements.clear();
    Invalidate(area);
}

void CElementList::SetArea(const TVLRect& newArea) {
    if (area == newArea) return;
    area = newArea;
    for (const auto& element : elements) element->Layout();
}

void CElementList::Paint(const TVLPixelMap& map, TVLPoint corner) const {
    const TVLRect shown = {corner.x, corner.y, corner.x + map.width, corner.y + map.height};
    for (const auto& element : elements) {
        if (!element->IsVisible() || !element->GetDrawRect().Overlaps(shown)) continue;
        TVLBlitter blitter;
        element->Draw(map, {-corner.x, -corner.y}, blitter);
    }
}

CInterfaceElement* CElementList::ElementAt(TVLPoint point) const {
    for (const auto& element : elements | std::views::reverse)
        if (element->IsVisible() && !element->ignoresMouse && element->IsHit(point)) return element.get();
    return nullptr;
}

void CElementList::TrackHover(const TVLPoint* point) {
    CInterfaceElement* const now = point ? ElementAt(*point) : nullptr;
    if (now == hovered) return;
    if (hovered) hovered->SetHovered(false);
    hovered = now;
    if (hovered) hovered->SetHovered(true);
}
