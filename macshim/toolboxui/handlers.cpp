// What the application's window procedures hand on: the host's messages become Toolbox events.
#include "macshim/toolboxui/internal.h"
#include "macshim/utilities/text_conversion.h"

namespace {

// Characters of keys that print nothing.
int SpecialCharacter(int key) {
    if (key >= host::VK_F1 && key <= host::VK_F15) return 16;
    switch (key) {
        case host::VK_HOME: return 1;
        case host::VK_END: return 4;
        case host::VK_HELP:
        case host::VK_INSERT: return 5;
        case host::VK_BACK: return 8;
        case host::VK_TAB: return 9;
        case host::VK_PRIOR: return 11;
        case host::VK_NEXT: return 12;
        case host::VK_RETURN: return 13;
        case host::VK_ESCAPE: return 27;
        case host::VK_LEFT: return 28;
        case host::VK_RIGHT: return 29;
        case host::VK_UP: return 30;
        case host::VK_DOWN: return 31;
        case host::VK_DELETE: return 127;
    }
    return 0;
}

bool IsModifier(int key) {
    return key == host::VK_SHIFT || key == host::VK_CONTROL || key == host::VK_MENU || key == host::VK_CAPITAL ||
           key == host::VK_NUMLOCK;
}

host::LRESULT Default(host::HWND window, host::UINT message, host::WPARAM wParam, host::LPARAM lParam) {
    return window == session.frameWindow ? host::DefFrameProc(window, session.clientWindow, message, wParam, lParam)
                                         : host::DefWindowProc(window, message, wParam, lParam);
}

host::POINT ScreenPlace(host::HWND window, host::LPARAM lParam) {
    host::POINT place{host::LowWord(lParam), host::HighWord(lParam)};
    host::ClientToScreen(window, &place);
    return place;
}

void QueueButton(int16_t what, host::POINT place) {
    const uint16_t modifiers = ModifiersNow(true);
    QueueEvent(what, 0, uint16_t(what == mouseDown ? modifiers & ~btnState : modifiers | btnState), PointOf(place));
}

bool sessionIsEnding = false;

}  // namespace

host::LRESULT MSH_EventMouse(host::HWND window, host::UINT message, host::WPARAM wParam, host::LPARAM lParam) {
    const bool isOurs = MSH_GetwPtr(window) != nullptr;
    switch (message) {
        case host::WM_LBUTTONDOWN:
        case host::WM_LBUTTONDBLCLK:
            // Wherever the button goes up, the event belongs here.
            host::SetCapture(window);
            QueueButton(mouseDown, ScreenPlace(window, lParam));
            return 0;
        case host::WM_LBUTTONUP:
            host::ReleaseCapture();
            QueueButton(mouseUp, ScreenPlace(window, lParam));
            return 0;
        case host::WM_NCLBUTTONDOWN:
        case host::WM_NCLBUTTONDBLCLK: {
            const host::POINT place{host::LowWord(lParam), host::HighWord(lParam)};
            const auto hit = host::DefWindowProc(window, host::WM_NCHITTEST, 0, lParam);
            // A caption code with a point in the content asks for the host's own move loop.
            if (!isOurs || hit == host::HTCLIENT) return Default(window, message, wParam, lParam);
            host::SetCapture(window);
            QueueButton(mouseDown, place);
            return 0;
        }
        case host::WM_NCLBUTTONUP:
            if (isOurs) QueueButton(mouseUp, {host::LowWord(lParam), host::HighWord(lParam)});
            return 0;
        case host::WM_SETCURSOR:
            if (!isOurs || host::LowWord(lParam) != host::HTCLIENT) return Default(window, message, wParam, lParam);
            if (CurrentCursor()) host::SetCursor(CurrentCursor());  // on the border the host has set its own
            return 1;
        case host::WM_NCHITTEST: return Default(window, message, wParam, lParam);
    }
    return 0;
}

host::LRESULT MSH_EventKey(host::HWND, host::UINT message, host::WPARAM wParam, host::LPARAM lParam) {
    const int key = int(wParam), code = std::max(0, MacKeyCode(int(lParam >> 16 & 0xFF)));
    const bool repeated = lParam >> 30 & 1;
    const uint16_t modifiers = ModifiersNow(true);
    const Point where = PointOf(host::LastInput().pointer);
    const auto queue = [&](int16_t what, int character) {
        QueueEvent(what, (character & 0xFF) | code << 8, modifiers, where);
    };

    if (message == host::WM_CHAR) {
        if (key >= 32 && key != 127 && !(modifiers & (cmdKey | optionKey)))
            queue(repeated ? autoKey : keyDown, MacFromAnsi(uint8_t(key)));
        return 0;
    }
    if (IsModifier(key) || (message != host::WM_KEYDOWN && message != host::WM_KEYUP)) return 0;
    const int special = code == kKeyEnter ? 3 : SpecialCharacter(key);
    int character = special ? special : host::CharacterOfKey(key);
    if (!special && modifiers & shiftKey && character >= 'a' && character <= 'z') character -= 'a' - 'A';
    if (message == host::WM_KEYUP) {
        queue(keyUp, character);
    } else if (special || modifiers & (cmdKey | optionKey)) {
        // All others come as characters of the user's keyboard layout.
        queue(repeated ? autoKey : keyDown, character);
    }
    return 0;
}

int32_t MSH_EventUpdate(host::HWND window) {
    const WindowPtr ours = MSH_GetwPtr(window);
    if (!ours) return 0;
    const host::HRGN update = host::CreateRectRgn(0, 0, 0, 0);
    host::GetUpdateRgn(window, update, false);
    RgnHandle added = NewRgn();
    SetHostRegion(added, update);
    OffsetRgn(added, ours->portRect.left, ours->portRect.top);
    UnionRgn(ours->updateRgn, added, ours->updateRgn);
    DisposeRgn(added);
    host::ValidateRect(window, nullptr);
    return 1;
}

// The event loop selects windows, not the host.
host::LRESULT MSH_EventActivate(host::HWND window, host::UINT message, host::WPARAM wParam, host::LPARAM lParam) {
    if (message == host::WM_MOUSEACTIVATE) return host::MA_NOACTIVATE;
    RestoreHiddenCursor();
    return 0;
}

host::LRESULT MSH_WindChange(host::HWND window, host::UINT message, host::WPARAM wParam, host::LPARAM lParam) {
    const WindowPtr ours = MSH_GetwPtr(window);
    if (!ours) return Default(window, message, wParam, lParam);
    if (message == host::WM_ERASEBKGND) {
        const InPort port(ours);
        RGBColor colour;
        GetBackColor(&colour);
        host::RECT client;
        host::GetClientRect(window, &client);
        const host::HBRUSH brush = host::CreateSolidBrush(RGBToColorRef(colour));
        host::FillRect(reinterpret_cast<host::HDC>(wParam), &client, brush);
        host::DeleteObject(brush);
        return 1;
    }
    if (message == host::WM_SIZE || message == host::WM_MOVE) ResizePortOf(ours);
    return 0;
}

host::LRESULT MSH_NCMessage(host::HWND window, host::UINT message, host::WPARAM wParam, host::LPARAM lParam) {
    return Default(window, message, wParam, lParam);
}

// ---- Choices from the menu bar ------------------------------------------------------------------------------------

host::LRESULT MSH_EventMenuSel(uint16_t command) {
    constexpr uint16_t kQuit = 0xFFFF;
    // Closing the window twice must not ask twice.
    if (command == kQuit && IsQuitWaiting()) return 0;
    const int32_t choice = command == kQuit ? QuitChoice() : MenuChoiceOf(command);
    if (!choice) return 0;
    if (const EvQElPtr element = QueueEvent(mouseDown, 0, ModifiersNow(true), Point{1, 1}))
        element->menuChoice = choice;
    return 0;
}

host::LRESULT MSH_SysCommand(host::HWND window, int32_t isFrame, host::HWND, host::WPARAM command) {
    const WindowPtr ours = isFrame ? nullptr : MSH_GetwPtr(window);
    if ((command & 0xFFF0) != host::SC_MAXIMIZE || !ours || ours->layer != WindowLayer::Document) return 0;
    host::RECT frame;
    host::GetWindowRect(window, &frame);
    const host::RECT title{frame.left, frame.top, frame.right, frame.top + host::GetSystemMetrics(host::SM_CYCAPTION)};
    for (int x = title.right - 1; x > title.left; --x) {
        const host::LPARAM place = host::MakeLong(x, (title.top + title.bottom) / 2);
        if (host::SendMessage(window, host::WM_NCHITTEST, 0, place) != host::HTMAXBUTTON) continue;
        QueueButton(mouseDown, {x, (title.top + title.bottom) / 2});
        return 1;
    }
    return 0;
}

// ---- The program as a whole ---------------------------------------------------------------------------------------

void MSH_ActivateApp(bool active) {
    ShareScreenColours(active);
    if (sessionIsEnding || host::IsHostLoopRunning() || !session.clipboardCallback) return;
    // Two more operations of the same callback: the program goes to the background, and comes back.
    constexpr ClipboardOperation kSuspend{3}, kResume{4};
    session.clipboardCallback(active ? kResume : kSuspend, 0, nullptr, nullptr, 0, nullptr, nullptr);
}

void MSH_EndSession(bool asked) {
    sessionIsEnding = asked;
}
void MSH_TopMainWnd() {
    host::RaiseHostWindow();
}
