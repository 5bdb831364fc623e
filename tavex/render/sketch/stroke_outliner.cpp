#include "tavex/render/sketch/stroke_outliner.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "tavex/base/math_types.h"

namespace {

using Point = TVLStrokeOutliner::Point;

Point operator+(Point a, Point b) {
    return {a.x + b.x, a.y + b.y};
}
Point operator-(Point a, Point b) {
    return {a.x - b.x, a.y - b.y};
}
Point operator*(Point a, float factor) {
    return {a.x * factor, a.y * factor};
}
float Dot(Point a, Point b) {
    return a.x * b.x + a.y * b.y;
}

Point Direction(Point from, Point to) {
    const Point way = to - from;
    return way * (1 / std::sqrt(Dot(way, way)));
}
// To the left of somebody who walks that way.
Point Left(Point direction) {
    return {direction.y, -direction.x};
}

constexpr int kCircleSides = 64;
const std::array<Point, kCircleSides> kCircle = [] {
    std::array<Point, kCircleSides> circle;
    for (int i = 0; i < kCircleSides; ++i) {
        const double angle = 2 * kPi * i / kCircleSides;
        circle[i] = {float(std::cos(angle)), float(std::sin(angle))};
    }
    return circle;
}();

}  // namespace

bool VLIntersectLines(Point a, Point b, Point c, Point d, Point* crossing) {
    const Point across = Left(d - c);
    const float approach = Dot(b - a, across);
    if (approach == 0) return false;
    *crossing = a + (b - a) * (Dot(c - a, across) / approach);
    return true;
}

bool VLIsBetween(float value, float a, float b) {
    return value >= std::min(a, b) && value <= std::max(a, b);
}

void TVLStrokeOutliner::AddOutline(std::span<const Point> corners) {
    float area = 0;
    for (size_t i = 0; i < corners.size(); ++i)
        area += Dot(Left(corners[i] - corners[0]), corners[(i + 1) % corners.size()] - corners[0]);
    for (size_t i = 0; i < corners.size(); ++i) {
        const Point &a = corners[i], &b = corners[(i + 1) % corners.size()];
        area < 0 ? EmitEdge(a, b) : EmitEdge(b, a);
    }
}

void TVLStrokeOutliner::AddTaperedSegment(Point from, Point to, float halfWidthFrom, float halfWidthTo) {
    if (from == to) return;
    const Point side = Left(Direction(from, to)), first = side * halfWidthFrom, last = side * halfWidthTo;
    AddOutline(std::array{from + first, to + last, to - last, from - first});
}

void TVLStrokeOutliner::AddJoin(Point before, Point corner, Point after) {
    constexpr float kSharpest = -0.3f;  // corners beyond would stick out too far
    constexpr float kThinnestMiter = 0.75f, kThinnestRound = 1;
    if (before == corner || corner == after) return;
    if (joinStyle == Join::Round && halfWidth > kThinnestRound) AddDisc(corner);

    const Point in = Direction(before, corner), out = Direction(corner, after);
    const bool isMitred = joinStyle == Join::Miter && halfWidth > kThinnestMiter && Dot(in, out) > kSharpest;
    for (const float side : {halfWidth, -halfWidth}) {
        const Point a = Left(in) * side, b = Left(out) * side, start = before + a, end = corner + a;
        Point tip = end;
        const bool meet = isMitred && VLIntersectLines(start, end, corner + b, after + b, &tip);
        if (meet && VLIsBetween(tip.x, start.x, end.x) && VLIsBetween(tip.y, start.y, end.y))
            continue;  // the inner side
        AddOutline(std::array{corner, end, tip, corner + b});
    }
}

void TVLStrokeOutliner::EndCap(Point from, Point end) {
    if (from == end || capStyle == Cap::Butt) return;
    if (capStyle == Cap::Round) return AddDisc(end);
    AddSegment(end, end + Direction(from, end) * halfWidth);
}

void TVLStrokeOutliner::AddDisc(Point centre) {
    constexpr float kWidestStep = 16;
    if (!(halfWidth > 0)) return;
    const int step = int(std::clamp((kCircleSides / halfWidth + 0.5f) * 0.5f, 1.0f, kWidestStep));
    std::array<Point, kCircleSides> corners;
    int count = 0;
    for (int i = 0; i < kCircleSides; i += step) corners[count++] = centre + kCircle[i] * halfWidth;
    AddOutline({corners.data(), size_t(count)});
}
