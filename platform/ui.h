// Windows, messages, input, menus and host dialogs.
//
// One process has one host window: the screen. Every window of the program draws into the one screen picture, clipped
// to what can be seen of it. Menus, drag outlines and host dialogs lie above that picture as overlays: they never
// uncover a window, so nothing has to be repainted while one of them is up.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/basics.h"
#include "platform/clipboard.h"
#include "platform/gdi.h"

namespace host {

using HMENU = struct Menu*;
using HACCEL = const struct AcceleratorTable*;
using HHOOK = struct Hook*;

using WNDPROC = LRESULT (*)(HWND, UINT, WPARAM, LPARAM);
using DLGPROC = intptr_t (*)(HWND, UINT, WPARAM, LPARAM);
using TIMERPROC = void (*)(HWND, UINT, uintptr_t id, DWORD milliseconds);
using HOOKPROC = LRESULT (*)(int code, WPARAM, LPARAM);
using WNDENUMPROC = BOOL (*)(HWND, LPARAM);

// ---- Messages -----------------------------------------------------------------------------------------------------

enum : UINT {
    WM_CREATE = 0x0001,
    WM_DESTROY = 0x0002,
    WM_MOVE = 0x0003,
    WM_SIZE = 0x0005,
    WM_ACTIVATE = 0x0006,
    WM_SETFOCUS = 0x0007,
    WM_KILLFOCUS = 0x0008,
    WM_PAINT = 0x000F,
    WM_CLOSE = 0x0010,
    WM_QUERYENDSESSION = 0x0011,
    WM_QUIT = 0x0012,
    WM_ERASEBKGND = 0x0014,
    WM_SYSCOLORCHANGE = 0x0015,
    WM_SHOWWINDOW = 0x0018,
    WM_WININICHANGE = 0x001A,
    WM_ACTIVATEAPP = 0x001C,
    WM_CANCELMODE = 0x001F,
    WM_SETCURSOR = 0x0020,
    WM_MOUSEACTIVATE = 0x0021,
    WM_CHILDACTIVATE = 0x0022,
    WM_GETMINMAXINFO = 0x0024,
    WM_DRAWITEM = 0x002B,
    WM_MEASUREITEM = 0x002C,
    WM_DISPLAYCHANGE = 0x007E,
    WM_NCCREATE = 0x0081,
    WM_NCDESTROY = 0x0082,
    WM_NCCALCSIZE = 0x0083,
    WM_NCHITTEST = 0x0084,
    WM_NCPAINT = 0x0085,
    WM_NCACTIVATE = 0x0086,
    WM_NCMOUSEMOVE = 0x00A0,
    WM_NCLBUTTONDOWN = 0x00A1,
    WM_NCLBUTTONUP = 0x00A2,
    WM_NCLBUTTONDBLCLK = 0x00A3,
    WM_KEYFIRST = 0x0100,
    WM_KEYDOWN = 0x0100,
    WM_KEYUP = 0x0101,
    WM_CHAR = 0x0102,
    WM_DEADCHAR = 0x0103,
    WM_SYSKEYDOWN = 0x0104,
    WM_SYSKEYUP = 0x0105,
    WM_SYSCHAR = 0x0106,
    WM_KEYLAST = 0x0108,
    WM_INITDIALOG = 0x0110,
    WM_COMMAND = 0x0111,
    WM_SYSCOMMAND = 0x0112,
    WM_TIMER = 0x0113,
    WM_HSCROLL = 0x0114,
    WM_VSCROLL = 0x0115,
    WM_INITMENU = 0x0116,
    WM_INITMENUPOPUP = 0x0117,
    WM_MENUSELECT = 0x011F,
    WM_ENTERIDLE = 0x0121,
    WM_CTLCOLORMSGBOX = 0x0132,
    WM_CTLCOLOREDIT = 0x0133,
    WM_CTLCOLORSTATIC = 0x0138,
    WM_MOUSEFIRST = 0x0200,
    WM_MOUSEMOVE = 0x0200,
    WM_LBUTTONDOWN = 0x0201,
    WM_LBUTTONUP = 0x0202,
    WM_LBUTTONDBLCLK = 0x0203,
    WM_RBUTTONDOWN = 0x0204,
    WM_RBUTTONUP = 0x0205,
    WM_RBUTTONDBLCLK = 0x0206,
    WM_MBUTTONDOWN = 0x0207,
    WM_MBUTTONUP = 0x0208,
    WM_MBUTTONDBLCLK = 0x0209,
    WM_MOUSEWHEEL = 0x020A,  // high word of wParam: 120 for each notch away from the user
    WM_MOUSELAST = 0x020A,
    WM_SIZING = 0x0214,
    WM_MDICREATE = 0x0220,
    WM_MDIDESTROY = 0x0221,
    WM_MDIACTIVATE = 0x0222,
    WM_DROPFILES = 0x0233,
    WM_DRAWCLIPBOARD = 0x0308,
    WM_QUERYNEWPALETTE = 0x030F,
    WM_PALETTECHANGED = 0x0311,
    WM_USER = 0x0400,
};

struct MSG {
    HWND hwnd = nullptr;
    UINT message = 0;
    WPARAM wParam = 0;
    LPARAM lParam = 0;
    DWORD time = 0;
    POINT pt;
};

constexpr int LowWord(LPARAM value) {
    return static_cast<int16_t>(value & 0xFFFF);
}  // signed: for coordinates
constexpr int HighWord(LPARAM value) {
    return static_cast<int16_t>(value >> 16 & 0xFFFF);
}
constexpr LPARAM MakeLong(int low, int high) {
    return static_cast<LPARAM>((static_cast<uint32_t>(high) & 0xFFFF) << 16 | (static_cast<uint32_t>(low) & 0xFFFF));
}

// Calls the window's procedure directly; exceptions pass through.
LRESULT SendMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
BOOL PostMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
void PostQuitMessage(int exitCode);

enum : UINT { PM_NOREMOVE = 0, PM_REMOVE = 1, PM_ASIS = 0x100 /* without collecting input first */ };
// False for the quit message. A null window takes the messages of all; the range 0 to 0 all kinds.
BOOL GetMessage(MSG* message, HWND window, UINT first, UINT last);
BOOL PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove);
BOOL TranslateMessage(const MSG* message);  // adds WM_CHAR to a key that has a character
LRESULT DispatchMessage(const MSG* message);
BOOL WaitMessage();
// Waits until a message is there or the time is over; presents the screen first. True when a message is there.
BOOL WaitForMessage(DWORD milliseconds);
DWORD GetMessageTime();
DWORD GetMessagePos();
BOOL SetMessageQueue(int size);

enum : int { WH_CALLWNDPROC = 4 };
struct CWPSTRUCT {
    LPARAM lParam;
    WPARAM wParam;
    UINT message;
    HWND hwnd;
};
// The procedure sees every sent message, and every WM_PAINT and WM_ERASEBKGND, before the window does.
HHOOK SetWindowsHookExA(int kind, HOOKPROC procedure, HINSTANCE module, DWORD thread);
BOOL UnhookWindowsHookEx(HHOOK hook);
LRESULT CallNextHookEx(HHOOK hook, int code, WPARAM wParam, LPARAM lParam);

// A timer that is late fires once.
uintptr_t SetTimer(HWND window, uintptr_t id, UINT milliseconds, TIMERPROC procedure);
BOOL KillTimer(HWND window, uintptr_t id);

enum : uint8_t { FVIRTKEY = 1, FNOINVERT = 2, FSHIFT = 4, FCONTROL = 8, FALT = 16 };
struct ACCEL {
    uint8_t fVirt;
    WORD key, cmd;
};
HACCEL CreateAcceleratorTableA(const ACCEL* entries, int count);
BOOL DestroyAcceleratorTable(HACCEL table);
int CommandOfKey(HACCEL table, const MSG* message);  // 0: none
int TranslateAcceleratorA(HWND window, HACCEL table, const MSG* message);

// ---- Window classes and windows -----------------------------------------------------------------------------------

enum : UINT { CS_DBLCLKS = 0x0008, CS_OWNDC = 0x0020, CS_SAVEBITS = 0x0800, CS_BYTEALIGNCLIENT = 0x1000 };

struct WNDCLASSA {
    UINT style = 0;
    WNDPROC lpfnWndProc = nullptr;
    int cbClsExtra = 0, cbWndExtra = 0;
    HINSTANCE hInstance = nullptr;
    HICON hIcon = nullptr;
    HCURSOR hCursor = nullptr;
    HBRUSH hbrBackground = nullptr;  // or a system colour number + 1
    const char* lpszMenuName = nullptr;
    const char* lpszClassName = nullptr;
};
WORD RegisterClassA(const WNDCLASSA* description);
BOOL GetClassInfo(HINSTANCE module, const char* name, WNDCLASSA* out);
BOOL UnregisterClass(const char* name, HINSTANCE module);

enum : uint32_t {
    WS_OVERLAPPED = 0,
    WS_MAXIMIZEBOX = 0x00010000,
    WS_MINIMIZEBOX = 0x00020000,
    WS_THICKFRAME = 0x00040000,
    WS_SYSMENU = 0x00080000,
    WS_HSCROLL = 0x00100000,
    WS_VSCROLL = 0x00200000,
    WS_DLGFRAME = 0x00400000,
    WS_BORDER = 0x00800000,
    WS_CAPTION = 0x00C00000,
    WS_MAXIMIZE = 0x01000000,
    WS_CLIPCHILDREN = 0x02000000,
    WS_CLIPSIBLINGS = 0x04000000,
    WS_DISABLED = 0x08000000,
    WS_VISIBLE = 0x10000000,
    WS_MINIMIZE = 0x20000000,
    WS_CHILD = 0x40000000,
    WS_POPUP = 0x80000000,
    WS_OVERLAPPEDWINDOW = WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX,
    WS_EX_TOPMOST = 0x0008,
    WS_EX_MDICHILD = 0x0040,
    WS_EX_TOOLWINDOW = 0x0080,  // small title bar
    // Owned windows with this style bit float above the documents, below the other owned windows.
    kFloatingWindowStyle = 0x0100,
};

struct CREATESTRUCTA {
    void* lpCreateParams;
    HINSTANCE hInstance;
    HMENU hMenu;
    HWND hwndParent;
    int cy, cx, y, x;
    uint32_t style;
    const char* lpszName;
    const char* lpszClass;
    uint32_t dwExStyle;
};
struct CLIENTCREATESTRUCT {
    HMENU hWindowMenu;
    UINT idFirstChild;
};
struct MDICREATESTRUCTA {
    const char* szClass;
    const char* szTitle;
    HINSTANCE hOwner;
    int x, y, cx, cy;
    uint32_t style;
    LPARAM lParam;
};

constexpr int CW_USEDEFAULT = INT32_MIN;

// WM_NCCREATE, WM_NCCALCSIZE, WM_CREATE, then WM_SIZE and WM_MOVE, and WM_SHOWWINDOW when visible. The parent of a
// child; the owner of any other window. The class "mdiclient" is built in.
HWND CreateWindowExA(uint32_t exStyle, const char* className, const char* title, uint32_t style, int x, int y,
                     int width, int height, HWND parentOrOwner, HMENU menuOrId, HINSTANCE module, void* parameter);

// The first bytes of a dialog template. Only dialogs without controls are made this way.
#pragma pack(push, 2)
struct DLGTEMPLATE {
    uint32_t style, dwExtendedStyle;
    uint16_t cdit;
    int16_t x, y, cx, cy;
};
#pragma pack(pop)
HWND CreateDialogIndirectParamA(HINSTANCE module, const DLGTEMPLATE* description, HWND parent, DLGPROC procedure,
                                LPARAM parameter);

// WM_DESTROY goes to the window first and to its children and owned windows afterwards, to each once, also when a
// procedure destroys further windows meanwhile.
BOOL DestroyWindow(HWND window);
BOOL IsWindow(HWND window);

enum : int {
    SW_HIDE = 0,
    SW_SHOWNORMAL = 1,
    SW_SHOWMINIMIZED = 2,
    SW_SHOWMAXIMIZED = 3,
    SW_SHOWNOACTIVATE = 4,
    SW_SHOW = 5,
    SW_MINIMIZE = 6,
    SW_RESTORE = 9,
};
BOOL ShowWindow(HWND window, int how);  // result: was visible
BOOL IsWindowVisible(HWND window);
BOOL IsIconic(HWND window);
BOOL IsZoomed(HWND window);

enum : UINT {
    SWP_NOSIZE = 0x0001,
    SWP_NOMOVE = 0x0002,
    SWP_NOZORDER = 0x0004,
    SWP_NOREDRAW = 0x0008,
    SWP_NOACTIVATE = 0x0010,
    SWP_FRAMECHANGED = 0x0020,
    SWP_SHOWWINDOW = 0x0040,
    SWP_HIDEWINDOW = 0x0080,
};
inline const HWND HWND_TOP = nullptr;
inline const HWND HWND_BOTTOM = reinterpret_cast<HWND>(1);
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(-1);
inline const HWND HWND_NOTOPMOST = reinterpret_cast<HWND>(-2);

BOOL SetWindowPos(HWND window, HWND behind, int x, int y, int width, int height, UINT flags);
BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL repaint);
BOOL BringWindowToTop(HWND window);
BOOL GetWindowRect(HWND window, RECT* out);
BOOL GetClientRect(HWND window, RECT* out);
BOOL ClientToScreen(HWND window, POINT* point);
BOOL ScreenToClient(HWND window, POINT* point);
int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count);
BOOL AdjustWindowRectEx(RECT* rect, uint32_t style, BOOL menu, uint32_t exStyle);
HWND WindowFromPoint(POINT point);

struct WINDOWPLACEMENT {
    UINT length = sizeof(WINDOWPLACEMENT), flags = 0, showCmd = SW_SHOWNORMAL;
    POINT ptMinPosition, ptMaxPosition;
    RECT rcNormalPosition;
};
BOOL GetWindowPlacement(HWND window, WINDOWPLACEMENT* out);

enum : UINT { GW_HWNDFIRST = 0, GW_HWNDLAST = 1, GW_HWNDNEXT = 2, GW_HWNDPREV = 3, GW_OWNER = 4, GW_CHILD = 5 };
HWND GetParent(HWND window);  // the parent of a child, the owner of any other window
HWND SetParent(HWND window, HWND parent);
HWND GetWindow(HWND window, UINT which);
BOOL EnumChildWindows(HWND parent, WNDENUMPROC procedure, LPARAM parameter);
BOOL EnumWindows(WNDENUMPROC procedure, LPARAM parameter);
HWND GetDesktopWindow();
HWND FindWindowA(const char* className, const char* title);  // either may be null; windows of this process only
int GetClassNameA(HWND window, char* out, int size);

enum : int {
    GWL_WNDPROC = -4,
    GWL_HINSTANCE = -6,
    GWL_ID = -12,
    GWL_STYLE = -16,
    GWL_EXSTYLE = -20,
    GWL_USERDATA = -21,
    GCL_HCURSOR = -12,
};
// Numbers from 0 up are offsets into the window's extra bytes.
intptr_t GetWindowLong(HWND window, int index);
intptr_t SetWindowLong(HWND window, int index, intptr_t value);
intptr_t GetClassLong(HWND window, int index);
intptr_t SetClassLong(HWND window, int index, intptr_t value);
int GetWindowTextA(HWND window, char* out, int size);
BOOL SetWindowTextA(HWND window, const char* text);
HANDLE GetProp(HWND window, const char* name);
BOOL SetProp(HWND window, const char* name, HANDLE value);
HANDLE RemoveProp(HWND window, const char* name);
BOOL EnableWindow(HWND window, BOOL enable);  // result: was disabled
BOOL IsWindowEnabled(HWND window);

BOOL SetForegroundWindow(HWND window);
HWND GetForegroundWindow();
HWND SetActiveWindow(HWND window);
HWND GetActiveWindow();
HWND SetFocus(HWND window);
HWND GetFocus();

// ---- What a procedure does not answer itself ----------------------------------------------------------------------

LRESULT DefWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT DefFrameProc(HWND frame, HWND client, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT DefMDIChildProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT CallWindowProcA(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam);

enum : int {
    HTERROR = -2,
    HTTRANSPARENT = -1,
    HTNOWHERE = 0,
    HTCLIENT = 1,
    HTCAPTION = 2,
    HTSYSMENU = 3,
    HTSIZE = 4,
    HTMENU = 5,
    HTMINBUTTON = 8,
    HTMAXBUTTON = 9,
    HTLEFT = 10,
    HTRIGHT = 11,
    HTTOP = 12,
    HTTOPLEFT = 13,
    HTTOPRIGHT = 14,
    HTBOTTOM = 15,
    HTBOTTOMLEFT = 16,
    HTBOTTOMRIGHT = 17,
    HTBORDER = 18,
    HTCLOSE = 20,
};
enum : UINT {
    SC_SIZE = 0xF000,
    SC_MOVE = 0xF010,
    SC_MINIMIZE = 0xF020,
    SC_MAXIMIZE = 0xF030,
    SC_CLOSE = 0xF060,
    SC_RESTORE = 0xF120,
    SC_SCREENSAVE = 0xF140,
};
enum : int { MA_ACTIVATE = 1, MA_ACTIVATEANDEAT = 2, MA_NOACTIVATE = 3, MA_NOACTIVATEANDEAT = 4 };
enum : int { WA_INACTIVE = 0, WA_ACTIVE = 1, WA_CLICKACTIVE = 2 };
enum : int { SIZE_RESTORED = 0, SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2 };
enum : int {
    WMSZ_LEFT = 1,
    WMSZ_RIGHT,
    WMSZ_TOP,
    WMSZ_TOPLEFT,
    WMSZ_TOPRIGHT,
    WMSZ_BOTTOM,
    WMSZ_BOTTOMLEFT,
    WMSZ_BOTTOMRIGHT
};

// ---- Mouse, keyboard, pointer -------------------------------------------------------------------------------------

enum : WPARAM { MK_LBUTTON = 1, MK_RBUTTON = 2, MK_SHIFT = 4, MK_CONTROL = 8, MK_MBUTTON = 16 };
enum : int {
    VK_LBUTTON = 0x01,
    VK_RBUTTON = 0x02,
    VK_MBUTTON = 0x04,
    VK_BACK = 0x08,
    VK_TAB = 0x09,
    VK_RETURN = 0x0D,
    VK_SHIFT = 0x10,
    VK_CONTROL = 0x11,
    VK_MENU = 0x12,
    VK_PAUSE = 0x13,
    VK_CAPITAL = 0x14,
    VK_ESCAPE = 0x1B,
    VK_SPACE = 0x20,
    VK_PRIOR = 0x21,
    VK_NEXT = 0x22,
    VK_END = 0x23,
    VK_HOME = 0x24,
    VK_LEFT = 0x25,
    VK_UP = 0x26,
    VK_RIGHT = 0x27,
    VK_DOWN = 0x28,
    VK_INSERT = 0x2D,
    VK_DELETE = 0x2E,
    VK_HELP = 0x2F,
    VK_NUMPAD0 = 0x60,
    VK_MULTIPLY = 0x6A,
    VK_ADD = 0x6B,
    VK_SEPARATOR = 0x6C,  // as a place on the keyboard: the keypad's Enter
    VK_SUBTRACT = 0x6D,
    VK_DECIMAL = 0x6E,
    VK_DIVIDE = 0x6F,
    VK_F1 = 0x70,
    VK_F2 = 0x71,
    VK_F3 = 0x72,
    VK_F4 = 0x73,
    VK_F12 = 0x7B,
    VK_F15 = 0x7E,
    VK_NUMLOCK = 0x90,
    VK_OEM_1 = 0xBA,       // ;
    VK_OEM_PLUS = 0xBB,    // =
    VK_OEM_COMMA = 0xBC,   // ,
    VK_OEM_MINUS = 0xBD,   // -
    VK_OEM_PERIOD = 0xBE,  // .
    VK_OEM_2 = 0xBF,       // /
    VK_OEM_3 = 0xC0,       // `
    VK_OEM_4 = 0xDB,       // [
    VK_OEM_5 = 0xDC,       // backslash
    VK_OEM_6 = 0xDD,       // ]
    VK_OEM_7 = 0xDE,       // '
    VK_OEM_102 = 0xE2,
};

// Takes in what the user did, turns it into waiting messages and presents the screen when it is time. Every call that
// looks at the mouse, the keys or the queue runs it first, so that a loop that only asks for the button sees it go up.
void CollectInput();

// What CollectInput has seen last, without another look.
struct InputState {
    POINT pointer;
    const uint8_t* keys;  // by virtual key: bit 7 down, bit 0 toggled
    bool IsDown(int virtualKey) const { return keys[virtualKey & 0xFF] & 0x80; }
};
InputState LastInput();

int CharacterOfKey(int virtualKey);  // without modifiers; 0: none

HWND SetCapture(HWND window);
BOOL ReleaseCapture();
HWND GetCapture();
BOOL GetCursorPos(POINT* out);
BOOL SetCursorPos(int x, int y);
BOOL ClipCursor(const RECT* area);
int16_t GetAsyncKeyState(int virtualKey);  // now; bit 15 down, bit 0 toggled
int16_t GetKeyState(int virtualKey);       // as of the message read last
UINT GetDoubleClickTime();
UINT GetCaretBlinkTime();
HCURSOR SetCursor(HCURSOR cursor);
HCURSOR GetCursor();
int ShowCursor(BOOL show);  // the new display count; shown from 0 up

// ---- Painting -----------------------------------------------------------------------------------------------------

struct PAINTSTRUCT {
    HDC hdc = nullptr;
    BOOL fErase = 0;
    RECT rcPaint;
};
HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
BOOL EndPaint(HWND window, const PAINTSTRUCT* paint);
BOOL InvalidateRect(HWND window, const RECT* area, BOOL erase);  // a null window: all windows
BOOL InvalidateRgn(HWND window, HRGN area, BOOL erase);
BOOL ValidateRect(HWND window, const RECT* area);
BOOL ValidateRgn(HWND window, HRGN area);
BOOL GetUpdateRect(HWND window, RECT* out, BOOL erase);
int GetUpdateRgn(HWND window, HRGN out, BOOL erase);  // the type of the region
BOOL UpdateWindow(HWND window);

enum : int {
    SM_CXSCREEN = 0,
    SM_CYSCREEN = 1,
    SM_CXVSCROLL = 2,
    SM_CYHSCROLL = 3,
    SM_CYCAPTION = 4,
    SM_CXBORDER = 5,
    SM_CYBORDER = 6,
    SM_CXDLGFRAME = 7,
    SM_CYDLGFRAME = 8,
    SM_CXICON = 11,
    SM_CYICON = 12,
    SM_CXCURSOR = 13,
    SM_CYCURSOR = 14,
    SM_CYMENU = 15,
    SM_MOUSEPRESENT = 19,
    SM_SWAPBUTTON = 23,
    SM_CXFRAME = 32,
    SM_CYFRAME = 33,
    SM_CXDOUBLECLK = 36,
    SM_CYDOUBLECLK = 37,
    SM_CXEDGE = 45,
    SM_CYEDGE = 46,
    SM_CYSMCAPTION = 51,
};
int GetSystemMetrics(int index);

enum : UINT { SPI_SETDRAGFULLWINDOWS = 37, SPI_GETDRAGFULLWINDOWS = 38, SPI_GETWORKAREA = 48 };
BOOL SystemParametersInfoA(UINT action, UINT number, void* data, UINT flags);

// ---- Menus --------------------------------------------------------------------------------------------------------

enum : UINT {
    MF_STRING = 0,
    MF_GRAYED = 0x0001,
    MF_DISABLED = 0x0002,
    MF_CHECKED = 0x0008,
    MF_POPUP = 0x0010,
    MF_HILITE = 0x0080,
    MF_BYPOSITION = 0x0400,
    MF_SEPARATOR = 0x0800,
    MF_MOUSESELECT = 0x8000,
    kMenuBullet = 0x00100000,  // with MF_CHECKED: a dot in place of the tick
};
HMENU CreateMenu();
HMENU CreatePopupMenu();
BOOL DestroyMenu(HMENU menu);  // with its sub-menus
// "&" marks the letter that chooses the item, a tab begins the key shown at the right.
BOOL AppendMenuA(HMENU menu, UINT flags, uintptr_t idOrSubMenu, const char* text);
BOOL InsertMenuA(HMENU menu, UINT before, UINT flags, uintptr_t idOrSubMenu, const char* text);
BOOL ModifyMenuA(HMENU menu, UINT item, UINT flags, uintptr_t idOrSubMenu, const char* text);
BOOL DeleteMenu(HMENU menu, UINT item, UINT flags);
BOOL RemoveMenu(HMENU menu, UINT item, UINT flags);  // as DeleteMenu, but a sub-menu stays alive
HMENU GetMenu(HWND window);
BOOL SetMenu(HWND window, HMENU menu);
HMENU GetSubMenu(HMENU menu, int position);
int GetMenuItemCount(HMENU menu);
UINT GetMenuItemID(HMENU menu, int position);
int GetMenuStringA(HMENU menu, UINT item, char* out, int size, UINT flags);
UINT GetMenuState(HMENU menu, UINT item, UINT flags);  // 0xFFFFFFFF when there is no such item
DWORD CheckMenuItem(HMENU menu, UINT item, UINT flags);
BOOL EnableMenuItem(HMENU menu, UINT item, UINT flags);
BOOL DrawMenuBar(HWND window);

enum : UINT { TPM_LEFTALIGN = 0, TPM_RETURNCMD = 0x0100 };
// With TPM_RETURNCMD the result is the chosen item's number (0: none) and no message is sent.
int TrackPopupMenu(HMENU menu, UINT flags, int x, int y, int reserved, HWND owner, const RECT* unused);
// The menu opens with this item over the point; for pop-up fields that show their present choice.
int TrackPopupMenuOver(HMENU menu, UINT item, int x, int y, int leastWidth);

// ---- Outlines and loops over the screen picture -------------------------------------------------------------------

// A rectangle shown above everything until the next call; null takes it away.
void ShowDragOutline(const RECT* screenRect);

// Follows the mouse with an outline until the button is up. The hit code says what is held: the title bar, an edge or a
// corner. The answer is the new rectangle, after Escape the old one.
struct OutlineLimits {
    RECT pointer = {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX};
    SIZE least = {60, 60}, most = {INT32_MAX, INT32_MAX};
};
RECT DragOutline(const RECT& start, POINT from, int hit, const OutlineLimits& limits = {});
// The close or zoom box in a title bar follows the mouse. True when the button goes up inside.
bool TrackTitleBox(HWND window, int hit);
// Opens the menu of the bar that this letter stands for, with 0 the first one. False: there is none.
bool TrackMenuBarByKey(HWND window, int letter);
// True while a menu, a window drag or a host dialog waits for the user.
bool IsHostLoopRunning();

// ---- Host dialogs -------------------------------------------------------------------------------------------------

enum : UINT {
    MB_OK = 0,
    MB_OKCANCEL = 1,
    MB_YESNOCANCEL = 3,
    MB_YESNO = 4,
    MB_ICONERROR = 0x10,
    MB_ICONHAND = 0x10,
    MB_ICONQUESTION = 0x20,
    MB_ICONWARNING = 0x30,
    MB_ICONEXCLAMATION = 0x30,
    MB_ICONINFORMATION = 0x40,
    MB_ICONASTERISK = 0x40,
    MB_DEFBUTTON2 = 0x100,
};
enum : int { IDOK = 1, IDCANCEL = 2, IDABORT = 3, IDRETRY = 4, IDIGNORE = 5, IDYES = 6, IDNO = 7 };
int MessageBoxA(HWND owner, const char* text, const char* title, UINT type);  // a null title: "Error"

// Texts are Windows-1252, paths Windows paths.
struct FileFilter {
    std::string description;
    std::vector<std::string> extensions;  // without the point, any case; none: every file
};
struct FileDialog {
    std::string title, name, folder;  // no folder: where the user has chosen a file last
    std::vector<FileFilter> filters;
    int filter = 0;                                        // chosen line, from 0
    std::function<bool(const std::string& path)> accepts;  // hides the files it refuses
    // For the question about replacing: what will be written, where that is more or other than the chosen path.
    std::function<std::vector<std::string>(const std::string& path)> filesWritten;
    std::string path;  // the answer
};
bool AskForFileToOpen(FileDialog& dialog);
// Adds the chosen line's extension to a name that has that of no line, and asks before a file is replaced.
bool AskForFileToSave(FileDialog& dialog);

// The same dialogs behind the published record.
struct OPENFILENAMEA {
    DWORD lStructSize = sizeof(OPENFILENAMEA);
    HWND hwndOwner = nullptr;
    const char* lpstrFilter = nullptr;  // pairs of texts, ended by an empty one
    DWORD nFilterIndex = 1;
    char* lpstrFile = nullptr;
    DWORD nMaxFile = 0;
    char* lpstrFileTitle = nullptr;
    DWORD nMaxFileTitle = 0;
    const char* lpstrInitialDir = nullptr;
    const char* lpstrTitle = nullptr;
    DWORD Flags = 0;
    WORD nFileOffset = 0, nFileExtension = 0;
    const char* lpstrDefExt = nullptr;
};
BOOL GetOpenFileNameA(OPENFILENAMEA* dialog);
BOOL GetSaveFileNameA(OPENFILENAMEA* dialog);

enum : DWORD { CC_RGBINIT = 1, CC_FULLOPEN = 2 };
struct CHOOSECOLORA {
    DWORD lStructSize = sizeof(CHOOSECOLORA);
    HWND hwndOwner = nullptr;
    COLORREF rgbResult = 0;
    COLORREF* lpCustColors = nullptr;
    DWORD Flags = 0;
    const char* title = nullptr;
    POINT place;                            // of the dialog's corner; 0, 0: in the middle
    std::function<void(COLORREF)> changed;  // gets each colour on the way
};
BOOL ChooseColorA(CHOOSECOLORA* dialog);

// A box of texts, fields and buttons for the few dialogs that the host layer's callers need besides.
struct DialogItem {
    enum Kind { Label, Heading, Text, Number, Check, Choice, Button } kind = Label;
    std::string label;
    std::string text = {};                  // Text, Number: the value
    std::vector<std::string> choices = {};  // Choice
    int value = 0;                          // Check: 0 or 1; Choice: from 0; Number: the value
    int minimum = 0, maximum = 0;           // Number
    bool enabled = true;
    std::function<void(DialogItem&)> onPress = {};  // Button: pressed without ending the dialog
};
// Buttons from the default one at the right to the left. The number of the button that ended it, from 0; -1: Escape.
int RunDialog(const std::string& title, std::vector<DialogItem>& items, const std::vector<std::string>& buttons);

// ---- Dropped files and the clipboard: the windows' side -----------------------------------------------------------

// As if the user had dropped these Windows paths on the window.
void DropFiles(HWND window, POINT screenPoint, std::vector<std::string> paths);

// WM_DRAWCLIPBOARD is sent to the one viewer after every change, once the clipboard is closed. The result is the viewer
// before; there is no chain.
HWND SetClipboardViewer(HWND window);
BOOL ChangeClipboardChain(HWND leaving, HWND next);

// ---- The host window ----------------------------------------------------------------------------------------------

void RaiseHostWindow();  // restored when minimised

// ---- Test driver --------------------------------------------------------------------------------------------------

// Runs these lines as the user's input; the same as HOST_SCRIPT=file. Commands: see ui/script.h.
void HostScript(std::string_view text);
// The first failure of the running script with its line; empty as long as all went well. A program ends with code 1
// instead, unless a test has called this.
const std::string& HostScriptFailure();
bool HostScriptDone();

struct HostPicture {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;  // 0x00RRGGBB
    uint32_t At(int x, int y) const { return pixels[static_cast<size_t>(y) * width + x] & 0xFFFFFF; }
    bool SavePng(const std::string& hostPath) const;
};
HostPicture HostScreen();  // as presented: overlays included, pointer not

struct HostWindow {
    std::string className, title;
    RECT rect;
    bool visible, floating, owned;
    HWND handle;
};
std::vector<HostWindow> HostWindows();  // front first

// Tells the driver where a window shows a text that can be pressed or waited for (client coordinates). The list of a
// window starts anew with HostForgetTexts.
void HostNoteText(HWND window, std::string_view text, const RECT& rect);
void HostForgetTexts(HWND window);

}  // namespace host
