#include "platform/gdi/context.h"
#include "platform/gdi/scan.h"

namespace host {
namespace {

// A shape on its way to the surface: scanned in the surface's coordinates, then painted with brush or pen.
class Drawing {
  public:
    explicit Drawing(HDC dc) : dc(dc), canvas(dc ? dc->Target() : nullptr) {}
    explicit operator bool() const { return canvas; }

    POINT On(int x, int y) const { return {x + canvas->offset.x, y + canvas->offset.y}; }
    Box On(int left, int top, int right, int bottom) const {
        if (left > right) std::swap(left, right);
        if (top > bottom) std::swap(top, bottom);
        return {left + canvas->offset.x, top + canvas->offset.y, right + canvas->offset.x, bottom + canvas->offset.y};
    }
    std::vector<POINT> On(const POINT* points, int count) const {
        std::vector<POINT> moved(points, points + std::max(count, 0));
        for (POINT& point : moved) point = On(point.x, point.y);
        return moved;
    }
    Box Limits() const { return canvas->area->Bounds(); }
    const Pen& pen() const { return *dc->state.pen; }
    bool HasPen() const { return pen().style != PS_NULL; }

    void Fill(std::span<const Box> boxes) { Fill(boxes, *dc->state.brush); }
    void Fill(std::span<const Box> boxes, Brush& brush) { Fill(boxes, brush, BinaryOperation()); }
    void Fill(std::span<const Box> boxes, Brush& brush, const RasterOperation& operation) {
        if (!brush.hollow) PaintBoxes(*canvas, boxes, PaintOf(*dc, *canvas, brush), operation);
    }
    void Invert(std::span<const Box> boxes) {
        PaintBoxes(*canvas, boxes, Paint{}, RasterOperation(TruthTable(DSTINVERT)));
    }
    void Stroke(std::span<const Box> boxes) {
        PaintBoxes(*canvas, boxes, Paint{.colour = pen().colour}, BinaryOperation());
    }

    // A line through all points. No pixel is hit twice.
    void Stroke(std::span<const POINT> points);

  private:
    RasterOperation BinaryOperation() const { return RasterOperation(TruthTableOfBinary(dc->state.binaryOperation)); }
    void StrokeDashed(std::span<const Box> boxes);

    HDC dc;
    const Canvas* canvas;
};

void Drawing::Stroke(std::span<const POINT> points) {
    if (!HasPen()) return;
    Boxes boxes;
    for (size_t i = 1; i < points.size(); ++i) {
        if (pen().width > 1) {
            ScanWideLine(points[i - 1], points[i], pen().width, Limits(), boxes);
        } else {
            ScanLine(points[i - 1], points[i], Limits(), boxes);
        }
    }
    if (pen().width > 1 || points.size() > 2) {
        const Area once(boxes);
        return pen().style == PS_SOLID ? Stroke(once.Boxes()) : StrokeDashed(once.Boxes());
    }
    return pen().style == PS_SOLID ? Stroke(std::span<const Box>(boxes)) : StrokeDashed(boxes);
}

// Dashes lie at fixed places of the surface, so that lines which meet or are drawn again agree.
void Drawing::StrokeDashed(std::span<const Box> boxes) {
    const int on = pen().style == PS_DOT ? 3 : 18, period = pen().style == PS_DOT ? 6 : 24;
    Boxes dashes, gaps;
    for (const Box& box : boxes) {
        for (int y = box.y1; y < box.y2; ++y) {
            for (int x = box.x1; x < box.x2; ++x) {
                const int place = ((x + y) % period + period) % period;
                (place < on ? dashes : gaps).push_back({x, y, x + 1, y + 1});
            }
        }
    }
    Stroke(std::span<const Box>(dashes));
    if (dc->state.backMode == OPAQUE) {
        PaintBoxes(*canvas, gaps, Paint{.colour = dc->state.backColour}, BinaryOperation());
    }
}

}  // namespace

// ---- Lines ---------------------------------------------------------------------------------------------------------

BOOL LineTo(HDC dc, int x, int y) {
    if (!dc) return 0;
    const POINT from = std::exchange(dc->state.position, {x, y});
    if (Drawing drawing(dc); drawing) {
        const POINT ends[] = {drawing.On(from.x, from.y), drawing.On(x, y)};
        drawing.Stroke(std::span<const POINT>(ends));
    }
    return 1;
}

BOOL Polyline(HDC dc, const POINT* points, int count) {
    if (!dc || !points || count < 2) return 0;
    if (Drawing drawing(dc); drawing) drawing.Stroke(std::span<const POINT>(drawing.On(points, count)));
    return 1;
}

BOOL Arc(HDC dc, int left, int top, int right, int bottom, int startX, int startY, int endX, int endY) {
    if (!dc) return 0;
    Drawing drawing(dc);
    if (!drawing || !drawing.HasPen()) return 1;
    Boxes boxes;
    ScanArc(drawing.On(left, top, right, bottom), drawing.pen().width, drawing.On(startX, startY),
            drawing.On(endX, endY), boxes);
    drawing.Stroke(std::span<const Box>(boxes));
    return 1;
}

// ---- Shapes --------------------------------------------------------------------------------------------------------

BOOL Rectangle(HDC dc, int left, int top, int right, int bottom) {
    if (!dc) return 0;
    Drawing drawing(dc);
    if (!drawing) return 1;
    Box box = drawing.On(left, top, right, bottom);
    --box.x2, --box.y2;
    if (IsEmpty(box)) return 1;
    drawing.Fill({&box, 1});
    const POINT corners[] = {{box.x1, box.y1}, {box.x2, box.y1}, {box.x2, box.y2}, {box.x1, box.y2}, {box.x1, box.y1}};
    drawing.Stroke(std::span<const POINT>(corners));
    return 1;
}

BOOL RoundRect(HDC dc, int left, int top, int right, int bottom, int width, int height) {
    if (!dc) return 0;
    Drawing drawing(dc);
    if (!drawing) return 1;
    Boxes boxes;
    ScanRoundRect(drawing.On(left, top, right, bottom), width, height, boxes);
    drawing.Fill(boxes);
    if (drawing.HasPen()) {
        // The rim is what a step of the pen's width in any direction leaves.
        const Area shape(boxes);
        Area inside = shape;
        const int step = drawing.pen().width;
        for (const POINT side : {POINT{step, 0}, {-step, 0}, {0, step}, {0, -step}}) {
            inside &= Area(shape).Move(side.x, side.y);
        }
        Area rim = shape;
        rim -= inside;
        drawing.Stroke(rim.Boxes());
    }
    return 1;
}

BOOL Ellipse(HDC dc, int left, int top, int right, int bottom) {
    return RoundRect(dc, left, top, right, bottom, std::abs(right - left), std::abs(bottom - top));
}

BOOL Polygon(HDC dc, const POINT* points, int count) {
    return PolyPolygon(dc, points, &count, 1);
}

BOOL PolyPolygon(HDC dc, const POINT* points, const int* counts, int polygons) {
    if (!dc || !points || !counts || polygons < 1) return 0;
    Drawing drawing(dc);
    if (!drawing) return 1;
    const std::span<const int> sizes(counts, size_t(polygons));
    int all = 0;
    for (const int count : sizes) all += std::max(count, 0);
    const std::vector<POINT> placed = drawing.On(points, all);
    Boxes boxes;
    ScanPolygons(placed.data(), sizes, dc->state.fillMode == WINDING, drawing.Limits(), boxes);
    drawing.Fill(boxes);
    if (!drawing.HasPen()) return 1;
    auto first = placed.begin();
    for (const int count : sizes) {
        if (count < 1) continue;
        std::vector<POINT> outline(first, first + count);
        outline.push_back(*first);
        drawing.Stroke(std::span<const POINT>(outline));
        first += count;
    }
    return 1;
}

// ---- Rectangles and regions ----------------------------------------------------------------------------------------

int FillRect(HDC dc, const RECT* rect, HBRUSH handle) {
    Brush* brush = ObjectBehind<Brush>(handle);
    if (!dc || !rect || !brush) return 0;
    if (Drawing drawing(dc); drawing) {
        const POINT first = drawing.On(rect->left, rect->top), last = drawing.On(rect->right, rect->bottom);
        const Box box = {first.x, first.y, last.x, last.y};
        if (!IsEmpty(box)) drawing.Fill({&box, 1}, *brush, RasterOperation(kCopyBrush));
    }
    return 1;
}

namespace {

template <typename Draw>
BOOL DrawRegion(HDC dc, HRGN region, Draw&& draw) {
    if (!dc || !region) return 0;
    if (Drawing drawing(dc); drawing) {
        const POINT offset = drawing.On(0, 0);
        draw(drawing, Area(AreaOf(region)).Move(offset.x, offset.y));
    }
    return 1;
}

}  // namespace

BOOL FillRgn(HDC dc, HRGN region, HBRUSH handle) {
    Brush* brush = ObjectBehind<Brush>(handle);
    if (!brush) return 0;
    return DrawRegion(dc, region, [&](Drawing& drawing, const Area& area) { drawing.Fill(area.Boxes(), *brush); });
}

BOOL FrameRgn(HDC dc, HRGN region, HBRUSH handle, int width, int height) {
    Brush* brush = ObjectBehind<Brush>(handle);
    if (!brush) return 0;
    return DrawRegion(dc, region, [&](Drawing& drawing, const Area& area) {
        Area inside = area;
        for (const POINT side : {POINT{width, 0}, {-width, 0}, {0, height}, {0, -height}}) {
            inside &= Area(area).Move(side.x, side.y);
        }
        Area frame = area;
        frame -= inside;
        drawing.Fill(frame.Boxes(), *brush);
    });
}

BOOL PaintRgn(HDC dc, HRGN region) {
    return DrawRegion(dc, region, [](Drawing& drawing, const Area& area) { drawing.Fill(area.Boxes()); });
}

BOOL InvertRgn(HDC dc, HRGN region) {
    return DrawRegion(dc, region, [](Drawing& drawing, const Area& area) { drawing.Invert(area.Boxes()); });
}

}  // namespace host
