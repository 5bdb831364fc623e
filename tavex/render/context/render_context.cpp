#include "tavex/render/context/render_context.h"

#include "tavex/base/safe_numbers.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/render/context/drawers.h"
#include "tavex/render/context/textures_and_ramps.h"
#include "tavex/render/context/window_target.h"
#include "tavex/render/spans/hatching_tiles.h"

TVLRenderContext::TVLRenderContext() : lights(1), drawers(std::make_unique<Drawers>()) {
    MakeDisplayModeDrawers(*this);
    drawers->lines.pickCallback = [](intptr_t id, int32_t depth, void* context) {
        auto& pick = static_cast<TVLRenderContext*>(context)->drawers->pick;
        pick.hitList.push_back({id, pick.pickTag, depth});
    };
    drawers->lines.pickOwner = this;
    SetShadeMode(0);
    UpdateAmbientTerm();
    SyncTarget();
}

TVLRenderContext::~TVLRenderContext() {
    while (dcCount > 0) ReleaseDC();
}

void TVLRenderContext::SelectFillers() {
    if (!target.valid) return;
    for (TVLSpanDrawer* drawer : drawers->spans) drawer->SelectFillers();
}

TVLLineRenderer* TVLRenderContext::LineRenderer() {
    return &drawers->lines;
}

void TVLRenderContext::SetDisplayMode(int mode) {
    if (mode == kModeCartoon && mesh.displayMode != mode && SwitchTilesByKeys()) SelectFillers();
    mesh.displayMode = mode;
    ResetIntensities();
    const bool showsTexture =
        mode == kModeTexture || mode == kModeSmoothMap || mode == kModeLitTexture || mode == kModeEnvMap;
    drawers->lines.SetTexture(showsTexture ? texture : nullptr);
    drawers->gouraud.SetTexture(mode == kModeSmoothMap ? texture : nullptr);
    drawers->lines.pickMode = mode == kModePick;
}

TVLPrimitiveDrawer* TVLRenderContext::ActiveDrawerForMode(int mode) {
    if (mode < 0) mode = mesh.displayMode;
    return drawers->modes[mode < kModeCount ? mode : int(kModeSmooth)].get();
}

void TVLRenderContext::SetOpacity(float newOpacity) {
    if (newOpacity == opacity) return;
    opacity = newOpacity;
    const int level = ToInt(std::clamp(newOpacity, 0.0f, 1.0f) * kOpaque);
    Drawers& d = *drawers;
    for (TVLSpanDrawer* drawer : {&d.flat, static_cast<TVLSpanDrawer*>(&d.gouraud)}) drawer->opacity = level;
    for (TVLSpanDrawer* drawer : d.textured) drawer->opacity = level;
    for (TVLLineRenderer* lines : d.lineRenderers) lines->SetOpacity(level);
    SelectFillers();
}

void TVLRenderContext::SetSpanOptions(int options) {
    if (options == spanOptions) return;
    spanOptions = options;
    for (TVLSpanDrawer* drawer : drawers->spans) drawer->options = options;
    SelectFillers();
}

void TVLRenderContext::SetSmoothLines(bool on) {
    if (std::exchange(smoothLines, on) != on) SyncTarget();
}

void TVLRenderContext::SetZEnabled(bool on) {
    if (std::exchange(zEnabled, on) != on) SyncTarget();
}

void TVLRenderContext::ResyncDrawers(bool newFrontFacing) {
    frontFacing = newFrontFacing;
}

void TVLRenderContext::SetBackfaceCulling(bool on) {
    cullingOff = !on;
}

void TVLRenderContext::SetCarriesLines(bool on) {
    for (TVLSpanDrawer* drawer : drawers->spans) drawer->carriesLines = on;
}

void TVLRenderContext::SetDarkening(std::optional<float> least) {
    Drawers& d = *drawers;
    const int darkening = least ? ToInt(std::clamp(*least, 0.0f, 1.0f) * kOpaque) : -1;
    constexpr int kBehind = 2;  // steps of depth: whoever lies flat on the floor covers his own shadow
    for (TVLSpanDrawer* drawer : {&d.flat, static_cast<TVLSpanDrawer*>(&d.gouraud)}) {
        drawer->darkening = darkening;
        drawer->zBias = uint32_t(depthOffset - (least ? kBehind : 0));
        drawer->SelectFillers();
    }
    d.lines.darkening = darkening;
}

void TVLRenderContext::SetPerspectiveTextures(bool on) {
    for (TVLTexturedSpanDrawer* drawer : drawers->textured) drawer->perspective = on;
}

void TVLRenderContext::SetClampTextures(bool on) {
    for (TVLTexturedSpanDrawer* drawer : drawers->textured) drawer->clampUV = on;
    SelectFillers();
}

void TVLRenderContext::SetBilinearTextures(bool on) {
    for (TVLTexturedSpanDrawer* drawer : drawers->textured) drawer->bilinear = on;
    SelectFillers();
}
