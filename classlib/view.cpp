#include "classlib/view.h"

#include "classlib/document.h"
#include "classlib/failure.h"
#include "classlib/view_loader.h"
#include "classlib/window.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/appearance.h"

namespace {

const CView* gPrepared = nullptr;

}  // namespace

int16_t gClicks = 0;
CView* gLastViewHit = nullptr;

void ForceNextPrepare() {
    gPrepared = nullptr;
}

void ForgetPrepared(const CView* view) {
    if (gPrepared == view) gPrepared = nullptr;
}

CView::~CView() {
    ForgetPrepared(this);
    if (gLastViewHit == this) gLastViewHit = nullptr;
    while (!subviews.empty()) subviews.pop_back();
}

CView* CView::AddSubview(std::unique_ptr<CView> view) {
    view->enclosure = this;
    subviews.push_back(std::move(view));
    return subviews.back().get();
}

std::unique_ptr<CView> CView::RemoveSubview(CView* view) {
    for (size_t i = 0; i < subviews.size(); ++i) {
        if (subviews[i].get() != view) continue;
        view->Refresh();
        std::unique_ptr<CView> removed = std::move(subviews[i]);
        subviews.erase(subviews.begin() + i);
        removed->enclosure = nullptr;
        ForceNextPrepare();
        return removed;
    }
    return nullptr;
}

CView* CView::FindItem(int32_t wanted) {
    for (const auto& view : subviews) {
        if (view->id == wanted) return view.get();
        if (CView* found = view->FindItem(wanted)) return found;
    }
    return nullptr;
}

void CView::Show() {
    if (visible) return;
    visible = true;
    Refresh();
}

void CView::Hide() {
    if (!visible) return;
    Refresh();
    visible = false;
    ForgetPrepared(this);
}

bool CView::IsVisible() const {
    for (const CView* view = this; view; view = view->enclosure)
        if (!view->visible) return false;
    return true;
}

void CView::Activate() {
    if (active) return;
    active = true;
    Refresh();
}

void CView::Deactivate() {
    if (!active) return;
    active = false;
    Refresh();
}

bool CView::IsActive() const {
    for (const CView* view = this; view; view = view->enclosure)
        if (!view->active) return false;
    return true;
}

LongPt CView::WindowToFrame(LongPt window) const {
    return window - FrameToWindow({});
}

LongRect CView::VisibleFrame() const {
    const LongPt inWindow = FrameToWindow({});
    LongRect seen = GetFrame().Moved(inWindow);
    for (const CView* around = enclosure; around && !seen.IsEmpty(); around = around->enclosure)
        seen = seen.Common(around->ShownFrame().Moved(around->FrameToWindow({})));
    return seen.IsEmpty() ? LongRect{} : seen.Moved(LongPt{} - inWindow);
}

CWindow* CView::Window() {
    for (CView* view = this; view; view = view->enclosure)
        if (auto* window = dynamic_cast<CWindow*>(view)) return window;
    return nullptr;
}

void CView::BecomeGopher(bool on) {
    CBureaucrat::BecomeGopher(on);
    if (ShowsKeyboard()) Window()->Refresh();  // also the default button may change
}

bool CView::ShowsKeyboard() {
    const CWindow* window = Window();
    return window && (tabStop || (canBeGopher && window->IsModal()));
}

void CView::Prepare() {
    CWindow* window = Window();
    if (!window || !window->MacWindow()) return;
    if (gPrepared == this) return;
    SetPort(window->MacWindow());
    const LongPt origin = LongPt{} - FrameToWindow({});
    SetOrigin(ToShort(origin.h), ToShort(origin.v));
    const Rect clip = ToRect(VisibleFrame());
    ClipRect(&clip);
    const RGBColor ground = GroundColor(), text = GetLookColor(LookColor::Text);
    RGBBackColor(&ground);
    RGBForeColor(&text);
    gPrepared = this;
}

RGBColor CView::GroundColor() const {
    return GetLookColor(LookColor::Panel);
}

void CView::DrawAll(const LongRect& windowArea) {
    if (!visible) return;
    const LongPt inWindow = FrameToWindow({});
    const LongRect area = windowArea.Moved(LongPt{} - inWindow).Common(VisibleFrame());
    if (area.IsEmpty()) return;
    Prepare();
    Draw(ToRect(area));
    // Drawing may add or remove panes.
    for (size_t i = 0; i < subviews.size(); ++i) subviews[i]->DrawAll(area.Moved(inWindow));
}

void CView::DrawNow() {
    if (!IsVisible()) return;
    DrawAll(VisibleFrame().Moved(FrameToWindow({})));
    Validate();
}

void CView::Refresh() {
    InvalRect(VisibleFrame());
}

void CView::InvalRect(const LongRect& area) {
    const LongRect seen = area.Common(VisibleFrame());
    if (seen.IsEmpty() || !IsVisible()) return;
    Prepare();
    const Rect changed = ToRect(seen);
    ::InvalRect(&changed);
}

void CView::Validate() {
    if (!IsVisible()) return;
    Prepare();
    const Rect valid = ToRect(VisibleFrame());
    ValidRect(&valid);
}

void CView::AdjustCursor(Point where, RgnHandle region) {
    InitCursor();
}

bool CView::IsNearPoint(Point previous, Point now) const {
    return std::abs(previous.h - now.h) <= 2 && std::abs(previous.v - now.v) <= 2;
}

bool CView::BecomesDrag(Point where) {
    Point now = where;
    while (IsNearPoint(where, now) && StillDown()) {
        Prepare();
        GetMouse(&now);
    }
    return !IsNearPoint(where, now);
}

// The last subview lies on top.
CView* CView::ViewAt(LongPt windowPoint, bool forClick) {
    if (!visible || (forClick && !active)) return nullptr;
    if (!VisibleFrame().Contains(WindowToFrame(windowPoint))) return nullptr;
    for (size_t i = subviews.size(); i-- > 0;)
        if (CView* hit = subviews[i]->ViewAt(windowPoint, forClick)) return hit;
    return forClick && !wantsClicks ? nullptr : this;
}

void CPaneBorder::Draw(const Rect& frame) const {
    PenNormal();
    const RGBColor lineColor = GetLookColor(LookColor::Line);
    RGBForeColor(&lineColor);
    const AtEnd restore([] {
        const RGBColor text = GetLookColor(LookColor::Text);
        RGBForeColor(&text);
    });
    const int16_t right = frame.right - 1, bottom = frame.bottom - 1;
    if (edges == kAllEdges) return FrameRect(&frame);
    const auto line = [](int16_t h1, int16_t v1, int16_t h2, int16_t v2) {
        MoveTo(h1, v1);
        LineTo(h2, v2);
    };
    if (edges & kLeftEdge) line(frame.left, frame.top, frame.left, bottom);
    if (edges & kTopEdge) line(frame.left, frame.top, right, frame.top);
    if (edges & kRightEdge) line(right, frame.top, right, bottom);
    if (edges & kBottomEdge) line(frame.left, bottom, right, bottom);
}

void CPane::Init(CView* enclosing, CBureaucrat* chief, int32_t w, int32_t h, int32_t hPlace, int32_t vPlace,
                 int16_t hSize, int16_t vSize) {
    enclosure = enclosing;
    supervisor = chief;
    AddDependent(chief);
    width = w;
    height = h;
    place = {vPlace, hPlace};
    hSizing = hSize;
    vSizing = vSize;
}

LongRect CPane::GetFrame() const {
    const LongPt scroll = ScrollPosition();
    return {scroll.v, scroll.h, scroll.v + height, scroll.h + width};
}

LongPt CPane::FrameToWindow(LongPt frame) const {
    const LongPt corner = enclosure ? enclosure->FrameToWindow(place) : place;
    return corner + frame - ScrollPosition();
}

LongPt CPane::WindowOrigin() const {
    return LongPt{} - FrameToWindow({});
}

void CPane::DrawAll(const LongRect& windowArea) {
    CView::DrawAll(windowArea);
    if (!visible) return;
    if (border) {
        Prepare();
        border->Draw(ToRect(GetFrame()));
    }
    if (gGopher != this || !ShowsKeyboard()) return;
    Prepare();
    MarkKeyboard();
}

void CPane::MarkKeyboard() {
    const Rect frame = ToRect(GetFrame());
    DrawKeyboardFrame(&frame);
}

void CPane::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    tabStop&& character == ' ' ? DoClick({}, 0, 0) : CView::DoKeyDown(character, keyCode, event);
}

void CPane::SetBorder(std::unique_ptr<CPaneBorder> newBorder) {
    border = std::move(newBorder);
    Refresh();
}

void CPane::Place(int32_t h, int32_t v, bool redraw) {
    if (place == LongPt{v, h}) return;
    if (redraw) Refresh();
    place = {v, h};
    ForceNextPrepare();
    if (redraw) Refresh();
}

void CPane::ChangeSize(const LongRect& delta, bool redraw) {
    if (delta == LongRect{}) return;
    if (redraw) Refresh();
    ResizeFrame(delta);
    ForceNextPrepare();
    for (size_t i = 0; i < subviews.size(); ++i) subviews[i]->AdjustToEnclosure(delta);
    if (redraw) Refresh();
}

void CPane::ResizeFrame(const LongRect& delta) {
    place = place + delta.TopLeft();
    width = std::max(0, width + delta.Width());
    height = std::max(0, height + delta.Height());
}

// The enclosure's corner is the origin of our place: when it moved, so did we. What is left is the growth.
bool CPane::SizingMove(const LongRect& delta, LongPt& move) const {
    move = {vSizing == sizFIXEDBOTTOM ? delta.Height() : 0, hSizing == sizFIXEDRIGHT ? delta.Width() : 0};
    return move != LongPt{};
}

bool CPane::SizingChange(const LongRect& delta, LongRect& change) const {
    change = {0, 0, vSizing == sizELASTIC ? delta.Height() : 0, hSizing == sizELASTIC ? delta.Width() : 0};
    return change != LongRect{};
}

void CPane::AdjustToEnclosure(const LongRect& delta) {
    LongPt move;
    LongRect change;
    const bool moves = SizingMove(delta, move), changes = SizingChange(delta, change);
    if (moves) Place(place.h + move.h, place.v + move.v, true);
    if (changes) ChangeSize(change, true);
    if (!moves && !changes) EnclosureMoved();
}

void CPane::FitToEnclosure(bool horizontal, bool vertical) {
    if (!enclosure) return;
    const LongRect inside = enclosure->GetFrame();
    const LongRect delta{vertical ? inside.top - place.v : 0, horizontal ? inside.left - place.h : 0,
                         vertical ? inside.bottom - place.v - height : 0,
                         horizontal ? inside.right - place.h - width : 0};
    ChangeSize(delta, true);
}

void CPane::TrackMouse(CMouseTask* task, Point start, const Rect& pin) {
    const auto pinned = [&pin](Point p) {
        return Point{std::clamp<int16_t>(p.v, pin.top, std::max<int16_t>(pin.top, pin.bottom)),
                     std::clamp<int16_t>(p.h, pin.left, std::max<int16_t>(pin.left, pin.right))};
    };
    Prepare();
    task->BeginTracking(start);
    Point previous = start;
    while (StillDown()) {
        Prepare();
        Point now;
        GetMouse(&now);
        now = pinned(now);
        if (now == previous) continue;
        task->KeepTracking(now, previous, start);
        previous = now;
    }
    Prepare();
    Point last;
    GetMouse(&last);
    task->EndTracking(pinned(last), previous, start);
}

void CPane::ReadView(const ViewItem& item) {
    if (const int32_t edges = item.GetNumber("border", 0)) SetBorder(std::make_unique<CPaneBorder>(ToShort(edges)));
}

void CPane::PrintPage(int16_t page, int16_t pageWidth, int16_t pageHeight, CPrinter* printer) {
    const LongRect frame = GetFrame();
    const LongRect part = printer ? printer->PageRect(page) : LongRect{0, 0, pageHeight, pageWidth};
    SetOrigin(ToShort(frame.left + part.left), ToShort(frame.top + part.top));
    const Rect shown =
        ToRect({frame.top + part.top, frame.left + part.left, frame.top + part.bottom, frame.left + part.right});
    ClipRect(&shown);
    Draw(shown);
    ForceNextPrepare();
}
