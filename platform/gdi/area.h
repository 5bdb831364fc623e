// A set of pixels as rectangles sorted by rows, and the regions made of it.
#pragma once

#include <pixman.h>

#include <span>

#include "platform/gdi.h"

namespace host {

using Box = pixman_box32_t;  // x1, y1 belong to it, x2, y2 do not

constexpr bool IsEmpty(const Box& box) {
    return box.x1 >= box.x2 || box.y1 >= box.y2;
}
constexpr Box Intersection(const Box& a, const Box& b) {
    return {std::max(a.x1, b.x1), std::max(a.y1, b.y1), std::min(a.x2, b.x2), std::min(a.y2, b.y2)};
}

class Area {
  public:
    Area() { pixman_region32_init(&region); }
    explicit Area(const Box& box) : Area() {
        if (!host::IsEmpty(box)) pixman_region32_init_with_extents(&region, &box);
    }
    explicit Area(std::span<const Box> boxes);  // in any order, overlapping or not
    Area(const Area& other) : Area() { *this = other; }
    Area(Area&& other) noexcept : Area() { std::swap(region, other.region); }
    ~Area() { pixman_region32_fini(&region); }

    Area& operator=(const Area& other) {
        if (this != &other) pixman_region32_copy(&region, const_cast<pixman_region32_t*>(&other.region));
        return *this;
    }
    Area& operator=(Area&& other) noexcept {
        std::swap(region, other.region);
        return *this;
    }

    Area& operator&=(const Area& other) { return Combine(pixman_region32_intersect, other); }
    Area& operator|=(const Area& other) { return Combine(pixman_region32_union, other); }
    Area& operator-=(const Area& other) { return Combine(pixman_region32_subtract, other); }
    Area& operator&=(const Box& box) { return *this &= Area(box); }
    Area& Move(int dx, int dy) {
        if (dx || dy) pixman_region32_translate(&region, dx, dy);
        return *this;
    }
    bool operator==(const Area& other) const { return pixman_region32_equal(Mutable(), other.Mutable()); }

    bool IsEmpty() const { return !pixman_region32_not_empty(Mutable()); }
    Box Bounds() const { return IsEmpty() ? Box{0, 0, 0, 0} : *pixman_region32_extents(Mutable()); }
    bool Contains(int x, int y) const { return pixman_region32_contains_point(Mutable(), x, y, nullptr); }
    bool Touches(const Box& box) const {
        return !host::IsEmpty(box) &&
               pixman_region32_contains_rectangle(Mutable(), const_cast<Box*>(&box)) != PIXMAN_REGION_OUT;
    }
    std::span<const Box> Boxes() const {
        int count = 0;
        const Box* boxes = pixman_region32_rectangles(Mutable(), &count);
        return {boxes, size_t(count)};
    }

  private:
    // Pixman reads regions through pointers that are not const.
    pixman_region32_t* Mutable() const { return const_cast<pixman_region32_t*>(&region); }
    template <typename Operation>
    Area& Combine(Operation operation, const Area& other) {
        operation(&region, &region, other.Mutable());
        return *this;
    }

    pixman_region32_t region;
};

struct Region : ObjectOf<ObjectKind::Region> {
    explicit Region(Area area = {}) : area(std::move(area)) {}
    Area area;
};
inline Area& AreaOf(HRGN region) {
    return static_cast<Region*>(region)->area;
}

RegionType TypeOf(const Area& area);

inline Box BoxOf(const RECT& rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}
inline RECT RectOf(const Box& box) {
    return {box.x1, box.y1, box.x2, box.y2};
}

}  // namespace host
