#include "tavex/render/spans/colour_ramp_drawer.h"

#include "tavex/render/spans/span_rows.h"
#include "tavex/render/spans/triangle_filling.h"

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
    uint32_t Colour(uint32_t) const { return ramp[std::clamp(int32_t(intensity) >> 16, 0, 511)]; }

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

void TVLRampSpanDrawer::FillTriangles(const Vector3* points, const float* intensities, const int* indices, int count) {
    struct {
        void SetPlanes(Planes& planes, const PlaneSolver& plane, int i) const {
            const int* corners = &indices[i];
            const Vector3 &a = points[corners[0]], &b = points[corners[1]], &c = points[corners[2]];
            const auto value = [&](int corner) {
                return ColourAndDepth({intensities[corners[corner]], 0, 0}, points[corners[corner]].z, 32);
            };
            SetColourPlanes(planes, drawer, plane, a, b, c, value(0), value(1), value(2));
        }
        SpanFiller FillerOf(const Planes&) const { return drawer.filler; }

        const TVLRampSpanDrawer& drawer;
        const Vector3* points;
        const float* intensities;
        const int* indices;
    } const kind{*this, points, intensities, indices};
    FillList(kind, points, indices, count);
}

void TVLRampSpanDrawer::FillPolygon(const Vector3* points, const float* intensities, const int* indices, int count) {
    for (int k = 2; k < count; ++k) FillTriangles(points, intensities, FanTriangle(indices, k).data(), 3);
}
