// The elements of a pane or window, which it puts together to one image: the last one is on top.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "tavex/ui/toolkit/element.h"

class CElementList {
  public:
    // Elements stay where they are in memory.
    template <typename Element = CInterfaceElement, typename... Arguments>
    Element& Add(Arguments&&... arguments) {
        auto owned = std::make_unique<Element>(std::forward<Arguments>(arguments)...);
        Element& element = *owned;
        element.list = this;
        elements.push_back(std::move(owned));
        element.Invalidate();
        return element;
    }
    const std::vector<std::unique_ptr<CInterfaceElement>>& Elements() const { return elements; }
    void Clear();

    void SetArea(const TVLRect& newArea);  // what anchored elements follow
    const TVLRect& Area() const { return area; }

    // The top left pixel of the map is that place of the list.
    void Paint(const TVLPixelMap& map, TVLPoint corner) const;

    CInterfaceElement* ElementAt(TVLPoint point) const;  // that answers the mouse; null when there is none
    void TrackHover(const TVLPoint* point);              // null: the pointer has left
    CInterfaceElement* Hovered() const { return hovered; }

    // Whoever shows the list: the rectangle has to be drawn again.
    std::function<void(const TVLRect&)> invalidated;
    void Invalidate(const TVLRect& rect) const {
        if (invalidated && !rect.IsEmpty()) invalidated(rect);
    }

  private:
    std::vector<std::unique_ptr<CInterfaceElement>> elements;
    CInterfaceElement* hovered = nullptr;
    TVLRect area;
};
