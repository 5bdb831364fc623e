#include "tavex/render/spans/env_map_fillers.h"

#include "tavex/render/spans/env_map_drawer.h"
#include "tavex/render/spans/modulation_tables.h"
#include "tavex/render/spans/span_rows.h"
#include "tavex/render/spans/texture_sampling.h"

namespace {

struct TintSurface {
    explicit TintSurface(const TVLEnvMapSpanDrawer& drawer) : levels{drawer.tint[0], drawer.tint[1], drawer.tint[2]} {}
    void StartSpan(int, int) {}
    int StartRun(int, int end) { return end; }
    void Step() {}
    FiveBits Levels() const { return levels; }

    FiveBits levels;
};

template <bool perspective>
struct TextureSurface : TextureWalk<perspective> {
    explicit TextureSurface(const TVLEnvMapSpanDrawer& drawer) : TextureWalk<perspective>(drawer), sampler(drawer) {}
    FiveBits Levels() const { return CutTexel<32>(sampler.TexelAt(this->u, this->v)); }

    TextureSampler<Sampling::Wrap> sampler;
};

// The position on the environment map is kept in place of red and green.
template <typename Pixel, typename Surface>
struct EnvMapShader {
    explicit EnvMapShader(const TVLSpanDrawer& spanDrawer)
        : drawer(static_cast<const TVLEnvMapSpanDrawer&>(spanDrawer)), surface(drawer) {}

    void StartSpan(int row, int x, int) {
        const uint32_t dx = x - drawer.originX, dy = row - drawer.originY;
        u = drawer.rOrigin + dx * drawer.rStepX + dy * drawer.rStepY;
        v = drawer.gOrigin + dx * drawer.gStepX + dy * drawer.gStepY;
        surface.StartSpan(row, x);
    }
    int StartRun(int x, int end) { return surface.StartRun(x, end); }
    void Step() {
        u += drawer.rStepX;
        v += drawer.gStepX;
        surface.Step();
    }

    uint32_t Colour(uint32_t threshold) const {
        const uint32_t light = drawer.envView.template At<uint32_t>(0, v >> 17 & 255)[u >> 17 & 255];
        const FiveBits level = surface.Levels();
        const uint32_t red = light >> 16 & 255, green = light >> 8 & 255, blue = light & 255;
        if constexpr (sizeof(Pixel) == 4) {
            return uint32_t(gModulate32[level.red][red]) << 16 | uint32_t(gModulate32[level.green][green]) << 8 |
                   gModulate32[level.blue][blue];
        } else {
            const auto dithered = [threshold](uint32_t channel) {
                return std::min((channel + (threshold >> 17)) >> 2, 63u);
            };
            return Pack16(gModulate16[level.red][dithered(red)], gModulate16[level.green][dithered(green)],
                          gModulate16[level.blue][dithered(blue)]);
        }
    }

    const TVLEnvMapSpanDrawer& drawer;
    Surface surface;
    uint32_t u = 0, v = 0;
};

template <typename Pixel, typename Surface>
constexpr FillerSet MakeEnvMapFillers(const char* name) {
    FillerSet set = MakeFillers<Pixel, EnvMapShader<Pixel, Surface>>(name);
    set.blend = set.opaque;
    set.zBlend = set.zOpaque;
    return set;
}

constexpr FillerSet kEnvMapFillers[2][3] = {
    {MakeEnvMapFillers<uint32_t, TintSurface>("Fill32_EnvTintWrap"),
     MakeEnvMapFillers<uint32_t, TextureSurface<false>>("Fill32_EnvTexModWrap"),
     MakeEnvMapFillers<uint32_t, TextureSurface<true>>("Fill32_EnvTexModWrapPersp")},
    {MakeEnvMapFillers<uint16_t, TintSurface>("Fill16_EnvTintWrapDither"),
     MakeEnvMapFillers<uint16_t, TextureSurface<false>>("Fill16_EnvTexModWrapDither"),
     MakeEnvMapFillers<uint16_t, TextureSurface<true>>("Fill16_EnvTexModWrapPerspDither")},
};

}  // namespace

const FillerSet& EnvMapFillers(EnvSurface surface, int targetDepth) {
    static constexpr FillerSet kNone;
    if (targetDepth != 32 && targetDepth != 16) return kNone;
    return kEnvMapFillers[targetDepth == 16][int(surface)];
}
