// Fonts by number and name: the faces of the host, the font map file that ties Macintosh numbers to them, and the font
// of a port.
#pragma once

#include "macshim/quickdraw/port_types.h"

void InitFonts();
void GetFontName(int16_t number, StringPtr name);
void GetFNum(ConstStringPtr name, int16_t* number);
Boolean RealFont(int16_t font, int16_t size);
void SetFontLock(Boolean lock);
void SetFractEnable(Boolean on);
void SetFScaleDisable(Boolean on);
void SetOutlinePreferred(Boolean on);
Boolean GetOutlinePreferred();
Boolean IsOutline(Point numer, Point denom);
OSErr OutlineMetrics(int16_t count, const void* text, Point numer, Point denom, int16_t* yMax, int16_t* yMin,
                     Fixed* advances, Fixed* leftBearings, Rect* bounds);
void FontMetrics(FMetricRec* metrics);

int32_t MSH_UpdateFontList(int32_t force);
int16_t CountFontsOfKind(int32_t trueType);
int16_t MSH_GetIntlSystemFont();

// The font of the current port for txFont, txFace and txSize, selected into its context.
void RealizePortFont();
std::string TextForFont(const void* text, int count);  // in the host's characters, as far as the font has them
void LoadFontMap();                                    // when it is not loaded
void FreeFontMap();
void FreeFonts();

// The width of each character of the port's font, for text whose widths do not depend on the device.
struct WidthTable {
    Fixed widths[256] = {};
};
const WidthTable& PortWidthTable();
