// Elements of the composited interface: pictures, texts and whatever draws itself into the image of its list.
//
// Places are in pixels of the list. Whatever changes an element also has its area drawn again.
#pragma once

#include <cstdint>
#include <string>

#include "tavex/base/vlcore/PublicAPI/interface_images.h"

class CElementList;

class CInterfaceElement {
  public:
    // The distance of a side of the element from the same side of the list's area.
    enum class Side { Near, Far };  // left or top; right or bottom
    struct Anchor {
        Side side = Side::Near;
        int32_t offset = 0;
    };

    virtual ~CInterfaceElement() = default;

    // ---- Place. An anchored element keeps its size.

    void SetBounds(const TVLRect& place);
    void SetAnchor(Anchor horizontal, Anchor vertical);
    const TVLRect& Bounds() const { return bounds; }
    virtual TVLRect GetDrawRect() const { return bounds; }

    // ---- Look

    void SetNormalImage(ImageRef image);    // an element without a size takes that of the picture
    void SetRolloverImage(ImageRef image);  // shown while it is on or under the pointer
    void SetTiled(bool on);
    void SetColor(uint32_t argb);  // without pictures
    void SetOpacity(float share);
    void SetState(bool on);
    bool IsOn() const { return isOn; }
    void SetVisible(bool on);
    bool IsVisible() const { return isVisible; }

    virtual void Draw(const TVLPixelMap& target, TVLPoint offset, TVLBlitter& blitter) const;

    // ---- Mouse

    virtual bool IsHit(TVLPoint point) const;
    virtual int32_t GetCursorAt(TVLPoint point) const { return 0; }
    void SetHovered(bool on);
    void SetPressed(bool on);

    bool ignoresMouse = false;
    bool hitsPixels = false;  // only where its picture is not transparent
    int32_t command = 0;      // sent for a click
    std::string caption;      // by which people and scripts know it

    void Invalidate() const;

  protected:
    // Makes a change, and has the area before and after it drawn.
    template <typename Member, typename Value>
    void Change(Member& member, Value&& value) {
        if (member == value) return;
        Invalidate();
        member = std::forward<Value>(value);
        Invalidate();
    }

    bool isOn = false, isVisible = true, isHovered = false, isPressed = false;
    uint32_t color = 0;
    float opacity = 1;

  private:
    friend class CElementList;
    void Layout();
    const TVLImage* ShownImage() const;

    CElementList* list = nullptr;
    TVLRect bounds;
    Anchor anchors[2];  // horizontal, vertical
    bool isAnchored = false, isTiled = false;
    ImageRef normalImage, rolloverImage;
};
