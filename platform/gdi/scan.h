// Which pixels a shape covers, as boxes that do not overlap (so that an inverted shape shows no gaps).
// Nothing outside the bounds given is looked at: shapes may reach far beyond what can be drawn on.
#pragma once

#include <vector>

#include "platform/gdi/area.h"

namespace host {

using Boxes = std::vector<Box>;
inline constexpr Box kWholePlane = {-(1 << 18), -(1 << 18), 1 << 18, 1 << 18};

// A pixel is inside when its integer point is; on an edge, left and top are in, right and bottom are out.
void ScanPolygons(const POINT* points, std::span<const int> counts, bool winding, const Box& bounds, Boxes& boxes);

// The ellipse inscribed in the box. Every row keeps its middle, so that narrow ellipses reach all four sides.
void ScanEllipse(const Box& box, Boxes& boxes);
void ScanRoundRect(const Box& box, int cornerWidth, int cornerHeight, Boxes& boxes);
// Its rim, so many pixels thick, counter-clockwise from the first ray out of the centre to the second; equal rays give
// all of it. One pixel thick it lies inside the box, thicker it grows outwards and inwards.
void ScanArc(Box box, int thickness, POINT from, POINT to, Boxes& boxes);

// One pixel wide, without the end point; the same pixels in both directions.
void ScanLine(POINT from, POINT to, const Box& bounds, Boxes& boxes);
void ScanWideLine(POINT from, POINT to, int width, const Box& bounds, Boxes& boxes);

}  // namespace host
