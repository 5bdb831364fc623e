// Panes of the sketch designer's kind: one that shows a list of composited elements, one that shows a picture while it
// is painted, and the window around them.
#pragma once

#include <functional>
#include <memory>

#include "classlib/panorama.h"
#include "classlib/window.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/ui/support/size_listeners.h"
#include "tavex/ui/toolkit/element_list.h"
#include "tavex/ui/toolkit/handlers.h"
#include "tavex/ui/toolkit/images.h"

void RegisterSketchPanes();

// Elements have the coordinates of the pane's frame. The panes above it stay untouched when one of them changes.
class CVeskPane : public CPanorama, public ElementHost {
  public:
    CVeskPane();
    ~CVeskPane() override;

    CElementList& GetElementList();
    int GetElementCount() const { return int(elements.Elements().size()); }
    void ReserveElements(int count) { elements.AddElements(count); }
    void DisposeElementList();  // before those go whom the elements call
    void SetEventHandler(CElementList::EventHandler handler) { elements.eventHandler = std::move(handler); }
    void SetDrawHandler(CElementList::DrawHandler handler) { elements.drawHandler = std::move(handler); }
    Point ToScreen(TVLPoint point);
    Rect ToScreen(const TVLRect& rect);

    // For windows without a frame: a bar across the top, by which they are moved and closed. The answer is its text.
    CTextElement& AddTitleBar(int titleNumber, int closeBoxNumber, std::function<void()> close);
    void DragWindow(TVLPoint start);
    std::function<void()> windowDragged;

    void CompositeDirty();  // shows what has changed, and nothing else
    // Of the event loop, for all such panes: after the pointer has been shown to the one that it is over.
    static void FinishTurn();

    bool TrackMove(TVLPoint& point) override;
    void StepWhileDown(const TVLRect& place, const std::function<void()>& step) override;
    bool EditNumber(const TVLRect& place, int32_t& number, int32_t least, int32_t greatest) override;

    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    bool DoWheel(int notches) override;
    bool IsNearPoint(Point previous, Point now) const override;
    void AdjustCursor(Point where, struct Region** region) override;
    void ResizeFrame(const LongRect& delta) override;

    // After a change of size the pane is brought back between them. It may cover the largest screens.
    struct SizeLimits {
        int32_t least = 0, greatest = 8192;
    };
    SizeLimits widthLimits, heightLimits;

  private:
    void ApplySizeLimits();
    void NoteNames();

    CElementList elements{this};
    std::vector<ElementName> notedNames;
    bool hasPointer = false;  // in this turn
};

// The pictures of a shadow, and the pane that they follow.
struct CPictureSetHolder {
    void Load() { pictures.Load(); }
    TVLRect PaneBounds() const;

    const CPane& pane;
    CPictureSet pictures = {};
};

// Makes an element the shadow around another pane of its window. After a change of the pane it is laid out again.
ElementHandler PictureFrameDrawHandler(const CPane& framed);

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

// Takes over the changes of a shell window's size. One that is attached also keeps the window within the program's own
// when that gets smaller.
class CWindowSizeDelegate : public CSizeListener {
  public:
    virtual ~CWindowSizeDelegate();
    void Attach(CSizeListenerOwner* newOwner);              // which lives longer
    virtual void ApplySize(int32_t width, int32_t height);  // as a plain window does
    void ProgramResized() override;

  private:
    friend class CVeskShellWindow;
    CWindow* served = nullptr;
    CSizeListenerOwner* owner = nullptr;
};

class CVeskShellWindow : public CWindow {
  public:
    void SetSizeDelegate(std::unique_ptr<CWindowSizeDelegate> delegate);  // null: none
    bool fillBackground = true;                                           // false: a pane covers all of it

    void ChangeSize(int32_t width, int32_t height) override;
    void DrawBackground(const Rect& area) override;

  private:
    std::unique_ptr<CWindowSizeDelegate> sizeDelegate;
};
