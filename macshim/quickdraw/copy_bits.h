// CopyBits: pixels from anywhere to anywhere, scaled, converted, combined and masked.
#pragma once

#include "macshim/quickdraw/port_types.h"

// Between records of any depth, ports and worlds. While a port with a bitsProc of its own is current, that procedure
// gets every transfer; while a picture is being recorded, it is recorded and nothing is drawn.
void CopyBits(const BitMap* source, const BitMap* destination, const Rect* from, const Rect* to, int16_t mode,
              RgnHandle mask);
void StdBits(const BitMap* source, const Rect* from, const Rect* to, int16_t mode, RgnHandle mask);

// The same transfer for callers that know what both sides are.
void MSH_CopyBitsMacToDIB(const PixMap* source, const PixMap* destination, const Rect* from, const Rect* to,
                          int16_t mode, CTabHandle sourceTable, CTabHandle destinationTable, RgnHandle mask);
int32_t MSH_DSSimple(const PixMap* source, const Rect* from, const Rect* to, CTabHandle sourceTable);  // to the port
void MSH_DSNotSimple(const PixMap* source, const PixMap* destination, const Rect* from, const Rect* to, int16_t mode,
                     CTabHandle sourceTable, CTabHandle destinationTable, RgnHandle mask);

// Modes that the host has no operation for are drawn pixel by pixel when a program wants them exact.
bool IsMixingMode(int mode);
// Combines what a brush paints with the pixels of the current port by any mode, inside a region of its context.
void MixBrushIntoPort(host::HRGN area, host::HBRUSH brush, int mode);
