// Span fillers lit by the environment map: a picture of the lighting, looked up by the direction of the surface.
#pragma once

#include "tavex/render/spans/filler_selection.h"

enum class EnvSurface { Tint, Texture, PerspectiveTexture };

// For targets of 16 and 32 bits; for others a set that draws nothing. There are no blending members.
const FillerSet& EnvMapFillers(EnvSurface surface, int targetDepth);
