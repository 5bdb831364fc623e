#include "tavex/render/sketch/stroke_outliner.h"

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

void TVLStrokeOutliner::AddOutline(std::span<const Point> corners) {
    float area = 0;
    for (size_t i = 0; i < corners.size(); ++i)
        area += Dot(Left(corners[i] - corners[0]), corners[(i + 1) % corners.size()] - corners[0]);
    for (size_t i = 0; i < corners.size(); ++i) {
        const Point &a = corners[i], &b = corners[(i + 1) % corners.size()];
        if (area < 0) {
            rasterizer.AddEdge(a.x, a.y, b.x, b.y);
        } else {
            rasterizer.AddEdge(b.x, b.y, a.x, a.y);
        }
    }
}

void TVLStrokeOutliner::AddSegment(Point from, Point to) {
    if (from == to) return;
    const Point side = Left(Direction(from, to)) * halfWidth;
    AddOutline(std::array{from + side, to + side, to - side, from - side});
}

void TVLStrokeOutliner::AddJoin(Point before, Point corner, Point after) {
    if (before == corner || corner == after) return;
    if (joinStyle == Join::Round) return AddDisc(corner);

    const Point in = Direction(before, corner), out = Direction(corner, after);
    const float outer = Dot(Left(in), out) < 0 ? halfWidth : -halfWidth;  // the gap is on the other side of the turn
    const Point a = Left(in) * outer, b = Left(out) * outer;
    constexpr float kSharpest = -0.3f;  // corners beyond would stick out too far
    const float cosine = Dot(in, out);
    if (joinStyle == Join::Miter && cosine > kSharpest) {
        AddOutline(std::array{corner, corner + a, corner + (a + b) * (1 / (1 + cosine)), corner + b});
    } else {
        AddOutline(std::array{corner, corner + a, corner + b});
    }
}

void TVLStrokeOutliner::AddCap(Point inner, Point end) {
    if (inner == end || capStyle == Cap::Butt) return;
    if (capStyle == Cap::Round) return AddDisc(end);
    AddSegment(end, end + Direction(inner, end) * halfWidth);
}

void TVLStrokeOutliner::AddDisc(Point centre) {
    const int step = halfWidth <= 2 ? 8 : halfWidth <= 8 ? 4 : halfWidth <= 32 ? 2 : 1;
    std::array<Point, kCircleSides> corners;
    int count = 0;
    for (int i = 0; i < kCircleSides; i += step) corners[count++] = centre + kCircle[i] * halfWidth;
    AddOutline({corners.data(), size_t(count)});
}
