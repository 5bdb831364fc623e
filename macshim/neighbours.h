// What the foundation calls of QuickDraw and of the user interface, which stand above it.
#pragma once

#include "macshim/toolbox_types.h"
#include "platform/gdi.h"

struct Cursor;
struct EventRecord;

// QuickDraw
void InitCursorTable();
void FreeCursors();
const Cursor* GetStandardCursor(int which);
host::HCURSOR MSH_DrovixCursor(int32_t create, int32_t isColour, void* cursor, int32_t makeImage, int32_t remember);
int16_t CountFontsOfKind(int32_t trueType);
void SetLibraryOptions(uint32_t mask, uint32_t values);
void QuickDrawShutdown();

// The user interface
uint32_t TickCount();
void PumpMessages(int16_t mask, EventRecord* event, int32_t milliseconds);
void ResetEventQueue();
void WindowManagerShutdown();
void MSH_SetupPrintDlgHook(ProcPtr hook);
void MSH_SetupPrSetupDlgHook(ProcPtr hook);

struct SFReply {
    Boolean good = 0, copy = 0;
    OSType fType = 0;
    int16_t vRefNum = 0, version = 0;
    Str255 fName = {};
};
void MSH_DosFSpec2MacSFReply(int32_t, int32_t, int32_t, int32_t, int32_t, const char* path, SFReply* reply);
