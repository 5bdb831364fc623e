// Turns, mirrors and recolours bitmaps of any depth.
#pragma once

#include "macshim/quickdraw/port_types.h"

host::HBITMAP RotatedBitmap(host::HBITMAP bitmap, int angle);  // a new one; 90 is clockwise, -90 the other way
bool FlipBitmap(host::HBITMAP bitmap, bool horizontally);      // in place

struct HighlightValues {
    uint32_t background, highlight, text;  // text: what black becomes inside a selection
};
// Background and highlight change places; with a mask only where its bits are set. Whole bitmaps of 8 and 16 bits go
// one way, text included: bit 0x40 of HiliteMode marks them, without it the mark is taken away.
bool SwapPixelValues(host::HBITMAP bitmap, const HighlightValues& values, const BitMap* mask = nullptr);
void ReplaceBitmap(PixMap& map, host::HBITMAP bitmap);  // where the old one stood
