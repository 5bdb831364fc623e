#include "tavex/render/spans/filler_selection.h"

#include "tavex/render/spans/env_map_fillers.h"
#include "tavex/render/spans/flat_fillers.h"
#include "tavex/render/spans/gouraud_fillers.h"
#include "tavex/render/spans/textured_fillers.h"

TEST(FillerSelection, FollowsOptionsOpacityAndDepthBuffer) {
    int32_t depths[1];
    const struct {
        int options, opacity;
        bool depthBuffer;
        const char* filler;
    } cases[] = {
        {14, 256, true, "Fill32_ZGouraud"},
        {14, 256, false, "Fill32_Gouraud"},
        {14, 255, true, "Fill32_ZGouraudBlend"},
        {2, 200, true, "Fill32_GouraudBlend"},
        {30, 200, true, "Fill32_ZGouraudStipple"},
        {30, 200, false, "Fill32_GouraudStipple"},
        {30, 256, true, "Fill32_ZGouraud"},
        {18, 256, true, "Fill32_Gouraud"},
        {8, 100, true, "FillZ_ZWrite"},
        {12, 256, true, "FillZ_Z"},
        {12, 256, false, "FillNone"},
        {6, 256, true, "FillNone"},
        {6, 256, false, "Fill32_Gouraud"},
        {16, 256, true, "FillNone"},
    };
    for (const auto& c : cases) {
        TVLSpanDrawer drawer;
        drawer.options = c.options;
        drawer.opacity = c.opacity;
        drawer.zBuffer = c.depthBuffer ? depths : nullptr;
        const FillerSet& set = GouraudFillers(32);
        EXPECT_EQ(FillerName(set, ChooseModeFiller(drawer, set)), c.filler) << c.options << " " << c.opacity;
    }
}

TEST(FillerSelection, FollowsTargetAndTexture) {
    const struct {
        const FillerSet& set;
        const char* name;
    } cases[] = {
        {FlatFillers(8), "Fill8_Solid"},
        {FlatFillers(24), ""},
        {GouraudFillers(16), "Fill16_GouraudDither"},
        {TextureFillers({.lit = true, .perspective = true}), "Fill32_Tex32LitWrapPersp"},
        {TextureFillers({.lit = true, .bilinear = true}), "Fill32_Tex32LitWrapBilinear"},
        {TextureFillers({.lit = true, .textureDepth = 16, .clamp = true, .bilinear = true}), "Fill32_Tex16LitClamp"},
        {TextureFillers({.textureDepth = 16, .clamp = true}), "Fill32_Tex16Wrap"},
        {TextureFillers({.targetDepth = 16, .clamp = true, .bilinear = true}), "Fill16_Tex32Clamp"},
        {TextureFillers({.targetDepth = 24}), ""},
        {EnvMapFillers(EnvSurface::PerspectiveTexture, 16), "Fill16_EnvTexModWrapPerspDither"},
        {EnvMapFillers(EnvSurface::Tint, 8), ""},
    };
    for (const auto& c : cases) EXPECT_STREQ(c.set.name, c.name);
}
