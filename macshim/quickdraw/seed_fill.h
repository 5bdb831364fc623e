// One-bit masks: poured paint, the inside of outlines, and copies through a mask.
#pragma once

#include "macshim/quickdraw/port_types.h"

// Rows of 16-bit words. Paint spreads from the seed over 0 bits of the source and sets bits of the destination, which
// has to start clear.
void SeedFill(const void* source, void* destination, int16_t sourceRowBytes, int16_t destinationRowBytes,
              int16_t height, int16_t words, int16_t seedH, int16_t seedV);
void SeedCFill(const BitMap* source, const BitMap* destination, const Rect* from, const Rect* to, int16_t seedH,
               int16_t seedV, ProcPtr matchProc, int32_t matchData);

// Everything that paint poured around the image does not reach.
void CalcMask(const void* source, void* destination, int16_t sourceRowBytes, int16_t destinationRowBytes,
              int16_t height, int16_t words);
void CalcCMask(const BitMap* source, const BitMap* destination, const Rect* from, const Rect* to, const RGBColor* seed,
               ColorSearchProc matchProc, int32_t matchData);

// Where the mask is black, the source takes the destination's place.
void CopyMask(const BitMap* source, const BitMap* mask, const BitMap* destination, const Rect* sourceRect,
              const Rect* maskRect, const Rect* destinationRect);

// A mask of a PixMap: what is not white, or, filled from the edges, what is not reached from outside. As a region, or
// as one-bit rows over the bounds.
Handle MSH_CreateMask(const BitMap* image, int32_t fillFromEdges, int32_t asRegion);
