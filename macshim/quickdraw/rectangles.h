// Arithmetic of points and rectangles, and the Toolbox's random numbers.
#pragma once

#include "macshim/quickdraw/port_types.h"

void AddPt(Point source, Point* destination);
void SubPt(Point source, Point* destination);
void SetPt(Point* pt, int16_t h, int16_t v);
Boolean EqualPt(Point a, Point b);

void SetRect(Rect* r, int16_t left, int16_t top, int16_t right, int16_t bottom);
void OffsetRect(Rect* r, int16_t dh, int16_t dv);
void InsetRect(Rect* r, int16_t dh, int16_t dv);  // may turn it inside out
Boolean SectRect(const Rect* a, const Rect* b, Rect* both);
void UnionRect(const Rect* a, const Rect* b, Rect* all);
Boolean EmptyRect(const Rect* r);
Boolean EqualRect(const Rect* a, const Rect* b);
void Pt2Rect(Point a, Point b, Rect* r);
Boolean PtInRect(Point pt, const Rect* r);
Boolean PtInRectInclusive(Point pt, const Rect* r);
Boolean RectsEqualWithin(const Rect* a, const Rect* b, int16_t tolerance);

// From the place and size of one rectangle to those of another.
void ScalePt(Point* pt, const Rect* from, const Rect* to);
void MapPt(Point* pt, const Rect* from, const Rect* to);
void MapRect(Rect* r, const Rect* from, const Rect* to);
void MapPoly(PolyHandle poly, const Rect* from, const Rect* to);

// Degrees clockwise from the top, in the rectangle's own proportions.
void PtToAngle(const Rect* r, Point pt, int16_t* angle);
void StuffHex(void* destination, ConstStringPtr digits);
int16_t Random();

inline int Width(const Rect& r) {
    return r.right - r.left;
}
inline int Height(const Rect& r) {
    return r.bottom - r.top;
}
