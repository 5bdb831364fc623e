// The choice of a span filler by what is to be written: colour or only depth, opaque or translucent.
#pragma once

#include <string>

#include "tavex/render/spans/span_drawer.h"

// The ways of writing the pixels of one source of colour into one kind of target. The members are called after the set:
// Fill32_Gouraud, Fill32_ZGouraud (with depth test and write), Fill32_GouraudBlend, Fill32_ZGouraudBlend,
// Fill32_GouraudStipple, Fill32_ZGouraudStipple, Fill32_ZGouraudDarken.
struct FillerSet {
    const char* name = "";
    SpanFiller opaque = FillNone, zOpaque = FillNone;
    SpanFiller blend = FillNone, zBlend = FillNone;
    SpanFiller stipple = FillNone, zStipple = FillNone;
    SpanFiller zDarken = FillNone;
};

// The member for the drawer's options, opacity and depth buffer. What no member does gives FillNone.
SpanFiller ChooseModeFiller(const TVLSpanDrawer& drawer, const FillerSet& set);

// For messages and tests. Empty for a filler of another set.
std::string FillerName(const FillerSet& set, SpanFiller filler);

// Only depth: always, and where it is nearer than the stored one.
int FillZ_ZWrite(TVLSpanDrawer& drawer, int edgeA, int edgeB, int firstRow, int endRow);
int FillZ_Z(TVLSpanDrawer& drawer, int edgeA, int edgeB, int firstRow, int endRow);
