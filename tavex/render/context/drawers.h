// What a render context draws with.
#pragma once

#include "tavex/render/context/render_context.h"
#include "tavex/render/lines/env_map_lines.h"
#include "tavex/render/spans/cartoon_drawer.h"
#include "tavex/render/spans/env_map_drawer.h"
#include "tavex/render/spans/pick_drawer.h"
#include "tavex/render/spans/textured_span_drawer.h"

struct TVLRenderContext::Drawers {
    TVLSpanDrawer flat;
    TVLTexturedSpanDrawer gouraud;
    TVLRampSpanDrawer ramp;
    TVLCartoonSpanDrawer cartoon;
    TVLLitTextureSpanDrawer litTexture;
    TVLDecalSpanDrawer decal;
    TVLEnvMapSpanDrawer envMap;
    TVLPickSpanDrawer pick;
    TVLSpanDrawer* const spans[8] = {&flat, &gouraud, &ramp, &cartoon, &litTexture, &decal, &envMap, &pick};
    TVLTexturedSpanDrawer* const textured[3] = {&litTexture, &decal, &envMap};

    TVLLineRenderer lines;
    TVLEnvMapLineRenderer envMapLines;
    TVLLineRenderer* const lineRenderers[2] = {&lines, &envMapLines};

    std::unique_ptr<TVLPrimitiveDrawer> modes[kModeCount];
};

// display_mode_drawers.cpp
void MakeDisplayModeDrawers(TVLRenderContext& context);
