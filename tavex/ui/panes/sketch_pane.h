// Panes of the sketch designer's kind: one that shows a list of composited elements, one that shows a picture while it
// is painted, and the window around them.
#pragma once

#include <functional>

#include "classlib/panorama.h"
#include "classlib/window.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/ui/toolkit/element_list.h"
#include "tavex/ui/toolkit/images.h"

void RegisterSketchPanes();

// Elements have the coordinates of the pane's frame. The panes above it stay untouched when one of them changes.
class CVeskPane : public CPanorama {
  public:
    CVeskPane();

    CElementList elements;
    // The button was pressed and released on an element.
    std::function<void(CInterfaceElement& element, bool doubleClick)> clicked;

    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    void AdjustCursor(Point where, struct Region** region) override;
    void ResizeFrame(const LongRect& delta) override;

  private:
    void NoteCaptions();
};

// A shadow around another pane of the same window.
class CPictureFrameElement : public CInterfaceElement {
  public:
    explicit CPictureFrameElement(const CPane& framed);
    void Follow();  // the pane has another place now
    TVLRect GetDrawRect() const override { return shadow.GetOuterRect(Bounds()); }
    void Draw(const TVLPixelMap& target, TVLPoint offset, TVLBlitter& blitter) const override;

  private:
    const CPane& framed;
    CPictureSet shadow;
};

// Shows the pixels of its buffer as they are; those who paint there have it drawn. A larger picture is moved by
// dragging.
class CPixelBucketPane : public CPanorama {
  public:
    CPixelBucketPane() { wantsClicks = true; }

    bool SetPictureSize(int32_t width, int32_t height);  // false without memory; the middle is shown
    void SetPicture(const TVLPixelMap& picture);         // a copy
    const CGWorldBuffer& GetBuffer() const { return buffer; }

    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;

  private:
    CGWorldBuffer buffer;
};

class CVeskShellWindow : public CWindow {
  public:
    bool fillBackground = true;     // false: a pane covers all of it
    std::function<void()> resized;  // after its panes have followed

    void ChangeSize(int32_t width, int32_t height) override;
    void DrawBackground(const Rect& area) override;
};
