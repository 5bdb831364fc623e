// Bump maps tell how steeply a surface rises: red along u, green along v, 127 is level. Pictures tell how high it is.
#pragma once

#include <functional>

#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

bool HoldsSlopes(const TVLPixelMap& image);

// The brighter a pixel, the higher it lies. Answers false, with the image half done, when the progress function does;
// it gets the part that is done.
bool HeightsToSlopes(const TVLPixelMap& image, const std::function<bool(float done)>& progress = {});
