// Places and rectangles of panes in 32 bits. Only what is left after culling goes to the 16-bit Toolbox.
#pragma once

#include <algorithm>
#include <cstdint>

#include "macshim/toolbox_types.h"

struct LongPt {
    int32_t v = 0;
    int32_t h = 0;

    bool operator==(const LongPt&) const = default;
    LongPt operator+(LongPt b) const { return {v + b.v, h + b.h}; }
    LongPt operator-(LongPt b) const { return {v - b.v, h - b.h}; }
};

struct LongRect {
    int32_t top = 0;
    int32_t left = 0;
    int32_t bottom = 0;
    int32_t right = 0;

    bool operator==(const LongRect&) const = default;
    LongPt TopLeft() const { return {top, left}; }
    int32_t Width() const { return right - left; }
    int32_t Height() const { return bottom - top; }
    bool IsEmpty() const { return right <= left || bottom <= top; }
    bool Contains(LongPt p) const { return p.v >= top && p.v < bottom && p.h >= left && p.h < right; }
    LongRect Moved(LongPt by) const { return {top + by.v, left + by.h, bottom + by.v, right + by.h}; }
    LongRect Common(const LongRect& b) const {
        const LongRect common{std::max(top, b.top), std::max(left, b.left), std::min(bottom, b.bottom),
                              std::min(right, b.right)};
        return common.IsEmpty() ? LongRect{} : common;
    }
};

inline int16_t ToShort(int32_t value) {
    return static_cast<int16_t>(std::clamp(value, -32768, 32767));
}
inline LongPt ToLong(Point p) {
    return {p.v, p.h};
}
inline LongRect ToLong(const Rect& r) {
    return {r.top, r.left, r.bottom, r.right};
}
inline Point ToPoint(LongPt p) {
    return {ToShort(p.v), ToShort(p.h)};
}
inline Rect ToRect(const LongRect& r) {
    return {ToShort(r.top), ToShort(r.left), ToShort(r.bottom), ToShort(r.right)};
}
