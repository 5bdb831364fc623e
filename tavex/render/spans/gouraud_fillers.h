// Span fillers of colours interpolated between the corners, and of colour gradients.
#pragma once

#include "tavex/render/spans/filler_selection.h"

// For targets of 8, 16 and 32 bits; for others a set that draws nothing.
const FillerSet& GouraudFillers(int targetDepth);

// The kind of gradient that a drawer with a ramp table draws: its `colour`. Red and green are the position.
enum GradientKind : uint32_t { kGradientLinear = 0, kGradientSquare = 1, kGradientRadial = 2 };

SpanFiller GradientFiller(uint32_t kind);
