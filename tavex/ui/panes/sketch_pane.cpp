#include "tavex/ui/panes/sketch_pane.h"

#include "classlib/desktop.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/ui.h"
#include "platform/ui/script.h"
#include "tavex/ui/panes/inplace_number_editors.h"
#include "tavex/ui/support/port_keeper.h"
#include "tavex/ui/toolkit/strings.h"

namespace {

std::vector<CVeskPane*> panes;

TVLPoint ToElements(Point where) {
    return {where.h, where.v};
}

}  // namespace

void RegisterSketchPanes() {
    AttachFactory<CVeskPane>("CVeskPane");
    AttachFactory<CPixelBucketPane>("CPixelBucketPane");
    AttachFactory<CVeskShellWindow>("CVeskShellWindow");
}

// ---- Elements ----

CVeskPane::CVeskPane() {
    wantsClicks = true;
    panes.push_back(this);
}

CVeskPane::~CVeskPane() {
    std::erase(panes, this);
}

CElementList& CVeskPane::GetElementList() {
    elements.SetNamedRect({0, 0, width, height});
    return elements;
}

void CVeskPane::DisposeElementList() {
    elements.Clear();
}

Point CVeskPane::ToScreen(TVLPoint point) {
    const Rect window = Window()->GetBounds();
    return ToPoint(FrameToWindow({point.y, point.x}) + LongPt{window.top, window.left});
}

Rect CVeskPane::ToScreen(const TVLRect& rect) {
    const Point first = ToScreen(rect.TopLeft()), last = ToScreen(rect.BottomRight());
    return {first.v, first.h, last.v, last.h};
}

CTextElement& CVeskPane::AddTitleBar(int titleNumber, int closeBoxNumber, std::function<void()> close) {
    using enum CInterfaceElement::Side;
    constexpr int32_t kHeight = look::kTitleHeight;
    constexpr int16_t kCloseText = 26;
    auto& bar = GetElementList().Add();
    bar.SetAnchors({{{Near, 0}, {Near, 0}, {Far, 0}, {Near, kHeight}}});
    bar.SetColor(Argb(look::kActiveTitle));

    auto& title =
        elements.Add<CTextElement>(TextStyle{look::kTextOnAccent, look::Align::Left, look::TextSize::Small, true});
    title.number = titleNumber;
    title.SetAnchors({{{Near, 8}, {Near, 0}, {Far, -2 * kHeight}, {Near, kHeight}}});
    title.pressed = bar.pressed = [this](const ElementClick& click) { DragWindow(click.point); };

    auto& box = elements.Add<CButtonElement>(kCloseBoxPicture);
    box.number = closeBoxNumber;
    box.caption = InterfaceText(kCloseText);
    box.SetAnchors({{{Far, -kHeight - 2}, {Near, 0}, {Far, -2}, {Near, kHeight}}});
    box.clicked = [close = std::move(close)](const ElementClick&) { close(); };
    return title;
}

void CVeskPane::DragWindow(TVLPoint start) {
    Window()->Drag({.what = mouseDown, .where = ToScreen(start)});
    gDesktop->KeepOnScreen(Window());
    if (windowDragged) windowDragged();
}

void CVeskPane::ResizeFrame(const LongRect& delta) {
    CPanorama::ResizeFrame(delta);
    ApplySizeLimits();
    GetElementList();
}

void CVeskPane::ApplySizeLimits() {
    const int32_t across = std::clamp(width, widthLimits.least, widthLimits.greatest) - width;
    const int32_t down = std::clamp(height, heightLimits.least, heightLimits.greatest) - height;
    if (across || down) CPanorama::ResizeFrame({0, 0, down, across});
}

void CVeskPane::Draw(const Rect& area) {
    GetElementList().PaintRect({area.left, area.top, area.right, area.bottom}, Argb(look::kPanel));
    NoteNames();
}

// One by one: a window draws the rectangle around all that it has to.
void CVeskPane::CompositeDirty() {
    for (TVLRect dirty; elements.NextDirtyRect(&dirty);) {
        if (!enclosure || !IsVisible()) continue;
        const PortKeeper port;
        InvalRect({dirty.top, dirty.left, dirty.bottom, dirty.right});
        Window()->Update();
    }
}

void CVeskPane::FinishTurn() {
    for (CVeskPane* pane : panes)
        if (!std::exchange(pane->hasPointer, false)) pane->elements.TrackHover(nullptr);
    // What one says about the pointer may have ended what the one under it has said.
    for (CVeskPane* pane : panes) {
        const CInterfaceElement* hovered = pane->elements.Hovered();
        if (hovered && pane->elements.showCaption) pane->elements.showCaption(hovered->caption);
    }
    for (CVeskPane* pane : panes) pane->CompositeDirty();
}

// Scripts press elements by them.
void CVeskPane::NoteNames() {
    if (!host::IsScriptGiven()) return;
    const host::HWND window = MSH_GethWnd(Window()->MacWindow());
    for (const ElementName& name : notedNames) host::HostForgetText(window, name.text);
    notedNames = elements.Names();
    for (const auto& [text, place] : notedNames) {
        const LongPt corner = FrameToWindow({place.top, place.left});
        host::HostNoteText(window, text, {corner.h, corner.v, corner.h + place.Width(), corner.v + place.Height()});
    }
}

bool CVeskPane::TrackMove(TVLPoint& point) {
    CompositeDirty();
    for (const TVLPoint before = point;;) {
        if (!StillDown()) return false;
        Prepare();
        Point where;
        GetMouse(&where);
        point = ToElements(where);
        if (point != before) return true;
    }
}

void CVeskPane::StepWhileDown(const TVLRect& place, const std::function<void()>& step) {
    constexpr uint32_t kFirstWait = 20, kNextWait = 3;  // ticks
    uint32_t next = TickCount(), wait = kFirstWait;
    do {
        Prepare();
        Point now;
        GetMouse(&now);
        if (TickCount() < next || !place.Contains(ToElements(now))) continue;
        step();
        CompositeDirty();
        next = TickCount() + std::exchange(wait, kNextWait);
    } while (StillDown());
}

bool CVeskPane::EditNumber(const TVLRect& place, int32_t& number, int32_t least, int32_t greatest) {
    return EditInPlace(ToScreen(place), number, least, greatest);
}

bool CVeskPane::IsNearPoint(Point previous, Point now) const {
    constexpr int kNear = 2;
    return std::abs(previous.h - now.h) <= kNear && std::abs(previous.v - now.v) <= kNear;
}

void CVeskPane::DoClick(Point where, int16_t modifiers, uint32_t) {
    const bool doubleClick = gClicks > 1;
    if (doubleClick) gClicks = 0;
    elements.SendEvent({ToElements(where), modifiers, doubleClick});
}

bool CVeskPane::DoWheel(int notches) {
    CInterfaceElement* const element = elements.Hovered();
    if (!element || !element->Scroll(notches)) return false;
    CompositeDirty();
    return true;
}

void CVeskPane::AdjustCursor(Point where, Region**) {
    if (gDesktop->FrontWindowIsModal() && gDesktop->currentRegular != Window()) return InitCursor();
    const TVLPoint point = ToElements(where);
    hasPointer = true;
    elements.TrackHover(&point);
    const CInterfaceElement* element = elements.Hovered();
    SetInterfaceCursor(element ? element->GetCursorAt(point) : 0);
}

TVLRect CPictureSetHolder::PaneBounds() const {
    const LongPt place = pane.GetPlace();
    return {place.h, place.v, place.h + pane.Width(), place.v + pane.Height()};
}

ElementHandler PictureFrameDrawHandler(const CPane& framed) {
    const auto shadow = std::make_shared<CPictureSetHolder>(framed);
    shadow->Load();
    return [shadow](CInterfaceElement& element, const ElementMessage& message) {
        if (message.kind == ElementMessage::Kind::Draw) {
            shadow->pictures.DrawAround(*message.canvas, element.Bounds());
        } else {
            element.SetBounds(shadow->PaneBounds());
            element.SetDrawRect(shadow->pictures.GetOuterRect(element.Bounds()));
        }
        return true;
    };
}

// ---- The picture ----

bool CPixelBucketPane::SetPictureSize(int32_t pictureWidth, int32_t pictureHeight) {
    if (buffer.Width() == pictureWidth && buffer.Height() == pictureHeight) return true;
    const bool isMade = buffer.IsValid() ? buffer.Resize(pictureWidth, pictureHeight)
                                         : buffer.Create(pictureWidth, pictureHeight, CGWorldBuffer::kScreenDepth);
    if (!isMade) return false;
    SetBounds({0, 0, pictureHeight, pictureWidth});
    ScrollTo({(pictureHeight - height) / 2, (pictureWidth - width) / 2}, false);
    Refresh();
    return true;
}

void CPixelBucketPane::SetPicture(const TVLPixelMap& picture) {
    if (buffer.IsValid()) TVLBlitter().Blit(*buffer.LockPixelMap(), nullptr, picture, nullptr, true, false);
    Refresh();
}

void CPixelBucketPane::Draw(const Rect& area) {
    const Rect picture = {0, 0, int16_t(buffer.Height()), int16_t(buffer.Width())};
    Rect shown;
    if (!buffer.IsValid() || !SectRect(&area, &picture, &shown)) return;
    const RGBColor black = {}, white = {0xFFFF, 0xFFFF, 0xFFFF};
    PenNormal();
    RGBForeColor(&black);
    RGBBackColor(&white);
    buffer.CopyToPort(shown, shown);
}

void CPixelBucketPane::DoClick(Point where, int16_t, uint32_t) {
    Point last = where;
    while (StillDown()) {
        Prepare();
        Point now;
        GetMouse(&now);  // in the picture: the point that is held stays under the pointer
        if (now == last) continue;
        Scroll(where.h - now.h, where.v - now.v, true);
        Window()->Update();
        Prepare();
        GetMouse(&last);
    }
}

// ---- The window ----

CWindowSizeDelegate::~CWindowSizeDelegate() {
    Attach(nullptr);
}

void CWindowSizeDelegate::Attach(CSizeListenerOwner* newOwner) {
    if (owner) owner->RemoveSizeListener(this);
    owner = newOwner;
    if (owner) owner->AddSizeListener(this);
}

void CWindowSizeDelegate::ApplySize(int32_t width, int32_t height) {
    served->CWindow::ChangeSize(width, height);
}

void CWindowSizeDelegate::ProgramResized() {
    if (!served) return;
    const Rect screen = (*GetGrayRgn())->rgnBBox, place = served->GetBounds();
    const int32_t highest = 2 * GetMBarHeight();  // its title stands between it and the menus
    served->ChangeSize(std::min<int32_t>(served->GetFrame().Width(), screen.right),
                       std::min<int32_t>(served->GetFrame().Height(), screen.bottom - highest));
    const int32_t farthest = screen.right - served->GetFrame().Width(),
                  lowest = screen.bottom - served->GetFrame().Height();
    served->Move(std::max(std::min<int32_t>(place.left, farthest), 0),
                 std::max(std::min<int32_t>(place.top, lowest), highest));
}

void CVeskShellWindow::SetSizeDelegate(std::unique_ptr<CWindowSizeDelegate> delegate) {
    sizeDelegate = std::move(delegate);
    if (sizeDelegate) sizeDelegate->served = this;
}

void CVeskShellWindow::ChangeSize(int32_t newWidth, int32_t newHeight) {
    if (sizeDelegate) return sizeDelegate->ApplySize(newWidth, newHeight);
    CWindow::ChangeSize(newWidth, newHeight);
}

void CVeskShellWindow::DrawBackground(const Rect& area) {
    if (fillBackground) CWindow::DrawBackground(area);
}
