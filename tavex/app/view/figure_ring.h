// The circle around a figure, as it was drawn last. A click on it takes the figure as a whole.
#pragma once

#include <optional>

#include "macshim/toolbox_types.h"
#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

class figure;

struct FigureRing {
    float x, y, radius;  // in pixels of the view

    bool IsAt(Point where) const;
    void Draw(const TVLPixelMap& picture, uint32_t colour) const;
};

std::optional<FigureRing> FindFigureRing(const figure* person);
