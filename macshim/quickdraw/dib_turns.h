// Turns, mirrors and recolours bitmaps of any depth.
#pragma once

#include "macshim/quickdraw/port_types.h"

host::HBITMAP RotatedBitmap(host::HBITMAP bitmap, int angle);  // a new one; 90 is clockwise, -90 the other way
bool FlipBitmap(host::HBITMAP bitmap, bool horizontally);      // in place
// Every pixel of one value takes the other; with a mask only where its bits are set.
bool SwapPixelValues(host::HBITMAP bitmap, uint32_t a, uint32_t b, const BitMap* mask = nullptr);
void ReplaceBitmap(PixMap& map, host::HBITMAP bitmap);  // where the old one stood
