// The lines of the environment-map display modes: their texture is the lighting, which falls on a fixed colour.
#pragma once

#include "tavex/render/lines/line_renderer.h"

class TVLEnvMapLineRenderer : public TVLLineRenderer {
  public:
    TVLEnvMapLineRenderer();
};
