// Toolbox utilities: strings, icons and patterns from resources, comparison of Macintosh text, packed bytes, bits,
// fixed-point numbers.
#pragma once

#include "macshim/toolbox_types.h"

struct Cursor;
struct Picture;

// Null or empty when the resource is missing.
StringHandle GetString(int16_t id);
void GetIndString(StringPtr out, int16_t id, int16_t index);  // from 1
Handle GetIcon(int16_t id);
Pattern** GetPattern(int16_t id);
void GetIndPattern(Pattern* pattern, int16_t id, int16_t index);  // one beyond the list changes nothing
Picture** GetPicture(int16_t id);
Cursor** GetCursor(int16_t id);  // 0 to 4 are the library's own
StringHandle NewString(ConstStringPtr text);
OSErr SetString(StringHandle string, ConstStringPtr text);

void UpperString(StringPtr text, Boolean diacSensitive);
int16_t RelString(ConstStringPtr a, ConstStringPtr b, Boolean caseSensitive, Boolean diacSensitive);  // -1, 0, 1

// Both pointers end behind what was read and written. Unpacking writes exactly so many bytes; the packed ones have to
// be there.
void PackBits(Ptr* source, Ptr* destination, int16_t sourceBytes);
void UnpackBits(Ptr* source, Ptr* destination, int16_t destinationBytes);
void HPackBits(Ptr* source, Ptr* destination, int16_t sourceBytes);  // the same two
void HUnpackBits(Ptr* source, Ptr* destination, int16_t destinationBytes);

// Bit 0 is the highest of the first byte.
bool BitTst(const void* bytes, int32_t bit);
void BitSet(void* bytes, int32_t bit);
void BitClr(void* bytes, int32_t bit);
int32_t BitAnd(int32_t a, int32_t b);
int32_t BitOr(int32_t a, int32_t b);
int32_t BitXor(int32_t a, int32_t b);
int32_t BitShift(int32_t value, int16_t count);  // left; negative counts right
int16_t HiWord(int32_t value);
int16_t LoWord(int32_t value);
int32_t DeltaPoint(Point a, Point b);  // v in the high half

// Fixed has 16 bits behind the point, Fract 30. What does not fit becomes the nearest end.
Fixed FixRatio(int16_t numerator, int16_t denominator);
Fixed FixMul(Fixed a, Fixed b);
Fixed FixDiv(Fixed a, Fixed b);
int16_t FixRound(Fixed x);  // halves away from zero
int32_t Fix2Long(Fixed x);  // halves up
Fixed Long2Fix(int32_t n);
double Fix2X(Fixed x);
Fixed X2Fix(double x);
Fixed Frac2Fix(Fract x);
double Frac2X(Fract x);
Fract X2Frac(double x);
Fract FracMul(Fract a, Fract b);
Fract FracDiv(Fract a, Fract b);
Fract FracSqrt(Fract x);     // both without a sign
Fract FracSin(Fixed angle);  // radians
Fract FracCos(Fixed angle);
Fixed FixATan2(int32_t x, int32_t y);
int16_t AngleFromSlope(Fixed slope);  // degrees

// Searches, inserts, deletes or replaces bytes of a handle from an offset on; the published rules. -1 = nothing found
// or no memory.
int32_t Munger(Handle handle, int32_t offset, const void* target, int32_t targetLength, const void* replacement,
               int32_t replacementLength);
void ScreenRes(int16_t* horizontal, int16_t* vertical);  // pixels in an inch
