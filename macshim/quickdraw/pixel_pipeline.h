// Transfers that the host has no operation for: into pixels with a colour table, by arithmetic transfer modes, with
// dithering. Works a row at a time; each row passes through stages that are chosen once for a transfer:
//     source values -> colours -> scaled -> combined with the destination's -> (dithered) values -> written under the
//     mask
// When both sides mean the same by their values, the way through colours is left out.
#pragma once

#include "macshim/quickdraw/port_types.h"

struct PixelTransfer {
    host::PixelBlock source, destination;
    host::RECT from, to;  // the scale between the two; what lies outside either block is left alone
    int mode = srcCopy;
    bool sameValues = false;      // both sides have the same colour table
    bool bluesAreValues = false;  // the low byte of a colour is the value to write
    host::HRGN mask = nullptr;    // in the destination's pixels; null: all
    CTabHandle destinationTable = nullptr;
    RGBColor opColor, background;                // for the arithmetic modes and the transparent one
    std::optional<RGBColor> forBlack, forWhite;  // what such pixels of the source give, whatever the mode
};
void RunPixelPipeline(const PixelTransfer& transfer);
void FreePixelPipelineBuffers();

int ModeForTwoColours(int mode);  // black and white have no arithmetic: the nearest source mode

// One row of combined colours or values: the destination's is changed in place.
using CombineProc = void (*)(uint32_t* destination, const uint32_t* source, int count, const PixelTransfer& transfer);
CombineProc SelectRGBCombineProc(int mode);         // null: no such mode
CombineProc SelectPixelValueCombineProc(int mode);  // the same bit by bit on values, where 1 bits are black
