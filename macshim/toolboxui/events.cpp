// The event queue and every call that looks at the mouse, the keys or the time.
#include "macshim/toolbox_globals.h"
#include "macshim/toolboxui/internal.h"
#include "macshim/utilities/trap_patches.h"
#include "platform/clock.h"

namespace {

constexpr int kPoolSize = 32, kSpareForAutoKeys = 4;
EvQEl pool[kPoolSize];
bool inUse[kPoolSize];
bool isHandlingPress = false;  // from a mouse-down until the program asks for more input

QHdr& Queue() {
    return *toolboxGlobals.EventQueue;
}

EvQElPtr First() {
    return static_cast<EvQElPtr>(Queue().qHead);
}
EvQElPtr Next(EvQElPtr element) {
    return static_cast<EvQElPtr>(element->qLink);
}

void Remove(EvQElPtr element) {
    QHdr& queue = Queue();
    QElem* before = nullptr;
    for (QElem* each = queue.qHead; each && each != element; each = each->qLink) before = each;
    (before ? before->qLink : queue.qHead) = element->qLink;
    if (queue.qTail == element) queue.qTail = before;
    element->qLink = nullptr;
    if (element >= pool && element < pool + kPoolSize) inUse[element - pool] = false;
}

EvQElPtr FreeElement() {
    for (int i = 0; i < kPoolSize; ++i) {
        if (!std::exchange(inUse[i], true)) return &pool[i];
    }
    return nullptr;
}

bool IsAlmostFull() {
    return std::count(std::begin(inUse), std::end(inUse), false) < kSpareForAutoKeys;
}

constexpr bool IsIn(int16_t mask, int16_t what) {
    return what == nullEvent || (uint16_t(mask) >> what & 1);
}

void Stamp(EventRecord& event, bool asOfLastMessage = false) {
    const host::InputState input = host::LastInput();
    event.when = TickCount();
    event.where = PointOf(input.pointer);
    event.modifiers = ModifiersNow(asOfLastMessage);
}

// Who only asks for presses leaves the releases lying: those from before a press would end it at once.
void ForgetReleasesBefore(EvQElPtr press) {
    for (EvQElPtr element = First(); element != press;) {
        const EvQElPtr next = Next(element);
        if (element->evtQWhat == mouseUp) Remove(element);
        element = next;
    }
}

bool TakeQueued(int16_t mask, EventRecord* event, bool take) {
    for (EvQElPtr element = First(); element; element = Next(element)) {
        if (!IsIn(mask, element->evtQWhat)) continue;
        *event = {element->evtQWhat, element->evtQMessage, element->evtQWhen, element->evtQWhere,
                  element->evtQModifiers};
        if (!take) return true;
        isHandlingPress = element->evtQWhat == mouseDown;
        if (isHandlingPress) {
            ForgetReleasesBefore(element);
            TakeMenuChoice(element->menuChoice);
        }
        Remove(element);
        return true;
    }
    return false;
}

// Activations first, then updates from the front to the back.
bool TakeMade(int16_t mask, EventRecord* event, WindowPtr updatesOf, bool take) {
    for (WindowRecord** cell : {toolboxGlobals.CurDeactive, toolboxGlobals.CurActivate}) {
        if (!*cell || !IsIn(mask, activateEvt)) continue;
        const WindowPtr window = *cell;
        if (take) *cell = nullptr;
        if (!IsWindowOpen(window)) continue;
        *event = {activateEvt, reinterpret_cast<intptr_t>(window)};
        Stamp(*event);
        event->modifiers = uint16_t(event->modifiers | (cell == toolboxGlobals.CurActivate ? activeFlag : 0));
        return true;
    }
    if (!IsIn(mask, updateEvt)) return false;
    WindowPtr window = NextWindowToUpdate();
    if (updatesOf) window = updatesOf->visible && !EmptyRgn(updatesOf->updateRgn) ? updatesOf : nullptr;
    if (!window) return false;
    *event = {updateEvt, reinterpret_cast<intptr_t>(window)};
    Stamp(*event);
    return true;
}

bool IsToolboxWindow(host::HWND window) {
    return window == session.frameWindow || MSH_GetwPtr(window);
}

// F10, and Alt with the letter of a menu.
bool IsMenuKey(const host::MSG& message) {
    const auto key = message.wParam;
    return message.message == host::WM_SYSKEYDOWN ? key >= 'A' && key <= 'Z'
                                                  : message.message == host::WM_KEYDOWN && key == host::VK_F1 + 9;
}

bool OpensMenu(const host::MSG& message) {
    if (!IsMenuKey(message) || !IsToolboxWindow(message.hwnd) || DialogNestingCount) return false;
    // Not where the program would refuse a click on the bar.
    const auto answer = host::SendMessage(session.frameWindow, host::WM_MOUSEACTIVATE, 0, host::HTMENU);
    const int letter = message.message == host::WM_SYSKEYDOWN ? int(message.wParam) : 0;
    return answer != host::MA_NOACTIVATEANDEAT && host::TrackMenuBarByKey(session.frameWindow, letter);
}

// Help and Undo share F1: the program's own key handler decides.
bool IsCommandKey(const host::MSG& message) {
    const bool isHelpKey = message.message == host::WM_KEYDOWN && message.wParam == host::VK_F1;
    return !isHelpKey && host::CommandOfKey(static_cast<host::HACCEL>(session.accelerators), &message);
}

// Alt is a key like others here: what is typed with it goes to the program. Only Alt+F4 is the host's.
void TakeSystemKey(host::MSG& message) {
    const bool isSystemKey = message.message >= host::WM_SYSKEYDOWN && message.message <= host::WM_SYSCHAR;
    if (isSystemKey && message.wParam != host::VK_F4 && IsToolboxWindow(message.hwnd))
        message.message -= host::WM_SYSKEYDOWN - host::WM_KEYDOWN;
}

void Deliver(host::MSG& message) {
    if (OpensMenu(message)) return;
    TakeSystemKey(message);
    if (IsCommandKey(message)) {
        host::TranslateAcceleratorA(session.frameWindow, static_cast<host::HACCEL>(session.accelerators), &message);
        return;
    }
    host::TranslateMessage(&message);
    host::DispatchMessage(&message);
}

bool IsInput(const host::MSG& message) {
    return (message.message >= host::WM_KEYFIRST && message.message <= host::WM_KEYLAST) ||
           (message.message >= host::WM_MOUSEFIRST && message.message <= host::WM_MOUSELAST) ||
           (message.message >= host::WM_NCMOUSEMOVE && message.message <= host::WM_NCLBUTTONDBLCLK);
}

// For loops that follow the mouse and for long computations: keys and buttons reach the event queue, everything else
// waits for the event loop. Otherwise a drag or a render could be entered again from inside. A key that opens a menu or
// gives a command waits, too, with what is typed after it, and so does what the queue has no room for, unless the
// program looks for keys to stop by.
enum class CommandKeys { Wait, AreOthers };
void CollectKeysAndButtons(CommandKeys commandKeys = CommandKeys::Wait) {
    host::CollectInput();
    if (host::IsHostLoopRunning()) return;
    host::MSG message;
    // A menu choice only queues its event, and what is typed after it comes after it.
    while (host::PeekMessage(&message, session.frameWindow, host::WM_COMMAND, host::WM_COMMAND, host::PM_ASIS) &&
           message.wParam & 0xFF00) {
        host::PeekMessage(&message, session.frameWindow, host::WM_COMMAND, host::WM_COMMAND,
                          host::PM_REMOVE | host::PM_ASIS);
        host::DispatchMessage(&message);
    }
    constexpr struct {
        host::UINT first, last;
    } kRanges[] = {{host::WM_KEYFIRST, host::WM_KEYLAST}, {host::WM_LBUTTONDOWN, host::WM_MBUTTONDBLCLK}};
    for (const auto& range : kRanges) {
        while (host::PeekMessage(&message, nullptr, range.first, range.last, host::PM_ASIS) &&
               IsToolboxWindow(message.hwnd)) {
            if (commandKeys == CommandKeys::Wait && IsAlmostFull()) return;
            if (commandKeys == CommandKeys::Wait && (IsMenuKey(message) || IsCommandKey(message))) break;
            if (!host::PeekMessage(&message, message.hwnd, range.first, range.last, host::PM_REMOVE | host::PM_ASIS))
                break;
            TakeSystemKey(message);
            host::DispatchMessage(&message);
        }
    }
}

EvQElPtr FirstMouseEvent() {
    for (EvQElPtr element = First(); element; element = Next(element)) {
        if (element->evtQWhat == mouseDown || element->evtQWhat == mouseUp) return element;
    }
    return nullptr;
}

}  // namespace

// ---- The queue ----------------------------------------------------------------------------------------------------

uint16_t ModifiersNow(bool asOfLastMessage) {
    const host::InputState input = host::LastInput();
    const auto down = [&](int key) { return asOfLastMessage ? host::GetKeyState(key) < 0 : input.IsDown(key); };
    uint16_t modifiers = 0;
    if (!down(host::VK_LBUTTON)) modifiers |= btnState;
    if (down(host::VK_CONTROL)) modifiers |= cmdKey | controlKey;
    if (down(host::VK_SHIFT)) modifiers |= shiftKey;
    if (down(host::VK_MENU)) modifiers |= optionKey;
    if (input.keys[host::VK_CAPITAL] & 1) modifiers |= alphaLock;
    return modifiers;
}

EvQElPtr QueueEvent(int16_t what, intptr_t message, uint16_t modifiers, Point where) {
    // A long operation must not lose the mouse-up or the key that cancels it to a key that is held down.
    const bool canBeLeftOut =
        what == autoKey || (what == osEvt && (message & 0xFF000000) == (kMouseMovedMessage & 0xFF000000));
    if (canBeLeftOut && IsAlmostFull()) return nullptr;
    EvQElPtr element = FreeElement();
    if (!element) {
        Remove(First());
        element = FreeElement();
    }
    if (!element) return nullptr;
    *element = {};
    element->evtQWhat = what;
    element->evtQMessage = message;
    element->evtQWhen = TickCount();
    element->evtQWhere = where;
    element->evtQModifiers = modifiers;
    QHdr& queue = Queue();
    (queue.qTail ? queue.qTail->qLink : queue.qHead) = element;
    queue.qTail = element;
    return element;
}

void ResetEventQueue() {
    Queue() = {};
    std::fill(std::begin(inUse), std::end(inUse), false);
}

OSErr PPostEvent(int16_t what, intptr_t message, EvQElPtr* out) {
    const EvQElPtr element = QueueEvent(what, message, ModifiersNow(false), PointOf(host::LastInput().pointer));
    if (out) *out = element;
    return element ? noErr : 1;
}
OSErr PostMacEvent(int16_t what, intptr_t message) {
    return PPostEvent(what, message, nullptr);
}

QHdr* GetEvQHdr() {
    CollectKeysAndButtons(CommandKeys::AreOthers);
    return &Queue();
}

void FlushEvents(int16_t mask, int16_t stopMask) {
    CollectKeysAndButtons(CommandKeys::AreOthers);
    for (EvQElPtr element = First(); element;) {
        const EvQElPtr next = Next(element);
        if (uint16_t(stopMask) >> element->evtQWhat & 1) return;
        if (IsIn(mask, element->evtQWhat)) Remove(element);
        element = next;
    }
}

// ---- Fetching -----------------------------------------------------------------------------------------------------

Boolean NextEvent(int16_t mask, EventRecord* event, uint32_t sleep, RgnHandle mouseRegion, WindowPtr updatesOf) {
    const uint32_t start = host::GetTickCount(), longest = std::min<uint64_t>(uint64_t(sleep) * 16, INT32_MAX);
    if (mask != updateMask) isHandlingPress = false;
    // An eaten click, a moved mouse, a dropped file: the caller looks at where things stand now.
    bool hasChanged = false;
    for (;;) {
        if (TakeQueued(mask, event, true)) return true;
        host::MSG message;
        bool sawInput = false;
        while (!sawInput && host::PeekMessage(&message, nullptr, 0, 0, host::PM_REMOVE)) {
            // Who only draws goes on to the paint messages, which stand behind keys and clicks.
            sawInput = IsInput(message) && mask != updateMask;
            hasChanged = true;
            Deliver(message);
            if (TakeQueued(mask, event, true)) return true;
        }
        if (TakeMade(mask, event, updatesOf, true)) return true;
        const host::POINT pointer = host::LastInput().pointer;
        if (mouseRegion && IsIn(mask, osEvt) && !PtInRgn(PointOf(pointer), mouseRegion)) {
            *event = {osEvt, kMouseMovedMessage};
            Stamp(*event);
            return true;
        }
        const uint32_t waited = host::GetTickCount() - start;
        if (hasChanged || waited >= longest) break;
        hasChanged = host::WaitForMessage(longest - waited);
        if (!hasChanged) break;
    }
    *event = {};
    Stamp(*event);
    return false;
}

static Boolean OwnWaitNextEvent(int16_t mask, EventRecord* event, uint32_t sleep, RgnHandle mouseRegion) {
    return NextEvent(mask, event, sleep, mouseRegion, nullptr);
}
static Boolean OwnGetNextEvent(int16_t mask, EventRecord* event) {
    return NextEvent(mask, event, 0, nullptr, nullptr);
}

static Boolean OwnEventAvail(int16_t mask, EventRecord* event) {
    host::MSG message;
    if (!TakeQueued(mask, event, false) && host::PeekMessage(&message, nullptr, 0, 0, host::PM_REMOVE))
        Deliver(message);
    if (TakeQueued(mask, event, false) || TakeMade(mask, event, nullptr, false)) return true;
    *event = {};
    Stamp(*event);
    return false;
}

Boolean OSEventAvail(int16_t mask, EventRecord* event) {
    CollectKeysAndButtons();
    if (TakeQueued(mask, event, false)) return true;
    *event = {};
    Stamp(*event);
    return false;
}

Boolean PumpMessages(int16_t, EventRecord*, int32_t milliseconds) {
    const uint32_t start = host::GetTickCount(), longest = uint32_t(std::clamp(milliseconds, 0, 32767));
    for (;;) {
        host::MSG message;
        while (host::PeekMessage(&message, nullptr, 0, 0, host::PM_REMOVE)) Deliver(message);
        const uint32_t waited = host::GetTickCount() - start;
        if (waited >= longest || !host::WaitForMessage(longest - waited)) return false;
    }
}

// ---- Mouse, keys, time --------------------------------------------------------------------------------------------

static Boolean OwnButton() {
    CollectKeysAndButtons();
    return host::LastInput().IsDown(host::VK_LBUTTON);
}

static Boolean OwnStillDown() {
    return Button() && !FirstMouseEvent();
}

static Boolean OwnWaitMouseUp() {
    if (StillDown()) return true;
    for (EvQElPtr element = First(); element; element = Next(element)) {
        if (element->evtQWhat != mouseUp) continue;
        Remove(element);
        break;
    }
    return false;
}

// A press that the program follows late ends where the button went up, wherever the pointer has gone since.
static void OwnGetMouse(Point* local) {
    CollectKeysAndButtons();
    const EvQElPtr next = isHandlingPress ? FirstMouseEvent() : nullptr;
    *local = next && next->evtQWhat == mouseUp ? next->evtQWhere : PointOf(host::LastInput().pointer);
    GlobalToLocal(local);
}

void GetKeys(KeyMap keys) {
    CollectKeysAndButtons();
    std::fill_n(keys, sizeof(KeyMap), uint8_t(0));
    const host::InputState input = host::LastInput();
    const auto press = [&](int code) { keys[code / 8] = uint8_t(keys[code / 8] | 1 << (code % 8)); };
    for (int key = 8; key < 256; ++key) {
        if (const int code = MacKeyCode(key); code >= 0 && input.IsDown(key)) press(code);
    }
    if (input.IsDown(host::VK_CONTROL)) press(kKeyControl);  // it is the command key, too
}

uint32_t TickCount() {
    return *toolboxGlobals.Ticks = host::GetTickCount() / 16;
}
uint32_t GetCaretTime() {
    return host::GetCaretBlinkTime() / 16;
}
uint32_t GetDblTime() {
    return host::GetDoubleClickTime() / 16;
}

int MacKeyCode(int key) {
    // Keys by their place on a US keyboard.
    static const auto codes = [] {
        std::array<int16_t, 256> table;
        table.fill(-1);
        constexpr char kLetters[] = "asdfhgzxcv\0bqweryt123465=97-80]ou[ip\0lj'k;\\,/nm.";  // from code 0 on
        for (int code = 0; code < int(sizeof kLetters) - 1; ++code) {
            const int c = kLetters[code];
            for (int key = 1; key < 256 && c; ++key) {
                if (host::CharacterOfKey(key) == c && (key < host::VK_NUMPAD0 || key > host::VK_DIVIDE))
                    table[size_t(key)] = int16_t(code);
            }
        }
        constexpr struct {
            int key, code;
        } kOthers[] = {
            {host::VK_RETURN, kKeyReturn}, {host::VK_SEPARATOR, kKeyEnter},
            {host::VK_TAB, kKeyTab},       {host::VK_SPACE, kKeySpace},
            {host::VK_OEM_3, 50},          {host::VK_BACK, kKeyBackspace},
            {host::VK_ESCAPE, kKeyEscape}, {host::VK_CONTROL, kKeyCommand},
            {host::VK_SHIFT, kKeyShift},   {host::VK_CAPITAL, kKeyCapsLock},
            {host::VK_MENU, kKeyOption},   {host::VK_HOME, kKeyHome},
            {host::VK_PRIOR, kKeyPageUp},  {host::VK_DELETE, kKeyDelete},
            {host::VK_END, kKeyEnd},       {host::VK_NEXT, kKeyPageDown},
            {host::VK_INSERT, 114},        {host::VK_LEFT, kKeyLeft},
            {host::VK_RIGHT, kKeyRight},   {host::VK_DOWN, kKeyDown},
            {host::VK_UP, kKeyUp},         {host::VK_DECIMAL, 65},
            {host::VK_MULTIPLY, 67},       {host::VK_ADD, 69},
            {host::VK_NUMLOCK, 71},        {host::VK_DIVIDE, 75},
            {host::VK_SUBTRACT, 78},       {host::VK_OEM_102, 10},
        };
        for (const auto& other : kOthers) table[size_t(other.key)] = int16_t(other.code);
        constexpr int16_t kDigits[] = {82, 83, 84, 85, 86, 87, 88, 89, 91, 92};
        std::copy(std::begin(kDigits), std::end(kDigits), table.begin() + host::VK_NUMPAD0);
        constexpr int16_t kFunctionKeys[] = {122, 120, 99, 118, 96, 97, 98, 100, 101, 109, 103, 111, 105, 107, 113};
        std::copy(std::begin(kFunctionKeys), std::end(kFunctionKeys), table.begin() + host::VK_F1);
        return table;
    }();
    return codes[size_t(key & 0xFF)];
}

// ---- Calls that a program may replace ------------------------------------------------------------------------------

static void OwnSystemTask() {}
static ReplaceableCall systemTaskTrap(0xA9B4, OwnSystemTask);
void SystemTask() {
    systemTaskTrap();
}

static ReplaceableCall waitNextEventTrap(0xA860, OwnWaitNextEvent);
Boolean WaitNextEvent(int16_t mask, EventRecord* event, uint32_t sleep, RgnHandle mouseRegion) {
    return waitNextEventTrap(mask, event, sleep, mouseRegion);
}

static ReplaceableCall getNextEventTrap(0xA970, OwnGetNextEvent);
Boolean GetNextEvent(int16_t mask, EventRecord* event) {
    return getNextEventTrap(mask, event);
}

static ReplaceableCall eventAvailTrap(0xA971, OwnEventAvail);
Boolean EventAvail(int16_t mask, EventRecord* event) {
    return eventAvailTrap(mask, event);
}

static ReplaceableCall getMouseTrap(0xA972, OwnGetMouse);
void GetMouse(Point* local) {
    getMouseTrap(local);
}

static ReplaceableCall stillDownTrap(0xA973, OwnStillDown);
Boolean StillDown() {
    return stillDownTrap();
}

static ReplaceableCall buttonTrap(0xA974, OwnButton);
Boolean Button() {
    return buttonTrap();
}

static ReplaceableCall waitMouseUpTrap(0xA977, OwnWaitMouseUp);
Boolean WaitMouseUp() {
    return waitMouseUpTrap();
}
