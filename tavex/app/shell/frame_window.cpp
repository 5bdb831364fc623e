#include "tavex/app/shell/frame_window.h"

#include "classlib/application.h"
#include "classlib/window.h"
#include "macshim/quickdraw/palettes.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/scrap.h"
#include "macshim/session.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/files.h"
#include "platform/programs.h"
#include "platform/sound.h"
#include "tavex/app/shell/event_dispatcher.h"
#include "tavex/app/shell/program_entry.h"
#include "tavex/app/shell/script_menu.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/shell/waiting_requests.h"
#include "tavex/base/alert_hook.h"
#include "tavex/ui/support/command_numbers.h"

using namespace host;

namespace {

void OpenDroppedFiles(HDROP files) {
    if (!files) return;
    MSH_TopMainWnd();
    const UINT count = DragQueryFileA(files, kCountOfDroppedFiles, nullptr, 0);
    for (UINT i = 0; i < count; ++i) {
        char path[256];
        if (DragQueryFileA(files, i, nullptr, 0) >= sizeof path) continue;
        DragQueryFileA(files, i, path, sizeof path);
        SFReply reply;
        MSH_DosFSpec2MacSFReply(0, 0, 0, 0, 0, path, &reply);
        if (reply.good && reply.fName[0]) RequestOpening(reply);
    }
    DragFinish(files);
}

void ShowHelp() {
    const std::string& file = gGuideFile.empty() ? gHelpFile : gGuideFile;
    if (ShellExecuteA(session.frameWindow, "open", file.c_str(), nullptr, nullptr, SW_SHOWNORMAL) > 32) return;
    if (host::FileExists(file.c_str()))
        return void(ShowWarningText("There is no program here that shows PDF files. The guide is " + file));
    if (gApplication) gApplication->DoCommand(cmdHelpScreen);
}

LRESULT DoFrameCommand(HWND window, WPARAM wParam, LPARAM lParam) {
    const WORD command = wParam & 0xFFFF;
    if (command >= 0xF000) return DefFrameProc(window, session.clientWindow, WM_COMMAND, wParam, lParam);
    if (command & 0xFF00) return MSH_EventMenuSel(command);
    if (command == kHelpCommand) return ShowHelp(), 0;
    if (command == kAboutCommand) return MSH_EventMenuSel(0);
    if (OpenScriptOfItem(command)) return 0;
    return DefFrameProc(window, session.clientWindow, WM_COMMAND, wParam, lParam);
}

// What a modal window in front leaves of a click elsewhere: a beep.
bool IsBlockedByModal(HWND window) {
    const HWND modal = ModalWindowHandle();
    if (!modal || modal == window || gDesktop->inPlaceEditing) return false;
    MessageBeep(0);
    return true;
}

// To the innermost view under the pointer that scrolls.
void TurnWheel(HWND window, int notches, POINT place) {
    const WindowPtr turnedIn = MSH_GetwPtr(window);
    const HWND modal = ModalWindowHandle();
    if (!turnedIn || turnedIn->windowKind != kClassLibraryWindow || (modal && modal != window)) return;
    ScreenToClient(window, &place);
    CView* view = reinterpret_cast<CWindow*>(GetWRefCon(turnedIn))->ViewAt({place.y, place.x}, false);
    GrafPtr port;
    GetPort(&port);
    while (view && !view->DoWheel(notches)) view = view->enclosure;
    SetPort(port);
    ForceNextPrepare();
}

// The messages that every window of the program hands on in the same way. False: not one of them.
bool HandOn(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) {
    switch (message) {
        case WM_SETCURSOR:
        case WM_NCHITTEST:
        case WM_NCLBUTTONDOWN:
        case WM_NCLBUTTONUP:
        case WM_MOUSEMOVE:
        case WM_LBUTTONDOWN:
        case WM_LBUTTONUP:
        case WM_RBUTTONDOWN:
        case WM_RBUTTONUP: *result = MSH_EventMouse(window, message, wParam, lParam); return true;
        case WM_MOUSEWHEEL:
            TurnWheel(window, HighWord(LPARAM(wParam)) / 120, {LowWord(lParam), HighWord(lParam)});
            *result = 0;
            return true;
        case WM_KEYDOWN:
        case WM_KEYUP:
        case WM_CHAR:
        case WM_DEADCHAR:
            MSH_EventKey(window, message, wParam, lParam);
            *result = 0;
            return true;
        case WM_NCCALCSIZE:
        case WM_NCPAINT: *result = MSH_NCMessage(window, message, wParam, lParam); return true;
        case WM_MOUSEACTIVATE:
            *result = IsBlockedByModal(window) ? LRESULT{MA_NOACTIVATEANDEAT}
                                               : MSH_EventActivate(window, message, wParam, lParam);
            return true;
        case WM_DROPFILES:
            OpenDroppedFiles(reinterpret_cast<HDROP>(wParam));
            *result = 0;
            return true;
    }
    return false;
}

LRESULT WindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam, bool isDocument) {
    LRESULT result = 0;
    if (HandOn(window, message, wParam, lParam, &result)) return result;
    switch (message) {
        case WM_CREATE: DragAcceptFiles(window, true); break;
        case WM_DESTROY: DragAcceptFiles(window, false); break;
        case WM_MOVE:
        case WM_SIZE:
        case WM_HSCROLL:
        case WM_VSCROLL:
        case WM_ERASEBKGND: return MSH_WindChange(window, message, wParam, lParam);
        case WM_ACTIVATE:
        case WM_CHILDACTIVATE:
        case WM_MDIACTIVATE: return MSH_EventActivate(window, message, wParam, lParam);
        case WM_PAINT:
            if (MSH_EventUpdate(window)) return 0;
            break;
        case WM_QUERYENDSESSION: return 1;
        case WM_NCACTIVATE: return MSH_NCMessage(window, message, wParam, lParam);
        case WM_COMMAND: return MSH_EventCommand(window, message, wParam, lParam);
        case WM_SYSCOMMAND:
            if (MSH_SysCommand(window, 0, window, wParam)) return 0;
            break;
    }
    return isDocument ? DefMDIChildProc(window, message, wParam, lParam)
                      : DefWindowProc(window, message, wParam, lParam);
}

// Palettes in the right half keep their distance from the right edge, and none is left outside.
void BringPalettesAlong(const Rect& before, const Rect& now) {
    for (WindowPtr window = *toolboxGlobals.WindowList; window; window = window->nextWindow) {
        if (window->layer != WindowLayer::Floating) continue;
        const Rect place = (*window->contRgn)->rgnBBox;
        const int followed = place.left > before.right / 2 ? now.right - before.right : 0;
        const int left = place.left + std::min(followed, std::max(now.right - place.right, now.right - before.right));
        const int top = place.top + std::min(0, std::max(now.bottom - place.bottom, now.bottom - before.bottom));
        const int highest = std::min<int>(place.top, 2 * GetMBarHeight());
        ::MoveWindow(window, int16_t(std::max(left, 0)), int16_t(std::max(top, highest)), false);
    }
    ForceNextPrepare();
}

// What windows may be moved about in: global coordinates begin above the menu bar.
void FrameResized(HWND window, int width, int height) {
    if (window != session.frameWindow || !session.clientWindow) return;
    SetWindowPos(session.clientWindow, nullptr, 0, 0, width, height, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    if (IsIconic(window) || !session.started) return;
    const Rect screen{0, 0, int16_t(height + GetMBarHeight()), int16_t(width)};
    if (RgnHandle desktop = GetGrayRgn()) RectRgn(desktop, &screen);
    BringPalettesAlong(std::exchange(toolboxGlobals.screenBits->bounds, screen), screen);
    if (const GDHandle device = GetMainDevice()) (*device)->gdRect = screen;
    if (gTavex) gTavex->TellSizeListeners();
}

void EndLibrarySession(HWND window) {
    ChangeClipboardChain(window, nullptr);
    MSH_ExitSession();
}

}  // namespace

LRESULT SubWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return WindowProc(window, message, wParam, lParam, false);
}

LRESULT DocumentWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return WindowProc(window, message, wParam, lParam, true);
}

LRESULT FrameWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    static bool isSessionEnding = false;
    LRESULT result = 0;
    if (HandOn(window, message, wParam, lParam, &result)) return result;
    switch (message) {
        case WM_CREATE: DragAcceptFiles(window, true); return 0;
        case WM_DESTROY:
            DragAcceptFiles(window, false);
            if (window == session.frameWindow) EndLibrarySession(window);
            return 0;
        case WM_SIZE: FrameResized(window, LowWord(lParam), HighWord(lParam)); return 0;
        case WM_ACTIVATE: return MSH_EventActivate(window, message, wParam, lParam);
        case WM_CLOSE: return RequestQuitting(), 0;
        // This may come in the middle of a render, so no document is closed here. The host then asks the frame to
        // close, which waits for its turn and asks about what is unsaved.
        case WM_QUERYENDSESSION: isSessionEnding = true; return 1;
        case WM_SYSCOLORCHANGE: MSH_InitColors(); return 0;
        case WM_WININICHANGE: MSH_WinIniChange(reinterpret_cast<const char*>(lParam)); return 0;
        case WM_ACTIVATEAPP:
            MSH_ActivateApp(wParam);
            SendMessage(window, WM_NCACTIVATE, wParam, 0);
            return 0;
        case WM_COMMAND: return DoFrameCommand(window, wParam, lParam);
        case WM_SYSCOMMAND:
            if (!std::exchange(isSessionEnding, false) && IsBlockedByModal(window)) return 0;
            if ((wParam & 0xFFF0) == SC_SCREENSAVE) MSH_ActivateApp(false);
            if (MSH_SysCommand(window, 1, window, wParam)) return 0;
            break;
        case WM_INITMENU: UpdateMenusNow(); return 1;
        case WM_INITMENUPOPUP: MSH_InitMenuMsg(reinterpret_cast<HMENU>(wParam)); return 1;
        case WM_DRAWCLIPBOARD: MSH_DrawClipboard(); return 0;
        case WM_QUERYNEWPALETTE: return MSH_QueryNewPalette(window);
        case WM_PALETTECHANGED: MSH_PaletteChanged(window, reinterpret_cast<HWND>(wParam)); return 0;
    }
    return DefFrameProc(window, session.clientWindow, message, wParam, lParam);
}
