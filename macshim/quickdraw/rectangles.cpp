#include "macshim/quickdraw/rectangles.h"

namespace {

int16_t MapCoordinate(int coordinate, int from, int fromEnd, int to, int toEnd) {
    const int64_t extent = fromEnd - from, newExtent = toEnd - to;
    if (extent == 0) return int16_t(newExtent == 0 ? to : 0);
    const int64_t product = newExtent * (coordinate - from), half = product < 0 ? -(extent / 2) : extent / 2;
    return int16_t(std::clamp<int64_t>(to + (product + half) / extent, INT16_MIN, INT16_MAX));
}

int Scaled(int value, int to, int from) {
    return host::MulDiv(value, to, from);
}

}  // namespace

void AddPt(Point source, Point* destination) {
    destination->h = int16_t(destination->h + source.h), destination->v = int16_t(destination->v + source.v);
}
void SubPt(Point source, Point* destination) {
    destination->h = int16_t(destination->h - source.h), destination->v = int16_t(destination->v - source.v);
}
void SetPt(Point* pt, int16_t h, int16_t v) {
    *pt = {v, h};
}
Boolean EqualPt(Point a, Point b) {
    return a == b;
}

void SetRect(Rect* r, int16_t left, int16_t top, int16_t right, int16_t bottom) {
    *r = {top, left, bottom, right};
}

void OffsetRect(Rect* r, int16_t dh, int16_t dv) {
    *r = {int16_t(r->top + dv), int16_t(r->left + dh), int16_t(r->bottom + dv), int16_t(r->right + dh)};
}

void InsetRect(Rect* r, int16_t dh, int16_t dv) {
    *r = {int16_t(r->top + dv), int16_t(r->left + dh), int16_t(r->bottom - dv), int16_t(r->right - dh)};
}

Boolean SectRect(const Rect* a, const Rect* b, Rect* both) {
    *both = {std::max(a->top, b->top), std::max(a->left, b->left), std::min(a->bottom, b->bottom),
             std::min(a->right, b->right)};
    if (!EmptyRect(both)) return true;
    *both = {};
    return false;
}

void UnionRect(const Rect* a, const Rect* b, Rect* all) {
    *all = {std::min(a->top, b->top), std::min(a->left, b->left), std::max(a->bottom, b->bottom),
            std::max(a->right, b->right)};
}

Boolean EmptyRect(const Rect* r) {
    return r->top >= r->bottom || r->left >= r->right;
}
Boolean EqualRect(const Rect* a, const Rect* b) {
    return *a == *b;
}

void Pt2Rect(Point a, Point b, Rect* r) {
    *r = {std::min(a.v, b.v), std::min(a.h, b.h), std::max(a.v, b.v), std::max(a.h, b.h)};
}

Boolean PtInRect(Point pt, const Rect* r) {
    return r->top <= pt.v && pt.v < r->bottom && r->left <= pt.h && pt.h < r->right;
}

Boolean PtInRectInclusive(Point pt, const Rect* r) {
    return r->top <= pt.v && pt.v <= r->bottom && r->left <= pt.h && pt.h <= r->right;
}

Boolean RectsEqualWithin(const Rect* a, const Rect* b, int16_t tolerance) {
    const int limit = std::max(std::abs(tolerance), 1);
    const auto near = [limit](int x, int y) { return std::abs(x - y) < limit; };
    return near(a->top, b->top) && near(a->left, b->left) && near(a->bottom, b->bottom) && near(a->right, b->right);
}

void ScalePt(Point* pt, const Rect* from, const Rect* to) {
    *pt = {int16_t(Scaled(pt->v, Height(*to), Height(*from))), int16_t(Scaled(pt->h, Width(*to), Width(*from)))};
}

void MapPt(Point* pt, const Rect* from, const Rect* to) {
    *pt = {MapCoordinate(pt->v, from->top, from->bottom, to->top, to->bottom),
           MapCoordinate(pt->h, from->left, from->right, to->left, to->right)};
}

void MapRect(Rect* r, const Rect* from, const Rect* to) {
    Point first = {r->top, r->left}, last = {r->bottom, r->right};
    MapPt(&first, from, to), MapPt(&last, from, to);
    *r = {first.v, first.h, last.v, last.h};
}

void MapPoly(PolyHandle poly, const Rect* from, const Rect* to) {
    for (int i = 0; i < PointCount(**poly); ++i) MapPt(&(*poly)->polyPoints[i], from, to);
    MapRect(&(*poly)->polyBBox, from, to);
}

void PtToAngle(const Rect* r, Point pt, int16_t* angle) {
    const double centreH = (r->left + r->right) / 2.0, centreV = (r->top + r->bottom) / 2.0;
    if (std::abs(pt.v - centreV) < 0.25) {
        *angle = pt.h > centreH ? 90 : 270;
    } else if (std::abs(pt.h - centreH) < 0.25) {
        *angle = pt.v > centreV ? 180 : 0;
    } else {
        const Rect square = {-500, -500, 500, 500};
        Point mapped = {int16_t(r->top + r->bottom - pt.v), pt.h};
        MapPt(&mapped, r, &square);
        const int upwards = int(std::atan2(mapped.v, mapped.h) * 57.29577951308232 + 0.5);
        *angle = int16_t(upwards > 90 ? 450 - upwards : 90 - upwards);
    }
}

void StuffHex(void* destination, ConstStringPtr digits) {
    auto* bytes = static_cast<uint8_t*>(destination);
    for (int i = 0; i < digits[0]; ++i) {
        const uint8_t digit = digits[i + 1];
        const int value = digit >= '0' && digit <= '9'   ? digit - '0'
                          : digit >= 'A' && digit <= 'F' ? digit - 55
                                                         : digit - 87;
        if (i % 2 == 0) {
            bytes[i / 2] = uint8_t(value << 4);
        } else {
            bytes[i / 2] |= uint8_t(value);
        }
    }
}

int16_t Random() {
    static int32_t seed = 19088743;
    for (;;) {
        seed = 16807 * (seed % 127773) - 2836 * (seed / 127773);
        if (seed <= 0) seed += 2147483647;
        const int16_t number = int16_t(seed >> 14);
        if (number != INT16_MIN) return number;
    }
}
