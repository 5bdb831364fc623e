#include "tavex/render/spans/span_drawer.h"

#include "tavex/base/fast_loops.h"
#include "tavex/render/spans/flat_fillers.h"
#include "tavex/render/spans/triangle_filling.h"

// Held far beyond any target, where the fixed-point form still has room for 4096 steps.
static inline int64_t ToFixed(double x) {
    constexpr double kFarthest = 1 << 26, kEdgeOne = 1 << TVLSpanDrawer::kEdgeBits;
    return int64_t(std::min(std::max(-kFarthest, x), +kFarthest) * kEdgeOne);
}

void TVLSpanDrawer::SelectFillers() {
    filler = ChooseModeFiller(*this, FlatFillers(target.depth));
}

void TVLSpanDrawer::SetTarget(const TVLPixelMap* map) {
    target = map ? *map : TVLPixelMap{};
    if (map) SetClip(clipLeft, clipTop, clipRight, clipBottom);
}

void TVLSpanDrawer::SetClip(int left, int top, int right, int bottom) {
    clipLeft = std::max(left, 0);
    clipTop = std::max(top, 0);
    clipRight = std::min(right, target.width);
    clipBottom = std::min(bottom, target.height);
}

void TVLSpanDrawer::SetClipRect(const TVLRect* rect) {
    const TVLRect clip = rect ? *rect : target.Bounds();
    SetClip(clip.left, clip.top, clip.right, clip.bottom);
}

TVLRect* TVLSpanDrawer::GetClipRect(TVLRect* rect) const {
    *rect = {clipLeft, clipTop, clipRight, clipBottom};
    return rect;
}

int TVLSpanDrawer::SetEdges(const Vector3* points, const int* indices, int count) {
    return count == 3 ? SetEdgesOf<3>(points, indices, 3) : SetEdgesOf<kMaxEdges>(points, indices, count);
}

template <int most>
inline int TVLSpanDrawer::SetEdgesOf(const Vector3* points, const int* indices, int count) {
    // Many polygons of a fine mesh lie between two rows.
    int rows[most], highest = INT_MAX, lowest = INT_MIN;
    for (int i = 0; i < count; ++i) {
        constexpr long kFarthestRow = 1 << 30;
        rows[i] = int(std::clamp(std::lrint(points[indices[i]].y), -kFarthestRow, kFarthestRow));
        highest = std::min(highest, rows[i]);
        lowest = std::max(lowest, rows[i]);
    }
    if (highest == lowest || lowest <= clipTop || highest >= clipBottom) return 0;

    bool allLeft = true, allRight = true;
    int edges = 0;
    topEdge = 0;
    const Vector3* from = &points[indices[count - 1]];
    int fromRow = rows[count - 1];
    for (int i = 0; i < count; ++i) {
        const Vector3* to = &points[indices[i]];
        const int toRow = rows[i];
        allLeft &= to->x < float(clipLeft);
        allRight &= to->x > float(clipRight);

        // Both polygons at a shared edge compute it from its upper end, so that they meet without a gap.
        const bool down = fromRow < toRow;
        const Vector3& upper = down ? *from : *to;
        const Vector3& lower = down ? *to : *from;
        const int firstRow = std::max(down ? fromRow : toRow, clipTop);
        const int endRow = std::min(down ? toRow : fromRow, clipBottom);
        if (firstRow < endRow) {
            const double slope = (double(lower.x) - upper.x) / (double(lower.y) - upper.y);
            edgeX[edges] = ToFixed(upper.x + (firstRow + 0.5 - upper.y) * slope);
            edgeStep[edges] = ToFixed(slope);
            edgeFirstRow[edges] = firstRow;
            edgeEndRow[edges] = endRow;
            if (firstRow < edgeFirstRow[topEdge]) topEdge = edges;
            ++edges;
        }
        from = to;
        fromRow = toRow;
    }
    return allLeft || allRight || edges < 2 ? 0 : edges;
}

void TVLSpanDrawer::WalkEdges(int edgeCount, SpanFiller fill) {
    const auto next = [edgeCount](int edge) { return edge + 1 < edgeCount ? edge + 1 : 0; };
    const auto previous = [edgeCount](int edge) { return edge > 0 ? edge - 1 : edgeCount - 1; };

    int a = topEdge, b = next(a), row = edgeFirstRow[a];
    const bool forward = edgeFirstRow[b] == row;
    if (!forward) b = previous(a);

    for (int bands = edgeCount - 1;;) {
        row = fill(*this, a, b, row, std::min(edgeEndRow[a], edgeEndRow[b]));
        if (--bands == 0) return;
        if (edgeEndRow[a] < edgeEndRow[b])
            a = forward ? previous(a) : next(a);
        else
            b = forward ? next(b) : previous(b);
    }
}

void TVLSpanDrawer::FillTriangle(const Vector3* points, const int* indices, const Planes& planes, SpanFiller fill,
                                 const FewRows& rows, int triangle) {
    static_cast<Planes&>(*this) = planes;
    if (!rows.IsClear(triangle)) return FillByEdges(points, indices, 3, fill);
    rows.ForRowsOf(triangle, [&](int, int row, int x, int end) {
        edgeX[0] = int64_t{x} << kEdgeBits;
        edgeX[1] = int64_t{end} << kEdgeBits;
        edgeStep[0] = edgeStep[1] = 0;
        fill(*this, 0, 1, row, row + 1);
    });
}

void TVLSpanDrawer::FillFlatPolygon(const Vector3* points, const int* indices, int count, uint32_t pixel) {
    if (count > kMaxEdges) {
        for (int k = 2; k < count; ++k) FillFlatPolygon(points, FanTriangle(indices, k).data(), 3, pixel);
        return;
    }
    SetDepthPlane(*this, *this, points, indices, count);
    rOrigin = pixel;
    FillByEdges(points, indices, count, filler);
}

FAST_LOOP void TVLSpanDrawer::FillFlatTriangles(const Vector3* points, const int* indices, int count,
                                                std::span<const uint32_t> pixels) {
    struct {
        void SetPlanes(Planes& planes, const PlaneSolver& plane, int i) const {
            const Vector3 &a = points[indices[i]], &b = points[indices[i + 1]], &c = points[indices[i + 2]];
            SetDepthPlane(planes, drawer, plane, a, b, c);
            planes.rOrigin = pixels[pixels.size() > 1 ? i / 3 : 0];
        }
        SpanFiller FillerOf(const Planes&) const { return drawer.filler; }
        bool IsPlain(const Planes&) const { return isPlain; }
        UInt4 Colours(const Planes& planes, const std::array<UInt4, 3>&, UInt4, int) const {
            return UInt4{} + planes.rOrigin;
        }
        UInt4 Over(UInt4 old, UInt4 colours) const {
            return drawer.darkening < 0 ? colours : DarkenPixels(old, colours, uint32_t(drawer.darkening));
        }

        const TVLSpanDrawer& drawer;
        const Vector3* points;
        const int* indices;
        std::span<const uint32_t> pixels;
        bool isPlain;
    } const kind{*this, points, indices, pixels,
                 filler == FlatFillers(32).zOpaque || filler == FlatFillers(32).zDarken};
    FillList(kind, points, indices, count);
}
