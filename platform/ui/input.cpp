// The one door for input: collecting, the key tables, and which window a click or a key is for.
#include "platform/ui/input.h"

#include <algorithm>
#include <deque>

#include "platform/clock.h"
#include "platform/programs.h"
#include "platform/sound.h"
#include "platform/ui/overlay.h"
#include "platform/ui/paint.h"
#include "platform/ui/queue.h"
#include "platform/ui/script.h"
#include "platform/ui/theme.h"
#include "platform/ui/window.h"

namespace host {

namespace {

std::deque<HostInput> waiting;
uint8_t keysNow[256], keysThen[256];  // bit 7 down, bit 0 toggled; now and as of the message taken last
POINT pointer;
std::optional<RECT> cage;
HWND capture = nullptr, focus = nullptr, active = nullptr;
HCURSOR shape = nullptr;
int shownCount = 0;
bool foreground = true;

struct Click {
    DWORD time = 0;
    POINT place;
    int button = -1;
    HWND window = nullptr;
} lastClick;

constexpr int kButtonKeys[] = {VK_LBUTTON, VK_RBUTTON, VK_MBUTTON};

void NoteKey(uint8_t (&keys)[256], const HostInput& input) {
    const bool isButton = input.kind == HostInput::Down || input.kind == HostInput::Up;
    const bool isKey = input.kind == HostInput::KeyDown || input.kind == HostInput::KeyUp;
    if (!isButton && !isKey) return;
    uint8_t& key = keys[(isButton ? kButtonKeys[std::clamp(input.button, 0, 2)] : input.key) & 0xFF];
    const bool down = input.kind == HostInput::Down || input.kind == HostInput::KeyDown;
    if (down && !(key & 0x80)) key ^= 1;
    key = uint8_t(down ? key | 0x80 : key & ~0x80);
    if (input.capsLock) keys[VK_CAPITAL] = uint8_t((keys[VK_CAPITAL] & 0x80) | *input.capsLock);
}

int16_t StateOf(const uint8_t (&keys)[256], int key) {
    const uint8_t state = keys[key & 0xFF];
    return int16_t((state & 0x80 ? 0x8000 : 0) | (state & 1));
}

WPARAM HeldKeys() {
    WPARAM held = 0;
    for (const auto& [key, bit] : {std::pair<int, WPARAM>{VK_LBUTTON, MK_LBUTTON},
                                   {VK_RBUTTON, MK_RBUTTON},
                                   {VK_MBUTTON, MK_MBUTTON},
                                   {VK_SHIFT, MK_SHIFT},
                                   {VK_CONTROL, MK_CONTROL}}) {
        if (keysThen[key] & 0x80) held |= bit;
    }
    return held;
}

bool IsMouse(const HostInput& input) {
    return input.kind <= HostInput::Wheel;
}
bool IsKey(const HostInput& input) {
    return input.kind >= HostInput::KeyDown && input.kind <= HostInput::Character;
}

UINT MouseMessage(const HostInput& input, bool client, bool isDouble) {
    switch (input.kind) {
        case HostInput::Move: return client ? WM_MOUSEMOVE : WM_NCMOUSEMOVE;
        case HostInput::Wheel: return client ? UINT(WM_MOUSEWHEEL) : 0;
        case HostInput::Down: break;
        case HostInput::Up:
            return client ? UINT(WM_LBUTTONUP + 3 * input.button) : input.button ? 0 : UINT(WM_NCLBUTTONUP);
        default: return 0;
    }
    if (!client) return input.button ? 0 : UINT(isDouble ? WM_NCLBUTTONDBLCLK : WM_NCLBUTTONDOWN);
    return UINT((isDouble ? WM_LBUTTONDBLCLK : WM_LBUTTONDOWN) + 3 * input.button);
}

bool IsDoubleClick(const HostInput& input, HWND window) {
    return input.kind == HostInput::Down && lastClick.window == window && lastClick.button == input.button &&
           input.time - lastClick.time <= GetDoubleClickTime() && std::abs(input.place.x - lastClick.place.x) <= 2 &&
           std::abs(input.place.y - lastClick.place.y) <= 2;
}

enum class Verdict { Deliver, Drop };

// Asks the window whether a click may activate it. False: the click is eaten.
bool ActivateByClick(HWND window, int hit, UINT message) {
    WindowNode* node = FindNode(window);
    if (!node) return false;
    const HWND top = TopLevelOf(*node)->handle;
    if (window == active) return true;
    const auto answer =
        SendMessage(window, WM_MOUSEACTIVATE, reinterpret_cast<WPARAM>(top), MakeLong(hit, int(message)));
    if (answer == MA_ACTIVATE || answer == MA_ACTIVATEANDEAT) SetActiveWindow(top);
    return answer != MA_ACTIVATEANDEAT && answer != MA_NOACTIVATEANDEAT;
}

// Finds out whom the mouse input is for. With `take` it also does what goes with it.
Verdict RouteMouse(const HostInput& input, MSG& out, bool take) {
    out.time = input.time;
    out.pt = input.place;
    if (FindNode(capture)) {
        POINT place = input.place;
        ScreenToClient(capture, &place);
        if (input.kind == HostInput::Wheel) place = input.place;
        out.hwnd = capture;
        out.message = MouseMessage(input, true, false);
        out.wParam = HeldKeys() | WPARAM(uint16_t(input.amount)) << 16;
        out.lParam = MakeLong(place.x, place.y);
        return Verdict::Deliver;
    }

    const HWND window = WindowFromPoint(input.place);
    const WindowNode* node = FindNode(window);
    if (!node) return Verdict::Drop;
    if (!IsWindowEnabled(window)) {
        if (take && input.kind == HostInput::Down) MessageBeep(0);
        return Verdict::Drop;
    }
    const int hit = int(SendMessage(window, WM_NCHITTEST, 0, MakeLong(input.place.x, input.place.y)));
    if (!(node = FindNode(window)) || hit == HTNOWHERE || hit == HTERROR) return Verdict::Drop;
    const bool client = hit == HTCLIENT;
    const bool isDouble = IsDoubleClick(input, window) && (!client || node->kind->style & CS_DBLCLKS);
    out.hwnd = window;
    out.message = MouseMessage(input, client, isDouble);
    if (!out.message) return Verdict::Drop;

    POINT place = input.place;
    if (client && input.kind != HostInput::Wheel) ScreenToClient(window, &place);
    out.lParam = MakeLong(place.x, place.y);
    if (!take) return Verdict::Deliver;

    if (input.kind == HostInput::Down) {
        lastClick = isDouble ? Click() : Click{input.time, input.place, input.button, window};
        if (!ActivateByClick(window, hit, out.message) || !FindNode(window)) return Verdict::Drop;
    }
    if (input.kind != HostInput::Up && input.kind != HostInput::Wheel) {
        SendMessage(window, WM_SETCURSOR, reinterpret_cast<WPARAM>(window), MakeLong(hit, int(out.message)));
    }
    out.wParam = client ? HeldKeys() : WPARAM(hit);
    if (input.kind == HostInput::Wheel) out.wParam |= WPARAM(uint16_t(input.amount)) << 16;
    return FindNode(window) ? Verdict::Deliver : Verdict::Drop;
}

Verdict RouteKey(const HostInput& input, MSG& out) {
    const HWND window = FindNode(focus) ? focus : ScreenWindow() ? ScreenWindow()->handle : nullptr;
    if (!window || !IsWindowEnabled(window)) return Verdict::Drop;
    const bool alt = keysThen[VK_MENU] & 0x80 && !(keysThen[VK_CONTROL] & 0x80);
    const bool up = input.kind == HostInput::KeyUp;
    const UINT plain = input.kind == HostInput::Character ? WM_CHAR : up ? WM_KEYUP : WM_KEYDOWN;
    out = {window,
           plain + (alt ? UINT(WM_SYSKEYDOWN - WM_KEYDOWN) : 0),
           WPARAM(input.key),
           LPARAM(1 | input.position << 16 | (input.repeated || up ? 1 << 30 : 0) | (up ? uint32_t(1) << 31 : 0)),
           input.time,
           input.place};
    return Verdict::Deliver;
}

void ChangeFocusOfProgram(bool on) {
    foreground = on;
    if (on) HostClipboardChanged();
    const WindowNode* screen = ScreenWindow();
    if (!screen) return;
    const HWND window = screen->handle;
    SendMessage(window, WM_ACTIVATEAPP, on, 0);
    if (on) {
        const HWND last = std::exchange(active, nullptr);
        SetActiveWindow(FindNode(last) ? last : window);
    } else if (const HWND last = active; FindNode(last)) {
        SendMessage(last, WM_NCACTIVATE, false, 0);
        SendMessage(last, WM_ACTIVATE, WA_INACTIVE, 0);
    }
}

void DropOn(HWND window, POINT place, std::vector<std::string> paths) {
    // The window under the pointer that accepts files, else those around and behind it, at last the screen's window.
    while (FindNode(window) && !AcceptsDroppedFiles(window)) window = GetParent(window);
    if (!FindNode(window) && ScreenWindow()) window = ScreenWindow()->handle;
    DropFiles(window, place, std::move(paths));
}

// What is no message for a window but concerns the screen as a whole.
void HandleHostEvent(const HostInput& input) {
    switch (input.kind) {
        case HostInput::Resize: SizeScreen(input.place.x, input.place.y); break;
        case HostInput::Focus: ChangeFocusOfProgram(input.on); break;
        case HostInput::Drop: DropOn(WindowFromPoint(input.place), input.place, input.paths); break;
        case HostInput::EndSession:
            if (!ScreenWindow() || !SendMessage(ScreenWindow()->handle, WM_QUERYENDSESSION, 0, 0)) break;
            [[fallthrough]];
        case HostInput::Close:
            if (ScreenWindow())
                PostMessage(ScreenWindow()->handle, WM_SYSCOMMAND, SC_CLOSE, MakeLong(input.place.x, input.place.y));
            break;
        default: break;
    }
}

void Accept(HostInput input) {
    input.time = GetTickCount();
    if (IsMouse(input)) {
        if (cage) {
            input.place.x = std::clamp(input.place.x, cage->left, std::max(cage->left, cage->right - 1));
            input.place.y = std::clamp(input.place.y, cage->top, std::max(cage->top, cage->bottom - 1));
        }
        pointer = input.place;
    }
    if (IsKey(input)) input.place = pointer;
    NoteKey(keysNow, input);
    const bool merges = input.kind == HostInput::Move || input.kind == HostInput::Resize;
    if (merges && !waiting.empty() && waiting.back().kind == input.kind) waiting.pop_back();
    waiting.push_back(std::move(input));
}

}  // namespace

// What a later copy of the program was started with, as if it had been dropped on this one.
static void TakeHandedFiles() {
    const WindowNode* screen = ScreenWindow();
    while (screen) {
        std::optional<std::vector<std::string>> paths = TakeHandedPaths();
        if (!paths) return;
        if (!paths->empty()) DropFiles(screen->handle, {0, 0}, std::move(*paths));
        RaiseHostWindow();
    }
}

void CollectInput() {
    // A loop that does nothing but ask would burn a processor: from the third call in a millisecond on it sleeps.
    static DWORD lastTime = 0;
    static int calls = 0;
    const DWORD now = GetTickCount();
    calls = now == lastTime ? calls + 1 : 0;
    lastTime = now;
    HostInput input;
    bool any = false;
    while (HostBackend().Next(input)) {
        Accept(std::move(input));
        input = {};
        any = true;
    }
    TakeHandedFiles();
    PresentScreen(false);
    if (calls >= 3 && !any && waiting.empty()) HostBackend().Wait(1);
}

bool IsInputWaiting() {
    return !waiting.empty() && !IsHostLoopRunning();
}
bool IsUntakenInput() {
    return !waiting.empty();
}

bool NextInputMessage(MSG* message, HWND window, UINT first, UINT last, bool take) {
    if (IsHostLoopRunning()) return false;
    const bool all = !first && !last;
    const auto wants = [&](UINT from, UINT to) { return all || (first <= to && last >= from); };
    // Routing sends messages, and their handlers may take input themselves: places are looked up anew each time.
    for (size_t i = 0; i < waiting.size();) {
        const HostInput input = waiting[i];
        if (!IsMouse(input) && !IsKey(input)) {
            if (!all || !take || window) {
                ++i;
                continue;
            }
            waiting.erase(waiting.begin() + ptrdiff_t(i));
            HandleHostEvent(input);
            i = 0;
            continue;
        }
        if (IsMouse(input) ? !wants(WM_MOUSEFIRST, WM_MOUSELAST) && !wants(WM_NCMOUSEMOVE, WM_NCLBUTTONDBLCLK)
                           : !wants(WM_KEYFIRST, WM_KEYLAST)) {
            ++i;
            continue;
        }
        MSG found;
        const Verdict first_look = IsMouse(input) ? RouteMouse(input, found, false) : RouteKey(input, found);
        const bool wanted = first_look == Verdict::Deliver && (!window || found.hwnd == window) &&
                            (all || (found.message >= first && found.message <= last));
        if (first_look == Verdict::Deliver && !wanted) {
            ++i;
            continue;
        }
        if (!take && wanted) {
            *message = found;
            return true;
        }
        if (i >= waiting.size()) return false;
        waiting.erase(waiting.begin() + ptrdiff_t(i));
        NoteKey(keysThen, input);
        const Verdict verdict = IsMouse(input) ? RouteMouse(input, found, true) : RouteKey(input, found);
        if (verdict == Verdict::Drop) continue;
        *message = found;
        return true;
    }
    return false;
}

bool TakeHostInput(HostInput* input) {
    for (auto next = waiting.begin(); next != waiting.end(); ++next) {
        if (next->kind == HostInput::Resize) {
            const HostInput resize = *next;
            waiting.erase(next);
            HandleHostEvent(resize);
            return TakeHostInput(input);
        }
        if (!IsMouse(*next) && !IsKey(*next)) continue;  // waits for the end of the loop
        *input = std::move(*next);
        waiting.erase(next);
        NoteKey(keysThen, *input);
        return true;
    }
    return false;
}

void PutInput(HostInput input) {
    Accept(std::move(input));
}

void ForgetInputOf(HWND window) {
    for (HWND* place : {&capture, &focus, &active, &lastClick.window}) {
        if (*place == window) *place = nullptr;
    }
    if (!active && ScreenWindow() && ScreenWindow()->handle != window && foreground) active = ScreenWindow()->handle;
}

int CharacterOfKey(int key) {
    if (key >= 'A' && key <= 'Z') return key - 'A' + 'a';
    if (key >= '0' && key <= '9') return key;
    if (key >= VK_NUMPAD0 && key <= VK_NUMPAD0 + 9) return key - VK_NUMPAD0 + '0';
    switch (key) {
        case VK_SPACE: return ' ';
        case VK_MULTIPLY: return '*';
        case VK_ADD: return '+';
        case VK_SUBTRACT: return '-';
        case VK_DECIMAL: return '.';
        case VK_DIVIDE: return '/';
        case VK_OEM_1: return ';';
        case VK_OEM_PLUS: return '=';
        case VK_OEM_COMMA: return ',';
        case VK_OEM_MINUS: return '-';
        case VK_OEM_PERIOD: return '.';
        case VK_OEM_2: return '/';
        case VK_OEM_3: return '`';
        case VK_OEM_4: return '[';
        case VK_OEM_5: return '\\';
        case VK_OEM_6: return ']';
        case VK_OEM_7: return '\'';
        case VK_OEM_102: return '<';
    }
    return 0;
}

// ---- What programs ask --------------------------------------------------------------------------------------------

HWND SetCapture(HWND window) {
    return std::exchange(capture, FindNode(window) ? window : nullptr);
}
BOOL ReleaseCapture() {
    capture = nullptr;
    return true;
}
HWND GetCapture() {
    return capture;
}

InputState LastInput() {
    return {pointer, keysNow};
}

BOOL GetCursorPos(POINT* out) {
    CollectInput();
    if (out) *out = pointer;
    return true;
}

BOOL SetCursorPos(int x, int y) {
    const RECT& screen = RootNode().client;
    pointer = {std::clamp(x, 0, std::max(0, screen.right - 1)), std::clamp(y, 0, std::max(0, screen.bottom - 1))};
    // The pointer has been put there: what it did before is no motion from here.
    std::erase_if(waiting, [](const HostInput& input) { return input.kind == HostInput::Move; });
    HostBackend().MovePointer(pointer);
    return true;
}

BOOL ClipCursor(const RECT* area) {
    if (area) {
        cage = *area;
    } else {
        cage.reset();
    }
    return true;
}

int16_t GetAsyncKeyState(int key) {
    CollectInput();
    return StateOf(keysNow, key);
}
int16_t GetKeyState(int key) {
    return StateOf(keysThen, key);
}
UINT GetDoubleClickTime() {
    return 500;
}
UINT GetCaretBlinkTime() {
    return 530;
}

HCURSOR SetCursor(HCURSOR cursor) {
    const HCURSOR before = std::exchange(shape, cursor);
    if (before != cursor) HostBackend().SetPointer(shownCount >= 0 ? shape : nullptr);
    return before;
}
HCURSOR GetCursor() {
    return shape;
}

int ShowCursor(BOOL show) {
    shownCount += show ? 1 : -1;
    HostBackend().SetPointer(shownCount >= 0 ? shape : nullptr);
    return shownCount;
}

BOOL SetForegroundWindow(HWND window) {
    if (!FindNode(window)) return false;
    HostBackend().Raise();
    SetActiveWindow(window);
    return true;
}
HWND GetForegroundWindow() {
    return foreground ? active : nullptr;
}

HWND SetActiveWindow(HWND window) {
    WindowNode* node = FindNode(window);
    if (!node) return nullptr;
    window = TopLevelOf(*node)->handle;
    const HWND before = active;
    if (before == window) return before;
    if (FindNode(before)) {
        SendMessage(before, WM_NCACTIVATE, false, 0);
        SendMessage(before, WM_ACTIVATE, WA_INACTIVE, reinterpret_cast<LPARAM>(window));
    }
    if (!FindNode(window)) return before;
    active = window;
    SendMessage(window, WM_NCACTIVATE, true, 0);
    SendMessage(window, WM_ACTIVATE, WA_ACTIVE, reinterpret_cast<LPARAM>(before));
    SetFocus(window);
    return before;
}
HWND GetActiveWindow() {
    return FindNode(active) ? active : nullptr;
}

HWND SetFocus(HWND window) {
    const HWND before = focus;
    if (before == window || (window && !FindNode(window))) return before;
    focus = window;
    SendMessage(before, WM_KILLFOCUS, reinterpret_cast<WPARAM>(window), 0);
    SendMessage(window, WM_SETFOCUS, reinterpret_cast<WPARAM>(before), 0);
    return before;
}
HWND GetFocus() {
    return FindNode(focus) ? focus : nullptr;
}

void RaiseHostWindow() {
    WindowNode* screen = ScreenWindow();
    if (!screen) return;
    if (screen->minimised) ShowWindow(screen->handle, SW_RESTORE);
    HostBackend().Raise();
}

// ---- Dropped files and the clipboard ------------------------------------------------------------------------------

void DropFiles(HWND window, POINT screenPoint, std::vector<std::string> paths) {
    if (!FindNode(window)) return;
    ScreenToClient(window, &screenPoint);
    PostMessage(window, WM_DROPFILES, reinterpret_cast<WPARAM>(MakeDroppedFiles(screenPoint, std::move(paths))), 0);
}

static HWND clipboardViewer = nullptr;

HWND SetClipboardViewer(HWND window) {
    SetClipboardChangedHook([] { SendMessage(clipboardViewer, WM_DRAWCLIPBOARD, 0, 0); });
    return std::exchange(clipboardViewer, window);
}

BOOL ChangeClipboardChain(HWND leaving, HWND next) {
    if (clipboardViewer == leaving) clipboardViewer = next;
    return true;
}

}  // namespace host
