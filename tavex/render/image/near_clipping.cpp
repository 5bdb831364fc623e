#include "tavex/base/vectors_and_matrices.h"
#include "tavex/render/image/image_polygons.h"

constexpr float kNearestW = -0.001f;

static bool IsInFront(const ImageCorner& corner) {
    return corner.w < kNearestW || corner.w == 1;
}

// Where the line between two corners passes the plane.
static ImageCorner ClipEdge(const ImageCorner& front, const ImageCorner& behind) {
    const float t = (kNearestW - front.w) / (behind.w - front.w);
    const auto between = [t](const auto& a, const auto& b) { return a + (b - a) * t; };
    ImageCorner crossing;
    crossing.x = between(front.x, behind.x);
    crossing.y = between(front.y, behind.y);
    crossing.z = between(front.z, behind.z);
    crossing.w = kNearestW;
    crossing.normal = Normalized(between(front.normal, behind.normal));
    crossing.position = between(front.position, behind.position);
    crossing.tex = {between(front.tex.u, behind.tex.u), between(front.tex.v, behind.tex.v)};
    crossing.basis = {between(front.basis.u, behind.basis.u), between(front.basis.v, behind.basis.v)};
    return crossing;
}

void ClipPolygon(std::vector<ImageCorner>& corners) {
    if (std::all_of(corners.begin(), corners.end(), IsInFront)) return;

    std::vector<ImageCorner> clipped;
    for (size_t i = 0; i < corners.size(); ++i) {
        const ImageCorner &corner = corners[i], &next = corners[(i + 1) % corners.size()];
        if (IsInFront(corner)) clipped.push_back(corner);
        if (IsInFront(corner) && !IsInFront(next)) clipped.push_back(ClipEdge(corner, next));
        if (!IsInFront(corner) && IsInFront(next)) clipped.push_back(ClipEdge(next, corner));
    }
    corners = std::move(clipped);
}
