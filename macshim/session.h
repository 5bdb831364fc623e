// A session of the library: what the application tells about itself, the library's options and settings.
#pragma once

#include <string>

#include "macshim/toolbox_globals.h"
#include "platform/gdi.h"
#include "platform/ui.h"

enum LibraryFlag : uint32_t {
    kFlagMDI = 0x1,  // document windows are children of the client window
    kFlagDialogText = 0x2,
    kFlagDebug = 0x4,         // the Memory Manager checks its blocks
    kFlagSubAllocator = 0x8,  // small blocks are carved out of larger ones
    kFlagGrey = 0x10,
    kFlagPrinting = 0x20,
    kFlagScaleDialogItems = 0x40,
    kFlagMenus = 0x80,
    kFlagUserItems = 0x100,
    kFlagPlainCallbacks = 0x200,  // callbacks are used as they are given
    kFlagMouseEvents = 0x800,
    kFlagStandardFile = 0x1000,
    kFlagAskEveryDrive = 0x4000,
    kFlagSwapWithID = 0x8000,  // the byte-swap callback gets the resource's ID too
    kFlagDirectoryMode = 0x10000,
    kFlagQuietDebugger = 0x20000,
    kFlagQuickDraw = 0x40000,
    kFlagWindows = 0x80000,
    kFlagThreeD = 0x100000,  // asked for by the application; kept only when the library can provide it
};

using MakeCallbackProc = ProcPtr (*)(ProcPtr procedure, host::HINSTANCE instance);
using FreeCallbackProc = void (*)(ProcPtr procedure);

// Converts between the clipboard's formats and the scrap's types. True when it has handled the call.
enum class ClipboardOperation : int32_t {
    Get,      // data: where the scrap's offset goes
    Put,      // data: the scrap's bytes; result: their length
    Changed,  // by another program
};
using ClipboardCallback = int32_t (*)(ClipboardOperation operation, host::UINT format, host::HDC screen,
                                      Handle destination, ResType type, void* data, int32_t* result);

// Filled by the application, completed by the library.
struct StartupRecord {
    uint16_t size = sizeof(StartupRecord), version = 258;
    int32_t started = 0;
    host::HINSTANCE instance = nullptr;
    host::HWND frameWindow = nullptr, clientWindow = nullptr;
    uint32_t flags = 0;
    host::HANDLE accelerators = nullptr;
    MakeCallbackProc makeCallback = nullptr;
    FreeCallbackProc freeCallback = nullptr;
    ClipboardCallback clipboardCallback = nullptr;
    ProcPtr swapCallback = nullptr;             // converts the application's own resource types
    const ResType* ownResourceTypes = nullptr;  // ended by 0
    const char* commandLine = nullptr;
    ProcPtr printDialogHook = nullptr;
    const char* startDirectory = nullptr;
    const char* frameClass = nullptr;
    const char* documentClass = nullptr;
    const char* mdiDocumentClass = nullptr;
    const char* libraryResourceFile = nullptr;
    const char* dibDevice = nullptr;
    ProcPtr printSetupDialogHook = nullptr;
    const char* threeDTemplateClass = nullptr;
};

void MSH_InitSession(StartupRecord* record);                // completes the record
int16_t MSH_InitGlobals(const ToolboxGlobalsTable* table);  // 0, or 1 on a system that is too old
void MSH_ExitSession();  // every handle, window and resource file is gone; a second call does nothing
// Changes the flags under the mask, and QuickDraw's switches under the other one. Returns the flags so far.
uint32_t MSH_SetFlags(uint32_t mask, uint32_t values, uint32_t switchMask, uint32_t switchValues);
void MSH_InitColors();  // after the system's colours have changed
// The path of a file beside the program; ".RSR" gives the program's own name with that extension. Buffers hold 256
// characters.
char* MSH_MakeAppPathName(char* path, const char* name);
char* MakeCurDirPathName(char* path, const char* name);  // beside the current directory

// The fonts and brushes of the library's own texts and frames.
struct SystemFont {
    host::HFONT font = nullptr;
    std::string face;
    int ascent = 0, descent = 0;
    host::SIZE brace;  // what "{" covers
};
enum SystemFontKind { kSystemFont, kDialogFont, kSmallSystemFont, kMonospacedFont, kSmallMonospacedFont, kSystemFonts };
extern SystemFont systemFonts[kSystemFonts];
struct SystemBrushes {
    host::HBRUSH text = nullptr, activeCaption = nullptr, inactiveCaption = nullptr;
};
extern SystemBrushes systemBrushes;
extern host::WNDPROC frameProcedure;  // the frame window's own, before anybody changed it

// The open session. Its flags hold before one is opened, too: none.
extern StartupRecord session;
inline bool HasFlag(LibraryFlag flag) {
    return session.flags & flag;
}
// Callbacks go through the application's own two procedures, unless it wants them used as they are. Null stays null.
ProcPtr MakeCallback(ProcPtr procedure);
void FreeCallback(ProcPtr procedure);

// Settings of the library that hold across sessions.
enum LibrarySetting : int16_t {
    kSettingPixelDataSeen = 1,  // set by picture playback
    kSettingScrollWithoutErase = 7,
    kSettingSharedFile = 8,    // reference number of a file that holds both resource forks; -1 = none
    kSettingFontMapStart = 9,  // offsets in that file
    kSettingFontMapEnd = 10,   // here the library's resources begin
    kSettingApplicationFork = 11,
    kSettingOutlinePatternedPens = 19,
    kSettingResourcesReadOnly = 20,
    kSettingNoClipRegions = 23,
    kSettingExactColourSearch = 26,
    kSettingRGBColours = 29,
    kSettingWindowDefinition = 33,  // of the next window made; -1 = by its kind
    kSettingCopyMaskByCopyBits = 37,
    kSettingDIBOrientation = 41,
    kSettingStrikeOut = 45,
    kSettingPointSizes = 46,
    kSettingFontInfoFlags = 47,
    kSettingPictureTextScaling = 52,
    kSettingPaletteTracking = 55,
    kSettingPrintMessages = 61,
    kSettingFastXorFrames = 63,
    kSettingExistingFoldersOnly = 70,
    kSettingWindowBrushOrigins = 71,
    kSettingSubAllocatorThreshold = 72,  // blocks below this size are small
    kSettingPageFileReserve = 73,        // bytes of the page file that FreeMem leaves out
    kSettings = 80,
};
extern intptr_t librarySettings[kSettings];
// The value so far; operation 1 also stores a new one.
intptr_t MSH_SystemValue(int16_t operation, int16_t setting, intptr_t value);

// What the application's files are, by their extension, and how it names them. The last entry has type 0.
struct FileTypeEntry {
    OSType type = 0;
    char extension[3] = {};  // not terminated
    char description[33] = {};
};

// Items that menus have on this system only. The last entry has negative flags.
struct WindowsMenuItem {
    int8_t reserved = 0;
    int8_t flags = 0;  // 2 = the position counts from the end of the menu
    int16_t menu = 0;  // from 1
    int16_t position = 0;
    char key = 0;
    int8_t reserved2 = 0;
    char text[64] = {};
};
extern const FileTypeEntry* fileTypes;
extern const WindowsMenuItem* windowsMenuItems;
void MSH_Set_MacWin(const FileTypeEntry* types, const WindowsMenuItem* items);
