// Span drawer of the cartoon look: the intensity between the corners is cut into a few flat tones.
#pragma once

#include "tavex/render/spans/colour_ramp_drawer.h"

class TVLCartoonSpanDrawer : public TVLRampSpanDrawer {
  public:
    void SelectFillers() override;

    // As pixels of the target.
    uint32_t toneDark = 0, toneMid = 0, toneLight = 0;
};
