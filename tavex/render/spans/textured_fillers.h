// Span fillers that draw a texture: as it is, or lit by the colours of the corners.
#pragma once

#include "tavex/render/spans/filler_selection.h"

struct TextureFillerKey {
    bool lit = false;
    int targetDepth = 32, textureDepth = 32;
    bool clamp = false, bilinear = false;
    bool perspective = false;
    bool operator==(const TextureFillerKey&) const = default;
};

// Depths other than 16 and 32 give a set that draws nothing.
const FillerSet& TextureFillers(TextureFillerKey key);
