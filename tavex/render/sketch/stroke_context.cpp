#include "tavex/render/sketch/stroke_context.h"

#include <algorithm>
#include <cmath>

#include "tavex/render/spans/span_rows.h"

namespace {

// Pieces of a curve, by how far it bends away from a straight line.
int CurveSteps(TVLStrokeOutliner::Point p0, TVLStrokeOutliner::Point p1, TVLStrokeOutliner::Point p2,
               TVLStrokeOutliner::Point p3) {
    constexpr float kMost = 36;
    const float dx = p3.x - p0.x, dy = p3.y - p0.y;
    const float bend =
        std::max(std::abs(dx * (p1.y - p0.y) - dy * (p1.x - p0.x)), std::abs(dy * (p3.x - p2.x) - dx * (p3.y - p2.y)));
    return int(std::clamp(std::sqrt(std::sqrt(8 * bend)), 1.0f, kMost));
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
    lines.pixelCallback = callback ? PaintPixel : nullptr;
}

void TVLStrokeContext::PaintPixel(int x, int y, uint8_t coverage, void* data) {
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
    points.clear();
    rasterizer.Begin();
}

void TVLStrokeContext::MoveTo(float x, float y) {
    DrawSubpath(false);
    points = {{x, y}};
}

void TVLStrokeContext::LineTo(float x, float y) {
    if (points.empty() || points.back() != Point{x, y}) points.push_back({x, y});
}

void TVLStrokeContext::CurveTo(Point p1, Point p2, Point p3) {
    if (points.empty()) points.push_back(p1);
    const Point p0 = points.back();
    const int steps = CurveSteps(p0, p1, p2, p3);
    for (int i = 1; i <= steps; ++i) {
        const float t = float(i) / float(steps), s = 1 - t;
        const float a = s * s * s, b = 3 * s * s * t, c = 3 * s * t * t, d = t * t * t;
        LineTo(a * p0.x + b * p1.x + c * p2.x + d * p3.x, a * p0.y + b * p1.y + c * p2.y + d * p3.y);
    }
}

void TVLStrokeContext::ClosePath() {
    const Point start = points.empty() ? Point{} : points.front();
    DrawSubpath(true);
    points = {start};
}

void TVLStrokeContext::EndStroke() {
    DrawSubpath(false);
    points.clear();
    rasterizer.End();
}

void TVLStrokeContext::DrawSubpath(bool isClosed) {
    if (isClosed && points.size() > 2 && points.front() == points.back()) points.pop_back();
    if (points.size() < 2 || radius <= 0) return;
    constexpr float kThinnest = 0.5f;  // of outlines; a line of one pixel that is fainter looks thinner
    if (radius <= kThinnest && target.depth != 8) {
        DrawThin(isClosed && points.size() > 2);
    } else {
        Outline(isClosed && points.size() > 2);
    }
}

void TVLStrokeContext::DrawThin(bool isClosed) {
    lines.SetOpacity(uint32_t(float(opacity) * radius * 2));
    for (size_t i = 1; i < points.size(); ++i)
        lines.DrawSmoothLine(points[i - 1].x, points[i - 1].y, points[i].x, points[i].y);
    if (isClosed) lines.DrawSmoothLine(points.back().x, points.back().y, points.front().x, points.front().y);
}

void TVLStrokeContext::Outline(bool isClosed) {
    constexpr float kRoundJoins = 2;  // thinner strokes look the same without
    outliner.halfWidth = radius;
    outliner.joinStyle = joinStyle == Join::Round && radius <= kRoundJoins ? Join::Bevel : joinStyle;
    outliner.capStyle = capStyle;

    const size_t count = points.size();
    const auto at = [&](size_t i) { return points[i % count]; };
    const size_t segments = isClosed ? count : count - 1;
    for (size_t i = 0; i < segments; ++i) {
        outliner.AddSegment(at(i), at(i + 1));
        if (isClosed || i + 1 < segments) outliner.AddJoin(at(i), at(i + 1), at(i + 2));
    }
    if (isClosed) return;
    outliner.AddCap(points[1], points[0]);
    outliner.AddCap(points[count - 2], points[count - 1]);
}
