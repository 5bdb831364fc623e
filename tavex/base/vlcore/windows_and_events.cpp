#include "tavex/base/vlcore/PublicAPI/windows_and_events.h"

#include <algorithm>
#include <string>

#include "platform/clock.h"
#include "platform/locale.h"

// ---- Events --------------------------------------------------------------------------------------------------------

namespace {

using host::HWND;

struct MessageKind {
    host::UINT message;
    VLEventKind kind;
    bool second = false;  // The double click or the system variant.
};
constexpr MessageKind kMouseMessages[] = {
    {host::WM_LBUTTONDOWN, kVLMouseDown},      {host::WM_LBUTTONDBLCLK, kVLMouseDown, true},
    {host::WM_RBUTTONDOWN, kVLRightMouseDown}, {host::WM_RBUTTONDBLCLK, kVLRightMouseDown, true},
    {host::WM_LBUTTONUP, kVLMouseUp},          {host::WM_RBUTTONUP, kVLRightMouseUp},
    {host::WM_MOUSEMOVE, kVLMouseMove},
};
constexpr MessageKind kKeyMessages[] = {
    {host::WM_KEYDOWN, kVLKeyDown}, {host::WM_SYSKEYDOWN, kVLKeyDown, true},
    {host::WM_CHAR, kVLCharacter},  {host::WM_SYSCHAR, kVLCharacter, true},
    {host::WM_KEYUP, kVLKeyUp},     {host::WM_SYSKEYUP, kVLKeyUp, true},
};
constexpr MessageKind kOtherMessages[] = {
    {host::WM_DESTROY, kVLClose},   {host::WM_CLOSE, kVLClose}, {host::WM_SIZING, kVLSizing},
    {host::WM_PAINT, kVLPaint},     {host::WM_TIMER, kVLTimer}, {host::WM_DROPFILES, kVLDropFiles},
    {host::WM_COMMAND, kVLCommand},
};

template <size_t count>
const MessageKind* Find(const MessageKind (&table)[count], host::UINT message) {
    const auto found = std::find_if(std::begin(table), std::end(table),
                                    [message](const MessageKind& entry) { return entry.message == message; });
    return found == std::end(table) ? nullptr : found;
}

VLEventKind KindOfChange(const host::MSG& message) {
    if (message.message == host::WM_ACTIVATE) {
        const int how = message.wParam & 0xFFFF;
        if (how == host::WA_INACTIVE) return kVLDeactivate;
        return how == host::WA_ACTIVE || how == host::WA_CLICKACTIVE ? kVLActivate : kVLNoEvent;
    }
    if (message.message == host::WM_SIZE) {
        if (message.wParam == host::SIZE_MAXIMIZED) return kVLMaximized;
        if (message.wParam == host::SIZE_MINIMIZED) return kVLMinimized;
        if (message.wParam == host::SIZE_RESTORED) return kVLResized;
    }
    return kVLNoEvent;
}

// Each kind of control has its own number for it.
bool IsDoubleClick(HWND control, int notificationCode) {
    static constexpr struct {
        const char* className;
        int code;
    } kDoubleClicks[] = {{"BUTTON", 5}, {"COMBOBOX", 2}, {"LISTBOX", 2}, {"STATIC", 1}};

    char name[256];
    if (!control || !host::GetClassNameA(control, name, sizeof name)) return false;
    for (const auto& entry : kDoubleClicks) {
        if (!strcasecmp(name, entry.className)) return notificationCode == entry.code;
    }
    return false;
}

}  // namespace

TVLEvent VLTranslateMessage(const host::MSG& message) {
    TVLEvent event;
    event.window = message.hwnd;
    event.kind = KindOfChange(message);
    bool isMouse = false;

    if (const MessageKind* mouse = Find(kMouseMessages, message.message)) {
        isMouse = true;
        event.kind = mouse->kind;
        event.doubleClick = mouse->second;
        event.x = host::LowWord(message.lParam);
        event.y = host::HighWord(message.lParam);
        event.shiftDown = message.wParam & host::MK_SHIFT;
        event.controlDown = message.wParam & host::MK_CONTROL;
    } else if (const MessageKind* key = Find(kKeyMessages, message.message)) {
        event.kind = key->kind;
        event.systemKey = key->second;
        event.character = static_cast<int8_t>(message.wParam);
        event.virtualKey = static_cast<int32_t>(message.wParam);
        event.autoRepeat = key->kind != kVLKeyUp && (message.lParam >> 30 & 1);
    } else if (const MessageKind* other = Find(kOtherMessages, message.message)) {
        event.kind = other->kind;
    }
    if (event.kind == kVLCommand) {
        event.commandId = message.wParam & 0xFFFF;
        event.notificationCode = message.wParam >> 16 & 0xFFFF;
        event.doubleClick = IsDoubleClick(reinterpret_cast<HWND>(message.lParam), event.notificationCode);
    }
    if (event.kind == kVLNoEvent) return event;

    if (!isMouse) {
        event.shiftDown = VLIsShiftDown();
        event.controlDown = VLIsControlDown();
    }
    event.capsLockOn = VLIsCapsLockOn();
    event.altDown = VLIsAltDown();
    event.commandDown = event.controlDown;
    return event;
}

// ---- Places and sizes ----------------------------------------------------------------------------------------------

namespace {

host::RECT ToHost(const TVLRect& rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}

TVLRect FromHost(const host::RECT& rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}

// Moves points between two windows' client areas; null is the screen.
bool MapPoint(HWND from, HWND to, TVLPoint& point) {
    host::POINT mapped = {point.x, point.y};
    if (from && !host::ClientToScreen(from, &mapped)) return false;
    if (to && !host::ScreenToClient(to, &mapped)) return false;
    point = {mapped.x, mapped.y};
    return true;
}

bool MapRect(HWND from, HWND to, TVLRect& rect) {
    TVLPoint topLeft = rect.TopLeft(), bottomRight = rect.BottomRight();
    if (!MapPoint(from, to, topLeft) || !MapPoint(from, to, bottomRight)) return false;
    rect.SetFromPoints(topLeft, bottomRight);
    return true;
}

bool FrameOnScreen(HWND window, TVLRect& frame) {
    host::RECT rect;
    if (!window || !host::GetWindowRect(window, &rect)) return false;
    frame = FromHost(rect);
    return true;
}

bool ClientOnScreen(HWND window, TVLRect& client) {
    return VLGetWindowBounds(window, false, client) && VLClientToScreenRect(window, client);
}

}  // namespace

int32_t VLScreenDepth() {
    const host::HDC screen = host::GetDC(nullptr);
    if (!screen) return 0;
    const int depth = host::GetDeviceCaps(screen, host::BITSPIXEL);
    host::ReleaseDC(nullptr, screen);
    return depth;
}

TVLRect VLGetScreenRect() {
    return {0, 0, host::GetSystemMetrics(host::SM_CXSCREEN), host::GetSystemMetrics(host::SM_CYSCREEN)};
}

bool VLClientToScreenPoint(HWND window, TVLPoint& point) {
    return window && MapPoint(window, nullptr, point);
}

bool VLClientToScreenRect(HWND window, TVLRect& rect) {
    return window && MapRect(window, nullptr, rect);
}

bool VLScreenToClientPoint(HWND window, TVLPoint& point) {
    return window && MapPoint(nullptr, window, point);
}

bool VLScreenToClientRect(HWND window, TVLRect& rect) {
    return window && MapRect(nullptr, window, rect);
}

bool VLScreenToWindowRect(HWND window, TVLRect& rect) {
    TVLRect frame;
    if (!FrameOnScreen(window, frame)) return false;
    rect.Offset(-frame.left, -frame.top);
    rect.SetFromPoints(rect.TopLeft(), rect.BottomRight());
    return true;
}

bool VLGetWindowBounds(HWND window, bool withFrame, TVLRect& rect) {
    if (withFrame) return FrameOnScreen(window, rect) && VLScreenToClientRect(window, rect);
    host::RECT client;
    if (!window || !host::GetClientRect(window, &client)) return false;
    rect = FromHost(client);
    return true;
}

bool VLGetFrameMargins(HWND window, int32_t& left, int32_t& top, int32_t& right, int32_t& bottom) {
    TVLRect frame, client;
    if (!FrameOnScreen(window, frame) || !ClientOnScreen(window, client)) return false;
    left = client.left - frame.left;
    top = client.top - frame.top;
    right = frame.right - client.right;
    bottom = frame.bottom - client.bottom;
    return true;
}

bool VLMoveWindow(HWND window, const TVLRect& rect) {
    return window && host::MoveWindow(window, rect.left, rect.top, rect.Width(), rect.Height(), true);
}

bool VLMoveWindowTo(HWND window, const TVLPoint& topLeft) {
    TVLRect frame;
    if (!FrameOnScreen(window, frame)) return false;
    frame.Offset(topLeft.x - frame.left, topLeft.y - frame.top);
    return VLMoveWindow(window, frame);
}

bool VLSetClientSize(HWND window, int32_t width, int32_t height) {
    TVLRect frame;
    if (!FrameOnScreen(window, frame)) return false;
    host::RECT wanted = {0, 0, width, height};
    const auto style = static_cast<uint32_t>(host::GetWindowLong(window, host::GWL_STYLE));
    const auto exStyle = static_cast<uint32_t>(host::GetWindowLong(window, host::GWL_EXSTYLE));
    if (!host::AdjustWindowRectEx(&wanted, style, host::GetMenu(window) != nullptr, exStyle)) return false;
    return host::MoveWindow(window, frame.left, frame.top, wanted.right - wanted.left, wanted.bottom - wanted.top,
                            true);
}

bool VLStartWindowDrag(HWND window, const TVLPoint* from, TVLRect* client) {
    if (!window) return false;
    const TVLPoint start = from ? *from : VLGetCursorPos();
    if (VLIsMouseButtonDown(0)) {
        host::SendMessage(window, host::WM_NCLBUTTONDOWN, host::HTCAPTION, host::MakeLong(start.x, start.y));
    }
    return !client || ClientOnScreen(window, *client);
}

bool VLIsWindowVisible(HWND window) {
    return window && host::IsWindowVisible(window);
}

bool VLShowWindow(HWND window) {
    return window && (host::ShowWindow(window, host::SW_SHOW), true);
}

bool VLShowWindowMaximized(HWND window) {
    return window && (host::ShowWindow(window, host::SW_SHOWMAXIMIZED), true);
}

bool VLEnableWindow(HWND window) {
    return window && (host::EnableWindow(window, true), true);
}

// ---- Painting ------------------------------------------------------------------------------------------------------

bool VLUpdateWindow(HWND window) {
    return host::UpdateWindow(window);
}

bool VLValidateClient(HWND window) {
    return window && host::ValidateRect(window, nullptr);
}

bool VLInvalidateClient(HWND window) {
    return window && host::InvalidateRect(window, nullptr, true);
}

bool VLInvalidateRect(HWND window, const TVLRect& rect) {
    const host::RECT area = ToHost(rect);
    return host::InvalidateRect(window, &area, true);
}

bool VLStretchCopy(host::HDC dest, host::HDC source, const TVLRect& to, const TVLRect& from) {
    return host::StretchBlt(dest, to.left, to.top, to.Width(), to.Height(), source, from.left, from.top, from.Width(),
                            from.Height(), host::SRCCOPY);
}

// ---- Mouse, keyboard and time --------------------------------------------------------------------------------------

bool VLIsKeyDown(int32_t virtualKey) {
    return host::GetAsyncKeyState(virtualKey) & 0x8000;
}

bool VLIsMouseButtonDown(int32_t button) {
    if (button != 0 && button != 1) return false;
    const bool isLeft = (button == 0) != (host::GetSystemMetrics(host::SM_SWAPBUTTON) != 0);
    return VLIsKeyDown(isLeft ? host::VK_LBUTTON : host::VK_RBUTTON);
}

TVLPoint VLGetCursorPos(HWND window) {
    host::POINT at;
    host::GetCursorPos(&at);
    TVLPoint point = {at.x, at.y};
    MapPoint(nullptr, window, point);
    return point;
}

bool VLSetCursorPos(HWND window, TVLPoint point) {
    return MapPoint(window, nullptr, point) && host::SetCursorPos(point.x, point.y);
}

bool VLIsControlDown() {
    return VLIsKeyDown(host::VK_CONTROL);
}

bool VLIsShiftDown() {
    return VLIsKeyDown(host::VK_SHIFT);
}

bool VLIsAltDown() {
    return VLIsKeyDown(host::VK_MENU);
}

bool VLIsCapsLockOn() {
    return host::GetKeyState(host::VK_CAPITAL) & 1;
}

static bool IsPending(host::UINT message) {
    host::MSG waiting;
    return host::PeekMessage(&waiting, nullptr, message, message, host::PM_NOREMOVE);
}

bool VLKeyUpPending() {
    return IsPending(host::WM_KEYUP);
}

bool VLKeyDownPending() {
    return IsPending(host::WM_KEYDOWN);
}

void VLFlushMouseMessages() {
    host::MSG waiting;
    while (host::PeekMessage(&waiting, nullptr, host::WM_MOUSEMOVE, host::WM_MBUTTONDBLCLK, host::PM_REMOVE)) {
    }
}

uint32_t VLTickCount() {
    return host::timeGetTime() * 60 / 1000;
}
