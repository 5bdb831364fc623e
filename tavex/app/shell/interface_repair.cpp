#include "tavex/app/shell/interface_repair.h"

#include "macshim/quickdraw/quickdraw.h"
#include "platform/ui.h"
#include "tavex/app/shell/event_pump.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/panes/status_bar.h"

namespace {

constexpr host::UINT kDelayMilliseconds = 1000;

host::HHOOK hook = nullptr;
uintptr_t timer = 0;  // 0: nothing has been painted
Rect dirty;           // on the screen
bool isMenuOpen = false;

void StopTimer() {
    if (timer) host::KillTimer(nullptr, std::exchange(timer, 0));
}

void Repair(host::HWND, host::UINT, uintptr_t, host::DWORD) {
    if (isMenuOpen || gPumping > 0) return;
    StopTimer();
    if (gInterfaceManager) gInterfaceManager->RepaintArea(dirty);
}

void NotePainting(host::HWND window) {
    host::RECT update;
    host::POINT corner = {};
    if (!host::GetUpdateRect(window, &update, false) || !host::ClientToScreen(window, &corner)) return;
    const Rect area = {ToShort(corner.y + update.top), ToShort(corner.x + update.left),
                       ToShort(corner.y + update.bottom), ToShort(corner.x + update.right)};
    UnionRect(timer ? &dirty : &area, &area, &dirty);
    if (!timer) timer = host::SetTimer(nullptr, 0, kDelayMilliseconds, Repair);
}

host::LRESULT SeeMessage(int code, host::WPARAM wParam, host::LPARAM lParam) {
    constexpr host::WPARAM kMenuClosed = 0xFFFF;
    const auto& sent = *reinterpret_cast<const host::CWPSTRUCT*>(lParam);
    const bool paints = sent.message == host::WM_PAINT || sent.message == host::WM_ERASEBKGND;
    if (paints && gInterfaceManager && !gStatusBar && gTavex->phase == CApplication::Phase::Running)
        NotePainting(sent.hwnd);
    if (sent.message == host::WM_INITMENUPOPUP) isMenuOpen = true;
    if (sent.message == host::WM_MENUSELECT && sent.wParam >> 16 == kMenuClosed && !sent.lParam) isMenuOpen = false;
    return host::CallNextHookEx(hook, code, wParam, lParam);
}

}  // namespace

InterfaceRepair::InterfaceRepair() {
    hook = host::SetWindowsHookExA(host::WH_CALLWNDPROC, SeeMessage, nullptr, 0);
}

InterfaceRepair::~InterfaceRepair() {
    host::UnhookWindowsHookEx(hook);
    StopTimer();
}
