// A pen is a rectangle that hangs below and to the right of its path. What it sweeps along a path is one polygon.
#pragma once

#include "macshim/quickdraw/port_types.h"

// All in device coordinates. The result is to be filled by winding.
std::vector<host::POINT> SweptOutline(const std::vector<Point>& path, Point penSize);
void FillSweptOutline(const std::vector<Point>& path, Point penSize);  // with the pen's pattern
