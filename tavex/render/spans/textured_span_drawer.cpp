#include "tavex/render/spans/textured_span_drawer.h"

#include "tavex/render/spans/gouraud_fillers.h"
#include "tavex/render/spans/polygon_setup.h"
#include "tavex/render/spans/textured_fillers.h"

void TVLTexturedSpanDrawer::SelectFillers() {
    filler = rampTable ? GradientFiller(colour) : ChooseModeFiller(*this, GouraudFillers(target.depth));
}

void TVLTexturedSpanDrawer::FillTriangle(const Vector3* points, const Vector3* colours, const int* indices) {
    if (!FindPixels(points, indices, 3)) return;

    const int i = indices[0], j = indices[1], k = indices[2];
    const Vector3 &a = points[i], &b = points[j], &c = points[k];
    const auto value = [&](int index) {
        const Vector3& colour = colours[index];
        return rampTable ? Float4{colour.x, colour.y, colour.z, points[index].z}
                         : ColourAndDepth(colour, points[index].z, target.depth);
    };
    SetColourPlanes(*this, PlaneSolver(a, b, c), a, b, c, value(i), value(j), value(k));
    static const SpanFiller plainFiller = GouraudFillers(32).zOpaque;
    if (fewRows && filler == plainFiller) {
        return FillFewRows([](UInt4 value, int, int) {
            const UInt4 channels = value >> 17;
            return channels[0] << 16 | channels[1] << 8 | channels[2];
        });
    }
    FillFound(filler);
}

void TVLTexturedSpanDrawer::FillPolygon(const Vector3* points, const Vector3* colours, const int* indices, int count) {
    for (int k = 2; k < count; ++k) FillTriangle(points, colours, FanTriangle(indices, k).data());
}

void TVLTexturedSpanDrawer::FillTriangles(const Vector3* points, const Vector3* colours, const int* indices,
                                          int count) {
    for (int i = 0; i < count; i += 3) FillTriangle(points, colours, &indices[i]);
}

void TVLTexturedSpanDrawer::SetTexture(const TVLPixelMap* map) {
    texture = map ? *map : TVLPixelMap{};
    RefreshTextureScale();
}

void TVLTexturedSpanDrawer::SetTextureRepeat(float u, float v) {
    uRepeat = u;
    vRepeat = v;
    RefreshTextureScale();
}

void TVLTexturedSpanDrawer::RefreshTextureScale() {
    const auto shift = [](int size) {
        return size >= 2 && size <= 4096 && (size & (size - 1)) == 0 ? 32 - __builtin_ctz(size) : 32;
    };
    uShift = shift(texture.width);
    vShift = shift(texture.height);
    uScale = uShift < 32 ? uRepeat : 0;
    vScale = vShift < 32 ? vRepeat : 0;
}

// Coordinates that change evenly on the screen are off most in the middle of a side. By less than a quarter of a texel
// nobody sees it, and that is so for most polygons of a fine mesh.
bool TVLTexturedSpanDrawer::ShowsPerspective(const Vector3& a, const Vector3& b, const Vector3& c, TVLTexCoord texA,
                                             TVLTexCoord texB, TVLTexCoord texC) const {
    const auto range = [](float x, float y, float z) { return std::max({x, y, z}) - std::min({x, y, z}); };
    const float texels = std::max(range(texA.u, texB.u, texC.u) * std::abs(uScale) * float(texture.width),
                                  range(texA.v, texB.v, texC.v) * std::abs(vScale) * float(texture.height));
    return texels * range(a.z, b.z, c.z) > std::min({a.z, b.z, c.z});
}

void TVLTexturedSpanDrawer::SetTexturePlanes(const Vector3& a, const Vector3& b, const Vector3& c, TVLTexCoord texA,
                                             TVLTexCoord texB, TVLTexCoord texC) {
    const PlaneSolver plane(a, b, c);
    inPerspective = perspective && ShowsPerspective(a, b, c, texA, texB, texC);
    // Depth, u, v; with perspective the coordinates change evenly only after they are multiplied by the depth.
    const auto value = [this](const Vector3& point, TVLTexCoord tex) {
        const float factor = inPerspective ? point.z : 1;
        return Float4{point.z, tex.u * uScale * factor, tex.v * vScale * factor, 0};
    };
    const Float4 valueA = value(a, texA), fromA = valueA - value(c, texC), fromB = value(b, texB) - value(c, texC);
    const Float4 stepX = plane.StepX(fromA, fromB), stepY = plane.StepY(fromA, fromB);
    const Float4 origin = valueA + stepX * (originX + 0.5f - a.x) + stepY * (originY + 0.5f - a.y);

    zOriginF = origin[0], zStepXf = stepX[0], zStepYf = stepY[0];
    uOriginF = origin[1], uStepXf = stepX[1], uStepYf = stepY[1];
    vOriginF = origin[2], vStepXf = stepX[2], vStepYf = stepY[2];
    if (inPerspective) return;

    const auto fixed = [](float x) { return WrapToFixed(x * kColourOne); };
    uOrigin = fixed(uOriginF), uStepX = fixed(uStepXf), uStepY = fixed(uStepYf);
    vOrigin = fixed(vOriginF), vStepX = fixed(vStepXf), vStepY = fixed(vStepYf);
}
