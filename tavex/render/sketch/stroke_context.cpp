#include "tavex/render/sketch/stroke_context.h"

#include <algorithm>
#include <cmath>

#include "tavex/base/safe_numbers.h"
#include "tavex/render/spans/span_rows.h"

namespace {

// Pieces of a curve, by how far it bends away from a straight line.
int BezierStepCount(TVLStrokeOutliner::Point p0, TVLStrokeOutliner::Point p1, TVLStrokeOutliner::Point p2,
                    TVLStrokeOutliner::Point p3) {
    constexpr float kMost = 36;
    const float dx = p3.x - p0.x, dy = p3.y - p0.y;
    const float bend =
        std::max(std::abs(dx * (p1.y - p0.y) - dy * (p1.x - p0.x)), std::abs(dy * (p3.x - p2.x) - dx * (p3.y - p2.y)));
    return std::max(ToInt(std::min(std::sqrt(std::sqrt(8 * bend)), kMost)), 1);
}

}  // namespace

TVLStrokeContext::TVLStrokeContext() {
    lines.pixelCallbackData = this;
}

void TVLStrokeContext::SetTarget(const TVLPixelMap& map) {
    target = map;
    rasterizer.target = lines.target = &target;
    SetClipRect(target.Bounds());
    if (target.depth != 16) return;
    const VLPixelFormat format = target.pixelFormat;
    VLSetPixelFormat16(format == kPixelFormat655 ? 6 : 5, format == kPixelFormat565 ? 6 : 5,
                       format == kPixelFormat556 ? 6 : 5);
}

void TVLStrokeContext::SetClipRect(const TVLRect& rect) {
    clipBox = rasterizer.clipBox = lines.clipRect = Intersection(rect, target.Bounds());
}

void TVLStrokeContext::ClearRect(const TVLRect* rect) {
    const TVLRect area = rect ? Intersection(*rect, clipBox) : clipBox;
    const uint32_t paper = TargetPixel(PackColor(paperColor), target.depth);
    for (int32_t y = area.top; y < area.bottom; ++y) {
        if (target.depth == 32) std::fill_n(target.At<uint32_t>(area.left, y), area.Width(), paper);
        if (target.depth == 16) std::fill_n(target.At<uint16_t>(area.left, y), area.Width(), uint16_t(paper));
        if (target.depth == 8) std::fill_n(target.At<uint8_t>(area.left, y), area.Width(), uint8_t(0));
    }
}

void TVLStrokeContext::SetColor(uint32_t argb) {
    color = rasterizer.color = lines.color = argb;
}

void TVLStrokeContext::SetOpacity(uint32_t newOpacity) {
    opacity = std::min(newOpacity, 256u);
    rasterizer.SetOpacity(opacity);
}

void TVLStrokeContext::SetQuality(int32_t samples) {
    const bool isSmooth = samples != 0;
    rasterizer.SetSamples(!isSmooth ? 1 : samples == 2 || samples == 8 ? samples : 4);
    lines.SetSmooth(isSmooth);
}

void TVLStrokeContext::SetCoverageCallback(TVLDabPixelProc callback) {
    coverageCallback = callback;
    rasterizer.SetPixelCallback(callback);
    lines.pixelCallback = callback ? StrokeCoveragePixel : nullptr;
}

void TVLStrokeContext::StrokeCoveragePixel(int x, int y, uint8_t coverage, void* data) {
    const TVLStrokeContext& context = *static_cast<TVLStrokeContext*>(data);
    const auto paint = [&](auto& pixel) {
        using Pixel = std::remove_reference_t<decltype(pixel)>;
        const Pixel painted = Pixel(context.coverageCallback(TargetPixel(context.color, context.target.depth), pixel));
        pixel = coverage == 255 ? painted : BlendPixel(pixel, painted, coverage);
    };
    if (context.target.depth == 32) paint(*context.target.At<uint32_t>(x, y));
    if (context.target.depth == 16) paint(*context.target.At<uint16_t>(x, y));
}

// ---- Paths ----

void TVLStrokeContext::BeginStroke() {
    path.clear();
    pointRadii.clear();
}

void TVLStrokeContext::CurveTo(Point control1, Point control2, Point end) {
    for (const Point point : {control1, control2, end}) AppendPoint(point, kCubic);
}

void TVLStrokeContext::ClosePath() {
    if (!path.empty()) path.back().kind |= kClose;
}

void TVLStrokeContext::EndStroke(std::span<const Point> given, std::span<const uint8_t> kinds) {
    path.clear();
    for (size_t i = 0; i < given.size(); ++i) AppendPoint(given[i], i < kinds.size() ? kinds[i] : uint8_t(kLine));
    StrokePath();
}

void TVLStrokeContext::PreparePoints() {
    for (PathPoint& point : path) {
        Vector3 moved = {point.place.x, point.place.y, 1};
        VLTransformInPlace(pointTransform, moved, true);
        point.place = {moved.x, moved.y};
        if (!projection) continue;
        const float nearness = moved.z > 0 ? 1 / moved.z : 0;
        point.place = {projection->offset.x + projection->scale.x * moved.x * nearness,
                       projection->offset.y + projection->scale.y * moved.y * nearness};
    }
    if (!snaps) return;
    constexpr float kLevel = 0.0001f;
    const std::vector<PathPoint> before = path;
    for (size_t i = 0, last = path.size() - 1; i < path.size(); last = i++) {
        if (!(std::abs(before[i].place.y - before[last].place.y) < kLevel)) continue;
        for (const size_t end : {last, i})
            path[end].place = {std::floor(before[end].place.x + 0.5f) + 0.5f,
                               std::floor(before[end].place.y + 0.5f) + 0.5f};
    }
}

void TVLStrokeContext::StrokePath() {
    constexpr float kThinnest = 0.5f;  // of outlines; a line of one pixel that is fainter looks thinner
    const bool isThin = radius <= kThinnest && !alwaysOutline && target.depth != 8 &&
                        std::ranges::all_of(pointRadii, [](float each) { return each <= kThinnest; });
    PreparePoints();
    rasterizer.Begin();
    for (size_t i = 0; i < path.size(); ++i) {
        const uint8_t kind = path[i].kind;
        i += kind & kCubic ? 2 : kind & kQuadratic ? 1 : 0;  // a quadratic piece is drawn straight
        if (i >= path.size()) break;
        const Vertex vertex = {path[i].place,
                               pointRadii.empty() ? radius : pointRadii[std::min(i, pointRadii.size() - 1)]};
        if (!(kind & (kLine | kQuadratic | kCubic))) DrawSubpath(false, isThin);
        kind& kCubic && !vertices.empty() ? EmitCubic(path[i - 2].place, path[i - 1].place, vertex) : AddVertex(vertex);
        if (path[i].kind & kClose && vertices.size() > 2 && pointRadii.empty()) DrawSubpath(true, isThin);
    }
    DrawSubpath(false, isThin);
    rasterizer.End();
    path.clear();
}

void TVLStrokeContext::AddVertex(const Vertex& vertex) {
    if (vertices.empty() || vertices.back().place != vertex.place) vertices.push_back(vertex);
}

void TVLStrokeContext::EmitCubic(Point p1, Point p2, const Vertex& end) {
    const Vertex start = vertices.back();
    const Point p0 = start.place, p3 = end.place;
    const int steps = BezierStepCount(p0, p1, p2, p3);
    for (int i = 1; i <= steps; ++i) {
        const float t = float(i) / float(steps), s = 1 - t;
        const float a = s * s * s, b = 3 * s * s * t, c = 3 * s * t * t, d = t * t * t;
        AddVertex({{a * p0.x + b * p1.x + c * p2.x + d * p3.x, a * p0.y + b * p1.y + c * p2.y + d * p3.y},
                   std::lerp(start.radius, end.radius, t)});
    }
}

void TVLStrokeContext::DrawSubpath(bool isClosed, bool isThin) {
    if (isClosed && vertices.front().place == vertices.back().place) vertices.pop_back();
    if (vertices.size() > 1) isThin ? StrokeHairline(isClosed) : Outline(isClosed);
    vertices.clear();
}

void TVLStrokeContext::StrokeHairline(bool isClosed) {
    if (!(radius > 0)) return;
    lines.SetOpacity(uint32_t(ToInt(float(opacity) * radius * 2)));
    for (size_t i = 1; i < vertices.size() + isClosed; ++i) {
        const Point from = vertices[i - 1].place, to = vertices[i % vertices.size()].place;
        lines.DrawSmoothLine(from.x, from.y, to.x, to.y);
    }
}

void TVLStrokeContext::Outline(bool isClosed) {
    constexpr float kRoundJoins = 2;  // thinner strokes look the same without
    outliner.joinStyle = joinStyle == Join::Round && radius <= kRoundJoins ? Join::Bevel : joinStyle;
    outliner.capStyle = capStyle;

    const size_t count = vertices.size();
    const auto at = [&](size_t i) { return vertices[i % count]; };
    const size_t segments = isClosed ? count : count - 1;
    for (size_t i = 0; i < segments; ++i) {
        outliner.AddTaperedSegment(at(i).place, at(i + 1).place, at(i).radius, at(i + 1).radius);
        outliner.halfWidth = at(i + 1).radius;
        if (isClosed || i + 1 < segments) outliner.AddJoin(at(i).place, at(i + 1).place, at(i + 2).place);
    }
    if (isClosed) return;
    outliner.EndCap(at(count - 2).place, at(count - 1).place);
    outliner.halfWidth = at(0).radius;
    outliner.StartCap(at(0).place, at(1).place);
}
