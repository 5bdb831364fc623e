// Elements of the composited interface: pictures, texts and whatever draws itself into the picture of its list.
//
// Places are in pixels of the list. Whatever changes an element also has its area drawn again.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "tavex/ui/toolkit/canvas.h"

class CElementList;

// A press of the mouse button.
struct ElementClick {
    TVLPoint point;
    int16_t modifiers = 0;
    bool doubleClick = false;
};

class CInterfaceElement;

// What an element has to do. Its handler may do it in its place.
struct ElementMessage {
    enum class Kind { Draw, Layout } kind;
    const ElementCanvas* canvas = nullptr;  // to draw on
};
using ElementHandler = std::function<bool(CInterfaceElement&, const ElementMessage&)>;  // true: it has done it

// A text by which scripts find a place.
struct ElementName {
    std::string text;
    TVLRect place;
    bool operator==(const ElementName&) const = default;
};

class CInterfaceElement {
  public:
    // The distance of an edge from a side of a named rectangle of the list.
    enum class Side { Near, Far, Middle };  // near: left or top
    struct Anchor {
        Side side = Side::Near;
        int32_t offset = 0;
    };
    static constexpr int kWholeArea = 1;  // the name of the rectangle that every list has
    static constexpr int kNoNumber = -1;

    virtual ~CInterfaceElement() = default;

    // ---- Place
    void SetBounds(const TVLRect& place);
    void SetAnchors(const std::array<Anchor, 4>& edges, int key = kWholeArea);  // left, top, right, bottom
    // It keeps its size. From the far side it is the right or the lower edge that has the distance.
    void SetAnchor(Anchor horizontal, Anchor vertical, int key = kWholeArea);
    void PlaceIn(int key, const TVLRect& place);                                // counted from the top left corner
    void SetStretchAnchors(int key = kWholeArea, const TVLRect& offsets = {});  // each edge from its own side
    const TVLRect& Bounds() const { return bounds; }
    // All that it draws, where a layout handler has said that this is more than its bounds.
    TVLRect GetDrawRect() const { return drawRect.IsEmpty() ? bounds : drawRect; }
    void SetDrawRect(const TVLRect& place) { Change(drawRect, place); }
    void Layout();  // follows its rectangle, and whatever its handler knows of

    // ---- Look
    void SetNormalImage(ImageRef image);    // an element without a size takes that of the picture
    void SetRolloverImage(ImageRef image);  // shown while it is on or under the pointer
    void SetTiled(bool on);
    void SetColor(uint32_t argb);  // without pictures
    void SetOpacity(float share);
    void SetState(bool on);
    bool IsOn() const { return isOn; }
    void SetEnabled(bool on);  // off: greyed, and presses do nothing
    bool IsEnabled() const { return isEnabled; }
    // Visible is the element's own matter, hidden that of its group.
    void SetVisible(bool on);
    void SetHidden(bool on);
    bool IsShown() const { return isVisible && !isHidden; }
    void SetDrawHandler(ElementHandler handler);
    virtual void Draw(const ElementCanvas& canvas) const;
    void Invalidate() const;

    // ---- Mouse
    virtual bool IsHit(TVLPoint point) const;
    virtual int32_t GetCursorAt(TVLPoint) const { return isEnabled ? cursor : 0; }
    // Follows a press until the button is released. True: it was a click. By default the way of a push button.
    virtual bool Track(const ElementClick& click);
    // Of the wheel, away from the user. False: there is nothing to scroll.
    virtual bool Scroll(int32_t notches) { return scrollsWith && scrollsWith->Scroll(notches); }
    void SetHovered(bool on);
    void SetPressed(bool on);

    std::function<void(const ElementClick&)> pressed;  // in place of the tracking: menus and drags of their own
    std::function<void(const ElementClick&)> clicked;  // without it the list's event handler hears of a click
    bool ignoresMouse = false;
    bool hitsPixels = false;  // only where its picture is not transparent
    int32_t cursor = 0;
    CInterfaceElement* scrollsWith = nullptr;

    // ---- Who it is
    virtual void ListNames(std::vector<ElementName>& names) const;
    int number = kNoNumber;
    int group = 0;
    int32_t command = 0;  // 0: none
    std::string caption;  // shown while the pointer rests on it

  protected:
    // Makes a change, and has the area before and after it drawn.
    template <typename Member, typename Value>
    void Change(Member& member, Value&& value) {
        if (member == value) return;
        Invalidate();
        member = std::forward<Value>(value);
        Invalidate();
    }
    const TVLImage* ShownImage() const;
    CElementList& List() const { return *list; }

    bool isOn = false, isEnabled = true, isHovered = false, isPressed = false;
    uint32_t color = 0;
    float opacity = 1;

  private:
    friend class CElementList;

    CElementList* list = nullptr;
    TVLRect bounds, drawRect;
    ElementHandler drawHandler;
    std::array<Anchor, 4> anchors;
    int anchorKey = 0;  // 0: not anchored
    bool isVisible = true, isHidden = false, isTiled = false;
    ImageRef normalImage, rolloverImage;
};
