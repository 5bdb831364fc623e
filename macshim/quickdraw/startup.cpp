#include "macshim/quickdraw/startup.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/fonts.h"
#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/palettes.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/pixel_pipeline.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/ports.h"
#include "macshim/quickdraw/regions.h"
#include "macshim/quickdraw/wing_pixmaps.h"
#include "macshim/session.h"
#include "macshim/toolbox_globals.h"
#include "platform/ui.h"

DisplayFacts display;

namespace {

uint32_t options = kOptionIconMasks | kOptionCopyPixels;
host::HDC sharedMemoryDC = nullptr, screenDC = nullptr;

// What the frame window's borders, title and menus leave of the screen, unless the program asks for all of it.
int WorkHeight(int screenHeight) {
    if (HasFlag(kFlagQuickDraw)) return screenHeight;
    return screenHeight - 2 * host::GetSystemMetrics(host::SM_CYFRAME) - host::GetSystemMetrics(host::SM_CYMENU) -
           host::GetSystemMetrics(host::SM_CYCAPTION);
}

}  // namespace

bool HasOption(LibraryOption option) {
    return options & option;
}

void SetLibraryOptions(uint32_t mask, uint32_t values) {
    values ^= kOptionNoPatternLines;  // the one switch that is given the other way round
    options = (options & ~mask) | (mask & values);
    if ((mask & kOptionHairline) && current.record) current.record->hairline = HasOption(kOptionHairline);
}

int DeviceDepth(host::HDC dc, int* rasterCaps) {
    if (rasterCaps) *rasterCaps = host::GetDeviceCaps(dc, host::RASTERCAPS);
    const int bits = host::GetDeviceCaps(dc, host::BITSPIXEL) * host::GetDeviceCaps(dc, host::PLANES);
    return bits >= 31 ? 32 : bits >= 15 && bits != 16 ? 24 : bits;
}

host::HDC SharedMemoryDC() {
    if (!sharedMemoryDC) sharedMemoryDC = host::CreateCompatibleDC(nullptr);
    return sharedMemoryDC;
}

bool IsSharedContext(host::HDC dc) {
    const GDHandle device = GetGDevice();
    return dc == sharedMemoryDC || dc == screenDC || (device && *device && (*device)->gdReserved == dc);
}

int32_t MSH_QDInitTestScreen() {
    const host::HDC dc = host::GetDC(nullptr);
    display.depth = DeviceDepth(dc, &display.rasterCaps);
    const bool hasPalette = display.rasterCaps & host::RC_PALETTE;
    display.paletteSize = hasPalette ? std::min(host::GetDeviceCaps(dc, host::SIZEPALETTE), 256) : 0;
    const auto perMetre = [dc](int pixels, int millimetres) {
        const int length = host::GetDeviceCaps(dc, millimetres);
        return length > 0 ? host::GetDeviceCaps(dc, pixels) * 1000 / length : 3780;
    };
    display.pixelsPerMetreH = perMetre(host::HORZRES, host::HORZSIZE);
    display.pixelsPerMetreV = perMetre(host::VERTRES, host::VERTSIZE);
    display.pixelsPerInchH = host::GetDeviceCaps(dc, host::LOGPIXELSX);
    display.pixelsPerInchV = host::GetDeviceCaps(dc, host::LOGPIXELSY);
    return host::ReleaseDC(nullptr, dc);
}

void InitGraf(GrafPtr* thePortVariable) {
    if (!display.started) {
        InitRegions();
        *toolboxGlobals.white = kWhitePattern, *toolboxGlobals.black = kBlackPattern;
        *toolboxGlobals.gray = kGrayPattern;
        *toolboxGlobals.ltGray = kLightGrayPattern, *toolboxGlobals.dkGray = kDarkGrayPattern;
        const host::COLORREF highlight = host::GetSysColor(host::COLOR_HIGHLIGHT);
        *toolboxGlobals.HiliteRGB = {uint16_t(host::GetRValue(highlight) << 8),
                                     uint16_t(host::GetGValue(highlight) << 8),
                                     uint16_t(host::GetBValue(highlight) << 8)};
        *toolboxGlobals.HiliteMode |= 0x80;
        MSH_QDInitTestScreen();

        screenDC = host::GetDC(nullptr);
        const int width = host::GetDeviceCaps(screenDC, host::HORZRES);
        const int height = host::GetDeviceCaps(screenDC, host::VERTRES);
        *toolboxGlobals.screenBits = {Ptr(kScreenBase), 0, {0, 0, int16_t(height), int16_t(width)}};

        *toolboxGlobals.DeviceList = nullptr;
        const GDHandle device = NewGDevice(0, 256);
        *toolboxGlobals.MainDevice = *toolboxGlobals.TheGDevice = device;
        const Rect work = {0, 0, int16_t(WorkHeight(height)), int16_t(width)};
        if (device) (*device)->gdRect = work;

        SetNextPortWindow(screenDC);
        OpenCPort(&ScreenPort);
        PortSize(work.right, work.bottom);
        current.record->dialogFont = true;
        MakeStandardPalette();
        LoadFontMap();
        display.started = true;
    }
    *toolboxGlobals.WMgrPort = &ScreenPort;
    if (thePortVariable) *thePortVariable = &ScreenPort;
}

void QuickDrawShutdown() {
    if (!display.started) return;
    ShareScreenColours(false);
    FreeStandardPalette();
    CloseCPort(&ScreenPort);
    current = {};
    FreePixelPipelineBuffers();
    UnloadWinG();
    FreeFonts();
    FreeBlackAndWhiteTable();
    DisposeGDevice(GetMainDevice());
    host::DeleteDC(std::exchange(screenDC, nullptr));
    host::DeleteDC(std::exchange(sharedMemoryDC, nullptr));
    FreeRegions();
    display.started = false;
}
