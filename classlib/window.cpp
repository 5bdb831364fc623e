#include "classlib/window.h"

#include "classlib/application.h"
#include "classlib/controls.h"
#include "classlib/desktop.h"
#include "classlib/director.h"
#include "classlib/failure.h"
#include "classlib/text.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"

CWindow* WindowObject(WindowPtr window) {
    if (!window || window->windowKind != kClassLibraryWindow) return nullptr;
    return reinterpret_cast<CWindow*>(window->refCon);
}

CWindow::~CWindow() {
    if (gDesktop) gDesktop->RemoveWindow(this);
    while (!subviews.empty()) subviews.pop_back();  // their controls and texts live in the window
    if (macWindow) DisposeWindow(macWindow);
    ForceNextPrepare();
}

void CWindow::Init(int16_t resourceId, bool floats, CView*, CBureaucrat* chief) {
    SetNextWindowLayer(floats ? WindowLayer::Floating : WindowLayer::Document);
    WindowPtr made = GetNewCWindow(resourceId, nullptr, kInFront);
    if (!made) FailResError(nullptr);
    Adopt(made, floats, chief);
}

void CWindow::InitNew(const Rect& bounds, const Str255 title, int16_t definition, bool floats, bool goAway,
                      CBureaucrat* chief) {
    // Also an editor that is a regular window stands among the palettes: it would open under them.
    SetNextWindowLayer(modal ? WindowLayer::Modal : WindowLayer::Floating);
    WindowPtr made = NewCWindow(nullptr, &bounds, title, false, definition, kInFront, goAway, 0);
    if (!made) Failure(memFullErr, 0);
    Adopt(made, floats, chief);
}

void CWindow::Adopt(WindowPtr made, bool floats, CBureaucrat* chief) {
    macWindow = made;
    macWindow->windowKind = kClassLibraryWindow;
    SetWRefCon(macWindow, reinterpret_cast<intptr_t>(this));
    supervisor = chief;
    floating = floats;
    closeBox = macWindow->goAwayFlag;
    visible = macWindow->visible;
    if (gDesktop) gDesktop->AddWindow(this);
}

void CWindow::ReadView(const ViewItem& item) {
    item.GetShorts("limits", {&sizeLimits.left, &sizeLimits.top, &sizeLimits.right, &sizeLimits.bottom});
}

CDirector* CWindow::Director() const {
    return dynamic_cast<CDirector*>(supervisor);
}

LongRect CWindow::GetFrame() const {
    if (!macWindow) return {};
    const Rect& port = macWindow->portRect;
    return {0, 0, port.bottom - port.top, port.right - port.left};
}

Rect CWindow::GetBounds() const {
    GrafPtr old;
    GetPort(&old);
    SetPort(macWindow);
    SetOrigin(0, 0);
    Point corner;
    LocalToGlobal(&corner);
    SetPort(old);
    ForceNextPrepare();
    return ToRect(GetFrame().Moved(ToLong(corner)));
}

void CWindow::Show() {
    visible = true;
    ShowWindow(macWindow);
}

void CWindow::Hide() {
    if (!visible) return;
    visible = false;
    HideWindow(macWindow);
    if (gDesktop) gDesktop->WindowHidden(this);
    ForceNextPrepare();
}

void CWindow::Select() {
    gDesktop->SelectWindow(this);
}

void CWindow::Move(int32_t h, int32_t v) {
    MoveWindow(macWindow, ToShort(h), ToShort(v), false);
    ForceNextPrepare();
}

void CWindow::ChangeSize(int32_t width, int32_t height) {
    width = std::clamp<int32_t>(width, sizeLimits.left, std::max(sizeLimits.left, sizeLimits.right));
    height = std::clamp<int32_t>(height, sizeLimits.top, std::max(sizeLimits.top, sizeLimits.bottom));
    const LongRect old = GetFrame();
    const LongRect delta{0, 0, height - old.bottom, width - old.right};
    if (delta == LongRect{}) return;
    SizeWindow(macWindow, ToShort(width), ToShort(height), true);
    ForceNextPrepare();
    for (size_t i = 0; i < subviews.size(); ++i) subviews[i]->AdjustToEnclosure(delta);
}

void CWindow::SetBounds(const Rect& bounds) {
    Move(bounds.left, bounds.top);
    ChangeSize(bounds.right - bounds.left, bounds.bottom - bounds.top);
}

void CWindow::SetSizeLimits(const Rect& limits) {
    sizeLimits = limits;
    ChangeSize(GetFrame().right, GetFrame().bottom);
}

void CWindow::Drag(const EventRecord& event) {
    const Rect everywhere = (*GetGrayRgn())->rgnBBox;
    DragWindow(macWindow, event.where, &everywhere);
    ForceNextPrepare();
}

void CWindow::Grow(const EventRecord& event) {
    const int32_t size = GrowWindow(macWindow, event.where, &sizeLimits);
    if (size) ChangeSize(size & 0xFFFF, size >> 16);
}

Rect CWindow::ZoomedState() const {
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    const int16_t top = screen.top + GetMBarHeight() + 20;
    return {top, int16_t(screen.left + 4), int16_t(screen.bottom - 4), int16_t(screen.right - 4)};
}

bool CWindow::IsZoomed() const {
    return !EmptyRect(&zoomedBounds) && GetBounds() == zoomedBounds;
}

void CWindow::FillZoomedState() {
    SetBounds(ZoomedState());
    zoomedBounds = GetBounds();
}

void CWindow::Zoom(int16_t) {
    if (IsZoomed()) return SetBounds(userState);
    userState = GetBounds();
    FillZoomedState();
}

void CWindow::Close() {
    if (CDirector* director = Director())
        director->CloseWindow(this);
    else
        Hide();
}

void CWindow::SetTitle(const Str255 title) {
    SetWTitle(macWindow, title);
}

void CWindow::GetTitle(Str255 title) const {
    GetWTitle(macWindow, title);
}

void CWindow::Activate() {
    hilited = true;
    HiliteWindow(macWindow, true);
}

void CWindow::Deactivate() {
    hilited = false;
    HiliteWindow(macWindow, false);
}

void CWindow::Update() {
    if (held > 0) return;
    GrafPtr old;
    GetPort(&old);
    SetPort(macWindow);
    SetOrigin(0, 0);
    ForceNextPrepare();
    BeginUpdate(macWindow);
    AtEnd finish([&] {
        SetPort(macWindow);
        EndUpdate(macWindow);
        SetPort(old);
        ForceNextPrepare();
    });
    DrawAll(ToLong((*macWindow->visRgn)->rgnBBox));
}

void CWindow::DrawAll(const LongRect& area) {
    if (!visible || area.IsEmpty()) return;
    Prepare();
    DrawBackground(ToRect(area));
    for (size_t i = 0; i < subviews.size(); ++i) subviews[i]->DrawAll(area);
}

void CWindow::DrawBackground(const Rect& area) {
    EraseRect(&area);
}

void CWindow::HoldUpdates(bool on) {
    held += on ? 1 : -1;
}

void CWindow::DispatchClick(const EventRecord& event) {
    const Rect bounds = GetBounds();
    const LongPt where = ToLong(event.where) - LongPt{bounds.top, bounds.left};
    CView* hit = ViewAt(where, true);
    if (!hit || hit == this) {
        gLastViewHit = nullptr;
        if (wantsClicks) DoClick(ToPoint(where), event.modifiers, event.when);
        return;
    }
    static uint32_t lastTime = 0;
    static Point lastPlace;
    const bool again =
        hit == gLastViewHit && event.when - lastTime < GetDblTime() && hit->IsNearPoint(lastPlace, event.where);
    gClicks = again ? gClicks + 1 : 1;
    gLastViewHit = hit;
    lastTime = event.when;
    lastPlace = event.where;
    if (hit->canBeGopher) hit->BecomeGopher(true);
    hit->Prepare();
    hit->DoClick(ToPoint(hit->WindowToFrame(where)), event.modifiers, event.when);
}

void CWindow::DispatchCursor(Point global, RgnHandle region) {
    const Rect bounds = GetBounds();
    const LongPt where = ToLong(global) - LongPt{bounds.top, bounds.left};
    CView* under = ViewAt(where, false);
    if (!under) under = this;
    under->AdjustCursor(ToPoint(under->WindowToFrame(where)), region);
}

void CWindow::ChooseInGroup(int32_t group, CView* chosen) {
    const std::function<void(CView&)> tell = [&](CView& view) {
        auto* button = dynamic_cast<CPictureButton*>(&view);
        if (button && button != chosen && button->Group() == group) button->GroupChanged(chosen);
        for (const auto& inner : view.Subviews()) tell(*inner);
    };
    tell(*this);
}

void CWindow::CloseGaps() {
    constexpr int32_t kLargestGap = 12;
    if (madePlaces.empty()) {
        madeHeight = GetFrame().Height();
        for (const auto& view : subviews)
            if (auto* pane = dynamic_cast<CPane*>(view.get())) madePlaces.push_back({pane, pane->GetPlace()});
        std::ranges::stable_sort(madePlaces, {}, [](const MadePlace& made) { return made.place.v; });
    }
    int32_t bottom = kLargestGap, closed = 0;
    for (const auto& [pane, place] : madePlaces) {
        if (pane->IsShown() && pane->Height() > 0) {
            closed += std::max(place.v - bottom - kLargestGap, 0);
            bottom = std::max(bottom, place.v + pane->Height());
        }
        pane->Place(place.h, place.v - closed, false);
    }
    ChangeSize(GetFrame().Width(), madeHeight - closed);
    Refresh();
}

CView* CWindow::NextTabStop(const CBureaucrat* from, bool backwards) {
    struct Stop {
        LongPt place;
        CView* view;
    };
    constexpr int32_t kSameRow = 10;
    std::vector<Stop> stops;
    const std::function<void(CView&)> collect = [&](CView& view) {
        if (view.IsTabStop() && view.IsVisible() && view.IsActive()) {
            const LongRect frame = view.GetFrame();
            const LongPt corner = view.FrameToWindow(frame.TopLeft());
            stops.push_back({{corner.v + std::min(frame.Height(), 24) / 2, corner.h}, &view});
        }
        for (const auto& inner : view.Subviews()) collect(*inner);
    };
    collect(*this);
    if (stops.empty()) return nullptr;

    std::ranges::stable_sort(stops, {}, [](const Stop& stop) { return stop.place.v; });
    for (auto row = stops.begin(); row != stops.end();) {
        const auto end =
            std::find_if(row, stops.end(), [=](const Stop& stop) { return stop.place.v > row->place.v + kSameRow; });
        std::stable_sort(row, end, [](const Stop& a, const Stop& b) { return a.place.h < b.place.h; });
        row = end;
    }
    const auto now = std::ranges::find(stops, from, &Stop::view);
    if (now == stops.end()) return (backwards ? stops.back() : stops.front()).view;
    const size_t count = stops.size(), index = size_t(now - stops.begin());
    return stops[(index + (backwards ? count - 1 : 1)) % count].view;
}

void CWindow::TakeKeyboard(CView* stop) {
    if (!stop) return;
    stop->BecomeGopher(true);
    if (auto* text = dynamic_cast<CEditText*>(stop)) text->SelectAll();
}

void CWindow::TakeApart() {
    Hide();
    if (gDesktop) gDesktop->RemoveWindow(this);
    const std::function<void(CView&)> release = [&](CView& view) {
        if (gGopher == &view) gGopher = gApplication;
        view.supervisor = gApplication;
        for (const auto& inner : view.Subviews()) release(*inner);
    };
    release(*this);
}
