// Window classes, creation and destruction, the tree with its order, places and sizes.
#include "platform/ui/window.h"

#include <algorithm>
#include <cstring>

#include "platform/ui/backend.h"
#include "platform/ui/input.h"
#include "platform/ui/queue.h"
#include "platform/ui/theme.h"

namespace host {

namespace {

struct Slot {
    std::unique_ptr<WindowNode> node;
    uint32_t generation = 0;
};

std::vector<Slot> slots;
std::vector<std::shared_ptr<WindowClass>> classes;
HWND screenWindow = nullptr;

// Handles stay clear of the small numbers that stand for places in the order, and within 31 bits.
HWND NewHandle(std::unique_ptr<WindowNode> node) {
    auto slot = std::find_if(slots.begin(), slots.end(), [](const Slot& s) { return !s.node; });
    if (slot == slots.end()) slot = slots.insert(slots.end(), Slot());
    slot->generation = slot->generation % 0x7FFF + 1;
    const auto value = uintptr_t(slot->generation) << 16 | uintptr_t(slot - slots.begin());
    node->handle = reinterpret_cast<HWND>(value);
    slot->node = std::move(node);
    return slot->node->handle;
}

bool SameName(std::string_view a, std::string_view b) {
    return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), [](char x, char y) {
               return std::tolower(static_cast<unsigned char>(x)) == std::tolower(static_cast<unsigned char>(y));
           });
}

std::shared_ptr<WindowClass> FindClass(std::string_view name) {
    for (const auto& kind : classes) {
        if (SameName(kind->name, name)) return kind;
    }
    return nullptr;
}

// Owned windows lie above their owner, floating ones below the others.
int Layer(const WindowNode& node) {
    if (!node.owner) return node.exStyle & WS_EX_TOPMOST ? 3 : 0;
    return node.style & kFloatingWindowStyle ? 1 : 2;
}

void PlaceInOrder(WindowNode& node, HWND behind) {
    auto& order = node.parent->children;
    order.erase(std::remove(order.begin(), order.end(), &node), order.end());

    auto place = order.begin();
    if (behind == HWND_BOTTOM) {
        place = order.end();
    } else if (const WindowNode* front = FindNode(behind); front && front->parent == node.parent) {
        place = std::find(order.begin(), order.end(), front);
        if (place != order.end()) ++place;
    }
    const int layer = Layer(node);
    while (place != order.end() && Layer(**place) > layer) ++place;
    while (place != order.begin() && Layer(**(place - 1)) < layer) --place;
    order.insert(place, &node);
}

void MoveTree(WindowNode& node, int dx, int dy) {
    for (RECT* rect : {&node.outer, &node.client})
        *rect = {rect->left + dx, rect->top + dy, rect->right + dx, rect->bottom + dy};
    for (WindowNode* child : node.children) MoveTree(*child, dx, dy);
}

// Takes the new outer rectangle, asks the window for its client area and tells it what has changed.
void SetPlace(HWND window, const RECT& outer, bool always, int sizeKind = SIZE_RESTORED) {
    WindowNode* node = FindNode(window);
    if (!node) return;
    const RECT before = node->client;
    {
        LayoutChange change;
        RECT client = outer;
        SendMessage(window, WM_NCCALCSIZE, 0, reinterpret_cast<LPARAM>(&client));
        if (!(node = FindNode(window))) return;
        client.right = std::max(client.left, client.right);
        client.bottom = std::max(client.top, client.bottom);
        for (WindowNode* child : node->children) MoveTree(*child, client.left - before.left, client.top - before.top);
        node->outer = outer;
        node->client = client;
    }
    const RECT now = node->client;
    const int width = now.right - now.left, height = now.bottom - now.top;
    if (always || width != before.right - before.left || height != before.bottom - before.top) {
        SendMessage(window, WM_SIZE, WPARAM(sizeKind), MakeLong(width, height));
    }
    if (always || now.left != before.left || now.top != before.top) {
        const WindowNode* moved = FindNode(window);
        if (!moved) return;
        const RECT& around = moved->parent->client;
        SendMessage(window, WM_MOVE, 0, MakeLong(now.left - around.left, now.top - around.top));
    }
}

void SetShown(HWND window, bool show) {
    WindowNode* node = FindNode(window);
    if (!node || node->visible == show) return;
    SendMessage(window, WM_SHOWWINDOW, show, 0);
    if (!(node = FindNode(window))) return;
    LayoutChange change;
    node->visible = show;
    if (show) {
        node->style |= WS_VISIBLE;
    } else {
        node->style &= ~WS_VISIBLE;
    }
}

void DestroyNode(HWND window) {
    WindowNode* node = FindNode(window);
    if (!node) return;
    {
        LayoutChange change;
        auto& order = node->parent->children;
        order.erase(std::remove(order.begin(), order.end(), node), order.end());
    }
    ForgetInputOf(window);
    ForgetMessagesOf(window);
    DestroyMenu(node->menu);
    if (screenWindow == window) {
        screenWindow = nullptr;
        HostBackend().Close();
    }
    slots[reinterpret_cast<uintptr_t>(window) & 0xFFFF].node.reset();
}

}  // namespace

// ---- The tree -----------------------------------------------------------------------------------------------------

WindowNode* FindNode(HWND window) {
    const auto value = reinterpret_cast<uintptr_t>(window);
    const size_t index = value & 0xFFFF;
    if (value < 0x10000 || index >= slots.size()) return nullptr;
    const Slot& slot = slots[index];
    return slot.generation == value >> 16 ? slot.node.get() : nullptr;
}

WindowNode& RootNode() {
    static const HWND root = [] {
        auto node = std::make_unique<WindowNode>();
        node->visible = true;
        node->kind = std::make_shared<WindowClass>();
        node->kind->name = "#32769";
        node->procedure = node->kind->procedure = [](HWND, UINT, WPARAM, LPARAM) -> LRESULT { return 0; };
        return NewHandle(std::move(node));
    }();
    return *FindNode(root);
}

WindowNode* ScreenWindow() {
    return FindNode(screenWindow);
}

bool IsShown(const WindowNode& node) {
    for (const WindowNode* each = &node; each; each = each->parent) {
        if (!each->visible || (each->minimised && each->handle != screenWindow)) return false;
    }
    return true;
}

WindowNode* TopLevelOf(WindowNode& node) {
    WindowNode* top = &node;
    while (top->parent && top->parent != &RootNode()) top = top->parent;
    return top;
}

// ---- Classes ------------------------------------------------------------------------------------------------------

WORD RegisterClassA(const WNDCLASSA* description) {
    if (!description || !description->lpszClassName || !description->lpfnWndProc) return 0;
    if (FindClass(description->lpszClassName)) return 0;
    auto kind = std::make_shared<WindowClass>();
    kind->name = description->lpszClassName;
    kind->style = description->style;
    kind->procedure = description->lpfnWndProc;
    kind->extraBytes = std::clamp(description->cbWndExtra, 0, 4096);
    kind->module = description->hInstance;
    kind->icon = description->hIcon;
    kind->cursor = description->hCursor;
    kind->background = description->hbrBackground;
    if (description->lpszMenuName) kind->menuName = description->lpszMenuName;
    classes.push_back(std::move(kind));
    return WORD(0xC000 + classes.size());
}

BOOL GetClassInfo(HINSTANCE, const char* name, WNDCLASSA* out) {
    const auto kind = name ? FindClass(name) : nullptr;
    if (!kind || !out) return false;
    *out = {.style = kind->style,
            .lpfnWndProc = kind->procedure,
            .cbWndExtra = kind->extraBytes,
            .hInstance = kind->module,
            .hIcon = kind->icon,
            .hCursor = kind->cursor,
            .hbrBackground = kind->background,
            .lpszMenuName = kind->menuName.empty() ? nullptr : kind->menuName.c_str(),
            .lpszClassName = kind->name.c_str()};
    return true;
}

BOOL UnregisterClass(const char* name, HINSTANCE) {
    const auto kind = name ? FindClass(name) : nullptr;
    if (!kind) return false;
    for (const Slot& slot : slots) {
        if (slot.node && slot.node->kind == kind) return false;
    }
    classes.erase(std::find(classes.begin(), classes.end(), kind));
    return true;
}

// ---- Making and unmaking ------------------------------------------------------------------------------------------

HWND CreateWindowExA(uint32_t exStyle, const char* className, const char* title, uint32_t style, int x, int y,
                     int width, int height, HWND parentOrOwner, HMENU menuOrId, HINSTANCE module, void* parameter) {
    if (!className) return nullptr;
    auto kind = FindClass(className);
    if (!kind && SameName(className, "mdiclient")) {
        WNDCLASSA client{.lpfnWndProc = MDIClientProc, .lpszClassName = "mdiclient"};
        client.hbrBackground = reinterpret_cast<HBRUSH>(intptr_t(COLOR_APPWORKSPACE + 1));
        RegisterClassA(&client);
        kind = FindClass(className);
    }
    if (!kind) return nullptr;

    if (exStyle & WS_EX_MDICHILD) style |= WS_CHILD;
    WindowNode* around = FindNode(parentOrOwner);
    if (parentOrOwner && (!around || around->destroying)) return nullptr;
    if ((style & WS_CHILD) && !around) return nullptr;

    auto fresh = std::make_unique<WindowNode>();
    fresh->kind = kind;
    fresh->procedure = kind->procedure;
    fresh->style = style & ~WS_VISIBLE;
    fresh->exStyle = exStyle;
    fresh->module = module;
    fresh->enabled = !(style & WS_DISABLED);
    fresh->text = title ? title : "";
    fresh->extra.resize(size_t(kind->extraBytes));
    fresh->parent = style & WS_CHILD ? around : &RootNode();
    if (style & WS_CHILD) {
        fresh->id = reinterpret_cast<intptr_t>(menuOrId);
    } else {
        fresh->owner = around ? TopLevelOf(*around)->handle : nullptr;
        fresh->menu = menuOrId;
    }
    WindowNode* node = fresh.get();
    const HWND window = NewHandle(std::move(fresh));
    PlaceInOrder(*node, HWND_TOP);

    // The first window that nobody owns is the screen.
    const bool fillsScreen = !(style & WS_CHILD) && !node->owner && !ScreenWindow();
    if (fillsScreen) {
        screenWindow = window;
        HostBackend().Open(node->text, exStyle & WS_EX_TOPMOST);
        if (kind->icon) HostBackend().SetIcon(*kind->icon);
        const SIZE size = HostBackend().Size();
        SizeScreen(size.cx, size.cy);
    }
    const RECT& screen = RootNode().client;
    if (fillsScreen) {
        x = y = 0;
        width = screen.right;
        height = screen.bottom;
    }
    if (x == CW_USEDEFAULT) x = y = 40;
    if (width == CW_USEDEFAULT) width = screen.right / 2, height = screen.bottom / 2;

    CREATESTRUCTA creation{parameter, module, node->menu, parentOrOwner,      height,    width,
                           y,         x,      style,      title ? title : "", className, exStyle};
    const auto record = reinterpret_cast<LPARAM>(&creation);
    if (!SendMessage(window, WM_NCCREATE, 0, record)) {
        DestroyNode(window);
        return nullptr;
    }
    const POINT corner{node->parent->client.left + x, node->parent->client.top + y};
    RECT outer{corner.x, corner.y, corner.x + std::max(width, 0), corner.y + std::max(height, 0)};
    RECT client = outer;
    SendMessage(window, WM_NCCALCSIZE, 0, reinterpret_cast<LPARAM>(&client));
    node->outer = outer;
    node->client = {client.left, client.top, std::max(client.left, client.right), std::max(client.top, client.bottom)};

    if (SendMessage(window, WM_CREATE, 0, record) == -1) {
        DestroyWindow(window);
        return nullptr;
    }
    if (!(node = FindNode(window))) return nullptr;
    const RECT& place = node->client;
    SendMessage(window, WM_SIZE, SIZE_RESTORED, MakeLong(place.right - place.left, place.bottom - place.top));
    if (!(node = FindNode(window))) return nullptr;
    SendMessage(window, WM_MOVE, 0,
                MakeLong(place.left - node->parent->client.left, place.top - node->parent->client.top));
    if (style & WS_VISIBLE) ShowWindow(window, SW_SHOW);
    return IsWindow(window) ? window : nullptr;
}

HWND CreateDialogIndirectParamA(HINSTANCE module, const DLGTEMPLATE* description, HWND parent, DLGPROC procedure,
                                LPARAM parameter) {
    if (!description || !procedure) return nullptr;
    if (!FindClass("#32770")) {
        WNDCLASSA dialog{
            .style = CS_DBLCLKS, .lpfnWndProc = DialogClassProc, .cbWndExtra = 32, .lpszClassName = "#32770"};
        dialog.hbrBackground = reinterpret_cast<HBRUSH>(intptr_t(COLOR_BTNFACE + 1));
        RegisterClassA(&dialog);
    }
    if (!parent && ScreenWindow()) parent = ScreenWindow()->handle;
    const uint32_t style = description->style & ~uint32_t(WS_VISIBLE);
    const HWND window =
        CreateWindowExA(description->dwExtendedStyle, "#32770", "", style, description->x, description->y,
                        description->cx, description->cy, parent, nullptr, module, nullptr);
    WindowNode* node = FindNode(window);
    if (!node) return nullptr;
    node->dialogProcedure = procedure;
    SendMessage(window, WM_INITDIALOG, 0, parameter);
    if (description->style & WS_VISIBLE) ShowWindow(window, SW_SHOW);
    return IsWindow(window) ? window : nullptr;
}

BOOL DestroyWindow(HWND window) {
    WindowNode* node = FindNode(window);
    if (!node || node->destroying || node == &RootNode()) return false;
    node->destroying = true;
    SendMessage(window, WM_DESTROY, 0, 0);

    // Procedures may have destroyed some of them meanwhile, so each is looked up again.
    std::vector<HWND> dependents;
    if ((node = FindNode(window))) {
        for (const WindowNode* child : node->children) dependents.push_back(child->handle);
        for (const WindowNode* other : RootNode().children) {
            if (other->owner == window) dependents.push_back(other->handle);
        }
    }
    for (const HWND dependent : dependents) DestroyWindow(dependent);
    SendMessage(window, WM_NCDESTROY, 0, 0);
    DestroyNode(window);
    return true;
}

BOOL IsWindow(HWND window) {
    return FindNode(window) != nullptr;
}

// ---- Showing, placing, order --------------------------------------------------------------------------------------

BOOL ShowWindow(HWND window, int how) {
    WindowNode* node = FindNode(window);
    if (!node) return false;
    const bool wasVisible = node->visible;
    const bool isScreen = window == screenWindow;

    if (how == SW_SHOWMINIMIZED || how == SW_MINIMIZE) {
        if (!node->minimised) {
            {
                LayoutChange change;
                node->minimised = true;
            }
            if (isScreen) HostBackend().Minimise();
            SendMessage(window, WM_SIZE, SIZE_MINIMIZED, 0);
        }
        return wasVisible;
    }
    if (how == SW_HIDE) {
        if (isScreen) HostBackend().Show(false);
        SetShown(window, false);
        return wasVisible;
    }
    if (isScreen) {
        how == SW_SHOWMAXIMIZED ? HostBackend().ShowMaximised() : HostBackend().Show(true);
        const SIZE size = HostBackend().Size();
        SizeScreen(size.cx, size.cy);
        SetActiveWindow(window);
    }
    if (node->minimised) {
        {
            LayoutChange change;
            node->minimised = false;
        }
        if (isScreen) HostBackend().Restore();
        const RECT client = node->client;
        SendMessage(window, WM_SIZE, SIZE_RESTORED, MakeLong(client.right - client.left, client.bottom - client.top));
    }
    SetShown(window, true);
    return wasVisible;
}

BOOL IsWindowVisible(HWND window) {
    const WindowNode* node = FindNode(window);
    for (; node; node = node->parent) {
        if (!node->visible) return false;
        if (node == &RootNode()) return true;
    }
    return false;
}

BOOL IsIconic(HWND window) {
    const WindowNode* node = FindNode(window);
    return node && node->minimised;
}

BOOL IsZoomed(HWND window) {
    return window && window == screenWindow && !IsIconic(window);
}

BOOL SetWindowPos(HWND window, HWND behind, int x, int y, int width, int height, UINT flags) {
    WindowNode* node = FindNode(window);
    if (!node || node == &RootNode()) return false;
    const bool isScreen = window == screenWindow;

    if (!(flags & SWP_NOZORDER) && behind != window) {
        LayoutChange change;
        if (behind == HWND_TOPMOST) node->exStyle |= WS_EX_TOPMOST;
        if (behind == HWND_NOTOPMOST) node->exStyle &= ~WS_EX_TOPMOST;
        PlaceInOrder(*node, behind);
    }
    if (!isScreen && (flags & (SWP_NOMOVE | SWP_NOSIZE)) != (SWP_NOMOVE | SWP_NOSIZE)) {
        const RECT old = node->outer, around = node->parent->client;
        RECT outer = old;
        if (!(flags & SWP_NOMOVE)) outer.left = around.left + x, outer.top = around.top + y;
        outer.right = outer.left + (flags & SWP_NOSIZE ? old.right - old.left : std::max(width, 0));
        outer.bottom = outer.top + (flags & SWP_NOSIZE ? old.bottom - old.top : std::max(height, 0));
        if (outer != old || flags & SWP_FRAMECHANGED) SetPlace(window, outer, false);
    } else if (flags & SWP_FRAMECHANGED) {
        SetPlace(window, node->outer, false);
        if ((node = FindNode(window))) node->framePending = true;
    }
    if (flags & SWP_SHOWWINDOW) SetShown(window, true);
    if (flags & SWP_HIDEWINDOW) SetShown(window, false);
    return true;
}

BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL) {
    return SetWindowPos(window, nullptr, x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
}

BOOL BringWindowToTop(HWND window) {
    return SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
}

void SizeScreen(int width, int height) {
    WindowNode& root = RootNode();
    const RECT screen{0, 0, width, height};
    if (root.outer == screen) return;
    {
        LayoutChange change;
        root.outer = root.client = screen;
        SetScreenSize(width, height);
    }
    if (WindowNode* window = ScreenWindow(); window && window->outer != screen) {
        SetPlace(window->handle, screen, false, SIZE_MAXIMIZED);
        std::vector<HWND> others;
        for (const WindowNode* node : RootNode().children) {
            if (node->dialogProcedure) others.push_back(node->handle);
        }
        for (const HWND other : others) SendMessage(other, WM_DISPLAYCHANGE, 32, MakeLong(width, height));
    }
}

// ---- Coordinates --------------------------------------------------------------------------------------------------

BOOL GetWindowRect(HWND window, RECT* out) {
    const WindowNode* node = FindNode(window);
    if (!node || !out) return false;
    *out = node->outer;
    return true;
}

BOOL GetClientRect(HWND window, RECT* out) {
    const WindowNode* node = FindNode(window);
    if (!node || !out) return false;
    *out = {0, 0, node->client.right - node->client.left, node->client.bottom - node->client.top};
    return true;
}

int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count) {
    const WindowNode *source = FindNode(from), *target = FindNode(to);
    if ((from && !source) || (to && !target) || !points) return 0;
    const POINT a = source ? POINT{source->client.left, source->client.top} : POINT{};
    const POINT b = target ? POINT{target->client.left, target->client.top} : POINT{};
    for (UINT i = 0; i < count; ++i) points[i] = {points[i].x + a.x - b.x, points[i].y + a.y - b.y};
    return 1;
}
BOOL ClientToScreen(HWND window, POINT* point) {
    return window && MapWindowPoints(window, nullptr, point, 1);
}
BOOL ScreenToClient(HWND window, POINT* point) {
    return window && MapWindowPoints(nullptr, window, point, 1);
}

BOOL AdjustWindowRectEx(RECT* rect, uint32_t style, BOOL menu, uint32_t) {
    if (!rect) return false;
    rect->top -= look::TitleHeight(style) + (menu ? look::kMenuBarHeight : 0);
    return true;
}

HWND WindowFromPoint(POINT point) {
    WindowNode* found = nullptr;
    for (WindowNode* node = &RootNode(); node;) {
        WindowNode* hit = nullptr;
        for (WindowNode* child : node->children) {
            // Windows that can be sized are also held by a thin strip around them.
            const int reach = child->style & WS_THICKFRAME && child != ScreenWindow() ? 4 : 0;
            const RECT& r = child->outer;
            if (child->visible && !child->minimised && point.x >= r.left - reach && point.x < r.right + reach &&
                point.y >= r.top - reach && point.y < r.bottom + reach) {
                hit = child;
                break;
            }
        }
        if (hit) found = hit;
        // Children lie within the client area only.
        if (hit && (point.y < hit->client.top || point.y >= hit->client.bottom)) break;
        node = hit;
    }
    return found ? found->handle : nullptr;
}

BOOL GetWindowPlacement(HWND window, WINDOWPLACEMENT* out) {
    const WindowNode* node = FindNode(window);
    if (!node || !out) return false;
    out->showCmd = node->minimised ? SW_SHOWMINIMIZED : IsZoomed(window) ? SW_SHOWMAXIMIZED : SW_SHOWNORMAL;
    out->rcNormalPosition = node->outer;
    return true;
}

// ---- Relations and properties -------------------------------------------------------------------------------------

HWND GetParent(HWND window) {
    const WindowNode* node = FindNode(window);
    if (!node) return nullptr;
    return node->parent && node->parent != &RootNode() ? node->parent->handle : node->owner;
}

HWND SetParent(HWND window, HWND parent) {
    WindowNode *node = FindNode(window), *around = parent ? FindNode(parent) : &RootNode();
    if (!node || !around || node == around) return nullptr;
    const HWND before = GetParent(window);
    LayoutChange change;
    auto& order = node->parent->children;
    order.erase(std::remove(order.begin(), order.end(), node), order.end());
    MoveTree(*node, around->client.left - node->parent->client.left, around->client.top - node->parent->client.top);
    node->parent = around;
    PlaceInOrder(*node, HWND_TOP);
    return before;
}

HWND GetWindow(HWND window, UINT which) {
    const WindowNode* node = FindNode(window);
    if (!node) return nullptr;
    if (which == GW_OWNER) return node->owner;
    if (which == GW_CHILD) return node->children.empty() ? nullptr : node->children.front()->handle;
    if (!node->parent) return nullptr;
    const auto& order = node->parent->children;
    const auto place = std::find(order.begin(), order.end(), node);
    switch (which) {
        case GW_HWNDFIRST: return order.front()->handle;
        case GW_HWNDLAST: return order.back()->handle;
        case GW_HWNDNEXT: return place + 1 == order.end() ? nullptr : (*(place + 1))->handle;
        case GW_HWNDPREV: return place == order.begin() ? nullptr : (*(place - 1))->handle;
    }
    return nullptr;
}

BOOL EnumChildWindows(HWND parent, WNDENUMPROC procedure, LPARAM parameter) {
    const WindowNode* node = parent ? FindNode(parent) : &RootNode();
    if (!node || !procedure) return false;
    std::vector<HWND> children;
    for (const WindowNode* child : node->children) children.push_back(child->handle);
    for (const HWND child : children) {
        if (!IsWindow(child)) continue;
        if (!procedure(child, parameter) || !EnumChildWindows(child, procedure, parameter)) return false;
    }
    return true;
}

BOOL EnumWindows(WNDENUMPROC procedure, LPARAM parameter) {
    std::vector<HWND> windows;
    for (const WindowNode* node : RootNode().children) windows.push_back(node->handle);
    return std::all_of(windows.begin(), windows.end(),
                       [&](HWND window) { return !IsWindow(window) || procedure(window, parameter); });
}

HWND GetDesktopWindow() {
    return RootNode().handle;
}

HWND FindWindowA(const char* className, const char* title) {
    for (const WindowNode* node : RootNode().children) {
        if (className && !SameName(node->kind->name, className)) continue;
        if (title && node->text != title) continue;
        return node->handle;
    }
    return nullptr;
}

static int CopyText(const std::string& text, char* out, int size) {
    if (!out || size <= 0) return 0;
    const size_t length = std::min(text.size(), size_t(size) - 1);
    std::memcpy(out, text.data(), length);
    out[length] = 0;
    return int(length);
}

int GetClassNameA(HWND window, char* out, int size) {
    const WindowNode* node = FindNode(window);
    return node ? CopyText(node->kind->name, out, size) : 0;
}

int GetWindowTextA(HWND window, char* out, int size) {
    const WindowNode* node = FindNode(window);
    return node ? CopyText(node->text, out, size) : 0;
}

BOOL SetWindowTextA(HWND window, const char* text) {
    WindowNode* node = FindNode(window);
    if (!node) return false;
    if (node->text == (text ? text : "")) return true;
    node->text = text ? text : "";
    node->framePending = true;
    if (window == screenWindow) HostBackend().SetTitle(node->text);
    return true;
}

// The place of a setting that stands in the window's record; null for the extra bytes.
static intptr_t* Setting(WindowNode& node, int index) {
    switch (index) {
        case GWL_ID: return &node.id;
        case GWL_USERDATA: return &node.userData;
    }
    return nullptr;
}

intptr_t GetWindowLong(HWND window, int index) {
    WindowNode* node = FindNode(window);
    if (!node) return 0;
    if (const intptr_t* value = Setting(*node, index)) return *value;
    switch (index) {
        case GWL_WNDPROC: return reinterpret_cast<intptr_t>(node->procedure);
        case GWL_HINSTANCE: return reinterpret_cast<intptr_t>(node->module);
        case GWL_STYLE: return node->style;
        case GWL_EXSTYLE: return node->exStyle;
    }
    intptr_t value = 0;
    if (index >= 0 && size_t(index) + sizeof value <= node->extra.size())
        std::memcpy(&value, &node->extra[size_t(index)], sizeof value);
    return value;
}

intptr_t SetWindowLong(HWND window, int index, intptr_t value) {
    WindowNode* node = FindNode(window);
    if (!node) return 0;
    const intptr_t before = GetWindowLong(window, index);
    if (intptr_t* place = Setting(*node, index)) {
        *place = value;
    } else if (index == GWL_WNDPROC) {
        node->procedure = reinterpret_cast<WNDPROC>(value);
    } else if (index == GWL_STYLE) {
        node->style = (uint32_t(value) & ~uint32_t(WS_VISIBLE)) | (node->style & WS_VISIBLE);
        node->framePending = true;
    } else if (index == GWL_EXSTYLE) {
        node->exStyle = uint32_t(value);
    } else if (index >= 0 && size_t(index) + sizeof value <= node->extra.size()) {
        std::memcpy(&node->extra[size_t(index)], &value, sizeof value);
    }
    return before;
}

intptr_t GetClassLong(HWND window, int index) {
    const WindowNode* node = FindNode(window);
    return node && index == GCL_HCURSOR ? reinterpret_cast<intptr_t>(node->kind->cursor) : 0;
}

intptr_t SetClassLong(HWND window, int index, intptr_t value) {
    const intptr_t before = GetClassLong(window, index);
    const WindowNode* node = FindNode(window);
    if (node && index == GCL_HCURSOR) node->kind->cursor = reinterpret_cast<HCURSOR>(value);
    return before;
}

HANDLE GetProp(HWND window, const char* name) {
    const WindowNode* node = FindNode(window);
    if (!node || !name) return nullptr;
    const auto found = node->properties.find(name);
    return found == node->properties.end() ? nullptr : found->second;
}

BOOL SetProp(HWND window, const char* name, HANDLE value) {
    WindowNode* node = FindNode(window);
    if (!node || !name) return false;
    node->properties[name] = value;
    return true;
}

HANDLE RemoveProp(HWND window, const char* name) {
    const HANDLE value = GetProp(window, name);
    if (value) FindNode(window)->properties.erase(name);
    return value;
}

BOOL EnableWindow(HWND window, BOOL enable) {
    WindowNode* node = FindNode(window);
    if (!node) return false;
    const bool wasDisabled = !node->enabled;
    node->enabled = enable;
    return wasDisabled;
}

BOOL IsWindowEnabled(HWND window) {
    const WindowNode* node = FindNode(window);
    for (; node && node != &RootNode(); node = node->parent) {
        if (!node->enabled) return false;
    }
    return node != nullptr;
}

}  // namespace host
