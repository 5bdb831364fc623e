// Switches of QuickDraw that an application sets through MSH_SetFlags.
#pragma once

#include <cstdint>

enum LibraryOption : uint32_t {
    kOptionNoPatternLines = 0x0001,
    kOptionHairline = 0x0002,       // pens of the current port are one pixel wide
    kOptionStorePortBits = 0x0004,  // worlds have 32-bit pixels; SetPortBits and SetPortPix only store
    kOptionSmallBitmaps = 0x0008,
    kOptionPostScriptComments = 0x0010,
    kOptionBandedPrinting = 0x0040,
    kOptionIconMasks = 0x0080,   // colour icons look at their mask
    kOptionCopyPixels = 0x0100,  // an attached bitmap receives the PixMap's pixels
    kOptionReadBack = 0x0200,
    kOptionNoDither = 0x0400,
    kOptionPalettes = 0x4000,
    kOptionFoldedWorlds = 0x8000,
};
bool HasOption(LibraryOption option);
void SetLibraryOptions(uint32_t mask, uint32_t values);
