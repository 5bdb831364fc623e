// Where the texture lies on a polygon.
#pragma once

#include "tavex/render/spans/polygon_setup.h"
#include "tavex/render/spans/textured_span_drawer.h"

constexpr float kMostRepeats = 63;  // of a texture: more leave the range of the fixed-point form

inline void TVLTexturedSpanDrawer::SetTexturePlanes(Planes& planes, const PlaneSolver& plane, const Vector3& a,
                                                    const Vector3& b, const Vector3& c, TVLTexCoord texA,
                                                    TVLTexCoord texB, TVLTexCoord texC) const {
    const auto place = [](const Vector3& point, TVLTexCoord tex) { return Float4{tex.u, tex.v, point.z, 0}; };
    Float4 placeA = place(a, texA), placeB = place(b, texB), placeC = place(c, texC);

    // Coordinates that change evenly on the screen are off most in the middle of a side. By less than a quarter of a
    // texel nobody sees it, and that is so for most polygons of a fine mesh.
    const Float4 nearest = Min(Min(placeA, placeB), placeC), range = Max(Max(placeA, placeB), placeC) - nearest;
    const Float4 texels = range * Abs(Float4{uScale, vScale}) * Float4{float(texture.width), float(texture.height)};
    planes.inPerspective = perspective && std::max(texels[0], texels[1]) * range[2] > nearest[2];

    const Float4 scale = {uScale, vScale, 1, 0};
    placeA *= scale, placeB *= scale, placeC *= scale;
    if (planes.inPerspective) {
        // Now they change evenly only after they are multiplied by the depth.
        placeA *= Float4{a.z, a.z, 1, 0}, placeB *= Float4{b.z, b.z, 1, 0}, placeC *= Float4{c.z, c.z, 1, 0};
    }
    const Float4 stepX = plane.StepX(placeA - placeC, placeB - placeC),
                 stepY = plane.StepY(placeA - placeC, placeB - placeC);
    const Float4 origin = placeA + stepX * (planes.originX + 0.5f - a.x) + stepY * (planes.originY + 0.5f - a.y);
    if (planes.inPerspective) {
        planes.placeOrigin = {origin[0], origin[1], origin[2]};
        planes.placeStepX = {stepX[0], stepX[1], stepX[2]};
        planes.placeStepY = {stepY[0], stepY[1], stepY[2]};
        return;
    }

    const Float4 largest = Max(Max(Abs(origin), Abs(stepX)), Abs(stepY));
    if (!(std::max(largest[0], largest[1]) < kMostRepeats)) [[unlikely]] {
        const auto fixed = [](Float4 x) {
            return UInt4{WrapToFixed(x[0] * kColourOne), WrapToFixed(x[1] * kColourOne)};
        };
        planes.texOrigin = fixed(origin), planes.texStepX = fixed(stepX), planes.texStepY = fixed(stepY);
        return;
    }
    planes.texOrigin = RoundToFixed(origin * kColourOne);
    planes.texStepX = RoundToFixed(stepX * kColourOne);
    planes.texStepY = RoundToFixed(stepY * kColourOne);
}
