// Rectangles and points in pixels. Left and top belong to a rectangle, right and bottom do not.
#pragma once

#include <cstdint>

struct TVLPoint {
    int32_t x = 0, y = 0;

    bool Equals(const TVLPoint& other) const { return *this == other; }
    double DistanceTo(const TVLPoint& other) const;
    bool operator==(const TVLPoint&) const = default;
};

struct TVLRect {
    int32_t left = 0, top = 0, right = 0, bottom = 0;

    int32_t Width() const { return right - left; }
    int32_t Height() const { return bottom - top; }
    bool IsEmpty() const { return left >= right || top >= bottom; }

    TVLRect& Assign(int32_t newLeft, int32_t newTop, int32_t newRight, int32_t newBottom) {
        return *this = {newLeft, newTop, newRight, newBottom};
    }
    void Offset(int32_t dx, int32_t dy) { *this = {left + dx, top + dy, right + dx, bottom + dy}; }

    // The smallest rectangle with both points as corners.
    void SetFromPoints(const TVLPoint& a, const TVLPoint& b);
    TVLPoint TopLeft() const { return {left, top}; }
    TVLPoint BottomRight() const { return {right, bottom}; }

    bool Contains(const TVLPoint& p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
    bool Overlaps(const TVLRect& other) const;
    bool operator==(const TVLRect&) const = default;
};

// Empty (all 0) when the two have nothing in common.
TVLRect Intersection(const TVLRect& a, const TVLRect& b);

// For copies that scale: cuts both rectangles to their bounds and keeps what is mapped onto what. False when nothing
// is left.
bool VLClipRectPair(const TVLRect& sourceBounds, const TVLRect& destBounds, TVLRect& source, TVLRect& dest);

// The part of a outside b as up to four rectangles; answers how many.
int32_t VLRectSubtract(const TVLRect& a, const TVLRect& b, TVLRect (&parts)[4]);
