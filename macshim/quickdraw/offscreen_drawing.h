// Drawing that does not go to the screen at once, and ports that draw into a program's own pixels.
#pragma once

#include "macshim/quickdraw/port_types.h"

// From here on the current port draws into a bitmap of the rectangle's size. One at a time. 1: begun.
int32_t MSH_BeginOffScreen(int32_t eraseFirst, const Rect* r);
// Shows what was drawn, by a transfer mode; or forgets it.
void MSH_EndOffScreen(int32_t show, int32_t excludeUpdateRgn, int16_t mode);
// Takes what a window is about to be asked to draw anyway out of its visible region, and puts it back.
int32_t MSH_ExcludeUpdateRgn(GrafPtr port, int32_t on, RgnHandle* saved);

int32_t MSH_OffScreenRotate(PixMapHandle pixels, int16_t angle);  // 90: clockwise, -90
int32_t MSH_OffScreenFlip(PixMapHandle pixels, int16_t horizontally);

// A PixMap with its bitmap as one block of bytes, and back.
Handle MSH_PackPixMap(PixMapHandle pixels);
PixMapHandle MSH_UnpackPixMap(Handle packed);

// The host's operation for a transfer mode, as bitmaps are shown by it.
host::DWORD RopForMode(int mode);
