// Views: what stands in a window and answers clicks, keys and drawing. A pane is a view with a frame of its own.
//
// Coordinates. A pane draws in frame coordinates: (0, 0) is its corner, in a panorama the corner shows the scroll
// position. WindowOrigin is what the port's origin has to be for that: window point = frame point - origin.
#pragma once

#include <memory>
#include <vector>

#include "classlib/bureaucrat.h"

class CButtonGroup;
class CMouseTask;
class CPrinter;
class CWindow;
struct ViewItem;

class CView : public CBureaucrat {
  public:
    ~CView() override;

    // Makes a pane inside this one and initialises it; a failing Init takes it out again.
    template <typename T, typename... Arguments>
    T* Add(Arguments&&... arguments) {
        auto owned = std::make_unique<T>();
        T* view = owned.get();
        AddSubview(std::move(owned));
        try {
            view->Init(this, std::forward<Arguments>(arguments)...);
        } catch (...) {
            RemoveSubview(view);
            throw;
        }
        return view;
    }
    CView* AddSubview(std::unique_ptr<CView> view);
    std::unique_ptr<CView> RemoveSubview(CView* view);
    const std::vector<std::unique_ptr<CView>>& Subviews() const { return subviews; }

    // Searches deep; null when there is none.
    CView* FindItem(int32_t id);
    template <typename T>
    T* Find(int32_t id) {
        return dynamic_cast<T*>(FindItem(id));
    }

    virtual void Show();
    virtual void Hide();
    bool IsVisible() const;                   // only when all enclosures are
    bool IsShown() const { return visible; }  // itself
    virtual void Activate();
    virtual void Deactivate();
    bool IsActive() const;
    void SetWantsClicks(bool on) { wantsClicks = on; }
    void SetCanBeGopher(bool on) { canBeGopher = on; }
    virtual bool IsTabStop() const { return canBeGopher || tabStop; }
    bool ShowsKeyboard();  // whether it says that the keyboard is here
    void BecomeGopher(bool on) override;

    virtual LongRect GetFrame() const = 0;
    virtual LongPt FrameToWindow(LongPt frame) const = 0;
    LongPt WindowToFrame(LongPt window) const;
    LongRect VisibleFrame() const;  // the part that no enclosure cuts off, in frame coordinates

    // Makes the port ready for drawing in frame coordinates, clipped to what can be seen.
    virtual void Prepare();
    virtual RGBColor GroundColor() const;  // what erasing leaves
    virtual void Draw(const Rect& area) {}
    virtual void DrawAll(const LongRect& windowArea);
    void DrawNow();
    virtual void Refresh();
    void InvalRect(const LongRect& area);
    void Validate();

    virtual void DoClick(Point where, int16_t modifiers, uint32_t when) {}
    virtual bool DoWheel(int notches) { return false; }  // away from the user; false: left to the enclosure
    virtual void AdjustCursor(Point where, struct Region** region);
    virtual bool IsNearPoint(Point previous, Point now) const;  // close enough for a double click
    bool BecomesDrag(Point where);  // waits until the pressed mouse has left that place or is released
    virtual CView* ViewAt(LongPt windowPoint, bool forClick);

    virtual void AdjustToEnclosure(const LongRect& delta) {}
    CWindow* Window();

    CView* enclosure = nullptr;
    int32_t id = 0;

  protected:
    virtual LongRect ShownFrame() const { return GetFrame(); }  // what subviews are clipped to

    bool visible = true;
    bool active = true;
    bool wantsClicks = false;
    bool canBeGopher = false;  // by a click, too
    bool tabStop = false;      // only the Tab key brings the keyboard here
    std::vector<std::unique_ptr<CView>> subviews;

    friend class CWindow;
};

// Forgets which view the port is prepared for. Whoever changes port, origin or clip by hand calls it.
void ForceNextPrepare();
void ForgetPrepared(const CView* view);

extern int16_t gClicks;      // of the current mouse-down: 2 = double click
extern CView* gLastViewHit;  // null: the next click is a single one

enum SizingCode : int16_t {
    sizFIXEDLEFT,
    sizFIXEDRIGHT,
    sizFIXEDTOP,
    sizFIXEDBOTTOM,
    sizFIXEDSTICKY,
    sizELASTIC,
};

enum BorderEdges : int16_t { kLeftEdge = 1, kTopEdge = 2, kRightEdge = 4, kBottomEdge = 8, kAllEdges = 15 };

class CPaneBorder : public CObject {
  public:
    explicit CPaneBorder(int16_t edges = kAllEdges) : edges(edges) {}
    void Draw(const Rect& frame) const;

    int16_t edges;
};

class CPane : public CView {
  public:
    virtual void Init(CView* enclosure, CBureaucrat* supervisor, int32_t width, int32_t height, int32_t hPlace,
                      int32_t vPlace, int16_t hSizing, int16_t vSizing);
    virtual void ReadView(const ViewItem& item);  // what a view resource says of this pane

    LongRect GetFrame() const override;
    LongPt FrameToWindow(LongPt frame) const override;
    LongPt WindowOrigin() const;
    int32_t Width() const { return width; }
    int32_t Height() const { return height; }
    LongPt GetPlace() const { return place; }  // in the enclosure's frame

    void DrawAll(const LongRect& windowArea) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;  // Space clicks
    void SetBorder(std::unique_ptr<CPaneBorder> border);

    void Place(int32_t h, int32_t v, bool redraw);
    void ChangeSize(const LongRect& delta, bool redraw);  // added edge by edge
    virtual void ResizeFrame(const LongRect& delta);
    void AdjustToEnclosure(const LongRect& delta) override;
    bool SizingMove(const LongRect& delta, LongPt& move) const;
    bool SizingChange(const LongRect& delta, LongRect& change) const;
    virtual void EnclosureMoved() {}
    void FitToEnclosure(bool horizontal, bool vertical);

    // Follows the mouse while the button is down, with points pinned to the rectangle.
    virtual void TrackMouse(CMouseTask* task, Point start, const Rect& pin);

    virtual void PrintPage(int16_t page, int16_t pageWidth, int16_t pageHeight, CPrinter* printer);

  protected:
    virtual LongPt ScrollPosition() const { return {}; }
    virtual void MarkKeyboard();  // draws that it is here

    LongPt place;
    int32_t width = 0;
    int32_t height = 0;
    int16_t hSizing = sizFIXEDLEFT;
    int16_t vSizing = sizFIXEDTOP;
    std::unique_ptr<CPaneBorder> border;
};
