#include "tavex/render/spans/textured_fillers.h"

#include "tavex/render/spans/modulation_tables.h"
#include "tavex/render/spans/span_rows.h"
#include "tavex/render/spans/texture_sampling.h"

namespace {

// At the edge of a polygon the light runs a little beyond its range.
template <int fractionBits>
int LightLevel(uint32_t light) {
    constexpr int kBrightest = (256 << 17 >> fractionBits) - 1;
    return std::clamp(int32_t(light) >> fractionBits, 0, kBrightest);
}

template <typename Pixel, int textureDepth, Sampling sampling, bool perspective>
struct TextureShader {
    explicit TextureShader(const TVLSpanDrawer& drawer)
        : walk(drawer), sampler(static_cast<const TVLTexturedSpanDrawer&>(drawer)) {}

    void StartSpan(int row, int x, int) { walk.StartSpan(row, x); }
    int StartRun(int x, int end) { return walk.StartRun(x, end); }
    void Step() { walk.Step(); }

    uint32_t Colour(uint32_t) const {
        const uint32_t texel = sampler.TexelAt(walk.u, walk.v);
        if constexpr (sizeof(Pixel) * 8 == textureDepth) return texel;
        const FiveBits cut = CutTexel<textureDepth>(texel);
        if constexpr (sizeof(Pixel) == 2) return Pack16(cut.red, cut.green, cut.blue);
        return cut.red << 19 | cut.green << 11 | cut.blue << 3;
    }

    TextureWalk<perspective> walk;
    TextureSampler<sampling> sampler;
};

template <typename Pixel, int textureDepth, Sampling sampling, bool perspective>
struct LitTextureShader : TextureShader<Pixel, textureDepth, sampling, perspective> {
    using Base = TextureShader<Pixel, textureDepth, sampling, perspective>;

    explicit LitTextureShader(const TVLSpanDrawer& drawer) : Base(drawer), light(drawer) {}

    void StartSpan(int row, int x, int end) {
        Base::StartSpan(row, x, end);
        light.StartSpan(row, x);
    }
    void Step() {
        Base::Step();
        light.Step();
    }

    uint32_t Colour(uint32_t threshold) const {
        uint32_t texel = this->sampler.TexelAt(this->walk.u, this->walk.v);
        // Like the target they may have six bits of green.
        if constexpr (sizeof(Pixel) == 2 && textureDepth == 16) texel >>= gPixelLayout16.greenShift - 5;
        const FiveBits surface = CutTexel<textureDepth>(texel);
        if constexpr (sizeof(Pixel) == 4) {
            return uint32_t(gModulate32[surface.red][LightLevel<17>(light.r)]) << 16 |
                   uint32_t(gModulate32[surface.green][LightLevel<17>(light.g)]) << 8 |
                   gModulate32[surface.blue][LightLevel<17>(light.b)];
        } else {
            return Pack16(gModulate16[surface.red][LightLevel<19>(light.r + threshold)],
                          gModulate16[surface.green][LightLevel<19>(light.g + threshold)],
                          gModulate16[surface.blue][LightLevel<19>(light.b + threshold)]);
        }
    }

    UInt4 FourColours() requires(sizeof(Pixel) == 4 && textureDepth == 32 && sampling == Sampling::Wrap) {
        return LitTexels(this->sampler.FourTexelsAt(this->walk.StepFour()), light.StepFour());
    }

    ColourWalk light;
};

struct TextureFillerRow {
    TextureFillerKey key;
    FillerSet fillers;
};

template <bool lit, typename Pixel, int textureDepth, Sampling sampling, bool perspective>
constexpr TextureFillerRow Row(const char* name) {
    using Shader = std::conditional_t<lit, LitTextureShader<Pixel, textureDepth, sampling, perspective>,
                                      TextureShader<Pixel, textureDepth, sampling, perspective>>;
    return {{lit, sizeof(Pixel) * 8, textureDepth, sampling == Sampling::Clamp, sampling == Sampling::WrapBilinear,
             perspective},
            MakeFillers<Pixel, Shader>(name)};
}

using enum Sampling;
constexpr TextureFillerRow kTextureFillers[] = {
    Row<true, uint32_t, 32, WrapBilinear, false>("Fill32_Tex32LitWrapBilinear"),
    Row<true, uint32_t, 32, WrapBilinear, true>("Fill32_Tex32LitWrapBilinearPersp"),
    Row<true, uint32_t, 32, Clamp, false>("Fill32_Tex32LitClamp"),
    Row<true, uint32_t, 32, Clamp, true>("Fill32_Tex32LitClampPersp"),
    Row<true, uint32_t, 32, Wrap, false>("Fill32_Tex32LitWrap"),
    Row<true, uint32_t, 32, Wrap, true>("Fill32_Tex32LitWrapPersp"),
    Row<true, uint32_t, 16, Clamp, false>("Fill32_Tex16LitClamp"),
    Row<true, uint32_t, 16, Clamp, true>("Fill32_Tex16LitClampPersp"),
    Row<true, uint32_t, 16, Wrap, false>("Fill32_Tex16LitWrap"),
    Row<true, uint32_t, 16, Wrap, true>("Fill32_Tex16LitWrapPersp"),
    Row<true, uint16_t, 32, WrapBilinear, false>("Fill16_Tex32LitWrapBilinearDither"),
    Row<true, uint16_t, 32, WrapBilinear, true>("Fill16_Tex32LitWrapBilinearPerspDither"),
    Row<true, uint16_t, 32, Clamp, false>("Fill16_Tex32LitClampDither"),
    Row<true, uint16_t, 32, Clamp, true>("Fill16_Tex32LitClampPerspDither"),
    Row<true, uint16_t, 32, Wrap, false>("Fill16_Tex32LitWrapDither"),
    Row<true, uint16_t, 32, Wrap, true>("Fill16_Tex32LitWrapPerspDither"),
    Row<true, uint16_t, 16, Clamp, false>("Fill16_Tex16LitClampDither"),
    Row<true, uint16_t, 16, Clamp, true>("Fill16_Tex16LitClampPerspDither"),
    Row<true, uint16_t, 16, Wrap, false>("Fill16_Tex16LitWrapDither"),
    Row<true, uint16_t, 16, Wrap, true>("Fill16_Tex16LitWrapPerspDither"),

    Row<false, uint32_t, 32, WrapBilinear, false>("Fill32_Tex32WrapBilinear"),
    Row<false, uint32_t, 32, WrapBilinear, true>("Fill32_Tex32WrapBilinearPersp"),
    Row<false, uint32_t, 32, Clamp, false>("Fill32_Tex32Clamp"),
    Row<false, uint32_t, 32, Clamp, true>("Fill32_Tex32ClampPersp"),
    Row<false, uint32_t, 32, Wrap, false>("Fill32_Tex32Wrap"),
    Row<false, uint32_t, 32, Wrap, true>("Fill32_Tex32WrapPersp"),
    Row<false, uint16_t, 32, WrapBilinear, false>("Fill16_Tex32WrapBilinear"),
    Row<false, uint16_t, 32, WrapBilinear, true>("Fill16_Tex32WrapBilinearPersp"),
    Row<false, uint16_t, 32, Clamp, false>("Fill16_Tex32Clamp"),
    Row<false, uint16_t, 32, Clamp, true>("Fill16_Tex32ClampPersp"),
    Row<false, uint16_t, 32, Wrap, false>("Fill16_Tex32Wrap"),
    Row<false, uint16_t, 32, Wrap, true>("Fill16_Tex32WrapPersp"),
    Row<false, uint32_t, 16, Wrap, false>("Fill32_Tex16Wrap"),
    Row<false, uint32_t, 16, Wrap, true>("Fill32_Tex16WrapPersp"),
    Row<false, uint16_t, 16, Wrap, false>("Fill16_Tex16Wrap"),
    Row<false, uint16_t, 16, Wrap, true>("Fill16_Tex16WrapPersp"),
};

}  // namespace

const FillerSet& TextureFillers(TextureFillerKey key) {
    static constexpr FillerSet kNone;
    // What there is no filler for: a filter that does not repeat the texture, filters of 16-bit texels, and holding
    // their unlit texels at the edge.
    if (key.clamp || key.textureDepth == 16) key.bilinear = false;
    if (key.textureDepth == 16 && !key.lit) key.clamp = false;
    for (const TextureFillerRow& row : kTextureFillers) {
        if (row.key == key) return row.fillers;
    }
    return kNone;
}
