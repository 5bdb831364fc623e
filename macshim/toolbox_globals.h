// The variables of the Toolbox that the application owns: it hands their addresses over once (MSH_InitGlobals), and the
// library reads and writes them where the application's code expects them.
#pragma once

#include "macshim/toolbox_types.h"

struct BitMap;
struct Cursor;
struct GDevice;
struct GrafPort;
struct QHdr;
struct Region;
struct WindowRecord;
struct Zone;

struct ScrapStuff {
    int32_t scrapSize = 0;
    Handle scrapHandle = nullptr;
    int16_t scrapCount = 0, scrapState = 0;
    StringPtr scrapName = nullptr;
};

struct ToolboxGlobalsTable {
    uint16_t size = sizeof(ToolboxGlobalsTable), version = 256;

    // File dialogs
    int16_t* SFSaveDisk = nullptr;  // minus the volume's reference number
    int32_t* CurDirStore = nullptr;
    int16_t* DefVRefNum = nullptr;
    // QuickDraw
    GDevice*** MainDevice = nullptr;
    GDevice*** DeviceList = nullptr;
    GDevice*** TheGDevice = nullptr;
    GrafPort** WMgrPort = nullptr;
    GrafPort** thePort = nullptr;
    Pattern* white = nullptr;
    Pattern* black = nullptr;
    Pattern* gray = nullptr;
    Pattern* ltGray = nullptr;
    Pattern* dkGray = nullptr;
    Cursor* arrow = nullptr;
    BitMap* screenBits = nullptr;
    int32_t* randSeed = nullptr;
    uint8_t* HiliteMode = nullptr;
    RGBColor* HiliteRGB = nullptr;
    uint8_t* FractEnable = nullptr;
    Handle* WidthTabHandle = nullptr;
    // Memory, resources, scrap
    int16_t* MemErr = nullptr;
    Zone** TheZone = nullptr;
    int16_t* ResErr = nullptr;
    uint8_t* ResLoad = nullptr;
    ScrapStuff* ScrapInfo = nullptr;
    Handle* AppParmHandle = nullptr;
    // Events, windows, menus, dialogs, text
    QHdr* EventQueue = nullptr;
    uint32_t* Ticks = nullptr;
    uint32_t* CaretTime = nullptr;
    uint32_t* DoubleTime = nullptr;
    int16_t* SysEvtMask = nullptr;
    WindowRecord** CurActivate = nullptr;
    WindowRecord** CurDeactive = nullptr;
    Region*** GrayRgn = nullptr;
    WindowRecord** WindowList = nullptr;
    int16_t* MBarHeight = nullptr;
    Handle* MenuList = nullptr;
    int16_t* TheMenu = nullptr;
    int16_t* MenuFlash = nullptr;
    int16_t* TopMenuItem = nullptr;  // where a pop-up menu stands
    int16_t* AtMenuBottom = nullptr;
    ProcPtr* ResumeProc = nullptr;
    int16_t* PrintErr = nullptr;
    int16_t* TEScrpLength = nullptr;
    Handle* TEScrpHandle = nullptr;
    int16_t* TEStyleScrpLength = nullptr;
    Handle* TEStyleScrpHandle = nullptr;
};

// What the library uses: every address is set, to a variable of the library's own as long as the application has given
// none. `*toolboxGlobals.MemErr = noErr;`
extern ToolboxGlobalsTable toolboxGlobals;

// Gives each empty place of a table a variable of the library.
void UseOwnVariables(ToolboxGlobalsTable& table);
