#include "tavex/render/spans/colour_ramp_drawer.h"

#include "tavex/render/spans/polygon_setup.h"
#include "tavex/render/spans/span_rows.h"
#include "tavex/render/spans/textured_span_drawer.h"

namespace {

template <typename Pixel>
struct RampShader : IntensityShader {
    explicit RampShader(const TVLSpanDrawer& drawer) : IntensityShader(drawer) {
        const auto& ramps = static_cast<const TVLRampSpanDrawer&>(drawer);
        if constexpr (sizeof(Pixel) == 4)
            ramp = ramps.ramp32;
        else
            ramp = ramps.ramp16;
    }
    uint32_t Colour(uint32_t) const { return ramp[intensity >> 16]; }

    const Pixel* ramp;
};

}  // namespace

void TVLRampSpanDrawer::SelectFillers() {
    constexpr PixelMode kWithDepth{.depth = true}, kWithout;
    if (target.depth == 32) {
        filler = zBuffer ? FillPixels<uint32_t, kWithDepth, RampShader<uint32_t>>
                         : FillPixels<uint32_t, kWithout, RampShader<uint32_t>>;
    } else if (target.depth == 16) {
        filler = zBuffer ? FillPixels<uint16_t, kWithDepth, RampShader<uint16_t>>
                         : FillPixels<uint16_t, kWithout, RampShader<uint16_t>>;
    } else {
        filler = FillNone;
    }
}

void TVLRampSpanDrawer::FillTriangle(const Vector3* points, const float* intensities, const int* indices) {
    if (!FindPixels(points, indices, 3)) return;

    const Vector3 &a = points[indices[0]], &b = points[indices[1]], &c = points[indices[2]];
    const auto value = [&](int corner) {
        const float intensity = intensities[indices[corner]];
        return ColourAndDepth({intensity, 0, 0}, points[indices[corner]].z, 32);
    };
    SetColourPlanes(*this, PlaneSolver(a, b, c), a, b, c, value(0), value(1), value(2));
    FillFound(filler);
}

void TVLRampSpanDrawer::FillPolygon(const Vector3* points, const float* intensities, const int* indices, int count) {
    for (int k = 2; k < count; ++k) FillTriangle(points, intensities, FanTriangle(indices, k).data());
}
