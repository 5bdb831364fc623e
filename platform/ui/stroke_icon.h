// A program's icon, for its title bar and the desktop's task bar: round strokes on a square with round corners.
#pragma once

#include <vector>

#include "platform/gdi.h"

namespace host {

constexpr int kStrokeIconSide = 128;

struct IconStroke {
    COLORREF colour = 0;
    int thickness = 0;
    std::vector<POINT> points;  // two equal ones make a dot
};

IconImage MakeStrokeIcon(COLORREF ground, const std::vector<IconStroke>& strokes);

}  // namespace host
