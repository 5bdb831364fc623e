// Highlighting: background and highlight colour change places. Done twice, everything is as before.
#pragma once

#include "macshim/quickdraw/port_types.h"

bool HiliteRect(const host::RECT& device);  // false: one-bit contexts invert instead
// Where a one-bit image is black; only at its own size.
bool HiliteCopyBits(const PixMap& image, const Rect& from, const Rect& to);
