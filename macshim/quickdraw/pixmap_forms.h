// PixMaps from bitmaps and device-independent bitmaps of the host, and back to plain rows.
#pragma once

#include "macshim/quickdraw/port_types.h"

PixMapHandle MSH_NewDDBPixMap(host::HBITMAP bitmap, host::HPALETTE palette);  // owns the bitmap
PixMapHandle MSH_NewDIBPixMap(const void* packedDIB);                         // copies it
host::HBITMAP MSH_CopyBM(host::HBITMAP bitmap);
host::BITMAPINFO* MSH_GetDIBFromPixMap(PixMapHandle pixels, Ptr* bits);  // null: it has no such form

// Gives a PixMap with rows in memory the form of a DIB, too, with a copy of the pixels.
int32_t MSH_FoldPixMap(PixMap* pixels, const Rect* r, uint32_t options);

// The pixels of a bitmap or DIB as plain rows of another record (or the same one). 1: done.
enum UnfoldOption : uint16_t {
    kUnfoldDeleteSource = 0x0001,  // its bitmap or DIB is gone afterwards
    kUnfoldKeepFormat = 0x0002,    // into the depth that the destination has
    kUnfoldFixedMemory = 0x0008,   // fail when the destination's memory is too small
    kUnfoldForgetSource = 0x0040,
    kUnfoldOneBit = 0x0100,
    kUnfoldFourBits = 0x0200,
    kUnfoldEightBits = 0x0400,
    kUnfoldDirect = 0x0800,  // 32-bit pixels
    kUnfoldPacked = 0x1000,
};
int32_t MSH_UnfoldPixMap(PixMap* source, BitMap* destination, const Rect*, const Rect*, uint16_t options);

// With more entries than colours, the others are greys that no image uses.
CTabHandle ColorTableFromPixels(const std::vector<uint32_t>& colours, bool reversed, int entries = 0);
