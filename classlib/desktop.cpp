#include "classlib/desktop.h"

#include "classlib/application.h"
#include "classlib/director.h"
#include "macshim/toolbox.h"

CDesktop* gDesktop = nullptr;
CDecorator* gDecorator = nullptr;

namespace {

Rect Screen() {
    Rect screen = (*GetGrayRgn())->rgnBBox;
    screen.top = std::max<int16_t>(screen.top, GetMBarHeight());
    return screen;
}

bool TakesKeys(const CDirector* director) {
    for (const CBureaucrat* each = gGopher; each; each = each->supervisor)
        if (each == director) return true;
    return false;
}

}  // namespace

CDesktop::~CDesktop() {
    if (gDesktop == this) gDesktop = nullptr;
}

void CDesktop::AddWindow(CWindow* window) {
    std::vector<CWindow*>& list = window->IsFloating() ? floatingWindows : regularWindows;
    list.insert(list.begin(), window);
}

void CDesktop::RemoveWindow(CWindow* window) {
    std::erase(regularWindows, window);
    std::erase(floatingWindows, window);
    if (currentRegular == window) currentRegular = nullptr;
    if (currentFloating == window) currentFloating = nullptr;
}

// Whoever is in front now takes over, also the keys of a floating window.
void CDesktop::WindowHidden(CWindow* window) {
    if (currentFloating == window) currentFloating = nullptr;
    if (window->IsFloating() && TakesKeys(window->Director())) {
        CDirector* next = currentRegular ? currentRegular->Director() : nullptr;
        if (next) (next->firstReceiver ? next->firstReceiver : next)->BecomeGopher(true);
    }
    if (currentRegular != window) return;
    if (CDirector* director = window->Director()) director->Deactivate();
    currentRegular = nullptr;
    if (CWindow* next = FrontRegularWindow()) SelectWindow(next);
}

CWindow* CDesktop::FrontRegularWindow() const {
    for (CWindow* window : regularWindows)
        if (window->IsVisible()) return window;
    return nullptr;
}

void CDesktop::KeepOnScreen(CWindow* window) const {
    const Rect screen = Screen();
    const LongRect wanted = window->GetFrame();
    const int32_t across = screen.right - screen.left, down = screen.bottom - screen.top;
    if (wanted.Width() > across || wanted.Height() > down)
        window->ChangeSize(std::min(wanted.Width(), across), std::min(wanted.Height(), down));
    const LongRect size = window->GetFrame();
    const Rect bounds = window->GetBounds();
    window->Move(std::max<int32_t>(std::min<int32_t>(bounds.left, screen.right - size.Width()), screen.left),
                 std::max<int32_t>(std::min<int32_t>(bounds.top, screen.bottom - size.Height()), screen.top));
}

void CDesktop::KeepPalettesOnScreen() const {
    for (CWindow* window : floatingWindows)
        if (window->IsVisible()) KeepOnScreen(window);
}

bool CDesktop::FrontWindowIsModal() const {
    return currentRegular && currentRegular->IsModal() && currentRegular->MacWindow() == FrontWindow();
}

bool CDesktop::IsFront(const CWindow* window) const {
    return window->MacWindow() == FrontWindow();
}

void CDesktop::DispatchClick(const EventRecord& event) {
    WindowPtr under = nullptr;
    const int16_t part = FindWindow(event.where, &under);
    CWindow* window = WindowObject(under);
    if (!window) return;
    switch (part) {
        case inContent:
            if (!window->IsHilited()) {
                SelectWindow(window);
                if (!window->TakesFirstClick()) return;
            }
            return window->DispatchClick(event);
        case inDrag: SelectWindow(window); return window->Drag(event);
        case inGrow: return window->Grow(event);
        case inGoAway:
            if (TrackGoAway(under, event.where)) window->Close();
            return;
        case inZoomIn:
        case inZoomOut:
            if (TrackBox(under, event.where, part)) window->Zoom(part);
            return;
        default: return;
    }
}

// Floating windows stay above regular ones; the regular one that was current gives way.
void CDesktop::SelectWindow(CWindow* window) {
    std::vector<CWindow*>& list = window->IsFloating() ? floatingWindows : regularWindows;
    std::erase(list, window);
    list.insert(list.begin(), window);
    BringToFront(window->MacWindow());

    CWindow*& current = window->IsFloating() ? currentFloating : currentRegular;
    if (current == window) return window->Activate();
    if (current) current->Deactivate();
    if (current && !window->IsFloating())
        if (CDirector* before = current->Director()) before->Deactivate();
    current = window;
    window->Activate();
    if (CDirector* director = window->Director()) director->Activate();
}

void CDesktop::DispatchCursor(Point global, RgnHandle region) {
    WindowPtr under = nullptr;
    FindWindow(global, &under);
    if (CWindow* window = WindowObject(under))
        window->DispatchCursor(global, region);
    else
        InitCursor();
}

void CDecorator::CenterWindow(CWindow* window) {
    const Rect screen = Screen();
    const LongRect size = window->GetFrame();
    window->Move(screen.left + (screen.right - screen.left - size.right) / 2,
                 screen.top + (screen.bottom - screen.top - size.bottom) / 3);
    gDesktop->KeepOnScreen(window);
}

// At the right or left edge of the room, as low as it goes, at its top, or right above another window. What it should
// leave free are the palettes and editors that are open, and what the document shows in the middle, above all a head.
// Where one just like it stands already, it comes a step nearer to the middle.
void CDecorator::PlaceNewWindow(CWindow* window) {
    constexpr int32_t kStep = 20, kTitleAndGap = 22;
    const LongRect area = ToLong(EmptyRect(&room) ? Screen() : room), size = window->GetFrame();
    const int32_t middle = (area.left + area.right) / 2, tenth = area.Width() / 10;
    const int32_t bottom = std::max(area.bottom - size.Height(), area.top), right = area.right - size.Width();
    const LongRect figure = {area.top, middle - tenth, area.bottom, middle + tenth};

    std::vector<LongRect> others = {figure, {area.top, figure.left, area.top + area.Height() / 3, figure.right}};
    std::vector<int32_t> rows = {bottom, area.top};
    for (const CWindow* other : gDesktop->floatingWindows) {
        if (other == window || !other->IsVisible()) continue;
        others.push_back(ToLong(other->GetBounds()));
        const int32_t above = others.back().top - kTitleAndGap - size.Height();
        if (above > area.top && above < bottom) rows.push_back(above);
    }

    const auto hiddenAt = [&](LongPt corner) {
        int64_t hidden = 0;
        for (const LongRect& other : others) {
            const LongRect common = size.Moved(corner).Common(other);
            hidden += int64_t(common.Width()) * common.Height();
        }
        return hidden;
    };
    LongPt best{bottom, right};
    for (const int32_t column : {right, std::min(area.left, right)})
        for (const int32_t row : rows)
            if (hiddenAt({row, column}) < hiddenAt(best)) best = {row, column};

    const LongPt step{best.v > area.top ? -kStep : kStep, best.h > area.left ? -kStep : kStep};
    const auto isTaken = [&](const LongRect& other) { return other.TopLeft() == best; };
    while (std::any_of(others.begin() + 2, others.end(), isTaken)) best = {best.v + step.v, best.h + step.h};
    window->Move(best.h, best.v);
    gDesktop->KeepOnScreen(window);
}

Point CDecorator::PositionDialog(ResType type, int16_t id) {
    Handle resource = GetResource(type, id);
    if (!resource || GetHandleSize(resource) < Size(sizeof(Rect))) return {};
    LoadResource(resource);
    Rect bounds;
    memcpy(&bounds, *resource, sizeof bounds);
    const Rect screen = Screen();
    const int16_t width = bounds.right - bounds.left, height = bounds.bottom - bounds.top;
    const Point corner{int16_t(screen.top + (screen.bottom - screen.top - height) / 3),
                       int16_t(screen.left + (screen.right - screen.left - width) / 2)};
    bounds = {corner.v, corner.h, int16_t(corner.v + height), int16_t(corner.h + width)};
    memcpy(*resource, &bounds, sizeof bounds);
    return corner;
}
