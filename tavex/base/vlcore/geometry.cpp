#include "tavex/base/vlcore/PublicAPI/geometry.h"

#include <algorithm>
#include <cmath>

double TVLPoint::DistanceTo(const TVLPoint& other) const {
    return std::hypot(double(x) - other.x, double(y) - other.y);
}

void TVLRect::SetFromPoints(const TVLPoint& a, const TVLPoint& b) {
    *this = {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

bool TVLRect::Overlaps(const TVLRect& other) const {
    return left < other.right && other.left < right && top < other.bottom && other.top < bottom;
}

TVLRect Intersection(const TVLRect& a, const TVLRect& b) {
    const TVLRect common = {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                            std::min(a.bottom, b.bottom)};
    return common.IsEmpty() ? TVLRect{} : common;
}

namespace {

// Moves the edges as far as those of the other rectangle have moved, in this one's scale.
void FollowCut(TVLRect& rect, const TVLRect& before, const TVLRect& after, double scaleX, double scaleY) {
    rect.left += static_cast<int32_t>((double(after.left) - before.left) * scaleX);
    rect.right += static_cast<int32_t>((double(after.right) - before.right) * scaleX);
    rect.top += static_cast<int32_t>((double(after.top) - before.top) * scaleY);
    rect.bottom += static_cast<int32_t>((double(after.bottom) - before.bottom) * scaleY);
}

}  // namespace

bool VLClipRectPair(const TVLRect& sourceBounds, const TVLRect& destBounds, TVLRect& source, TVLRect& dest) {
    if (source.IsEmpty() || dest.IsEmpty()) return false;
    const double scaleX = double(dest.Width()) / source.Width(), scaleY = double(dest.Height()) / source.Height();

    const TVLRect sourcePart = Intersection(source, sourceBounds);
    if (sourcePart.IsEmpty()) return false;
    FollowCut(dest, source, sourcePart, scaleX, scaleY);
    source = sourcePart;

    const TVLRect destPart = Intersection(dest, destBounds);
    if (destPart.IsEmpty()) return false;
    FollowCut(source, dest, destPart, 1 / scaleX, 1 / scaleY);
    dest = destPart;
    return source.Overlaps(sourceBounds);
}

int32_t VLRectSubtract(const TVLRect& a, const TVLRect& b, TVLRect (&parts)[4]) {
    if (!a.Overlaps(b)) {
        parts[0] = a;
        return 1;
    }
    const int32_t left = std::max(a.left, b.left), right = std::min(a.right, b.right);
    int32_t count = 0;
    for (const TVLRect& part : {TVLRect{a.left, a.top, left, a.bottom}, TVLRect{right, a.top, a.right, a.bottom},
                                TVLRect{left, a.top, right, std::max(a.top, b.top)},
                                TVLRect{left, std::min(a.bottom, b.bottom), right, a.bottom}}) {
        if (!part.IsEmpty()) parts[count++] = part;
    }
    return count;
}
