// From a port to the screen and back, scrolling, and the screen port in a window's place.
#pragma once

#include "macshim/quickdraw/port_types.h"

void GlobalToLocal(Point* pt);
void LocalToGlobal(Point* pt);
void MSH_ScreenToLocal(Point* pt);  // from the frame window's client area
void MSH_LocalToScreen(Point* pt);

// Moves the pixels of a rectangle. What is uncovered is erased and becomes the region's shape.
void ScrollRect(const Rect* r, int16_t dh, int16_t dv, RgnHandle uncovered);

// Lends a window's context to the screen port, so that its frame or a menu can be drawn with the port's calls, and
// takes it back. Null window: the one under the rectangle's corner. Answers the window.
host::HWND MSH_SetWMgrPortDC(int32_t on, host::HWND window, host::HDC dc, const Rect* r);
