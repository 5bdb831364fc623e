// Regions of shapes that reach far beyond what can be drawn on: only what the context shows is worked out.
#pragma once

#include <span>

#include "platform/gdi.h"

namespace host {

HRGN CreateVisiblePolygonRgn(HDC dc, std::span<const POINT> corners, int fillMode);

}  // namespace host
