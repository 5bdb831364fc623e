// The Toolbox's user interface: events, windows, menus, controls, dialogs, text editing, file dialogs, printing.
//
// Global coordinates are pixels of the screen, the menu bar included. Texts are Macintosh Roman with a length byte
// unless a name says otherwise. Fields that held an address in 32 bits are as wide as one here.
#pragma once

#include <string>
#include <vector>

#include "macshim/quickdraw/ports.h"
#include "platform/basics.h"

namespace host {
using HMENU = struct Menu*;
}

// ---- Events -------------------------------------------------------------------------------------------------------

enum : int16_t {
    nullEvent = 0,
    mouseDown = 1,
    mouseUp = 2,
    keyDown = 3,
    keyUp = 4,
    autoKey = 5,
    updateEvt = 6,
    activateEvt = 8,
    osEvt = 15,
};
enum : int16_t {
    mDownMask = 2,
    mUpMask = 4,
    keyDownMask = 8,
    keyUpMask = 16,
    autoKeyMask = 32,
    updateMask = 64,
    activMask = 256,
    osMask = int16_t(0x8000),
    everyEvent = -1,
};
enum : uint16_t {  // EventRecord.modifiers
    activeFlag = 1,
    btnState = 0x80,  // the button is UP
    cmdKey = 0x100,   // Ctrl sets this and controlKey
    shiftKey = 0x200,
    alphaLock = 0x400,
    optionKey = 0x800,  // Alt
    controlKey = 0x1000,
};
constexpr intptr_t kMouseMovedMessage = intptr_t(0xFA000000);  // in an osEvt

struct EventRecord {
    int16_t what = nullEvent;
    intptr_t message = 0;  // keys: character in bits 0 to 7, key code in bits 8 to 15; updates, activations: the window
    uint32_t when = 0;     // ticks
    Point where;           // global
    uint16_t modifiers = 0;
};

struct EvQEl : QElem {
    int16_t evtQWhat = 0;
    intptr_t evtQMessage = 0;
    uint32_t evtQWhen = 0;
    Point evtQWhere;
    uint16_t evtQModifiers = 0;
    int32_t menuChoice = 0;  // of a mouse-down that stands for a choice in the menu bar
};
using EvQElPtr = EvQEl*;

// 128 bits: key code k is bit k mod 8 of byte k / 8.
using KeyMap = uint8_t[16];
enum KeyCode : uint8_t {
    kKeyReturn = 36,
    kKeyTab = 48,
    kKeySpace = 49,
    kKeyBackspace = 51,
    kKeyEscape = 53,
    kKeyCommand = 55,
    kKeyShift = 56,
    kKeyCapsLock = 57,
    kKeyOption = 58,
    kKeyControl = 59,
    kKeyEnter = 76,
    kKeyF3 = 99,
    kKeyHome = 115,
    kKeyPageUp = 116,
    kKeyDelete = 117,
    kKeyF4 = 118,
    kKeyEnd = 119,
    kKeyF2 = 120,
    kKeyPageDown = 121,
    kKeyF1 = 122,
    kKeyLeft = 123,
    kKeyRight = 124,
    kKeyDown = 125,
    kKeyUp = 126,
};
inline bool IsKeyIn(const KeyMap& keys, int keyCode) {
    return keys[keyCode / 8] >> (keyCode % 8) & 1;
}

// Waits at most `sleep` ticks for an event of the mask. A pointer outside the region (global) gives one mouse-moved
// event. Null events, too, carry time, place and modifiers.
Boolean WaitNextEvent(int16_t mask, EventRecord* event, uint32_t sleep, RgnHandle mouseRegion);
Boolean GetNextEvent(int16_t mask, EventRecord* event);
Boolean EventAvail(int16_t mask, EventRecord* event);
Boolean OSEventAvail(int16_t mask, EventRecord* event);  // queued events only
void FlushEvents(int16_t mask, int16_t stopMask);
Boolean Button();
Boolean StillDown();
Boolean WaitMouseUp();
void GetMouse(Point* local);
void GetKeys(KeyMap keys);
uint32_t TickCount();
uint32_t GetCaretTime();
uint32_t GetDblTime();
OSErr PostMacEvent(int16_t what, intptr_t message);
OSErr PPostEvent(int16_t what, intptr_t message, EvQElPtr* element);
// For who looks at the queue between two rows of a long computation. Input is collected first.
QHdr* GetEvQHdr();
// Handles what the host sends for at most so many milliseconds.
Boolean PumpMessages(int16_t mask, EventRecord* event, int32_t milliseconds);
void ResetEventQueue();
void SystemTask();  // nothing to do, unless a program puts a procedure of its own there
inline void SystemClick(const EventRecord*, struct WindowRecord*) {}

// ---- Windows ------------------------------------------------------------------------------------------------------

enum : int16_t { dialogKind = 2, userKind = 8, kClassLibraryWindowKind = 1001 };
enum : int16_t {  // window definitions
    documentProc = 0,
    dBoxProc = 1,
    plainDBox = 2,
    altDBoxProc = 3,
    noGrowDocProc = 4,
    movableDBoxProc = 5,
    zoomDocProc = 8,
    zoomNoGrow = 12,
    kPaletteProc = 16,
};
enum : int16_t {  // FindWindow
    inDesk = 0,
    inMenuBar = 1,
    inSysWindow = 2,
    inContent = 3,
    inDrag = 4,
    inGrow = 5,
    inGoAway = 6,
    inZoomIn = 7,
    inZoomOut = 8,
};

// Back to front. Order and activation change within a layer only.
enum class WindowLayer : uint8_t { Back, Document, Floating, Modal };

struct ControlRecord;
using ControlHandle = ControlRecord**;

// What ties a window to the host.
struct WindowLink {
    host::HWND window = nullptr;
    uint32_t flags = 0;
};
constexpr uint32_t kPaintsOwnBackground = 0x80;  // WindowLink.flags

struct WindowRecord : CGrafPort {
    int16_t windowKind = userKind;
    Boolean visible = false, hilited = false, goAwayFlag = false, spareFlag = false;  // spare: has a zoom box
    RgnHandle strucRgn = nullptr, contRgn = nullptr, updateRgn = nullptr;
    WindowLink** dataHandle = nullptr;
    StringHandle titleHandle = nullptr;
    ControlHandle controlList = nullptr;
    WindowRecord* nextWindow = nullptr;
    intptr_t refCon = 0;

    WindowLayer layer = WindowLayer::Document;
    int16_t procID = documentProc;
    Rect userState, standardState;  // content, global
    bool ownStorage = false;        // made by the library
};
using WindowPtr = WindowRecord*;
using WindowPeek = WindowRecord*;
inline const WindowPtr kInFront = reinterpret_cast<WindowPtr>(-1);  // `behind`; null: at the back

void InitWindows();
void SetNextWindowLayer(WindowLayer layer);  // of the next window made, instead of what its definition says
// Bounds: the content, global. Storage null: the library's. Null when there is no port or resource for it.
WindowPtr NewCWindow(void* storage, const Rect* bounds, ConstStringPtr title, Boolean visible, int16_t procID,
                     WindowPtr behind, Boolean goAway, intptr_t refCon);
WindowPtr NewWindow(void* storage, const Rect* bounds, ConstStringPtr title, Boolean visible, int16_t procID,
                    WindowPtr behind, Boolean goAway, intptr_t refCon);
WindowPtr GetNewCWindow(int16_t id, void* storage, WindowPtr behind);
WindowPtr GetNewWindow(int16_t id, void* storage, WindowPtr behind);
void CloseWindow(WindowPtr window);
void DisposeWindow(WindowPtr window);

WindowPtr FrontWindow();  // the first visible one
int16_t FindWindow(Point global, WindowPtr* window);
void SelectWindow(WindowPtr window);
void BringToFront(WindowPtr window);
void SendBehind(WindowPtr window, WindowPtr behind);
void HiliteWindow(WindowPtr window, Boolean on);
void ShowWindow(WindowPtr window);
void HideWindow(WindowPtr window);
void ShowHide(WindowPtr window, Boolean show);

void MoveWindow(WindowPtr window, int16_t h, int16_t v, Boolean front);
void SizeWindow(WindowPtr window, int16_t width, int16_t height, Boolean update);
void DragWindow(WindowPtr window, Point start, const Rect* bounds);
int32_t GrowWindow(WindowPtr window, Point start, const Rect* limits);  // height << 16 | width; 0: unchanged
Boolean TrackGoAway(WindowPtr window, Point start);
Boolean TrackBox(WindowPtr window, Point start, int16_t part);
void ZoomWindow(WindowPtr window, int16_t part, Boolean front);
int32_t DragGrayRgn(RgnHandle region, Point start, const Rect* limits, const Rect* slop, int16_t axis, ProcPtr action);

void BeginUpdate(WindowPtr window);
void EndUpdate(WindowPtr window);
void InvalRect(const Rect* local);
void InvalRgn(RgnHandle local);
void ValidRect(const Rect* local);
void ValidRgn(RgnHandle local);

void SetWTitle(WindowPtr window, ConstStringPtr title);
void GetWTitle(WindowPtr window, StringPtr title);
void SetWRefCon(WindowPtr window, intptr_t value);
intptr_t GetWRefCon(WindowPtr window);
void SetWindowZoomStates(WindowPtr window, const Rect* userState, const Rect* standardState);  // null: as it is

RgnHandle GetGrayRgn();
void GetWMgrPort(GrafPtr* port);
void DrawGrowIcon(WindowPtr window);

// For QuickDraw and the application's window procedures.
Boolean MSH_CheckUpdateRgn(WindowPtr window);
host::HWND MSH_EnableWindows(host::HWND window, int32_t enable, int32_t flag);
WindowPtr MSH_GetwPtr(host::HWND window);
host::HWND MSH_GethWnd(WindowPtr window);
void WindowManagerShutdown();

// ---- Menus --------------------------------------------------------------------------------------------------------

constexpr int16_t kHierarchicalMenu = -1;  // InsertMenu: a sub-menu, shown by the items that name it
constexpr uint8_t kSubMenuKey = 0x1B;      // the key of such an item; its mark is the sub-menu's id
constexpr uint8_t kNoMark = 0, kCheckMark = 0x12, kDiamondMark = 0x13, kBulletMark = 0xA5;

struct MenuItem {
    std::string text;  // Macintosh Roman
    uint8_t key = 0, mark = kNoMark, icon = 0;
    Style style = 0;
    bool enabled = true;
    bool isTakenAsItIs = false;  // its text, by SetMenuItemText
    bool IsSeparator() const { return text == "-" && !isTakenAsItIs; }
};
struct MenuInfo {
    int16_t menuID = 0;
    bool enabled = true;
    std::string title;
    std::vector<MenuItem> items;  // item 1 is items[0]
};
using MenuHandle = MenuInfo**;

void InitMenus();
MenuHandle GetMenu(int16_t id);    // the same handle until it is disposed of or detached
void DetachMenu(MenuHandle menu);  // the caller's own from now on: GetMenu makes a new one
MenuHandle NewMenu(int16_t id, ConstStringPtr title);
void DisposeMenu(MenuHandle menu);
void InsertMenu(MenuHandle menu, int16_t beforeID);
void DeleteMenu(int16_t id);
MenuHandle GetMenuHandle(int16_t id);  // from the menu bar and its sub-menus
Handle GetNewMBar(int16_t id);
void SetMenuBar(Handle bar);
void DrawMenuBar();
void ClearMenuBar();

// With the meta characters ; / ! < ( ^ and "-" for a separator.
void AppendMenu(MenuHandle menu, ConstStringPtr items);
void InsertMenuItem(MenuHandle menu, ConstStringPtr items, int16_t after);
void SetMenuItemText(MenuHandle menu, int16_t item, ConstStringPtr text);  // taken as it is
void GetMenuItemText(MenuHandle menu, int16_t item, StringPtr text);
void DeleteMenuItem(MenuHandle menu, int16_t item);
int16_t CountMItems(MenuHandle menu);
void EnableItem(MenuHandle menu, int16_t item);  // 0: the whole menu
void DisableItem(MenuHandle menu, int16_t item);
void CheckItem(MenuHandle menu, int16_t item, Boolean checked);
void SetItemMark(MenuHandle menu, int16_t item, int16_t mark);
void GetItemMark(MenuHandle menu, int16_t item, int16_t* mark);
void SetItemCmd(MenuHandle menu, int16_t item, int16_t key);
void GetItemCmd(MenuHandle menu, int16_t item, int16_t* key);
void SetItemStyle(MenuHandle menu, int16_t item, int16_t style);

// Menu id << 16 | item; 0: nothing chosen.
int32_t MenuSelect(Point start);  // hands out the choices made in the host's menu bar, in order
int32_t MenuKey(int16_t character);
int32_t PopUpMenuSelect(MenuHandle menu, int16_t top, int16_t left, int16_t item);
void HiliteMenu(int16_t id);
int16_t GetMBarHeight();
// A closed pop-up menu with its text and arrow, in the current port.
void DrawPopupBox(const Rect* frame, ConstStringPtr text, Boolean active, Boolean pressed);

// ---- Controls -----------------------------------------------------------------------------------------------------

enum : int16_t { pushButProc = 0, checkBoxProc = 1, radioButProc = 2, useWFont = 8, scrollBarProc = 16 };
enum : int16_t {  // parts
    inButton = 10,
    inCheckBox = 11,
    inUpButton = 20,
    inDownButton = 21,
    inPageUp = 22,
    inPageDown = 23,
    inThumb = 129,
};
using ControlActionProc = void (*)(ControlHandle control, int16_t part);

struct ControlRecord {
    ControlHandle nextControl = nullptr;
    WindowPtr contrlOwner = nullptr;
    Rect contrlRect;
    uint8_t contrlVis = 0, contrlHilite = 0;  // hilite: 0 normal, 1 to 253 a part, 255 disabled
    int16_t contrlValue = 0, contrlMin = 0, contrlMax = 0;
    int16_t procID = 0;
    ControlActionProc contrlAction = nullptr;
    intptr_t contrlRfCon = 0;
    Str255 contrlTitle = {};
};

ControlHandle NewControl(WindowPtr window, const Rect* bounds, ConstStringPtr title, Boolean visible, int16_t value,
                         int16_t minimum, int16_t maximum, int16_t procID, intptr_t refCon);
ControlHandle GetNewControl(int16_t id, WindowPtr window);
void DisposeControl(ControlHandle control);
void KillControls(WindowPtr window);
void ShowControl(ControlHandle control);
void HideControl(ControlHandle control);
void MoveControl(ControlHandle control, int16_t h, int16_t v);
void SizeControl(ControlHandle control, int16_t width, int16_t height);
void Draw1Control(ControlHandle control);
void DrawControls(WindowPtr window);
void UpdateControls(WindowPtr window, RgnHandle region);
void HiliteControl(ControlHandle control, int16_t state);
int16_t GetControlValue(ControlHandle control);
void SetControlValue(ControlHandle control, int16_t value);
int16_t GetControlMinimum(ControlHandle control);
void SetControlMinimum(ControlHandle control, int16_t value);
int16_t GetControlMaximum(ControlHandle control);
void SetControlMaximum(ControlHandle control, int16_t value);
void SetControlTitle(ControlHandle control, ConstStringPtr title);
void GetControlTitle(ControlHandle control, StringPtr title);
intptr_t GetControlReference(ControlHandle control);
void SetControlReference(ControlHandle control, intptr_t value);
void SetControlAction(ControlHandle control, ControlActionProc action);
int16_t FindControl(Point local, WindowPtr window, ControlHandle* control);
int16_t TestControl(ControlHandle control, Point local);
int16_t TrackControl(ControlHandle control, Point local, ControlActionProc action);

// ---- Text editing -------------------------------------------------------------------------------------------------

enum : int16_t { teFlushDefault = 0, teCenter = 1, teFlushRight = -1, teFlushLeft = -2 };

struct TERec {
    Rect destRect, viewRect;
    int16_t lineHeight = 0, fontAscent = 0;
    int16_t selStart = 0, selEnd = 0;
    int16_t active = 0, just = teFlushDefault;
    int16_t teLength = 0;
    Handle hText = nullptr;
    int16_t txFont = 0, txSize = 0;
    Style txFace = 0;
    GrafPtr inPort = nullptr;
    int16_t nLines = 0;
    int16_t crOnly = 0;  // negative: one line that never wraps

    uint32_t caretTime = 0;
    int16_t caretState = 0;
    int16_t anchor = 0;  // where the selection began
    uint32_t clickTime = 0;
    int16_t clickPlace = -1;
    Handle lineStarts = nullptr;  // int16_t each, nLines + 1 of them
};
using TEHandle = TERec**;

void TEInit();
TEHandle TENew(const Rect* destRect, const Rect* viewRect);
void TEDispose(TEHandle te);
void TESetText(const void* text, int32_t length, TEHandle te);
Handle TEGetText(TEHandle te);
void TEKey(int16_t character, TEHandle te);
void TEClick(Point local, Boolean extend, TEHandle te);
void TEIdle(TEHandle te);
void TEActivate(TEHandle te);
void TEDeactivate(TEHandle te);
void TEUpdate(const Rect* area, TEHandle te);
void TESetSelect(int32_t start, int32_t end, TEHandle te);
void TESelView(TEHandle te);
void TECalText(TEHandle te);
void TEInsert(const void* text, int32_t length, TEHandle te);
void TEDelete(TEHandle te);
void TECut(TEHandle te);
void TECopy(TEHandle te);
void TEPaste(TEHandle te);
void TEScroll(int16_t dh, int16_t dv, TEHandle te);
void TESetAlignment(int16_t alignment, TEHandle te);
int16_t TEGetOffset(Point local, TEHandle te);
Point TEGetPoint(int16_t offset, TEHandle te);
void TETextBox(const void* text, int32_t length, const Rect* box, int16_t alignment);

// ---- Dialogs and alerts -------------------------------------------------------------------------------------------

enum : int16_t {  // item types; + itemDisable: does not end the dialog
    userItem = 0,
    ctrlItem = 4,
    btnCtrl = 0,
    chkCtrl = 1,
    radCtrl = 2,
    resCtrl = 3,
    statText = 8,
    editText = 16,
    iconItem = 32,
    picItem = 64,
    itemDisable = 128,
};
using DialogPtr = WindowPtr;
using ModalFilterProc = Boolean (*)(DialogPtr dialog, EventRecord* event, int16_t* item);
using UserItemProc = void (*)(DialogPtr dialog, int16_t item);

void InitDialogs(ProcPtr resume);
DialogPtr GetNewDialog(int16_t id, void* storage, WindowPtr behind);
DialogPtr NewDialog(void* storage, const Rect* bounds, ConstStringPtr title, Boolean visible, int16_t procID,
                    WindowPtr behind, Boolean goAway, intptr_t refCon, Handle items);
DialogPtr NewColorDialog(void* storage, const Rect* bounds, ConstStringPtr title, Boolean visible, int16_t procID,
                         WindowPtr behind, Boolean goAway, intptr_t refCon, Handle items);
void CloseDialog(DialogPtr dialog);
void DisposeDialog(DialogPtr dialog);
void DrawDialog(DialogPtr dialog);
void UpdateDialog(DialogPtr dialog, RgnHandle region);
void ModalDialog(ModalFilterProc filter, int16_t* item);
extern void (*UpdateBehindDialog)(WindowPtr window);  // set by the program; the dialog has been moved away from there
Boolean IsDialogEvent(const EventRecord* event);
Boolean DialogSelect(const EventRecord* event, DialogPtr* dialog, int16_t* item);

// The number of the item that ended the alert; -1 when its resources are missing.
int16_t Alert(int16_t id, ModalFilterProc filter);
int16_t StopAlert(int16_t id, ModalFilterProc filter);
int16_t NoteAlert(int16_t id, ModalFilterProc filter);
int16_t CautionAlert(int16_t id, ModalFilterProc filter);
// Texts for ^0 to ^3; null leaves one as it was.
void ParamText(ConstStringPtr p0, ConstStringPtr p1, ConstStringPtr p2, ConstStringPtr p3);

// Zeros for an item that is not there. The handle of a user item is its draw procedure.
void GetDialogItem(DialogPtr dialog, int16_t item, int16_t* type, Handle* handle, Rect* box);
void SetDialogItem(DialogPtr dialog, int16_t item, int16_t type, Handle handle, const Rect* box);
void GetDialogItemText(Handle item, StringPtr text);
void SetDialogItemText(Handle item, ConstStringPtr text);
void SelectDialogItemText(DialogPtr dialog, int16_t item, int16_t start, int16_t end);
void HideDialogItem(DialogPtr dialog, int16_t item);
void ShowDialogItem(DialogPtr dialog, int16_t item);
int16_t CountDITL(DialogPtr dialog);
int16_t FindDialogItem(DialogPtr dialog, Point local);
OSErr SetDialogDefaultItem(DialogPtr dialog, int16_t item);

struct ItemTemplate {
    int16_t type = userItem;
    Rect box;
    std::string text;        // buttons, texts
    int16_t resourceID = 0;  // controls, icons, pictures
};
std::vector<ItemTemplate> ParseItemList(int16_t id);  // of a 'DITL'; empty when it is missing or damaged

Boolean MakeDialogDefaultButton(GrafPtr port, const Rect* rect);
void DrawDefaultOutline(const Rect* button);  // three pixels around it, in the current port

// ---- Files --------------------------------------------------------------------------------------------------------

struct SFReply {
    Boolean good = false, copy = false;
    OSType fType = 0;
    int16_t vRefNum = 0, version = 0;
    Str255 fName = {};
};
struct StandardFileReply {
    Boolean sfGood = false, sfReplacing = false;
    OSType sfType = 0;
    FSSpec sfFile;
};
using SFTypeList = const OSType*;
using FileFilterProc = Boolean (*)(struct ParamBlockRec* file);  // true hides the file

// The filter lines of the next dialog: one for each type, or all files when there is none. `index`: the line chosen at
// first; -1: the first.
void MSH_SF_String(int16_t count, int16_t index, SFTypeList types);
void SFGetFile(Point where, ConstStringPtr prompt, FileFilterProc filter, int16_t typeCount, SFTypeList types,
               ProcPtr hook, SFReply* reply);
void SFPGetFile(Point where, ConstStringPtr prompt, FileFilterProc filter, int16_t typeCount, SFTypeList types,
                ProcPtr hook, SFReply* reply, int16_t dialogID, ProcPtr dialogFilter);
void StandardGetFile(FileFilterProc filter, int16_t typeCount, SFTypeList types, StandardFileReply* reply);
void SFPutFile(Point where, ConstStringPtr prompt, ConstStringPtr name, ProcPtr hook, SFReply* reply);
void SFPPutFile(Point where, ConstStringPtr prompt, ConstStringPtr name, ProcPtr hook, SFReply* reply, int16_t dialogID,
                ProcPtr dialogFilter);
void StandardPutFile(ConstStringPtr prompt, ConstStringPtr name, StandardFileReply* reply);
// A full Windows path as the reply of a file dialog. Not good only when the path names no file.
void MSH_DosFSpec2MacSFReply(int32_t, int32_t, int32_t, int32_t, int32_t, const char* path, SFReply* reply);

// What a file dialog has answered last: that file has the type it was chosen as.
struct StandardFileChoice {
    std::string name;
    OSType type = 0;
};
extern StandardFileChoice gLastStandardFileChoice;  // files/catalogue.cpp

// ---- Printing -----------------------------------------------------------------------------------------------------

struct TPrInfo {
    int16_t iDev = 0, iVRes = 0, iHRes = 0;
    Rect rPage;
};
struct TPrJob {
    int16_t iFstPage = 1, iLstPage = 9999, iCopies = 1;
    int8_t bJDocLoop = 0;
    Boolean fFromUsr = false;
};
struct TPrint {  // what callers allocate 120 bytes for
    int16_t iPrVersion = 0;
    TPrInfo prInfo;
    Rect rPaper;
    Boolean landscape = false;
    TPrJob prJob;
};
static_assert(sizeof(TPrint) <= 120);
using THPrint = TPrint**;
struct TPrPort : CGrafPort {};
using TPPrPort = TPrPort*;

enum : int16_t { iPrAbort = 128 };
void PrOpen();
void PrClose();
void PrintDefault(THPrint record);
Boolean PrValidate(THPrint record);  // true when something had to be changed
Boolean PrStlDialog(THPrint record);
Boolean PrJobDialog(THPrint record);
TPPrPort PrOpenDoc(THPrint record, TPPrPort port, Ptr buffer);
void PrCloseDoc(TPPrPort port);
void PrOpenPage(TPPrPort port, const Rect* frame);
void PrClosePage(TPPrPort port);
// For printers that take a page in parts: opens the next part, only there drawing shows. False: the page is finished.
//     for (Rect band; MSH_PrOpenPageBand(port, &band);) DrawPage();
Boolean MSH_PrOpenPageBand(TPPrPort port, Rect* band);
void PrPicFile(THPrint record, TPPrPort port, Ptr ioBuffer, Ptr deviceBuffer, void* status);
int16_t PrError();
void PrSetError(int16_t error);

// ---- What the application's window procedures hand on -------------------------------------------------------------

using MessageHandler = host::LRESULT(host::HWND window, host::UINT message, host::WPARAM wParam, host::LPARAM lParam);
MessageHandler MSH_EventMouse, MSH_EventKey, MSH_EventActivate, MSH_WindChange, MSH_NCMessage;
int32_t MSH_EventUpdate(host::HWND window);  // 1: taken over
// Menu position * 256 + item - 1; 0xFFFF: the Quit item.
host::LRESULT MSH_EventMenuSel(uint16_t choice);
host::LRESULT MSH_InitMenuMsg(host::HMENU menu);
host::LRESULT MSH_SysCommand(host::HWND window, int32_t isFrame, host::HWND again, host::WPARAM command);
void MSH_ActivateApp(bool active);
void MSH_EndSession(bool asked);
void MSH_TopMainWnd();

// Their causes do not occur on this host.
inline host::LRESULT MSH_GetMinMaxInfo(host::HWND, host::UINT, host::WPARAM, host::LPARAM) {
    return 0;
}
inline host::LRESULT MSH_MenuSelect(host::HWND, host::UINT, host::WPARAM, host::LPARAM) {
    return 0;
}
inline host::LRESULT MSH_EnterIdle(host::HWND, host::UINT, host::WPARAM, host::LPARAM) {
    return 0;
}
inline host::LRESULT MSH_EventCommand(host::HWND, host::UINT, host::WPARAM, host::LPARAM) {
    return 0;
}
inline host::LRESULT MSH_FixupSystemMenu(host::HWND, host::HMENU) {
    return 0;
}
inline host::LRESULT MSH_MenuUserItem(host::HWND, host::UINT, host::WPARAM, host::LPARAM) {
    return 0;
}
inline host::LRESULT MSH_UserItem(host::HWND, host::UINT, host::WPARAM, host::LPARAM) {
    return 0;
}
inline void MSH_WinIniChange(const char*) {}
inline bool MSH_DialogWhiteBackground(host::HWND) {
    return false;
}
