// The lines of the environment-map display modes: their texture is the lighting, which falls on a fixed colour.
#pragma once

#include "tavex/render/lines/line_renderer.h"

class TVLEnvMapLineRenderer : public TVLLineRenderer {
  public:
    TVLEnvMapLineRenderer() {
        static constexpr uint8_t kTint[] = {31, 16, 25};
        textureTint = kTint;
    }
};
