#include "platform/gdi/scan.h"

namespace host {
namespace {

struct Edge {
    POINT top, bottom;
    int winding;
};

int64_t CeilDivide(int64_t a, int64_t b) {
    return a >= 0 ? (a + b - 1) / b : -(-a / b);
}
int64_t FloorDivide(int64_t a, int64_t b) {
    return a >= 0 ? a / b : -((-a + b - 1) / b);
}

// Half of an ellipse's row: the leftmost pixel is so far from the box's edge. Rows count from the box's top.
int EllipseInset(int width, int height, int row) {
    const double down = double(2 * row + 1 - height) / height;
    const double halfChord = width * std::sqrt(std::max(0.0, 1 - down * down));  // in half pixels
    int across = int(halfChord + 1e-9);
    if ((across ^ (width - 1)) & 1) --across;  // pixel centres lie on every other half pixel
    return (width - 1 - std::max(across, (width - 1) & 1)) / 2;
}

// Whether the point lies on the way counter-clockwise (on a screen that counts downwards) from one ray to the other.
bool IsBetween(double x, double y, double fromX, double fromY, double toX, double toY) {
    const auto turn = [](double ax, double ay, double bx, double by) { return ay * bx - ax * by; };
    const bool afterFrom = turn(fromX, fromY, x, y) >= 0, beforeTo = turn(x, y, toX, toY) >= 0;
    const double whole = turn(fromX, fromY, toX, toY);
    if (whole > 0) return afterFrom && beforeTo;
    if (whole < 0) return afterFrom || beforeTo;
    return fromX * toX + fromY * toY > 0 || afterFrom;  // the same ray: all; opposite ones: a half
}

}  // namespace

void ScanPolygons(const POINT* points, std::span<const int> counts, bool winding, const Box& bounds, Boxes& boxes) {
    std::vector<Edge> edges;
    for (const int count : counts) {
        for (int i = 0; i < count; ++i) {
            const POINT a = points[i], b = points[i + 1 < count ? i + 1 : 0];
            if (a.y < b.y) edges.push_back({a, b, 1});
            if (a.y > b.y) edges.push_back({b, a, -1});
        }
        points += std::max(count, 0);
    }
    if (edges.empty()) return;
    std::sort(edges.begin(), edges.end(), [](const Edge& a, const Edge& b) { return a.top.y < b.top.y; });

    struct Crossing {
        int x, winding;
    };
    std::vector<Crossing> crossings;
    std::vector<const Edge*> active;
    size_t next = 0;
    for (int y = std::max(edges[0].top.y, bounds.y1); y < bounds.y2; ++y) {
        std::erase_if(active, [y](const Edge* edge) { return edge->bottom.y <= y; });
        for (; next < edges.size() && edges[next].top.y <= y; ++next) {
            if (edges[next].bottom.y > y) active.push_back(&edges[next]);
        }
        if (active.empty()) {
            if (next == edges.size()) break;
            y = edges[next].top.y - 1;
            continue;
        }
        crossings.clear();
        for (const Edge* edge : active) {
            const int64_t across = int64_t(edge->bottom.x) - edge->top.x, down = int64_t(edge->bottom.y) - edge->top.y;
            crossings.push_back(
                {int(edge->top.x + CeilDivide((int64_t(y) - edge->top.y) * across, down)), edge->winding});
        }
        std::sort(crossings.begin(), crossings.end(), [](const Crossing& a, const Crossing& b) { return a.x < b.x; });

        int inside = 0;
        for (size_t i = 0; i + 1 < crossings.size(); ++i) {
            inside = winding ? inside + crossings[i].winding : !inside;
            const Box box = Intersection({crossings[i].x, y, crossings[i + 1].x, y + 1}, bounds);
            if (!inside || box.x1 >= box.x2) continue;
            if (!boxes.empty() && boxes.back().y1 == y && boxes.back().x2 == box.x1) {
                boxes.back().x2 = box.x2;
            } else {
                boxes.push_back(box);
            }
        }
    }
}

void ScanEllipse(const Box& box, Boxes& boxes) {
    ScanRoundRect(box, box.x2 - box.x1, box.y2 - box.y1, boxes);
}

void ScanRoundRect(const Box& box, int cornerWidth, int cornerHeight, Boxes& boxes) {
    const int width = box.x2 - box.x1, height = box.y2 - box.y1;
    if (width <= 0 || height <= 0) return;
    cornerWidth = std::clamp(std::abs(cornerWidth), 1, width);
    cornerHeight = std::clamp(std::abs(cornerHeight), 1, height);

    const int above = (cornerHeight + 1) / 2, below = cornerHeight / 2;
    for (int row = 0; row < above; ++row) {
        const int inset = EllipseInset(cornerWidth, cornerHeight, row);
        boxes.push_back({box.x1 + inset, box.y1 + row, box.x2 - inset, box.y1 + row + 1});
    }
    if (height > cornerHeight) boxes.push_back({box.x1, box.y1 + above, box.x2, box.y2 - below});
    for (int row = 0; row < below; ++row) {
        const int inset = EllipseInset(cornerWidth, cornerHeight, above + row);
        boxes.push_back({box.x1 + inset, box.y2 - below + row, box.x2 - inset, box.y2 - below + row + 1});
    }
}

void ScanArc(Box box, int thickness, POINT from, POINT to, Boxes& boxes) {
    const double centreX = (box.x1 + box.x2 - 1) / 2.0, centreY = (box.y1 + box.y2 - 1) / 2.0;
    if (thickness > 1) {
        const int outwards = (thickness + 1) / 2 - 1;
        box = {box.x1 - outwards, box.y1 - outwards, box.x2 + outwards, box.y2 + outwards};
    }
    const int width = box.x2 - box.x1, height = box.y2 - box.y1;
    if (width <= 0 || height <= 0) return;

    // The hole: for a thin rim the pixels with all four neighbours inside, for a thick one the smaller ellipse.
    const auto holeInset = [&](int row) {
        if (thickness > 1) {
            const int innerWidth = width - 2 * thickness, innerHeight = height - 2 * thickness;
            const int innerRow = row - thickness;
            if (innerWidth <= 0 || innerRow < 0 || innerRow >= innerHeight) return width;
            return thickness + EllipseInset(innerWidth, innerHeight, innerRow);
        }
        if (row == 0 || row == height - 1) return width;
        return std::max({EllipseInset(width, height, row) + 1, EllipseInset(width, height, row - 1),
                         EllipseInset(width, height, row + 1)});
    };

    const double fromX = from.x - centreX, fromY = from.y - centreY, toX = to.x - centreX, toY = to.y - centreY;
    const bool whole = from == to;
    const auto add = [&](int x1, int x2, int y) {
        if (whole) {
            if (x1 < x2) boxes.push_back({x1, y, x2, y + 1});
            return;
        }
        for (int x = x1; x < x2; ++x) {
            if (!IsBetween(x - centreX, y - centreY, fromX, fromY, toX, toY)) continue;
            if (!boxes.empty() && boxes.back().y1 == y && boxes.back().x2 == x) {
                ++boxes.back().x2;
            } else {
                boxes.push_back({x, y, x + 1, y + 1});
            }
        }
    };
    for (int row = 0; row < height; ++row) {
        const int inset = EllipseInset(width, height, row), hole = holeInset(row);
        const int left = box.x1 + inset, right = box.x2 - inset, y = box.y1 + row;
        if (2 * hole >= width) {
            add(left, right, y);
        } else {
            add(left, box.x1 + hole, y);
            add(box.x2 - hole, right, y);
        }
    }
}

void ScanLine(POINT from, POINT to, const Box& bounds, Boxes& boxes) {
    const int64_t dx = int64_t(to.x) - from.x, dy = int64_t(to.y) - from.y;
    if (dx == 0 && dy == 0) return;

    // "Along" is the direction in which every step is one pixel; the way across is rounded to the nearest pixel,
    // halves to the smaller coordinate.
    const bool flat = std::abs(dx) >= std::abs(dy);
    const bool backwards = flat ? dx < 0 : dy < 0;
    const POINT first = backwards ? to : from;
    const int64_t length = std::abs(flat ? dx : dy), slope = (flat ? dy : dx) * (backwards ? -1 : 1);
    const int start = flat ? first.x : first.y, across = flat ? first.y : first.x;

    const int low = flat ? bounds.x1 : bounds.y1, high = flat ? bounds.x2 : bounds.y2;
    const int64_t begin = std::max<int64_t>(backwards ? 1 : 0, int64_t(low) - start);
    const int64_t end = std::min<int64_t>(length + (backwards ? 1 : 0), int64_t(high) - start);
    if (begin >= end) return;

    // Step i lies at floor((2 i slope + length - 1) / (2 length)); the division is carried from step to step.
    const int64_t whole = 2 * length, numerator = 2 * begin * slope + length - 1;
    int64_t offset = FloorDivide(numerator, whole), rest = numerator - offset * whole;
    const auto add = [&](int64_t a, int64_t b, int64_t side) {
        const int x1 = int(start + a), x2 = int(start + b), y = int(across + side);
        boxes.push_back(flat ? Box{x1, y, x2, y + 1} : Box{y, x1, y + 1, x2});
    };
    int64_t runStart = begin;
    for (int64_t i = begin + 1; i < end; ++i) {
        rest += 2 * slope;
        if (rest >= 0 && rest < whole) continue;
        add(runStart, i, offset);
        const int step = rest < 0 ? -1 : 1;
        offset += step, rest -= step * whole;
        runStart = i;
    }
    add(runStart, end, offset);
}

void ScanWideLine(POINT from, POINT to, int width, const Box& bounds, Boxes& boxes) {
    const int before = (width - 1) / 2, after = width / 2;
    if (from.x == to.x || from.y == to.y) {
        const Box stroke = {std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x),
                            std::max(from.y, to.y)};
        if (from.x == to.x) {
            boxes.push_back({stroke.x1 - before, stroke.y1, stroke.x1 + after + 1, stroke.y2});
        } else {
            boxes.push_back({stroke.x1, stroke.y1 - before, stroke.x2, stroke.y1 + after + 1});
        }
    } else {
        const double dx = to.x - from.x, dy = to.y - from.y, length = std::hypot(dx, dy);
        const double sideX = -dy / length * width / 2, sideY = dx / length * width / 2;
        const auto corner = [](POINT point, double x, double y) {
            return POINT{LONG(std::lround(point.x + x)), LONG(std::lround(point.y + y))};
        };
        const POINT corners[] = {corner(from, sideX, sideY), corner(to, sideX, sideY), corner(to, -sideX, -sideY),
                                 corner(from, -sideX, -sideY)};
        const int count = 4;
        ScanPolygons(corners, {&count, 1}, true, bounds, boxes);
    }
    for (const POINT end : {from, to}) {
        ScanEllipse({end.x - before, end.y - before, end.x + after + 1, end.y + after + 1}, boxes);
    }
}

}  // namespace host
