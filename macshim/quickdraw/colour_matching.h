// Colours as entries of a colour table, and as hue, saturation and value.
#pragma once

#include "macshim/quickdraw/port_types.h"

int32_t Color2Index(const RGBColor* colour);  // in the current device's table
void Index2Color(int32_t index, RGBColor* colour);
int FindColorIndex(CTabHandle table, const RGBColor& colour);
void MakeITable(CTabHandle table, ITabHandle inverse, int16_t resolution);  // null: those of the current device

// The entry for a pixel 0x??RRGGBB.
inline int CellOf(uint32_t pixel) {
    return (pixel >> 9 & 0x7C00) | (pixel >> 6 & 0x3E0) | (pixel >> 3 & 0x1F);
}

// The user picks a colour. False: cancelled, the result is unchanged.
Boolean GetColor(Point where, ConstStringPtr prompt, const RGBColor* start, RGBColor* chosen);

struct HSVColor {
    uint16_t hue = 0, saturation = 0, value = 0;
};
void HSV2RGB(const HSVColor* hsv, RGBColor* rgb);
void RGB2HSV(const RGBColor* rgb, HSVColor* hsv);
