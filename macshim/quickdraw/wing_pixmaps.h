// Pixel maps over bitmaps of WinG, the library by which the oldest systems showed pictures fast. Later systems do the
// same with calls of their own, which take its place here.
#pragma once

#include "macshim/quickdraw/port_types.h"

bool HasWinG();  // looks for the library on the one system that needs it
void UnloadWinG();

// Gives a pixel map a bitmap of that size whose pixels can be addressed. False: it could not be made.
bool MakeWinGPixMap(PixMap& pixels, int16_t width, int16_t height);
host::BOOL WinGBlit(host::HDC to, int x, int y, int width, int height, host::HDC from, int fromX, int fromY);

// Asks for the next transfer of such a pixel map to go to the screen by WinG's own copy.
void MSH_NextWriteIsToScreen(int32_t on);
bool TakeNextWriteIsToScreen();  // whether it was asked for; holds once
