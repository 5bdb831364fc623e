// The elements of a pane or window, which it puts together to one picture: the last one is on top.
#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "tavex/ui/toolkit/element.h"

// Whoever shows a list gives its elements the mouse.
class ElementHost {
  public:
    // Shows what has changed and waits for the pointer to move. False once the button is up.
    virtual bool TrackMove(TVLPoint& point) = 0;
    // Takes a step at once, and more while the button is held over the place.
    virtual void StepWhileDown(const TVLRect& place, const std::function<void()>& step) = 0;
    // Lets the user type over a number where it stands. False: it stays.
    virtual bool EditNumber(const TVLRect& place, int32_t& number, int32_t least, int32_t greatest) = 0;

  protected:
    ~ElementHost() = default;
};

class CElementList {
  public:
    explicit CElementList(ElementHost* host = nullptr) : host(host) {}
    CElementList(const CElementList&) = delete;
    ElementHost& Host() const { return *host; }  // a list without one can't be pressed

    // ---- Elements. They stay where they are in memory.
    template <typename Element = CInterfaceElement, typename... Arguments>
    Element& Add(Arguments&&... arguments) {
        auto owned = std::make_unique<Element>(std::forward<Arguments>(arguments)...);
        Element& element = *owned;
        element.list = this;
        elements.push_back(std::move(owned));
        element.Invalidate();
        return element;
    }
    // Plain ones, numbered on from those that are there. Set them up in any order: they are painted in theirs.
    void AddElements(int count);
    // An element of another kind in the place of a plain one, with its number.
    template <typename Element, typename... Arguments>
    Element& Replace(int number, Arguments&&... arguments) {
        const auto place = std::ranges::find(elements, number, &CInterfaceElement::number);
        auto owned = std::make_unique<Element>(std::forward<Arguments>(arguments)...);
        Element& element = *owned;
        element.list = this;
        element.number = number;
        *place = std::move(owned);
        return element;
    }
    const std::vector<std::unique_ptr<CInterfaceElement>>& Elements() const { return elements; }
    CInterfaceElement* GetElement(int number) const;  // null when none has it
    std::vector<ElementName> Names() const;           // of those that are shown
    void Clear();

    // ---- What anchored elements follow
    void SetNamedRect(const TVLRect& rect, int key = CInterfaceElement::kWholeArea);
    TVLRect NamedRect(int key = CInterfaceElement::kWholeArea) const;

    // ---- Painting
    void Invalidate(const TVLRect& rect);
    bool NextDirtyRect(TVLRect* out);  // takes one off; false when there is none
    void Paint(const ElementCanvas& canvas) const;
    // Composes the rectangle and shows it in the current port, over a colour or over a picture with the list's places.
    void PaintRect(const TVLRect& rect, uint32_t ground);
    void PaintRect(const TVLRect& rect, const TVLPixelMap& ground);

    // ---- Mouse
    CInterfaceElement* FindElementAt(TVLPoint point) const;  // that answers the mouse; null when there is none
    void TrackHover(const TVLPoint* point);                  // null: the pointer has left
    CInterfaceElement* Hovered() const { return hovered; }
    void SendEvent(const ElementClick& click);  // the element may be gone afterwards, and the list, too

    using EventHandler = std::function<void(CInterfaceElement&, const ElementClick&)>;
    using DrawHandler = std::function<void(const TVLPoint*)>;
    EventHandler eventHandler;                            // clicks on elements that have no handler of their own
    DrawHandler drawHandler;                              // every place of the pointer; null when it has left
    std::function<void(const std::string&)> showCaption;  // of the hovered element; empty without one

  private:
    template <typename PaintGround>
    void PaintTiles(const TVLRect& rect, PaintGround paintGround);

    ElementHost* host;
    std::vector<std::unique_ptr<CInterfaceElement>> elements;
    std::map<int, TVLRect> namedRects;
    std::vector<TVLRect> dirtyRects;  // none overlaps another
    CInterfaceElement* hovered = nullptr;
    ImageRef scratch;
};
