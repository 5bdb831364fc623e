// Sizes of the screen and of what the host draws on it.
#include "platform/ui/backend.h"
#include "platform/ui/theme.h"
#include "platform/ui/window.h"

namespace host {

static SIZE ScreenSize() {
    const RECT& screen = RootNode().client;
    return screen.right > 0 ? SIZE{screen.right, screen.bottom} : HostBackend().Size();
}

int GetSystemMetrics(int index) {
    switch (index) {
        case SM_CXSCREEN: return ScreenSize().cx;
        case SM_CYSCREEN: return ScreenSize().cy;
        case SM_CXVSCROLL:
        case SM_CYHSCROLL: return look::kScrollBarWidth;
        case SM_CYCAPTION: return look::kTitleHeight;
        case SM_CYSMCAPTION: return look::kTitleHeight;
        case SM_CYMENU: return look::kMenuBarHeight - 2;
        case SM_CXBORDER:
        case SM_CYBORDER: return 1;
        case SM_CXEDGE:
        case SM_CYEDGE: return 2;
        case SM_CXFRAME:
        case SM_CYFRAME:
        case SM_CXDLGFRAME:
        case SM_CYDLGFRAME: return 3;
        case SM_CXICON:
        case SM_CYICON:
        case SM_CXCURSOR:
        case SM_CYCURSOR: return 32;
        case SM_CXDOUBLECLK:
        case SM_CYDOUBLECLK: return 4;
        case SM_MOUSEPRESENT: return 1;
    }
    return 0;
}

BOOL SystemParametersInfoA(UINT action, UINT number, void* data, UINT) {
    static BOOL dragsFullWindows = true;  // kept for who asks; windows are always dragged as outlines
    switch (action) {
        case SPI_GETWORKAREA:
            if (data) *static_cast<RECT*>(data) = {0, 0, ScreenSize().cx, ScreenSize().cy};
            return data != nullptr;
        case SPI_GETDRAGFULLWINDOWS:
            if (data) *static_cast<BOOL*>(data) = dragsFullWindows;
            return data != nullptr;
        case SPI_SETDRAGFULLWINDOWS: dragsFullWindows = number != 0; return true;
    }
    return false;
}

}  // namespace host
