#include "tavex/render/spans/pick_drawer.h"

#include "tavex/render/spans/polygon_setup.h"
#include "tavex/render/spans/span_rows.h"

// One hit for each band between two edges that has a pixel in the clip rectangle.
static int FillPickHit(TVLSpanDrawer& drawer, int edgeA, int edgeB, int firstRow, int endRow) {
    auto& picker = static_cast<TVLPickSpanDrawer&>(drawer);
    bool found = false;
    return FillRows(drawer, edgeA, edgeB, firstRow, endRow, [&](int row, int x, int) {
        if (found) return;
        found = true;
        const uint32_t depth = drawer.zOrigin + (x - drawer.originX) * drawer.zStepX +
                               (row - drawer.originY) * drawer.zStepY + drawer.zBias;
        picker.hitList.push_back({picker.pickId, picker.pickTag, int32_t(depth)});
    });
}

void TVLPickSpanDrawer::SelectFillers() {
    filler = FillPickHit;
}

void TVLPickSpanDrawer::FillFlatPolygon(const Vector3* points, const int* indices, int count, uint32_t pixel) {
    if (count > kMaxEdges) return TVLSpanDrawer::FillFlatPolygon(points, indices, count, pixel);
    const size_t hits = hitList.size();
    if (const int edges = SetEdges(points, indices, count)) {
        SetDepthPlane(*this, *this, points, indices, count);
        WalkEdges(edges, filler);
    }
    if (hitList.size() > hits) return;

    // What is too small to cover the centre of a pixel can still be hit.
    const Vector3& corner = points[indices[0]];
    const long x = std::lrint(corner.x), y = std::lrint(corner.y);
    if (x < clipLeft || x >= clipRight || y < clipTop || y >= clipBottom) return;
    hitList.push_back({pickId, pickTag, int32_t(zBias + WrapToFixed(corner.z * kDepthOne))});
}
