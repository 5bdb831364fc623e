// Text in the current port: Macintosh Roman characters, drawn from the pen on the base line.
#pragma once

#include "macshim/quickdraw/port_types.h"

void TextFont(int16_t font);
void TextFace(Style face);
void TextMode(int16_t mode);
void TextSize(int16_t size);
void SpaceExtra(Fixed extra);
void CharExtra(Fixed extra);

void DrawChar(int16_t character);
void DrawString(ConstStringPtr string);
void DrawText(const void* text, int16_t first, int16_t count);
void StdText(int16_t count, const void* text, Point numer, Point denom);

int16_t CharWidth(int16_t character);
int16_t StringWidth(ConstStringPtr string);
int16_t TextWidth(const void* text, int16_t first, int16_t count);
int16_t StdTxMeas(int16_t count, const void* text, Point* numer, Point* denom, FontInfo* info);
void MeasureText(int16_t count, const void* text, int16_t* places);  // count + 1 of them
void GetFontInfo(FontInfo* info);

// Mode 1: widths come from a table (null: the font's own) instead of the device, and each character's advance is
// written to `positions`; 2: the same, measured on the port's device. 0: off. With 0x8000 the state so far is kept, and
// 0x8000 alone brings it back.
struct PortRecord* MSH_ExtDrawText(uint16_t mode, const Fixed* widths, int16_t* positions);
