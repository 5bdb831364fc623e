// Span fillers of one flat colour.
#pragma once

#include "tavex/render/spans/filler_selection.h"

// For targets of 8, 16 and 32 bits; for others a set that draws nothing.
const FillerSet& FlatFillers(int targetDepth);
