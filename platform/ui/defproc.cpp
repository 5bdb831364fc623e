// What windows do by themselves: frames, title bars, moving and sizing, closing; the frame window, the client of the
// documents, and dialogs without controls.
#include <algorithm>

#include "platform/ui/input.h"
#include "platform/ui/menu.h"
#include "platform/ui/overlay.h"
#include "platform/ui/queue.h"
#include "platform/ui/theme.h"
#include "platform/ui/window.h"

namespace host {

namespace {

RECT TitleBarOf(const WindowNode& node) {
    return {node.outer.left, node.outer.top, node.outer.right, node.outer.top + look::TitleHeight(node.style)};
}

bool IsIn(const RECT& rect, POINT point) {
    return point.x >= rect.left && point.x < rect.right && point.y >= rect.top && point.y < rect.bottom;
}

int HitTest(const WindowNode& node, POINT point) {
    if (&node == ScreenWindow()) return point.y < node.client.top ? HTMENU : HTCLIENT;
    if (node.style & WS_THICKFRAME && !IsZoomed(node.handle)) {
        constexpr int kCorner = 8;
        const RECT& r = node.outer;
        if (!IsIn(r, point)) {  // the strip around the window
            const int x = point.x < r.left + kCorner ? -1 : point.x >= r.right - kCorner ? 1 : 0;
            const int y = point.y < r.top + kCorner ? -1 : point.y >= r.bottom - kCorner ? 1 : 0;
            constexpr int kHits[3][3] = {
                {HTTOPLEFT, HTTOP, HTTOPRIGHT}, {HTLEFT, HTBORDER, HTRIGHT}, {HTBOTTOMLEFT, HTBOTTOM, HTBOTTOMRIGHT}};
            return kHits[y + 1][x + 1];
        }
    }
    const RECT title = TitleBarOf(node);
    if (IsIn(title, point)) {
        const bool closes = node.style & WS_SYSMENU;
        const auto wide = [](RECT box) { return RECT{box.left - 3, box.top - 3, box.right + 3, box.bottom + 3}; };
        if (closes && IsIn(wide(look::CloseBoxIn(title)), point)) return HTCLOSE;
        if (node.style & WS_MAXIMIZEBOX && IsIn(wide(look::ZoomBoxIn(title, closes)), point)) return HTMAXBUTTON;
        return HTCAPTION;
    }
    return IsIn(node.outer, point) ? HTCLIENT : HTNOWHERE;
}

void DrawFrame(const WindowNode& node, int pressedBox = 0) {
    const HDC dc = GetWindowDC(node.handle);
    const int width = node.outer.right - node.outer.left;
    if (&node == ScreenWindow()) {
        DrawMenuBarOn(dc, node, width);
    } else if (const int height = look::TitleHeight(node.style)) {
        look::DrawTitleBar(dc, {0, 0, width, height},
                           {.text = node.text,
                            .active = node.litTitle,
                            .centred = bool(node.style & WS_CHILD),
                            .closeBox = bool(node.style & WS_SYSMENU),
                            .zoomBox = bool(node.style & WS_MAXIMIZEBOX),
                            .pressedBox = pressedBox});
    }
    ReleaseDC(node.handle, dc);
}

void Erase(const WindowNode& node, HDC dc) {
    const auto brush = node.kind->background;
    const auto number = reinterpret_cast<intptr_t>(brush);
    const RECT all{0, 0, node.client.right - node.client.left, node.client.bottom - node.client.top};
    if (number > 0 && number < 64) {
        look::FillSolid(dc, all, GetSysColor(int(number) - 1));
    } else {
        FillRect(dc, &all, brush);
    }
}

void MoveOrSize(HWND window, int hit, POINT from) {
    const WindowNode* node = FindNode(window);
    if (!node || node == ScreenWindow() || !LastInput().IsDown(VK_LBUTTON)) return;
    const RECT before = node->outer;
    RECT now = DragOutline(before, from, hit);
    if (now == before || !(node = FindNode(window))) return;
    if (hit != HTCAPTION) {
        constexpr int kEdges[] = {WMSZ_LEFT,     WMSZ_RIGHT,  WMSZ_TOP,        WMSZ_TOPLEFT,
                                  WMSZ_TOPRIGHT, WMSZ_BOTTOM, WMSZ_BOTTOMLEFT, WMSZ_BOTTOMRIGHT};
        SendMessage(window, WM_SIZING, WPARAM(kEdges[std::clamp(hit - HTLEFT, 0, 7)]), reinterpret_cast<LPARAM>(&now));
        if (!(node = FindNode(window))) return;
    }
    const RECT& around = node->parent->client;
    MoveWindow(window, now.left - around.left, now.top - around.top, now.right - now.left, now.bottom - now.top, true);
}

void SystemCommand(HWND window, WPARAM command, POINT place) {
    switch (command & 0xFFF0) {
        case SC_CLOSE: SendMessage(window, WM_CLOSE, 0, 0); break;
        case SC_MINIMIZE: ShowWindow(window, SW_MINIMIZE); break;
        case SC_RESTORE:
        case SC_MAXIMIZE: ShowWindow(window, SW_RESTORE); break;
        case SC_MOVE: MoveOrSize(window, HTCAPTION, place); break;
        case SC_SIZE: MoveOrSize(window, HTBOTTOMRIGHT, place); break;
    }
}

LRESULT PressOnFrame(HWND window, int hit, LPARAM lParam) {
    const POINT place{LowWord(lParam), HighWord(lParam)};
    if (hit == HTMENU) {
        TrackMenuBar(window, place);
    } else if (hit == HTCLOSE || hit == HTMAXBUTTON) {
        if (TrackTitleBox(window, hit))
            SendMessage(window, WM_SYSCOMMAND, hit == HTCLOSE ? SC_CLOSE : SC_MAXIMIZE, lParam);
    } else if (hit == HTCAPTION || (hit >= HTLEFT && hit <= HTBOTTOMRIGHT)) {
        MoveOrSize(window, hit, place);
    }
    return 0;
}

HCURSOR PointerFor(const WindowNode& node, int hit) {
    switch (hit) {
        case HTCLIENT: return node.kind->cursor ? node.kind->cursor : LoadSystemCursor(IDC_ARROW);
        case HTLEFT:
        case HTRIGHT: return look::SizingPointer(0);
        case HTTOP:
        case HTBOTTOM: return look::SizingPointer(2);
        case HTTOPLEFT:
        case HTBOTTOMRIGHT: return look::SizingPointer(1);
        case HTTOPRIGHT:
        case HTBOTTOMLEFT: return look::SizingPointer(3);
    }
    return LoadSystemCursor(IDC_ARROW);
}

}  // namespace

bool TrackTitleBox(HWND window, int hit) {
    bool inside = true;
    if (const WindowNode* node = FindNode(window)) DrawFrame(*node, hit);
    RunHostLoop([&](const HostInput& input) {
        const WindowNode* node = FindNode(window);
        if (!node) return !(inside = false);
        if (input.kind != HostInput::Move && input.kind != HostInput::Up) return false;
        const bool now = HitTest(*node, input.place) == hit;
        if (now != inside) DrawFrame(*node, now ? hit : 0);
        inside = now;
        return input.kind == HostInput::Up;
    });
    if (const WindowNode* node = FindNode(window)) DrawFrame(*node);
    return inside;
}

LRESULT DefWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    WindowNode* node = FindNode(window);
    if (!node) return 0;
    switch (message) {
        case WM_NCCREATE: return 1;
        case WM_NCCALCSIZE: {
            auto* rect = reinterpret_cast<RECT*>(lParam);
            if (node == ScreenWindow()) {
                rect->top += node->style & WS_POPUP ? 0 : look::kMenuBarHeight;
            } else {
                rect->top += look::TitleHeight(node->style);
            }
            return 0;
        }
        case WM_NCPAINT: DrawFrame(*node); return 0;
        case WM_NCACTIVATE:
            node->litTitle = wParam;
            if (IsShown(*node)) DrawFrame(*node);
            return 1;
        case WM_NCHITTEST: return HitTest(*node, {LowWord(lParam), HighWord(lParam)});
        case WM_NCLBUTTONDOWN:
        case WM_NCLBUTTONDBLCLK: return PressOnFrame(window, int(wParam), lParam);
        case WM_SETCURSOR: SetCursor(PointerFor(*node, LowWord(lParam))); return 1;
        case WM_MOUSEACTIVATE: {
            const bool child = node->parent != &RootNode();
            return child ? SendMessage(node->parent->handle, message, wParam, lParam) : LRESULT(MA_ACTIVATE);
        }
        case WM_ERASEBKGND:
            if (!node->kind->background) return 0;
            Erase(*node, reinterpret_cast<HDC>(wParam));
            return 1;
        case WM_PAINT: {
            PAINTSTRUCT paint;
            BeginPaint(window, &paint);
            EndPaint(window, &paint);
            return 0;
        }
        case WM_SYSCOMMAND: SystemCommand(window, wParam, {LowWord(lParam), HighWord(lParam)}); return 0;
        case WM_CLOSE: DestroyWindow(window); return 0;
        case WM_QUERYENDSESSION: return 1;
        case WM_SYSKEYDOWN:
            if (wParam == VK_F4 && !IsHostLoopRunning()) PostMessage(window, WM_SYSCOMMAND, SC_CLOSE, 0);
            return 0;
    }
    return 0;
}

LRESULT DefFrameProc(HWND frame, HWND, UINT message, WPARAM wParam, LPARAM lParam) {
    return DefWindowProc(frame, message, wParam, lParam);
}

LRESULT DefMDIChildProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return DefWindowProc(window, message, wParam, lParam);
}

LRESULT MDIClientProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_MDICREATE: {
            const auto* child = reinterpret_cast<const MDICREATESTRUCTA*>(lParam);
            return reinterpret_cast<LRESULT>(CreateWindowExA(
                WS_EX_MDICHILD, child->szClass, child->szTitle, child->style, child->x, child->y, child->cx, child->cy,
                window, nullptr, child->hOwner, reinterpret_cast<void*>(child->lParam)));
        }
        case WM_MDIDESTROY: return DestroyWindow(reinterpret_cast<HWND>(wParam));
        case WM_MDIACTIVATE: {
            const HWND child = reinterpret_cast<HWND>(wParam), before = GetWindow(window, GW_CHILD);
            if (child == before || GetParent(child) != window) return 0;
            BringWindowToTop(child);
            for (const HWND each : {before, child}) {
                SendMessage(each, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(before), reinterpret_cast<LPARAM>(child));
            }
            return 0;
        }
    }
    return DefWindowProc(window, message, wParam, lParam);
}

LRESULT DialogClassProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const WindowNode* node = FindNode(window);
    if (node && node->dialogProcedure) {
        const intptr_t answer = node->dialogProcedure(window, message, wParam, lParam);
        if (answer || message == WM_INITDIALOG) return answer;
    }
    return DefWindowProc(window, message, wParam, lParam);
}

}  // namespace host
