// SVG into pictures.
#pragma once

#include "tools/mkavatars/kit/picture.h"

struct Area {
    double left = 0, top = 0, width = 0, height = 0;
};

// What the elements show of an area, on a clear ground. Throws std::runtime_error when they are not well formed.
Picture Draw(const std::string& elements, const Area& area, int width, int height);

double WidthOfText(const std::string& text, const std::string& fontFamily, double fontSize);
