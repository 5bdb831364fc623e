// Colours of the program's look for drawing in a port.
#pragma once

#include "macshim/quickdraw/quickdraw.h"
#include "platform/ui/theme.h"

inline RGBColor FromTheme(host::COLORREF colour) {
    const auto wide = [colour](int shift) { return uint16_t((colour >> shift & 0xFF) * 0x101); };
    return {wide(0), wide(8), wide(16)};
}

// 0xRRGGBB
inline uint32_t PackedColour(const RGBColor& colour) {
    return uint32_t(colour.red >> 8) << 16 | uint32_t(colour.green >> 8) << 8 | uint32_t(colour.blue >> 8);
}

inline void SetPenColour(host::COLORREF colour) {
    const RGBColor wanted = FromTheme(colour);
    RGBForeColor(&wanted);
}

inline void Fill(const Rect& area, host::COLORREF colour) {
    SetPenColour(colour);
    PaintRect(&area);
    SetPenColour(host::look::kText);
}
