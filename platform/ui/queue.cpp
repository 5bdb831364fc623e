// Messages: sent, posted, taken in order; hooks, timers, accelerators.
#include "platform/ui/queue.h"

#include <algorithm>
#include <deque>

#include "platform/clipboard.h"
#include "platform/clock.h"
#include "platform/ui/backend.h"
#include "platform/ui/input.h"
#include "platform/ui/paint.h"
#include "platform/ui/script.h"

namespace host {

struct Hook {
    HOOKPROC procedure;
};

struct AcceleratorTable {
    std::vector<ACCEL> entries;
};

namespace {

struct Timer {
    HWND window;
    uintptr_t id;
    DWORD period, due;
    TIMERPROC procedure;
};

std::deque<MSG> posted;
std::optional<int> quit;
std::vector<Timer> timers;
std::vector<Hook*> hooks;  // newest last
uintptr_t nextTimerId = 1;
MSG current;

// The 32-bit clock may run over: only differences count.
bool IsDue(DWORD time, DWORD now) {
    return int32_t(now - time) >= 0;
}

bool IsWanted(const MSG& message, HWND window, UINT first, UINT last) {
    return (!window || message.hwnd == window) &&
           ((!first && !last) || (message.message >= first && message.message <= last));
}

LRESULT Deliver(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    WindowNode* node = FindNode(window);
    return node ? node->procedure(window, message, wParam, lParam) : 0;
}

void ShowToHooks(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (hooks.empty()) return;
    CWPSTRUCT sent{lParam, wParam, message, window};
    hooks.back()->procedure(0, 0, reinterpret_cast<LPARAM>(&sent));
}

bool NextTimer(MSG* out, HWND window, UINT first, UINT last, bool take) {
    const DWORD now = GetTickCount();
    for (Timer& timer : timers) {
        if (!IsDue(timer.due, now)) continue;
        const MSG message{timer.window, WM_TIMER, timer.id, reinterpret_cast<LPARAM>(timer.procedure), now, {}};
        if (!IsWanted(message, window, first, last)) continue;
        if (take) timer.due = now + timer.period;
        *out = message;
        return true;
    }
    return false;
}

bool NextMessage(MSG* out, HWND window, UINT first, UINT last, bool take) {
    for (auto message = posted.begin(); message != posted.end(); ++message) {
        if (!IsWanted(*message, window, first, last)) continue;
        *out = *message;
        if (take) posted.erase(message);
        return true;
    }
    if (NextInputMessage(out, window, first, last, take)) return true;
    if (quit && !first && !last) {
        *out = {nullptr, WM_QUIT, WPARAM(*quit), 0, GetTickCount(), {}};
        if (take) quit.reset();
        return true;
    }
    const MSG paint{nullptr, WM_PAINT, 0, 0, 0, {}};
    if (IsWanted(paint, nullptr, first, last)) {
        if (const HWND unpainted = NextWindowToPaint(window)) {
            *out = {unpainted, WM_PAINT, 0, 0, GetTickCount(), {}};
            return true;
        }
    }
    return NextTimer(out, window, first, last, take);
}

}  // namespace

LRESULT SendMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (!FindNode(window)) return 0;
    ShowToHooks(window, message, wParam, lParam);
    return Deliver(window, message, wParam, lParam);
}

BOOL PostMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (window && !FindNode(window)) return false;
    POINT place;
    GetCursorPos(&place);
    posted.push_back({window, message, wParam, lParam, GetTickCount(), place});
    return true;
}

void PostQuitMessage(int exitCode) {
    quit = exitCode;
}

BOOL PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove) {
    if (!(remove & PM_ASIS)) CollectInput();
    MSG found;
    if (!NextMessage(&found, window, first, last, remove & PM_REMOVE)) return false;
    if (remove & PM_REMOVE) current = found;
    if (message) *message = found;
    return true;
}

BOOL GetMessage(MSG* message, HWND window, UINT first, UINT last) {
    while (!PeekMessage(message, window, first, last, PM_REMOVE)) WaitForMessage(60'000);
    return message->message != WM_QUIT;
}

BOOL WaitForMessage(DWORD milliseconds) {
    const DWORD end = GetTickCount() + milliseconds;
    for (;;) {
        CollectInput();
        if (IsMessageWaiting()) return true;
        PresentScreen(true);
        const DWORD now = GetTickCount();
        if (IsDue(end, now)) return false;
        DWORD wait = end - now;
        for (const Timer& timer : timers) wait = IsDue(timer.due, now) ? 0 : std::min(wait, timer.due - now);
        ScriptSeesSleep();
        HostBackend().Wait(wait);
    }
}

BOOL WaitMessage() {
    while (!WaitForMessage(60'000)) {
    }
    return true;
}

bool IsMessageWaiting() {
    if (!posted.empty() || quit || IsInputWaiting() || IsPaintingPending()) return true;
    const DWORD now = GetTickCount();
    return std::any_of(timers.begin(), timers.end(), [&](const Timer& timer) { return IsDue(timer.due, now); });
}

LRESULT DispatchMessage(const MSG* message) {
    if (message->message == WM_TIMER && message->lParam) {
        const auto known =
            std::any_of(timers.begin(), timers.end(), [&](const Timer& t) { return t.id == message->wParam; });
        if (known)
            reinterpret_cast<TIMERPROC>(message->lParam)(message->hwnd, WM_TIMER, message->wParam, GetTickCount());
        return 0;
    }
    if (message->message == WM_PAINT) ShowToHooks(message->hwnd, WM_PAINT, 0, 0);
    return Deliver(message->hwnd, message->message, message->wParam, message->lParam);
}

// Printable characters come from the user's keyboard layout as input of their own.
BOOL TranslateMessage(const MSG* message) {
    if (message->message != WM_KEYDOWN && message->message != WM_SYSKEYDOWN) return false;
    int character = 0;
    switch (message->wParam) {
        case VK_BACK: character = 8; break;
        case VK_TAB: character = 9; break;
        case VK_RETURN: character = 13; break;
        case VK_ESCAPE: character = 27; break;
        default:
            if (GetKeyState(VK_CONTROL) >= 0 || message->wParam < 'A' || message->wParam > 'Z') return false;
            character = int(message->wParam) - 'A' + 1;
    }
    posted.push_front({message->hwnd, UINT(message->message == WM_KEYDOWN ? WM_CHAR : WM_SYSCHAR), WPARAM(character),
                       message->lParam, message->time, message->pt});
    return true;
}

DWORD GetMessageTime() {
    return current.time;
}
DWORD GetMessagePos() {
    return DWORD(MakeLong(current.pt.x, current.pt.y));
}
BOOL SetMessageQueue(int) {
    return true;
}

HHOOK SetWindowsHookExA(int kind, HOOKPROC procedure, HINSTANCE, DWORD) {
    if (kind != WH_CALLWNDPROC || !procedure) return nullptr;
    return hooks.emplace_back(new Hook{procedure});
}

BOOL UnhookWindowsHookEx(HHOOK hook) {
    const auto found = std::find(hooks.begin(), hooks.end(), hook);
    if (found == hooks.end()) return false;
    delete hook;
    hooks.erase(found);
    return true;
}

LRESULT CallNextHookEx(HHOOK hook, int code, WPARAM wParam, LPARAM lParam) {
    const auto found = std::find(hooks.begin(), hooks.end(), hook);
    return found == hooks.begin() || found == hooks.end() ? 0 : (*(found - 1))->procedure(code, wParam, lParam);
}

uintptr_t SetTimer(HWND window, uintptr_t id, UINT milliseconds, TIMERPROC procedure) {
    if (window && !FindNode(window)) return 0;
    KillTimer(window, id);
    if (!window || !id) id = nextTimerId++ | 0x10000;
    const DWORD period = std::max(milliseconds, 10u);
    timers.push_back({window, id, period, GetTickCount() + period, procedure});
    return id;
}

BOOL KillTimer(HWND window, uintptr_t id) {
    return std::erase_if(timers, [&](const Timer& timer) { return timer.window == window && timer.id == id; }) > 0;
}

HACCEL CreateAcceleratorTableA(const ACCEL* entries, int count) {
    return entries && count > 0 ? new AcceleratorTable{{entries, entries + count}} : nullptr;
}

BOOL DestroyAcceleratorTable(HACCEL table) {
    delete table;
    return table != nullptr;
}

int CommandOfKey(HACCEL table, const MSG* message) {
    const bool isKey = message->message == WM_KEYDOWN || message->message == WM_SYSKEYDOWN;
    if (!table || IsHostLoopRunning() || (!isKey && message->message != WM_CHAR)) return 0;
    const int held = (GetKeyState(VK_SHIFT) < 0 ? FSHIFT : 0) | (GetKeyState(VK_CONTROL) < 0 ? FCONTROL : 0) |
                     (GetKeyState(VK_MENU) < 0 ? FALT : 0);
    for (const ACCEL& entry : table->entries) {
        if (entry.key != message->wParam || bool(entry.fVirt & FVIRTKEY) != isKey) continue;
        if (isKey && (entry.fVirt & (FSHIFT | FCONTROL | FALT)) != held) continue;
        return entry.cmd;
    }
    return 0;
}

// The program says what can be chosen just now, as when its menus open.
static bool CanBeChosen(HWND window, UINT command) {
    const HMENU bar = GetMenu(window);
    SendMessage(window, WM_INITMENU, reinterpret_cast<WPARAM>(bar), 0);
    for (int i = 0; i < GetMenuItemCount(bar); ++i) {
        const HMENU menu = GetSubMenu(bar, i);
        constexpr UINT kNone = 0xFFFFFFFF;
        if (GetMenuState(menu, command, 0) == kNone) continue;
        SendMessage(window, WM_INITMENUPOPUP, reinterpret_cast<WPARAM>(menu), MakeLong(i, 0));
        return !(GetMenuState(menu, command, 0) & (MF_GRAYED | MF_DISABLED));
    }
    return true;
}

int TranslateAcceleratorA(HWND window, HACCEL table, const MSG* message) {
    const int command = CommandOfKey(table, message);
    if (command && CanBeChosen(window, UINT(command))) SendMessage(window, WM_COMMAND, WPARAM(1 << 16 | command), 0);
    return command != 0;
}

void ForgetMessagesOf(HWND window) {
    std::erase_if(posted, [&](const MSG& message) {
        if (message.hwnd != window) return false;
        if (message.message == WM_DROPFILES) DragFinish(reinterpret_cast<HDROP>(message.wParam));
        return true;
    });
    std::erase_if(timers, [&](const Timer& timer) { return timer.window == window; });
}

void RunTimersAndPainting() {
    MSG message;
    for (int turn = 0; turn < 16; ++turn) {  // a window that never validates must not stop the rest
        const HWND window = NextWindowToPaint();
        if (!window) break;
        message = {window, WM_PAINT, 0, 0, GetTickCount(), {}};
        DispatchMessage(&message);
    }
    if (NextTimer(&message, nullptr, 0, 0, true)) DispatchMessage(&message);
}

LRESULT CallWindowProcA(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return procedure ? procedure(window, message, wParam, lParam) : 0;
}

}  // namespace host
