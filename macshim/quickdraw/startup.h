// QuickDraw's beginning and end.
#pragma once

#include "macshim/quickdraw/port_types.h"

void InitGraf(GrafPtr* thePortVariable);  // once, before any port is opened
void QuickDrawShutdown();
int32_t MSH_QDInitTestScreen();  // looks at the display again

// What is known of the display.
struct DisplayFacts {
    bool started = false;
    int depth = 32;
    int paletteSize = 0;  // 0: the display has no palette
    int rasterCaps = 0;
    int pixelsPerMetreH = 3780, pixelsPerMetreV = 3780;
    int pixelsPerInchH = 96, pixelsPerInchV = 96;
};
extern DisplayFacts display;
int DeviceDepth(host::HDC dc, int* rasterCaps = nullptr);

host::HDC SharedMemoryDC();          // ports without a context of their own draw into it, to no effect
bool IsSharedContext(host::HDC dc);  // never deleted by a port
