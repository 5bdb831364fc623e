#include "tavex/render/spans/span_drawer.h"

#include "tavex/render/spans/flat_fillers.h"
#include "tavex/render/spans/polygon_setup.h"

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

bool TVLSpanDrawer::FindPixels(const Vector3* points, const int* indices, int count) {
    fewRows = 0;
    if (count == 3) {
        // Without branches: nobody can foretell how a small triangle lies.
        constexpr float kFarthestRow = 1 << 30;
        const Float4 heights = {points[indices[0]].y, points[indices[1]].y, points[indices[2]].y, 0};
        const UInt4 rows = RoundToFixed(Min(_mm_set1_ps(kFarthestRow), Max(heights, _mm_set1_ps(-kFarthestRow))));
        const int a = int(rows[0]), b = int(rows[1]), c = int(rows[2]);
        const int top = std::min(std::min(a, b), c), bottom = std::max(std::max(a, b), c);
        const int firstRow = std::max(top, clipTop), endRow = std::min(bottom, clipBottom);
        if (firstRow >= endRow) return false;
        if (endRow - firstRow <= kFewRows) {
            const int highest = (a != top) << (b != top), lowest = 2 - (c != bottom) * (1 + (b != bottom));
            const int between = 3 - highest - lowest;
            if (FindFewRows(points[indices[highest]], points[indices[between]], points[indices[lowest]], firstRow,
                            int(rows[between]), endRow - firstRow))
                return fewRows != 0;
        }
    }
    edgeCount = SetEdges(points, indices, count);
    return edgeCount > 0;
}

// In single precision, four rows at once. False where an edge runs so close to the centre of a pixel that this cannot
// tell its side.
[[gnu::always_inline]] inline bool TVLSpanDrawer::FindFewRows(const Vector3& top, const Vector3& middle,
                                                              const Vector3& bottom, int firstRow, int middleRow,
                                                              int count) {
    constexpr float kFarthest = 2048, kLargestError = 1 / 1024.0f;
    // The long side, and the others above and below the middle corner.
    const Float4 x = {top.x, top.x, middle.x, 0}, y = {top.y, top.y, middle.y, 0};
    const Float4 toX = {bottom.x, middle.x, bottom.x, 0}, toY = {bottom.y, middle.y, bottom.y, 1};
    if (AnyAbove(Max(Abs(x), Abs(toX)), kFarthest)) return false;

    const Float4 slopes = (toX - x) / (toY - y), clipFrom = _mm_set1_ps(float(clipLeft)),
                 clipTo = _mm_set1_ps(float(clipRight));
    firstOfFew = firstRow;
    unsigned covered = 0, unclear = 0;
    for (int i = 0; i < count; i += 4) {
        const Float4 row = float(firstRow + i) + Float4{0, 1, 2, 3};
        const auto along = [&](int edge) { return x[edge] + (row + 0.5f - y[edge]) * slopes[edge]; };
        const Float4 side = along(0), other = row < float(middleRow) ? along(1) : along(2);
        const auto column = [&](Float4 place, int32_t* columns) {
            const Float4 held = Min(Max(place, clipFrom), clipTo);
            const __m128i nearest = _mm_cvtps_epi32(held);
            _mm_store_si128(reinterpret_cast<__m128i*>(columns), nearest);
            const Float4 off = Abs(held - Float4(_mm_cvtepi32_ps(nearest)));
            unclear |= unsigned(_mm_movemask_ps(_mm_cmpgt_ps(off, _mm_set1_ps(0.5f - kLargestError)))) << i;
            return nearest;
        };
        const __m128i from = column(Min(side, other), &fewFrom[i]), to = column(Max(side, other), &fewTo[i]);
        covered |= unsigned(_mm_movemask_ps(Float4(_mm_cmplt_epi32(from, to)))) << i;
    }
    const unsigned all = (1u << count) - 1;
    if (unclear & all) return false;
    fewRows = covered & all;
    return true;
}

void TVLSpanDrawer::FillFound(SpanFiller fill) {
    if (!fewRows) return WalkEdges(edgeCount, fill);
    ForFewRows([&](int row, int from, int to) {
        edgeX[0] = int64_t{from} << kEdgeBits;
        edgeX[1] = int64_t{to} << kEdgeBits;
        edgeStep[0] = edgeStep[1] = 0;
        fill(*this, 0, 1, row, row + 1);
    });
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

void TVLSpanDrawer::FillFlatPolygon(const Vector3* points, const int* indices, int count, uint32_t pixel) {
    colour = pixel;
    if (count > kMaxEdges) {
        for (int k = 2; k < count; ++k) FillFlatPolygon(points, FanTriangle(indices, k).data(), 3, pixel);
        return;
    }
    if (!FindPixels(points, indices, count)) return;

    SetDepthPlane(*this, points, indices, count);
    static const SpanFiller plainFiller = FlatFillers(32).zOpaque;
    if (fewRows && filler == plainFiller) return FillFewRows([pixel](UInt4, int, int) { return pixel; });
    FillFound(filler);
}

void TVLSpanDrawer::FillFlatTriangles(const Vector3* points, const int* indices, int count, uint32_t pixel) {
    for (int i = 0; i < count; i += 3) FillFlatPolygon(points, &indices[i], 3, pixel);
}
