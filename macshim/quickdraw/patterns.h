// Patterns of a port, and the brushes of the host that draw them.
#pragma once

#include "macshim/quickdraw/port_types.h"

enum class PatternSelector { Pen, Background, Fill };

// The library's only road to the host's SelectObject: the twin of MSH_SwaphDC takes part.
host::HGDIOBJ SelectGdiObject(host::HDC dc, host::HGDIOBJ object);

// What a pattern comes down to: one colour, or two that a brush mixes.
struct Ink {
    bool solid = true;
    RGBColor colour;
};
Ink InkOfPattern(PatternSelector selector);

// The brush for a pattern of the current port, selected into its context with the colours it needs.
host::HBRUSH RealizeBrush(PatternSelector selector);
host::HBRUSH RealizeBrushForLines();               // of the pen; thin lines stay whole where colours are dots
bool IsDot(const RGBColor& colour, int x, int y);  // whether a printer with one ink puts a dot there for a colour
PatternSelector PatternForVerb(GrafVerb verb);
bool PenPatIsPatterned();  // two colours or more, and setting 19 asks for exact outlines
void ReleaseBrush();       // the placeholder stands in the context again
void DropPortBrushes();    // brushes are made anew when they are needed
void InvalidatePixPatBrush(PixPat* pattern);
host::HBITMAP PatternBitmap(const Pattern& pattern);

void PenPat(const Pattern* pattern);
void BackPat(const Pattern* pattern);
void SetFillPat(const Pattern* pattern);
bool SetPatternOfKind(PatternSelector kind, const Pattern& pattern);  // whether it changed
void PenPixPat(PixPatHandle pattern);
void BackPixPat(PixPatHandle pattern);
void SetFillPixPat(PixPatHandle pattern);
void MakeRGBPat(PixPatHandle pattern, const RGBColor* colour);

void MSH_BrushAlign(int16_t on);  // nested; -1: off
void AlignBrushOrigin();

inline bool operator==(const Pattern& a, const Pattern& b) {
    return std::memcmp(a.pat, b.pat, 8) == 0;
}
inline constexpr Pattern kBlackPattern = {{255, 255, 255, 255, 255, 255, 255, 255}}, kWhitePattern = {};
inline constexpr Pattern kGrayPattern = {{0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55}};
inline constexpr Pattern kLightGrayPattern = {{0x88, 0x22, 0x88, 0x22, 0x88, 0x22, 0x88, 0x22}};
inline constexpr Pattern kDarkGrayPattern = {{0x77, 0xDD, 0x77, 0xDD, 0x77, 0xDD, 0x77, 0xDD}};
