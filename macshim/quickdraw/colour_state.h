// Foreground and background colour of the current port, and the small colour calls around them.
#pragma once

#include "macshim/quickdraw/port_types.h"

void ForeColor(int32_t code);  // one of the classic colours
void BackColor(int32_t code);
void RGBForeColor(const RGBColor* colour);
void RGBBackColor(const RGBColor* colour);
void GetForeColor(RGBColor* colour);
void GetBackColor(RGBColor* colour);
void OpColor(const RGBColor* colour);
void HiliteColor(const RGBColor* colour);
void InvertColor(RGBColor* colour);  // half a turn of its hue
Boolean RealColor(const RGBColor* colour);

void GetCPixel(int16_t h, int16_t v, RGBColor* colour);
void SetCPixel(int16_t h, int16_t v, const RGBColor* colour);
Boolean GetPixel(int16_t h, int16_t v);  // true: not white

// The port's colours as they are drawn: black or white on a one-bit context.
RGBColor DrawnForeground();
RGBColor DrawnBackground();
RGBColor MonoReduce(const RGBColor& colour);
RGBColor ColorOf(host::COLORREF colour);

void SetDeviceAttribute(GDHandle device, int16_t attribute, Boolean value);
Boolean TestDeviceAttribute(GDHandle device, int16_t attribute);
void AddSearch(ColorSearchProc procedure);
void AddCompProc(ColorComplementProc procedure);
void DelSearch(ColorSearchProc procedure);
void DelCompProc(ColorComplementProc procedure);

void CopyPixMap(PixMapHandle source, PixMapHandle destination);
int32_t CopyPixPat(PixPatHandle source, PixPatHandle destination);
void CopyDeepMask(const BitMap* source, const BitMap* mask, const BitMap* destination, const Rect* sourceRect,
                  const Rect* maskRect, const Rect* destinationRect, int16_t mode, RgnHandle maskRgn);
int32_t GetCTSeed();  // a new one each time
using DeviceLoopProc = void (*)(int16_t depth, int16_t flags, GDHandle device, intptr_t userData);
void DeviceLoop(RgnHandle region, DeviceLoopProc procedure, intptr_t userData, uint32_t flags);
int16_t QDError();
