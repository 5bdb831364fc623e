// Set-up steps that the polygon operations of the span drawers share.
#pragma once

#include "tavex/render/spans/few_rows.h"
#include "tavex/render/spans/span_drawer.h"

constexpr float kColourOne = 1 << 25;  // 1.0 of a colour or a texture coordinate
constexpr float kDepthOne = 1 << 27;

// To the nearest integer; keeps the low 32 bits of large values.
inline uint32_t WrapToFixed(double value) {
    return static_cast<uint32_t>(std::lrint(value));
}

// How quantities given at three corners change over their plane.
struct PlaneSolver {
    // Change per pixel and per row, from the differences of the first two corners to the third.
    template <typename T>
    T StepX(T fromA, T fromB) const {
        return fromA * xFromA + fromB * xFromB;
    }
    template <typename T>
    T StepY(T fromA, T fromB) const {
        return fromA * yFromA + fromB * yFromB;
    }

    float xFromA, xFromB, yFromA, yFromB;
};

// Of four triangles at once, in double precision.
class PlaneSolvers {
  public:
    PlaneSolvers(const Vector3* points, const int* indices) {
        using Double4 = double __attribute__((vector_size(32)));
        const FourCorners a(points, indices), b(points, indices + 1), c(points, indices + 2);
        const Double4 cx = __builtin_convertvector(c.x, Double4), cy = __builtin_convertvector(c.y, Double4);
        const Double4 ax = __builtin_convertvector(a.x, Double4) - cx, ay = __builtin_convertvector(a.y, Double4) - cy;
        const Double4 bx = __builtin_convertvector(b.x, Double4) - cx, by = __builtin_convertvector(b.y, Double4) - cy;
        const Double4 area = bx * ay - by * ax, inverse = area != 0 ? 1 / area : Double4{};
        xFromA = __builtin_convertvector(-by * inverse, Float4);
        xFromB = __builtin_convertvector(ay * inverse, Float4);
        yFromA = __builtin_convertvector(bx * inverse, Float4);
        yFromB = __builtin_convertvector(-ax * inverse, Float4);
    }
    PlaneSolver At(int triangle) const {
        return {xFromA[triangle], xFromB[triangle], yFromA[triangle], yFromB[triangle]};
    }

  private:
    Float4 xFromA, xFromB, yFromA, yFromB;
};

inline PlaneSolver SolverOf(const Vector3& a, const Vector3& b, const Vector3& c) {
    const Vector3 corners[] = {a, b, c};
    constexpr int kIndices[] = {0, 1, 2};
    return PlaneSolvers(corners, FourTriangles(kIndices, 1).indices).At(0);
}

// The pixel that anchors the gradients: the one of the first corner. From a corner far outside, rounding errors would
// grow until the polygon is seen, so the pixel stays inside the clip rectangle.
inline int AnchorPixel(float position, int low, int high) {
    return std::lrint(std::min(std::max(float(low), position), float(high)));
}

// How far a surface stands back from lines that are drawn at its depth. A line covers pixels on both sides of it, where
// a surface that leans is nearer than the line: by what its depth changes on the way there. So lines are whole near and
// far, and what lies behind the surface stays hidden. Thin triangles are steep, but not deep.
inline float RoomForLines(float stepX, float stepY, float depthA, float depthB, float depthC) {
    constexpr float kReach = 1.5f, kRounding = 2 / kDepthOne;
    const float deep = std::max({depthA, depthB, depthC}) - std::min({depthA, depthB, depthC});
    return std::min(kReach * std::max(std::abs(stepX), std::abs(stepY)), deep) + kRounding;
}

// Sets the planes of three colours and the depth. The values at the corners stand as red, green, blue, depth.
inline void SetColourPlanes(ColourPlanes& planes, const TVLSpanDrawer& drawer, const PlaneSolver& plane,
                            const Vector3& a, const Vector3& b, const Vector3& c, Float4 valueA, Float4 valueB,
                            Float4 valueC) {
    constexpr Float4 kOne = {kColourOne, kColourOne, kColourOne, kDepthOne};
    constexpr float kSteepest = 15;  // larger steps leave the range of the fixed-point form

    Float4 stepX = plane.StepX(valueA - valueC, valueB - valueC);
    Float4 stepY = plane.StepY(valueA - valueC, valueB - valueC);
    if (AnyAbove(Max(Abs(stepX), Abs(stepY)), kSteepest)) [[unlikely]] {
        // Far thinner than a pixel: only the change along the longest side can be seen, also at the first corner.
        float longest = 1;
        const auto follow = [&](const Vector3& from, const Vector3& to, Float4 valueFrom, Float4 valueTo) {
            const float dx = to.x - from.x, dy = to.y - from.y, length = dx * dx + dy * dy;
            if (length < longest) return;
            longest = length;
            stepX = (valueTo - valueFrom) * (dx / length);
            stepY = (valueTo - valueFrom) * (dy / length);
            valueA = valueFrom + stepX * (a.x - from.x) + stepY * (a.y - from.y);
        };
        stepX = stepY = Float4{};
        follow(a, b, valueA, valueB);
        follow(c, a, valueC, valueA);
        follow(b, c, valueB, valueC);
    }
    if (drawer.carriesLines) valueA[3] -= RoomForLines(stepX[3], stepY[3], valueA[3], valueB[3], valueC[3]);

    planes.originX = AnchorPixel(a.x, drawer.clipLeft, drawer.clipRight);
    planes.originY = AnchorPixel(a.y, drawer.clipTop, drawer.clipBottom);
    const float toCentreX = planes.originX + 0.5f - a.x, toCentreY = planes.originY + 0.5f - a.y;
    planes.origin = RoundToFixed((valueA + stepX * toCentreX + stepY * toCentreY) * kOne);
    planes.stepX = RoundToFixed(stepX * kOne);
    planes.stepY = RoundToFixed(stepY * kOne);
    if (std::abs(toCentreX) + std::abs(toCentreY) < 2) [[likely]]
        return;

    // Away from the polygon its planes may lead out of the range. Only what wraps comes back right inside.
    for (int i = 0; i < 4; ++i) {
        const double value = valueA[i] + double(stepX[i]) * toCentreX + double(stepY[i]) * toCentreY;
        planes.origin[i] = WrapToFixed(value * kOne[i]);
    }
}

// Only the depth.
inline void SetDepthPlane(ColourPlanes& planes, const TVLSpanDrawer& drawer, const PlaneSolver& plane, const Vector3& a,
                          const Vector3& b, const Vector3& c) {
    SetColourPlanes(planes, drawer, plane, a, b, c, Float4{0, 0, 0, a.z}, Float4{0, 0, 0, b.z}, Float4{0, 0, 0, c.z});
}

// The same of a polygon whose first corners may stand in one line.
inline void SetDepthPlane(ColourPlanes& planes, const TVLSpanDrawer& drawer, const Vector3* points, const int* indices,
                          int count) {
    const auto area = [&](int k) {
        const Vector3 &a = points[indices[0]], &b = points[indices[k - 1]], &c = points[indices[k]];
        return std::abs((b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y));
    };
    int corner = 2;
    for (int k = 3; k < count && area(corner) < 1; ++k) {
        if (area(k) > area(corner)) corner = k;
    }
    const Vector3 &a = points[indices[0]], &b = points[indices[corner - 1]], &c = points[indices[corner]];
    SetDepthPlane(planes, drawer, SolverOf(a, b, c), a, b, c);
}

// Colours as fillers can take them: rounding errors between the corners must not leave the range of a channel. The cut
// to five bits also adds a threshold.
inline Float4 ColourAndDepth(const Vector3& colour, float depth, int targetDepth) {
    const float margin = 1 / 4096.0f, highest = targetDepth == 16 ? 247 / 256.0f : 1 - margin;
    const Float4 value = {colour.x, colour.y, colour.z, depth};
    return Min(Max(value, Float4{margin, margin, margin, 0}), Float4{highest, highest, highest, 1});
}
