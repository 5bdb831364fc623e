// The edges of a mesh as lines or as pen strokes.
#include "tavex/render/context/drawers.h"
#include "tavex/render/context/mesh_edges.h"
#include "tavex/render/pixel_colors.h"

namespace {

enum Style { kThinLine = 0, kBroadStroke = 1, kFullStroke = 2, kDoubleLine = 3 };

float StrokeWidth(int style) {
    return style == kFullStroke ? 1.0f : style == kBroadStroke || style == kDoubleLine ? 0.85f : 0.45f;
}

// A stroke with pointed ends, so that strokes along an outline run into each other.
void DrawStroke(TVLRenderContext& context, const Vector3& p0, const Vector3& p1, const Vector3& thickness, int style,
                const Vector3& color) {
    TVLRenderContext::Drawers& drawers = *context.drawers;
    const Vector3 way = Normalized({p1.x - p0.x, p1.y - p0.y, 0});
    const float width = StrokeWidth(style) * drawers.lines.thickness;
    const Vector3 along{way.x * thickness.x * width, way.y * thickness.y * width, 0};
    const Vector3 across{-way.y * thickness.x * width, way.x * thickness.y * width, 0};

    if (style == kDoubleLine) {
        drawers.lines.color = PackColor(color);
        drawers.lines.DrawLine(p0 + across, p1 + across);
        drawers.lines.DrawLine(p0 - across, p1 - across);
        return;
    }
    // In front of the surfaces that meet at the edge.
    constexpr float kNearer = 1.0001f;
    Vector3 outline[] = {p0 - along, p0 + across, p1 + across, p1 + along, p1 - across, p0 - across};
    for (Vector3& corner : outline) corner.z *= kNearer;
    constexpr int kCorners[] = {0, 1, 2, 3, 4, 5};
    drawers.flat.FillFlatPolygon(outline, kCorners, 6, TargetPixel(PackColor(color), context.Target()->depth));
}

}  // namespace

void TVLEdgeTable::DrawEdge(int vertexA, int vertexB) {
    const Vector3* points = context->EyePoints();
    DrawSegment(&points[vertexA], &points[vertexB], true);
}

void TVLEdgeTable::DrawSegment(const Vector3* p0, const Vector3* p1, bool clip) {
    Vector3 from = *p0, to = *p1;
    if (clip) {
        // Always cut from the front end, whichever way round the edge is drawn.
        const float nearDistance = context->NearDistance();
        if (from.z < to.z) std::swap(from, to);
        if (from.z < nearDistance || (from.z == nearDistance && to.z < nearDistance)) return;
        if (to.z < nearDistance) to = from + (to - from) * ((nearDistance - from.z) / (to.z - from.z));
        from = context->Project(from);
        to = context->Project(to);
    }
    if (style != kThinLine) return DrawStroke(*context, from, to, thickness, style, color);
    TVLLineRenderer& lines = *context->LineRenderer();
    lines.color = PackColor(color);
    lines.DrawLine(from, to);
}
