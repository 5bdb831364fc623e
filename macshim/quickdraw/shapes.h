// Rectangles, ovals, rounded rectangles, arcs, polygons and regions: framed, painted, erased, inverted, filled.
#pragma once

#include "macshim/quickdraw/port_types.h"

void FrameRect(const Rect* r);
void PaintRect(const Rect* r);
void EraseRect(const Rect* r);
void InvertRect(const Rect* r);
void FillRect(const Rect* r, const Pattern* pattern);
void FillCRect(const Rect* r, PixPatHandle pattern);

void FrameOval(const Rect* r);
void PaintOval(const Rect* r);
void EraseOval(const Rect* r);
void InvertOval(const Rect* r);
void FillOval(const Rect* r, const Pattern* pattern);
void FillCOval(const Rect* r, PixPatHandle pattern);

void FrameRoundRect(const Rect* r, int16_t ovalWidth, int16_t ovalHeight);
void PaintRoundRect(const Rect* r, int16_t ovalWidth, int16_t ovalHeight);
void EraseRoundRect(const Rect* r, int16_t ovalWidth, int16_t ovalHeight);
void InvertRoundRect(const Rect* r, int16_t ovalWidth, int16_t ovalHeight);
void FillRoundRect(const Rect* r, int16_t ovalWidth, int16_t ovalHeight, const Pattern* pattern);
void FillCRoundRect(const Rect* r, int16_t ovalWidth, int16_t ovalHeight, PixPatHandle pattern);

// Angles in degrees clockwise from the top.
void FrameArc(const Rect* r, int16_t startAngle, int16_t arcAngle);
void PaintArc(const Rect* r, int16_t startAngle, int16_t arcAngle);
void EraseArc(const Rect* r, int16_t startAngle, int16_t arcAngle);
void InvertArc(const Rect* r, int16_t startAngle, int16_t arcAngle);
void FillArc(const Rect* r, int16_t startAngle, int16_t arcAngle, const Pattern* pattern);
void FillCArc(const Rect* r, int16_t startAngle, int16_t arcAngle, PixPatHandle pattern);

PolyHandle OpenPoly();
void ClosePoly();
void KillPoly(PolyHandle poly);
void OffsetPoly(PolyHandle poly, int16_t dh, int16_t dv);
void FramePoly(PolyHandle poly);
void PaintPoly(PolyHandle poly);
void ErasePoly(PolyHandle poly);
void InvertPoly(PolyHandle poly);
void FillPoly(PolyHandle poly, const Pattern* pattern);
void FillCPoly(PolyHandle poly, PixPatHandle pattern);
int32_t MSH_PolyPolygon(host::HDC dc, const host::POINT* points, const int* counts, int polygons);

void FrameRgn(RgnHandle region);
void PaintRgn(RgnHandle region);
void EraseRgn(RgnHandle region);
void InvertRgn(RgnHandle region);
void FillRgn(RgnHandle region, const Pattern* pattern);
void FillCRgn(RgnHandle region, PixPatHandle pattern);

// What a port's own procedures may call back: they are then not asked again.
void StdRect(int16_t verb, const Rect* r);
void StdOval(int16_t verb, const Rect* r);
void StdRRect(int16_t verb, const Rect* r, int16_t ovalWidth, int16_t ovalHeight);
void StdArc(int16_t verb, const Rect* r, int16_t startAngle, int16_t arcAngle);
void StdPoly(int16_t verb, PolyHandle poly);
void StdRgn(int16_t verb, RgnHandle region);

// ---- For the other drawing calls -----------------------------------------------------------------------------------

// Under the context's raster operation, with the brush selected there.
void FillDeviceRect(const host::RECT& r);
