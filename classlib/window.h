// A window: the outermost view, over a window of the Toolbox. It belongs to its director.
#pragma once

#include "classlib/view.h"

struct EventRecord;
struct WindowRecord;
using WindowPtr = WindowRecord*;
class CDirector;
class CPane;

constexpr int16_t kClassLibraryWindow = 1001;  // the window kind; the object stands in the window's reference value

class CWindow : public CView {
  public:
    ~CWindow() override;

    // From a 'WIND' resource; the supervisor is the director.
    virtual void Init(int16_t resourceId, bool floating, CView* enclosure, CBureaucrat* supervisor);
    // From what a view resource says.
    void InitNew(const Rect& bounds, const Str255 title, int16_t definition, bool floating, bool closeBox,
                 CBureaucrat* supervisor);
    virtual void ReadView(const ViewItem& item);

    LongRect GetFrame() const override;
    LongPt FrameToWindow(LongPt frame) const override { return frame; }
    WindowPtr MacWindow() const { return macWindow; }
    CDirector* Director() const;

    void Show() override;
    void Hide() override;
    virtual void Select();
    virtual void Move(int32_t h, int32_t v);  // corner in global coordinates
    virtual void ChangeSize(int32_t width, int32_t height);
    void SetSizeLimits(const Rect& limits);  // left, top: least width and height; right, bottom: greatest
    Rect GetSizeLimits() const { return sizeLimits; }
    Rect GetBounds() const;  // content, global
    void SetBounds(const Rect& bounds);

    virtual void Drag(const EventRecord& event);
    virtual void Grow(const EventRecord& event);
    virtual void Zoom(int16_t part);
    bool IsZoomed() const;  // until it is moved or gets another size
    virtual void Close();

    void SetTitle(const Str255 title);
    void GetTitle(Str255 title) const;

    bool IsModal() const { return modal; }
    void SetModal(bool on) { modal = on; }  // before InitNew
    bool IsFloating() const { return floating; }
    bool TakesFirstClick() const { return firstClick || floating; }
    bool HasCloseBox() const { return closeBox; }
    bool IsHilited() const { return hilited; }

    void Activate() override;
    void Deactivate() override;

    virtual void Update();
    void DrawAll(const LongRect& area) override;
    virtual void DrawBackground(const Rect& area);
    void HoldUpdates(bool on);  // counts

    virtual void DispatchClick(const EventRecord& event);
    virtual void DispatchCursor(Point global, struct Region** region);

    CView* NextTabStop(const CBureaucrat* from, bool backwards);  // as one reads them, round; null without any
    void TakeKeyboard(CView* stop);                               // a text is selected

    // Hidden panes leave no hole: what stands below them moves up, and the window is so much shorter.
    void CloseGaps();

    // Members of the group but the chosen one are told.
    void ChooseInGroup(int32_t group, CView* chosen);

    // Off the screen and off the desktop at once; the object itself lives until the running event is done.
    void TakeApart();

  protected:
    virtual Rect ZoomedState() const;  // the screen as it is now
    void FillZoomedState();
    void Adopt(WindowPtr window, bool floats, CBureaucrat* chief);

    WindowPtr macWindow = nullptr;
    Rect sizeLimits{100, 100, 32000, 32000};
    Rect userState;     // before the last zoom
    Rect zoomedBounds;  // that it gave the window
    bool floating = false;
    bool modal = false;
    bool closeBox = false;
    bool firstClick = false;
    bool hilited = false;
    int16_t held = 0;

  private:
    struct MadePlace {
        CPane* pane;
        LongPt place;
    };
    std::vector<MadePlace> madePlaces;  // before any gap was closed
    int32_t madeHeight = 0;
};

// The object of a Toolbox window, null for any other kind.
CWindow* WindowObject(WindowPtr window);
