// The pane of the document's window that shows the scene. A click chooses what lies under it and starts the drag of the
// current tool; with Option or the space bar held it moves the camera instead, whatever the tool.
#pragma once

#include "classlib/panorama.h"
#include "tavex/scene/object_ref.h"

class CGWorldBuffer;
class CUniverse;
class TUIDoc;
class actor;
struct InterfaceEvent;

class TUIPane : public CPanorama {
  public:
    void Init(CView* enclosure, CBureaucrat* supervisor, int32_t width, int32_t height, int32_t hPlace, int32_t vPlace,
              int16_t hSizing, int16_t vSizing) override;

    // Of the whole view. It fills its window and grows and shrinks with it, unless it was asked to be larger: then the
    // window shows a part, and points and areas still count from the corner of the whole.
    void SetViewSize(int32_t width, int32_t height);
    int32_t ViewWidth() const { return bounds.Width(); }
    int32_t ViewHeight() const { return bounds.Height(); }
    Rect ViewBounds() const { return ToRect(bounds); }
    void ResizeFrame(const LongRect& delta) override;
    // A finished image keeps its size when the view gets another: it stands in the middle, smaller if it has to be.
    Rect PlaceOf(const CGWorldBuffer& picture) const;

    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    bool IsNearPoint(Point previous, Point now) const override;
    void TrackMouse(CMouseTask* task, Point start, const Rect& pin) override;
    void AdjustCursor(Point where, struct Region** region) override;

    // The body part or object to act on under a point; with allowRing a click on the ring around the current figure
    // takes the whole figure.
    actor* PickActor(Point where, bool allowRing);

    // Drags the scene's current camera with a task, as one step of undo. The current actor stays the one it was.
    void TrackCurrentCamera(CMouseTask* task, Point start);

    // True while a redraw only shows or hides the highlight of a whole figure. Any other redraw ends the highlight.
    bool IsHighlightRedraw();

    // Marks the part under the pointer in the picture that is being drawn.
    void DrawHover();
    // Of the composited interface. The ring is seen while it is under the pointer, and while the figure is chosen.
    void DrawFigureRing();
    void DrawHandles();   // of the joint that is edited and of the current curve
    void PaintOverlay();  // the pane is prepared
    void EndHoverOutside(const InterfaceEvent& pointer);
    ObjectRef<actor> hoverActor;
    // For drags that begin outside of the view: the task gets each step as if it began in the view's middle, and the
    // pointer comes back when it has reached the edge of the screen.
    bool warpDrag = false;

  private:
    TUIDoc* Document() const;
    bool ClickHandles(Point where, int16_t modifiers, uint32_t when);
    void ToggleDynamicsLock(Point where);
    void FollowClickedObject(Point where);
    void DragWithTool(Point where, bool changeMode);
    void DragFromOverlay(Point where, bool changeMode);
    bool ShowCursorAt(Point where);
    void ShowHover(actor* object);
    void EndHover();

    Point hoverPlace;
    bool highlightRedraw = false;
    bool hasPicture = false;  // the document's drawing buffer holds a picture of the scene
};

// Holds the view. Only the classic interface has scroll bars around it.
class TUIScrollPane : public CScrollPane {
  public:
    void ShowBars(bool on);
};

// The current actor when the last click in the view began.
extern ObjectRef<actor> gClickStartActor;

bool HasPerspective(const CUniverse& scene);  // its current camera has
