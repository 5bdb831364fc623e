// Icons of 32 by 32 and 16 by 16 pixels.
#pragma once

#include "macshim/quickdraw/port_types.h"

void PlotIcon(const Rect* r, Handle icon);
void PlotCIcon(const Rect* r, CIconHandle icon);

enum IconAlignment : int16_t {
    kAlignVCenter = 1,
    kAlignTop = 2,  // with kAlignVCenter: the bottom
    kAlignHCenter = 4,
    kAlignLeft = 8,  // with kAlignHCenter: the right
};
enum IconTransform : int16_t { kTransformNone = 0, kTransformDisabled = 1 };
// -1: an empty rectangle; -1000: there is no such icon.
int16_t PlotIconID(const Rect* r, int16_t alignment, int16_t transform, int16_t id);
int16_t PlotIconMethod(const Rect* r, int16_t alignment, int16_t transform, ProcPtr method, void* data);
