// The Window Manager: the list of windows decides about order and activation, the host's windows follow it.
#include "macshim/resources/resource_manager.h"
#include "macshim/toolboxui/internal.h"
#include "macshim/utilities/trap_patches.h"
#include "platform/ui/script.h"

namespace {

std::optional<WindowLayer> nextLayer;

WindowPtr& Head() {
    return *toolboxGlobals.WindowList;
}

host::HWND HostWindow(const WindowRecord* window) {
    return window && window->dataHandle ? (*window->dataHandle)->window : nullptr;
}

// ---- Forms --------------------------------------------------------------------------------------------------------

struct HostForm {
    uint32_t style = 0, exStyle = 0;
};

HostForm FormOf(int16_t procID, bool closes, WindowLayer layer) {
    using namespace host;
    HostForm form;
    const uint32_t box = closes ? uint32_t(WS_SYSMENU) : 0;
    switch (procID) {
        case documentProc: form.style = WS_CAPTION | WS_THICKFRAME | box; break;
        case zoomDocProc: form.style = WS_CAPTION | WS_THICKFRAME | WS_MAXIMIZEBOX | box; break;
        case noGrowDocProc: form.style = WS_CAPTION | box; break;
        case zoomNoGrow: form.style = WS_CAPTION | WS_MAXIMIZEBOX | box; break;
        case dBoxProc: form.style = WS_DLGFRAME; break;
        case movableDBoxProc: form.style = WS_CAPTION | box; break;
        case kPaletteProc: form = {WS_CAPTION | box, WS_EX_TOOLWINDOW}; break;
        default: form.style = WS_BORDER; break;
    }
    if (layer == WindowLayer::Back) form.style = 0;  // it is the ground that the others stand on
    if (layer == WindowLayer::Floating) form.style |= kFloatingWindowStyle;
    form.style |= layer <= WindowLayer::Document ? WS_CHILD | WS_CLIPSIBLINGS : WS_POPUP | WS_CLIPSIBLINGS;
    return form;
}

// The frame around a content rectangle, moved so that the window can always be taken hold of.
host::RECT FrameAround(const Rect& content, const HostForm& form) {
    host::RECT frame = ToRECT(content);
    host::AdjustWindowRectEx(&frame, form.style, false, form.exStyle);
    if ((form.style & host::WS_CAPTION) != host::WS_CAPTION) return frame;
    constexpr int kHold = 20;
    host::RECT screen;
    host::SystemParametersInfoA(host::SPI_GETWORKAREA, 0, &screen, 0);
    const int left = std::clamp(frame.left, screen.left + kHold - (frame.right - frame.left), screen.right - kHold);
    const int top = std::clamp<int>(frame.top, GetMBarHeight(), std::max<int>(GetMBarHeight(), screen.bottom - kHold));
    return {left, top, left + frame.right - frame.left, top + frame.bottom - frame.top};
}

HostForm FormOf(const WindowRecord& window) {
    return FormOf(window.procID, window.goAwayFlag, window.layer);
}

void PlaceOnScreen(WindowPtr window, const Rect& content) {
    const host::HWND hostWindow = HostWindow(window);
    const host::RECT frame = FrameAround(content, FormOf(*window));
    host::POINT corner{frame.left, frame.top};
    if (window->layer <= WindowLayer::Document) host::ScreenToClient(session.clientWindow, &corner);
    host::SetWindowPos(hostWindow, nullptr, corner.x, corner.y, frame.right - frame.left, frame.bottom - frame.top,
                       host::SWP_NOZORDER | host::SWP_NOACTIVATE);
}

// ---- Order --------------------------------------------------------------------------------------------------------

void Unlink(WindowPtr window) {
    for (WindowPtr* link = &Head(); *link; link = &(*link)->nextWindow) {
        if (*link != window) continue;
        *link = window->nextWindow;
        window->nextWindow = nullptr;
        return;
    }
}

// Behind a window, at the front or at the back, but never out of its layer.
void Link(WindowPtr window, WindowPtr behind) {
    std::vector<WindowPtr> order;
    for (WindowPtr each = Head(); each; each = each->nextWindow) order.push_back(each);
    auto place = order.end();
    if (behind == kInFront) {
        place = order.begin();
    } else if (behind) {
        place = std::find(order.begin(), order.end(), behind);
        if (place != order.end()) ++place;
    }
    while (place != order.end() && (*place)->layer > window->layer) ++place;
    while (place != order.begin() && (*(place - 1))->layer < window->layer) --place;
    order.insert(place, window);
    Head() = nullptr;
    for (size_t i = order.size(); i-- > 0;) order[i]->nextWindow = std::exchange(Head(), order[i]);

    // The host's window goes behind the nearest one in front of it that has the same parent.
    const bool isChild = window->layer <= WindowLayer::Document;
    WindowPtr front = nullptr;
    for (WindowPtr each = Head(); each != window; each = each->nextWindow) {
        if ((each->layer <= WindowLayer::Document) == isChild) front = each;
    }
    host::SetWindowPos(HostWindow(window), front ? HostWindow(front) : host::HWND_TOP, 0, 0, 0, 0,
                       host::SWP_NOMOVE | host::SWP_NOSIZE | host::SWP_NOACTIVATE);
}

WindowPtr FrontOfLayer(WindowLayer layer) {
    WindowPtr window = Head();
    while (window && !(window->visible && window->layer == layer)) window = window->nextWindow;
    return window;
}

// One window goes, another comes: titles at once, the events with the next look at the queue.
void Activate(WindowPtr from, WindowPtr to) {
    if (from == to) return;
    if (from) {
        HiliteWindow(from, false);
        *toolboxGlobals.CurDeactive = from;
    }
    if (to) {
        HiliteWindow(to, true);
        *toolboxGlobals.CurActivate = to;
    }
}

WindowPtr HilitedOfLayer(WindowLayer layer) {
    for (WindowPtr window = Head(); window; window = window->nextWindow) {
        if (window->hilited && window->layer == layer) return window;
    }
    return nullptr;
}

// ---- Regions ------------------------------------------------------------------------------------------------------

void ContentRegions(WindowPtr window) {
    host::RECT frame, client;
    const host::HWND hostWindow = HostWindow(window);
    host::GetWindowRect(hostWindow, &frame);
    host::GetClientRect(hostWindow, &client);
    host::POINT corner;
    host::ClientToScreen(hostWindow, &corner);
    SetRectRgnLong(window->strucRgn, frame.left, frame.top, frame.right, frame.bottom);
    SetRectRgnLong(window->contRgn, corner.x, corner.y, corner.x + client.right, corner.y + client.bottom);
}

void SeeWholePort(WindowPtr window) {
    RectRgn(window->visRgn, &window->portRect);
    MSH_VisRgnChange(window);
}

WindowPtr AsWindow(GrafPtr port) {
    return IsWindowOpen(port) ? static_cast<WindowPtr>(port) : nullptr;
}

WindowPtr PortWindow() {
    GrafPtr port;
    GetPort(&port);
    return AsWindow(port);
}

RgnHandle UpdateRegionOf(GrafPtr port) {
    const WindowPtr window = AsWindow(port);
    return window ? window->updateRgn : nullptr;
}

host::HBITMAP MakeCheckMark() {
    constexpr uint16_t kRows[] = {0x0080, 0x0180, 0x0300, 0x8600, 0xCC00, 0x7800, 0x3000, 0x0000, 0x0000};  // 1 is ink
    uint8_t bits[2 * std::size(kRows)];
    for (size_t i = 0; i < std::size(kRows); ++i) {
        bits[2 * i] = uint8_t(~kRows[i] >> 8);
        bits[2 * i + 1] = uint8_t(~kRows[i]);
    }
    return host::CreateBitmap(9, 9, 1, 1, bits);
}

}  // namespace

// ---- Start and end ------------------------------------------------------------------------------------------------

void InitWindows() {
    if (windowHooks.frontWindow) return;
    windowHooks.updateRgnOf = UpdateRegionOf;
    windowHooks.needsUpdate = [](GrafPtr port) { return AsWindow(port) && MSH_CheckUpdateRgn(AsWindow(port)); };
    windowHooks.isDefaultButton = [](GrafPtr port, const Rect* r) { return bool(MakeDialogDefaultButton(port, r)); };
    windowHooks.frontWindow = []() -> GrafPtr { return FrontWindow(); };
    windowHooks.checkMark = MakeCheckMark();
    GetGrayRgn();
}

void WindowManagerShutdown() {
    while (Head()) DisposeWindow(Head());
    DisposeRgn(std::exchange(*toolboxGlobals.GrayRgn, nullptr));
    host::DeleteObject(windowHooks.checkMark);
    windowHooks = {};
    *toolboxGlobals.CurActivate = *toolboxGlobals.CurDeactive = nullptr;
}

void SetNextWindowLayer(WindowLayer layer) {
    nextLayer = layer;
}

static WindowPtr OwnNewCWindow(void* storage, const Rect* bounds, ConstStringPtr title, Boolean visible, int16_t procID,
                               WindowPtr behind, Boolean goAway, intptr_t refCon) {
    InitWindows();
    if (const auto wanted = MSH_SystemValue(1, kSettingWindowDefinition, -1); wanted >= 0) procID = int16_t(wanted);
    const bool isDialog = procID == dBoxProc || procID == movableDBoxProc;
    const WindowLayer layer =
        std::exchange(nextLayer, std::nullopt).value_or(isDialog ? WindowLayer::Modal : WindowLayer::Document);

    const HostForm form = FormOf(procID, goAway, layer);
    const host::RECT frame = FrameAround(*bounds, form);
    const bool isChild = layer <= WindowLayer::Document;
    host::POINT corner{frame.left, frame.top};
    if (isChild) host::ScreenToClient(session.clientWindow, &corner);
    const host::HWND hostWindow = host::CreateWindowExA(
        form.exStyle | (isChild ? uint32_t(host::WS_EX_MDICHILD) : 0),
        isChild ? session.mdiDocumentClass : session.documentClass, WindowsText(TextIn(title)).c_str(), form.style,
        corner.x, corner.y, frame.right - frame.left, frame.bottom - frame.top,
        isChild ? session.clientWindow : session.frameWindow, nullptr, session.instance, nullptr);
    if (!hostWindow) return nullptr;

    const WindowPtr window = storage ? new (storage) WindowRecord : new WindowRecord;
    window->ownStorage = !storage;
    window->layer = layer;
    window->procID = procID;
    window->goAwayFlag = goAway;
    window->spareFlag = procID == zoomDocProc || procID == zoomNoGrow;
    window->refCon = refCon;

    GrafPtr before;
    GetPort(&before);
    const host::HDC dc = host::GetDC(hostWindow);
    SetNextPortWindow(dc);
    OpenCPort(window);
    if (!LastPortOpened()) {
        host::ReleaseDC(hostWindow, dc);
        host::DestroyWindow(hostWindow);
        if (!storage) delete window;
        return nullptr;
    }
    RecordOf(window)->window = hostWindow;
    SetPortVisible(window, false);
    window->strucRgn = NewRgn();
    window->contRgn = NewRgn();
    window->updateRgn = NewRgn();
    window->dataHandle = reinterpret_cast<WindowLink**>(NewHandleClear(sizeof(WindowLink)));
    (*window->dataHandle)->window = hostWindow;
    window->titleHandle = reinterpret_cast<StringHandle>(NewHandleClear(sizeof(Str255)));
    CopyText(TextIn(title), *window->titleHandle);
    window->standardState = window->userState = *bounds;
    window->portRect = {};
    Link(window, behind);
    ResizePortOf(window);
    SetPort(before);
    if (visible) ShowWindow(window);
    return window;
}

static WindowPtr OwnNewWindow(void* storage, const Rect* bounds, ConstStringPtr title, Boolean visible, int16_t procID,
                              WindowPtr behind, Boolean goAway, intptr_t refCon) {
    return NewCWindow(storage, bounds, title, visible, procID, behind, goAway, refCon);
}

WindowPtr GetNewCWindow(int16_t id, void* storage, WindowPtr behind) {
    const Handle data = GetResource('WIND', id);
    constexpr int kTitle = 20;
    if (!data || !*data || GetHandleSize(data) <= kTitle) return nullptr;
    const auto read = [&]<typename Value>(int offset, Value value) {
        std::memcpy(&value, *data + offset, sizeof value);
        return value;
    };
    const Rect bounds{read(0, int16_t()), read(2, int16_t()), read(4, int16_t()), read(6, int16_t())};
    Str255 title = {};
    const int length = std::min<int>(uint8_t((*data)[kTitle]), GetHandleSize(data) - kTitle - 1);
    CopyText({*data + kTitle + 1, size_t(length)}, title);
    return NewCWindow(storage, &bounds, title, (*data)[10], read(8, int16_t()), behind, (*data)[12],
                      read(16, int32_t()));
}
WindowPtr GetNewWindow(int16_t id, void* storage, WindowPtr behind) {
    return GetNewCWindow(id, storage, behind);
}

static void OwnCloseWindow(WindowPtr window) {
    if (!IsWindowOpen(window)) return;
    HideWindow(window);
    ForgetDialog(window);
    KillControls(window);
    for (WindowRecord** cell : {toolboxGlobals.CurActivate, toolboxGlobals.CurDeactive}) {
        if (*cell == window) *cell = nullptr;
    }
    const host::HWND hostWindow = HostWindow(window);
    const host::HDC dc = RecordOf(window) ? RecordOf(window)->dc : nullptr;
    GrafPtr before;
    GetPort(&before);
    CloseCPort(window);
    if (before == window) SetPort(&ScreenPort);
    // Out of the list first: the host's window says good-bye to procedures that look it up.
    Unlink(window);
    host::ReleaseDC(hostWindow, dc);
    host::DestroyWindow(hostWindow);
    for (RgnHandle region : {window->strucRgn, window->contRgn, window->updateRgn}) DisposeRgn(region);
    DisposeHandle(reinterpret_cast<Handle>(window->titleHandle));
    DisposeHandle(reinterpret_cast<Handle>(window->dataHandle));
    window->strucRgn = window->contRgn = window->updateRgn = nullptr;
    window->titleHandle = nullptr;
    window->dataHandle = nullptr;
}

void DisposeWindow(WindowPtr window) {
    if (!IsWindowOpen(window)) return;
    const bool own = window->ownStorage;
    CloseWindow(window);
    if (own) delete window;
}

// ---- Looking up ---------------------------------------------------------------------------------------------------

bool IsWindowOpen(const void* pointer) {
    for (WindowPtr window = Head(); window; window = window->nextWindow) {
        if (window == pointer) return true;
    }
    return false;
}

static WindowPtr OwnFrontWindow() {
    WindowPtr window = Head();
    while (window && !window->visible) window = window->nextWindow;
    return window;
}

WindowPtr MSH_GetwPtr(host::HWND hostWindow) {
    WindowPtr window = Head();
    while (window && HostWindow(window) != hostWindow) window = window->nextWindow;
    return hostWindow ? window : nullptr;
}
host::HWND MSH_GethWnd(WindowPtr window) {
    return IsWindowOpen(window) ? HostWindow(window) : nullptr;
}

int16_t FindWindow(Point global, WindowPtr* found) {
    if (found) *found = nullptr;
    const host::HWND hostWindow = host::WindowFromPoint({global.h, global.v});
    if (hostWindow == session.frameWindow || !hostWindow) return global.v < GetMBarHeight() ? inMenuBar : inDesk;
    const WindowPtr window = MSH_GetwPtr(hostWindow);
    if (!window) return inDesk;
    if (found) *found = window;
    const auto hit = host::DefWindowProc(hostWindow, host::WM_NCHITTEST, 0, host::MakeLong(global.h, global.v));
    switch (hit) {
        case host::HTCAPTION: return inDrag;
        case host::HTCLOSE: return inGoAway;
        case host::HTMAXBUTTON: {
            const Rect now = ToRect(host::RECT{(*window->contRgn)->rgnBBox.left, (*window->contRgn)->rgnBBox.top,
                                               (*window->contRgn)->rgnBBox.right, (*window->contRgn)->rgnBBox.bottom});
            return now == window->standardState ? inZoomIn : inZoomOut;
        }
        case host::HTCLIENT: return inContent;
    }
    return hit >= host::HTLEFT && hit <= host::HTBOTTOMRIGHT ? inGrow : inContent;
}

// ---- Order and activation -----------------------------------------------------------------------------------------

void BringToFront(WindowPtr window) {
    SendBehind(window, kInFront);
}

void SendBehind(WindowPtr window, WindowPtr behind) {
    if (!IsWindowOpen(window) || window == behind) return;
    Unlink(window);
    Link(window, behind);
}

void HiliteWindow(WindowPtr window, Boolean on) {
    if (!IsWindowOpen(window) || window->hilited == bool(on)) return;
    window->hilited = on;
    host::SendMessage(HostWindow(window), host::WM_NCACTIVATE, on, 0);
}

static void OwnSelectWindow(WindowPtr window) {
    if (!IsWindowOpen(window)) return;
    const WindowPtr before = HilitedOfLayer(window->layer);
    BringToFront(window);
    Activate(before, window);
}

void ShowHide(WindowPtr window, Boolean show) {
    if (!IsWindowOpen(window) || window->visible == bool(show)) return;
    window->visible = show;
    SetPortVisible(window, show);
    host::ShowWindow(HostWindow(window), show ? host::SW_SHOWNOACTIVATE : host::SW_HIDE);
    if (!show) SetEmptyRgn(window->updateRgn);
}

static void OwnShowWindow(WindowPtr window) {
    if (!IsWindowOpen(window) || window->visible) return;
    const WindowPtr before = HilitedOfLayer(window->layer);
    ShowHide(window, true);
    if (FrontOfLayer(window->layer) == window) Activate(before, window);
}

static void OwnHideWindow(WindowPtr window) {
    if (!IsWindowOpen(window) || !window->visible) return;
    ShowHide(window, false);
    if (window->hilited) Activate(window, FrontOfLayer(window->layer));
}

// ---- Place and size -----------------------------------------------------------------------------------------------

void ResizePortOf(WindowPtr window) {
    host::RECT client;
    host::GetClientRect(HostWindow(window), &client);
    Rect& port = window->portRect;
    if (Width(port) != client.right || Height(port) != client.bottom) {
        port.right = int16_t(port.left + client.right);
        port.bottom = int16_t(port.top + client.bottom);
        if (!UpdateNestingDepth) SeeWholePort(window);
    }
    ContentRegions(window);
}

void MoveWindow(WindowPtr window, int16_t h, int16_t v, Boolean front) {
    if (!IsWindowOpen(window)) return;
    PlaceOnScreen(window, {v, h, int16_t(v + Height(window->portRect)), int16_t(h + Width(window->portRect))});
    ContentRegions(window);
    if (front) SelectWindow(window);
}

void SizeWindow(WindowPtr window, int16_t width, int16_t height, Boolean update) {
    if (!IsWindowOpen(window)) return;
    const Rect now = (*window->contRgn)->rgnBBox;
    const host::HWND hostWindow = HostWindow(window);
    host::UpdateWindow(hostWindow);
    PlaceOnScreen(window, {now.top, now.left, int16_t(now.top + height), int16_t(now.left + width)});
    if (!IsWindowOpen(window)) return;
    ResizePortOf(window);
    if (!update) host::ValidateRect(hostWindow, nullptr);
}

void DragWindow(WindowPtr window, Point start, const Rect* bounds) {
    if (!IsWindowOpen(window) || !host::LastInput().IsDown(host::VK_LBUTTON)) return;
    host::RECT frame;
    host::GetWindowRect(HostWindow(window), &frame);
    host::OutlineLimits limits;
    if (bounds) limits.pointer = ToRECT(*bounds);
    const host::RECT now = host::DragOutline(frame, {start.h, start.v}, host::HTCAPTION, limits);
    if (now == frame || !IsWindowOpen(window)) return;
    const Rect content = (*window->contRgn)->rgnBBox;
    MoveWindow(window, int16_t(content.left + now.left - frame.left), int16_t(content.top + now.top - frame.top),
               false);
}

int32_t GrowWindow(WindowPtr window, Point start, const Rect* limits) {
    if (!IsWindowOpen(window) || !host::LastInput().IsDown(host::VK_LBUTTON)) return 0;
    const host::HWND hostWindow = HostWindow(window);
    host::RECT frame;
    host::GetWindowRect(hostWindow, &frame);
    auto hit = int(host::DefWindowProc(hostWindow, host::WM_NCHITTEST, 0, host::MakeLong(start.h, start.v)));
    if (hit < host::HTLEFT || hit > host::HTBOTTOMRIGHT) hit = host::HTBOTTOMRIGHT;
    const int title = frame.bottom - frame.top - Height(window->portRect);
    host::OutlineLimits size;
    if (limits) {
        size.least = {limits->left, limits->top + title};
        size.most = {limits->right, limits->bottom + title};
    }
    const host::RECT now = host::DragOutline(frame, {start.h, start.v}, hit, size);
    if (now == frame || !IsWindowOpen(window)) return 0;
    // Held at the left or the top the window also moves; its size is the caller's business.
    if (now.left != frame.left || now.top != frame.top) {
        const Rect content = (*window->contRgn)->rgnBBox;
        MoveWindow(window, int16_t(content.left + now.left - frame.left), int16_t(content.top + now.top - frame.top),
                   false);
    }
    return (now.bottom - now.top - title) << 16 | (now.right - now.left);
}

// A click that is over before the program has looked at it counts.
static bool TrackTitleBox(WindowPtr window, int hit) {
    return IsWindowOpen(window) &&
           (!host::LastInput().IsDown(host::VK_LBUTTON) || host::TrackTitleBox(HostWindow(window), hit));
}
Boolean TrackGoAway(WindowPtr window, Point) {
    return TrackTitleBox(window, host::HTCLOSE);
}
Boolean TrackBox(WindowPtr window, Point, int16_t) {
    return TrackTitleBox(window, host::HTMAXBUTTON);
}

void ZoomWindow(WindowPtr window, int16_t part, Boolean front) {
    if (!IsWindowOpen(window)) return;
    const Rect now = (*window->contRgn)->rgnBBox;
    if (part == inZoomOut && now != window->standardState) window->userState = now;
    const Rect wanted = part == inZoomOut ? window->standardState : window->userState;
    MoveWindow(window, wanted.left, wanted.top, false);
    SizeWindow(window, int16_t(Width(wanted)), int16_t(Height(wanted)), true);
    if (front) SelectWindow(window);
}

void SetWindowZoomStates(WindowPtr window, const Rect* userState, const Rect* standardState) {
    if (!IsWindowOpen(window)) return;
    if (userState) window->userState = *userState;
    if (standardState) window->standardState = *standardState;
}

int32_t DragGrayRgn(RgnHandle region, Point start, const Rect* limits, const Rect* slop, int16_t axis, ProcPtr action) {
    constexpr int32_t kNowhere = int32_t(0x80008000);
    const host::RECT from = ToRECT(ToGlobal((*region)->rgnBBox));
    Point last = start;
    bool inside = true;
    const auto show = [&] {
        const int dx = last.h - start.h, dy = last.v - start.v;
        const host::RECT now{from.left + dx, from.top + dy, from.right + dx, from.bottom + dy};
        host::ShowDragOutline(inside ? &now : nullptr);
    };
    show();
    while (StillDown()) {
        Point place;
        GetMouse(&place);
        inside = !slop || Contains(*slop, place);
        if (limits) {
            place.h = std::clamp(place.h, limits->left, std::max(limits->left, limits->right));
            place.v = std::clamp(place.v, limits->top, std::max(limits->top, limits->bottom));
        }
        constexpr int16_t kAcross = 1, kDown = 2;
        if (axis == kAcross) place.v = start.v;
        if (axis == kDown) place.h = start.h;
        last = place;
        if (action) action();
        show();
    }
    host::ShowDragOutline(nullptr);
    if (!inside) return kNowhere;
    return int32_t(uint32_t(uint16_t(last.v - start.v)) << 16 | uint16_t(last.h - start.h));
}

// ---- Updating -----------------------------------------------------------------------------------------------------

WindowPtr NextWindowToUpdate() {
    WindowPtr window = Head();
    while (window && (!window->visible || EmptyRgn(window->updateRgn))) window = window->nextWindow;
    return window;
}

// Controls say their titles anew when they are drawn. One that has moved is no longer where it was.
static void ForgetTitlesToUpdate(WindowPtr window) {
    if (window->windowKind == dialogKind) return;  // it notes all its items itself
    const Rect& port = window->portRect;
    host::HostForgetTexts(HostWindow(window), [&](const host::RECT& place) {
        Rect local = ToRect(place), inside;
        OffsetRect(&local, port.left, port.top);
        return !SectRect(&local, &port, &inside) || RectInRgn(&inside, window->visRgn);
    });
}

static void OwnBeginUpdate(WindowPtr window) {
    if (!IsWindowOpen(window)) return;
    ++UpdateNestingDepth;
    SectRgn(window->visRgn, window->updateRgn, window->visRgn);
    SetEmptyRgn(window->updateRgn);
    ForgetTitlesToUpdate(window);
    MSH_ClipRgnChange(window);
}

static void OwnEndUpdate(WindowPtr window) {
    if (UpdateNestingDepth > 0) --UpdateNestingDepth;
    if (IsWindowOpen(window)) SeeWholePort(window);
}

static void OwnInvalRgn(RgnHandle local) {
    const WindowPtr window = PortWindow();
    if (!window) return;
    RgnHandle inside = NewRgn();
    RectRgn(inside, &window->portRect);
    SectRgn(inside, local, inside);
    UnionRgn(window->updateRgn, inside, window->updateRgn);
    DisposeRgn(inside);
}
static void OwnInvalRect(const Rect* local) {
    RgnHandle region = NewRgn();
    RectRgn(region, local);
    InvalRgn(region);
    DisposeRgn(region);
}
void ValidRgn(RgnHandle local) {
    const WindowPtr window = PortWindow();
    if (window) DiffRgn(window->updateRgn, local, window->updateRgn);
}
void ValidRect(const Rect* local) {
    RgnHandle region = NewRgn();
    RectRgn(region, local);
    ValidRgn(region);
    DisposeRgn(region);
}

Boolean MSH_CheckUpdateRgn(WindowPtr window) {
    if (!IsWindowOpen(window)) return false;
    host::UpdateWindow(HostWindow(window));
    return !EmptyRgn(window->updateRgn);
}

// ---- The rest -----------------------------------------------------------------------------------------------------

void SetWTitle(WindowPtr window, ConstStringPtr title) {
    if (!IsWindowOpen(window)) return;
    CopyText(TextIn(title), *window->titleHandle);
    host::SetWindowTextA(HostWindow(window), WindowsText(TextIn(title)).c_str());
}
void GetWTitle(WindowPtr window, StringPtr title) {
    CopyText(IsWindowOpen(window) ? TextIn(*window->titleHandle) : std::string_view(), title);
}
void SetWRefCon(WindowPtr window, intptr_t value) {
    if (window) window->refCon = value;
}
intptr_t GetWRefCon(WindowPtr window) {
    return window ? window->refCon : 0;
}

RgnHandle GetGrayRgn() {
    RgnHandle& region = *toolboxGlobals.GrayRgn;
    if (!region) {
        host::RECT client{0, 0, host::GetSystemMetrics(host::SM_CXSCREEN), host::GetSystemMetrics(host::SM_CYSCREEN)};
        host::GetClientRect(session.frameWindow, &client);
        region = NewRgn();
        SetRectRgnLong(region, 0, 0, client.right, client.bottom + GetMBarHeight());  // the screen, menu bar included
    }
    return region;
}

void GetWMgrPort(GrafPtr* port) {
    *port = &ScreenPort;
}
void DrawGrowIcon(WindowPtr) {}  // windows are sized by their edges

// The colour dialog lies above all windows: none has to be disabled for it.
host::HWND MSH_EnableWindows(host::HWND, int32_t, int32_t) {
    return host::GetActiveWindow();
}

// ---- Calls that a program may replace ------------------------------------------------------------------------------

static ReplaceableCall newWindowTrap(0xA913, OwnNewWindow);
WindowPtr NewWindow(void* storage, const Rect* bounds, ConstStringPtr title, Boolean visible, int16_t procID,
                    WindowPtr behind, Boolean goAway, intptr_t refCon) {
    return newWindowTrap(storage, bounds, title, visible, procID, behind, goAway, refCon);
}

static ReplaceableCall newCWindowTrap(0xAA45, OwnNewCWindow);
WindowPtr NewCWindow(void* storage, const Rect* bounds, ConstStringPtr title, Boolean visible, int16_t procID,
                     WindowPtr behind, Boolean goAway, intptr_t refCon) {
    return newCWindowTrap(storage, bounds, title, visible, procID, behind, goAway, refCon);
}

static ReplaceableCall showWindowTrap(0xA915, OwnShowWindow);
void ShowWindow(WindowPtr window) {
    showWindowTrap(window);
}

static ReplaceableCall hideWindowTrap(0xA916, OwnHideWindow);
void HideWindow(WindowPtr window) {
    hideWindowTrap(window);
}

static ReplaceableCall selectWindowTrap(0xA91F, OwnSelectWindow);
void SelectWindow(WindowPtr window) {
    selectWindowTrap(window);
}

static ReplaceableCall beginUpdateTrap(0xA922, OwnBeginUpdate);
void BeginUpdate(WindowPtr window) {
    beginUpdateTrap(window);
}

static ReplaceableCall endUpdateTrap(0xA923, OwnEndUpdate);
void EndUpdate(WindowPtr window) {
    endUpdateTrap(window);
}

static ReplaceableCall frontWindowTrap(0xA924, OwnFrontWindow);
WindowPtr FrontWindow() {
    return frontWindowTrap();
}

static ReplaceableCall invalRgnTrap(0xA927, OwnInvalRgn);
void InvalRgn(RgnHandle local) {
    invalRgnTrap(local);
}

static ReplaceableCall invalRectTrap(0xA928, OwnInvalRect);
void InvalRect(const Rect* local) {
    invalRectTrap(local);
}

static ReplaceableCall closeWindowTrap(0xA92D, OwnCloseWindow);
void CloseWindow(WindowPtr window) {
    closeWindowTrap(window);
}
