#include "macshim/quickdraw/wide_outlines.h"

#include "macshim/quickdraw/copy_bits.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/regions.h"
#include "platform/gdi/visible_regions.h"

namespace {

// Which corners of the pen belong to the outline where two segments meet, by the direction of each.
// Directions count 3 x that of x + that of y, with 0 growing, 1 falling, 2 staying.
constexpr uint8_t kCornerCodes[8][8] = {
    {1, 5, 1, 3, 4, 3, 1, 4}, {3, 1, 1, 4, 5, 4, 3, 1}, {1, 2, 6, 3, 4, 3, 1, 2}, {5, 4, 4, 1, 3, 1, 1, 3},
    {4, 3, 3, 5, 1, 1, 4, 1}, {4, 3, 3, 2, 1, 6, 2, 1}, {2, 4, 2, 1, 3, 1, 6, 3}, {3, 1, 1, 4, 2, 2, 3, 6},
};
// For each code: the first corner after the starting one, and how many.
constexpr struct { int first, count; } kCorners[7] = {{0, 0}, {0, 1}, {3, 1}, {0, 2}, {0, 3}, {0, 4}, {0, 0}};

int Direction(Point from, Point to) {
    const auto change = [](int d) { return d > 0 ? 0 : d < 0 ? 1 : 2; };
    return 3 * change(to.h - from.h) + change(to.v - from.v);
}

int StartingCorner(Point from, Point to) {
    const int dx = to.h - from.h, dy = to.v - from.v;
    if (dx > 0) return dy >= 0 ? 0 : 3;
    if (dy > 0) return 1;
    return dx == 0 ? 3 : 2;
}

}  // namespace

std::vector<host::POINT> SweptOutline(const std::vector<Point>& path, Point pen) {
    std::vector<Point> points;
    for (const Point pt : path) {
        if (points.empty() || points.back() != pt) points.push_back(pt);
    }
    const Point corners[4] = {{0, pen.h}, {pen.v, pen.h}, {pen.v, 0}, {0, 0}};
    std::vector<host::POINT> outline;
    const auto emit = [&](Point at, int corner) {
        outline.push_back({at.h + corners[corner & 3].h, at.v + corners[corner & 3].v});
    };
    if (points.size() == 1) {
        for (int corner = 0; corner < 4; ++corner) emit(points[0], corner);
    }
    if (points.size() < 2) return outline;

    // There along one side of the path and back along the other, turning round at both ends.
    const int last = int(points.size()) - 1;
    for (int step = 0; step < 2 * last; ++step) {
        const auto at = [&](int i) {
            i = (i + 2 * last) % (2 * last);
            return points[size_t(i <= last ? i : 2 * last - i)];
        };
        const Point before = at(step - 1), here = at(step), after = at(step + 1);
        const auto [first, count] = kCorners[kCornerCodes[Direction(before, here)][Direction(here, after)]];
        const int start = StartingCorner(before, here) + first;
        for (int corner = start; corner < start + count; ++corner) emit(here, corner);
    }
    return outline;
}

void FillSweptOutline(const std::vector<Point>& path, Point pen) {
    const std::vector<host::POINT> outline = SweptOutline(path, pen);
    const host::HBRUSH brush = RealizeBrush(PatternSelector::Pen);
    if (IsMixingMode(current.port->pnMode)) {
        const HostRegion area(host::CreateVisiblePolygonRgn(current.dc, outline, host::WINDING));
        return MixBrushIntoPort(area.get(), brush, current.port->pnMode);
    }
    SelectGdiObject(current.dc, host::GetStockObject(host::NULL_PEN));
    const int fillMode = host::SetPolyFillMode(current.dc, host::WINDING);
    host::Polygon(current.dc, outline.data(), int(outline.size()));
    host::SetPolyFillMode(current.dc, fillMode);
}
