#include "tavex/render/spans/cartoon_drawer.h"

#include "tavex/render/spans/hatching_tiles.h"
#include "tavex/render/spans/span_rows.h"

namespace {

// Where one tone ends and the next begins, in the fixed-point form of intensities.
constexpr uint32_t kMidFrom = 2 << 22, kMidHatchedFrom = 3 << 22, kLightFrom = 4 << 22, kWhiteFrom = 0x1900000;

struct CartoonShader : IntensityShader {
    explicit CartoonShader(const TVLSpanDrawer& drawer)
        : IntensityShader(drawer),
          tones(static_cast<const TVLCartoonSpanDrawer&>(drawer)),
          white(TargetPixel(0xFFFFFF, drawer.target.depth)) {}

    uint32_t Colour(uint32_t) const {
        if (intensity < kMidFrom) return tones.toneDark;
        if (intensity < kLightFrom) return tones.toneMid;
        return intensity < kWhiteFrom ? tones.toneLight : white;
    }

    const TVLCartoonSpanDrawer& tones;
    const uint32_t white;
};

// The tones mixed by three tiles of 256 x 256 pixels that repeat over the target.
struct HatchedShader : CartoonShader {
    using CartoonShader::CartoonShader;

    void StartSpan(int row, int x, int end) {
        CartoonShader::StartSpan(row, x, end);
        position = (row & 255) << 8 | (x & 255);
    }
    void Step() {
        CartoonShader::Step();
        position = (position & 0xFF00) | ((position + 1) & 255);
    }

    uint32_t Colour(uint32_t) const {
        const uint32_t a = gTiles[0][position], b = gTiles[1][position], c = gTiles[2][position];
        if (intensity < kMidFrom) return Mix(0, tones.toneDark, a);
        if (intensity < kMidHatchedFrom) return Mix(tones.toneDark, tones.toneMid, (a * b) >> 8);
        if (intensity < kLightFrom) return Mix(tones.toneDark, tones.toneMid, b);
        return intensity < kWhiteFrom ? Mix(tones.toneLight, tones.toneMid, c) : white;
    }

    static uint32_t Mix(uint32_t from, uint32_t to, uint32_t weight) {
        return weight == 0 ? from : weight >= 255 ? to : BlendPixel(from, to, weight + 1);
    }

    int position = 0;
};

}  // namespace

void TVLCartoonSpanDrawer::SelectFillers() {
    constexpr PixelMode kWithDepth{.depth = true};
    if (!zBuffer || (target.depth != 16 && target.depth != 32))
        filler = FillNone;
    else if (target.depth == 16)
        filler = FillPixels<uint16_t, kWithDepth, CartoonShader>;
    else
        filler = gTiles[0].empty() ? FillPixels<uint32_t, kWithDepth, CartoonShader>
                                   : FillPixels<uint32_t, kWithDepth, HatchedShader>;
}
