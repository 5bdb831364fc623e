#include "macshim/quickdraw/shapes.h"

#include "macshim/quickdraw/copy_bits.h"
#include "macshim/quickdraw/highlighting.h"
#include "macshim/quickdraw/lines.h"
#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/picture_recording.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/ports.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/regions.h"
#include "macshim/quickdraw/wide_outlines.h"
#include "macshim/toolbox_globals.h"
#include "macshim/utilities/trap_patches.h"
#include "platform/gdi/visible_regions.h"

namespace {

HostRegion Minus(HostRegion a, const HostRegion& b) {
    host::CombineRgn(a.get(), a.get(), b.get(), host::RGN_DIFF);
    return a;
}

// Readies the context for a verb: its raster operation and its brush.
host::HBRUSH Prepare(GrafVerb verb) {
    const bool byPen = verb == kFrame || verb == kPaint;
    host::SetROP2(current.dc, verb == kInvert ? host::R2_NOT
                              : byPen         ? Rop2ForMode(current.port->pnMode)
                                              : host::R2_COPYPEN);
    return verb == kInvert ? nullptr : verb == kFrame ? RealizeBrushForLines() : RealizeBrush(PatternForVerb(verb));
}

bool MixesPixels(GrafVerb verb) {
    return (verb == kFrame || verb == kPaint) && IsMixingMode(current.port->pnMode);
}

void Fill(GrafVerb verb, const HostRegion& area) {
    const host::HBRUSH brush = Prepare(verb);
    if (MixesPixels(verb)) return MixBrushIntoPort(area.get(), brush, current.port->pnMode);
    if (verb == kInvert) {
        host::InvertRgn(current.dc, area.get());
    } else {
        host::FillRgn(current.dc, area.get(), brush);
    }
}

// A drawing call whose colours are to be those of a selection instead.
bool IsHighlighting(GrafVerb verb) {
    return (verb == kPaint || verb == kInvert) && !(*toolboxGlobals.HiliteMode & 0x80);
}

Point FramePen() {
    return current.record->hairline ? Point{1, 1} : DevicePenSize();
}

void FillRectangle(GrafVerb verb, const Rect& local) {
    const host::RECT r = MapRectToDevice(ToRECT(local));
    if (IsHighlighting(verb) && HiliteRect(r)) return;
    if (MixesPixels(verb)) return Fill(verb, HostRegion(host::CreateRectRgnIndirect(&r)));
    Prepare(verb);
    FillDeviceRect(r);
}

// Four strips that do not overlap: inverting frames keep their corners.
void FrameRectangle(const Rect& local) {
    const host::RECT r = MapRectToDevice(ToRECT(local));
    const Point pen = FramePen();
    if (!pen.h || !pen.v) return;
    if (MixesPixels(kFrame)) {
        const HostRegion hole(host::CreateRectRgn(r.left + pen.h, r.top + pen.v, r.right - pen.h, r.bottom - pen.v));
        return Fill(kFrame, Minus(HostRegion(host::CreateRectRgnIndirect(&r)), hole));
    }
    Prepare(kFrame);
    const host::RECT strips[] = {{r.left, r.top, r.right, std::min(r.top + pen.v, r.bottom)},
                                 {r.left, r.top + pen.v, std::min(r.left + pen.h, r.right), r.bottom - pen.v},
                                 {r.left, std::max(r.bottom - pen.v, r.top + pen.v), r.right, r.bottom},
                                 {std::max(r.right - pen.h, r.left + pen.h), r.top + pen.v, r.right, r.bottom - pen.v}};
    const bool highlights = !(*toolboxGlobals.HiliteMode & 0x80);
    for (const host::RECT& strip : strips) {
        if (strip.left >= strip.right || strip.top >= strip.bottom) continue;
        if (!highlights || !HiliteRect(strip)) FillDeviceRect(strip);
    }
}

// ---- Round shapes --------------------------------------------------------------------------------------------------

HostRegion RoundRegion(const host::RECT& r, Point oval) {
    return HostRegion(host::CreateRoundRectRgn(r.left, r.top, r.right, r.bottom, oval.h, oval.v));
}

// The band along the inside of the edge that the pen covers.
HostRegion RoundFrame(const host::RECT& r, Point oval) {
    const Point pen = FramePen();
    HostRegion outer = RoundRegion(r, oval);
    const host::RECT hole = {r.left + pen.h, r.top + pen.v, r.right - pen.h, r.bottom - pen.v};
    if (hole.left >= hole.right || hole.top >= hole.bottom) return outer;
    if (pen == Point{1, 1}) {
        // All pixels with a neighbour outside: the thinnest line without gaps.
        HostRegion inside = RoundRegion(r, oval);
        for (const host::POINT step : {host::POINT{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
            const HostRegion moved =
                RoundRegion({r.left + step.x, r.top + step.y, r.right + step.x, r.bottom + step.y}, oval);
            host::CombineRgn(inside.get(), inside.get(), moved.get(), host::RGN_AND);
        }
        return Minus(std::move(outer), inside);
    }
    const Point smaller = {int16_t(std::max(oval.v - 2 * pen.v, 1)), int16_t(std::max(oval.h - 2 * pen.h, 1))};
    return Minus(std::move(outer), RoundRegion(hole, smaller));
}

// What can be seen of the shape between two rays out of the middle. Angles are those of a circle that is stretched with
// the rectangle.
HostRegion Sector(const HostRegion& shape, const host::RECT& r, int start, int sweep) {
    if (sweep < 0) start += sweep, sweep = -sweep;
    const double width = r.right - r.left, height = r.bottom - r.top, radians = 3.14159265358979 / 180;
    const double fromX = std::sin(start * radians), fromY = -std::cos(start * radians);
    const double toX = std::sin((start + sweep) * radians), toY = -std::cos((start + sweep) * radians);
    const auto inside = [&](int x, int y) {
        const double h = (2 * (x - r.left) + 1 - width) / width, v = (2 * (y - r.top) + 1 - height) / height;
        const bool afterStart = fromX * v - fromY * h >= 0, beforeEnd = h * toY - v * toX > 0;
        return sweep <= 180 ? afterStart && beforeEnd : afterStart || beforeEnd;
    };

    host::RECT clip;
    host::GetClipBox(current.dc, &clip);
    const HostRegion visible(host::CreateRectRgnIndirect(&clip));
    host::CombineRgn(visible.get(), visible.get(), shape.get(), host::RGN_AND);
    std::vector<host::RECT> kept;
    for (const host::RECT& box : RectsOfRegion(visible.get())) {
        for (int y = box.top; y < box.bottom; ++y) {
            for (int x = box.left; x < box.right; ++x) {
                if (!inside(x, y)) continue;
                const int first = x;
                while (x < box.right && inside(x, y)) ++x;
                kept.push_back({first, y, x, y + 1});
            }
        }
    }
    return HostRegion(RegionOfRects(kept));
}

// ---- One procedure for each shape ----------------------------------------------------------------------------------

Point OvalIn(const Rect& r, int16_t width, int16_t height) {
    const int most = Width(r), highest = Height(r);
    return {int16_t(height < 1 || height > highest ? highest : height),
            int16_t(width < 1 || width > most ? most : width)};
}

void DrawRect(GrafVerb verb, const Rect& r) {
    const GrafPtr port = current.port;
    if (port->grafProcs && port->grafProcs->rectProc && port->grafProcs->rectProc != StdRect) {
        return port->grafProcs->rectProc(verb, &r);
    }
    if (EmptyRect(&r)) return;
    if (verb == kFrame && port->rgnSave) {
        const host::RECT box = ToRECT(r);
        XorIntoRecordedRgn(host::CreateRectRgnIndirect(&box));
    } else if (verb == kFrame && port->polySave) {
        MoveTo(r.left, r.top), LineTo(r.right, r.top), LineTo(r.right, r.bottom);
        LineTo(r.left, r.bottom), LineTo(r.left, r.top);
    }
    if (CanDraw()) verb == kFrame ? FrameRectangle(r) : FillRectangle(verb, r);
    picture::RecordRect(picture::kRect, verb, r);
}

void DrawOval(GrafVerb verb, const Rect& r) {
    const GrafPtr port = current.port;
    if (port->grafProcs && port->grafProcs->ovalProc && port->grafProcs->ovalProc != StdOval) {
        return port->grafProcs->ovalProc(verb, &r);
    }
    if (EmptyRect(&r)) return;
    if (verb == kFrame && port->rgnSave) {
        const host::RECT box = ToRECT(r);
        XorIntoRecordedRgn(host::CreateEllipticRgnIndirect(&box));
    }
    if (CanDraw()) {
        const host::RECT device = MapRectToDevice(ToRECT(r));
        const Point oval = {int16_t(device.bottom - device.top), int16_t(device.right - device.left)};
        Fill(verb, verb == kFrame ? RoundFrame(device, oval) : RoundRegion(device, oval));
    }
    picture::RecordRect(picture::kOval, verb, r);
}

void DrawRoundRect(GrafVerb verb, const Rect& r, int16_t ovalWidth, int16_t ovalHeight) {
    const GrafPtr port = current.port;
    if (port->grafProcs && port->grafProcs->rRectProc && port->grafProcs->rRectProc != StdRRect) {
        return port->grafProcs->rRectProc(verb, &r, ovalWidth, ovalHeight);
    }
    if (EmptyRect(&r)) return;
    const Point oval = OvalIn(r, ovalWidth, ovalHeight);
    if (verb == kFrame && port->rgnSave) {
        XorIntoRecordedRgn(host::CreateRoundRectRgn(r.left, r.top, r.right, r.bottom, oval.h, oval.v));
    }
    const bool marksButton = verb == kFrame && windowHooks.isDefaultButton && windowHooks.isDefaultButton(port, &r);
    if (CanDraw() && !marksButton) {
        const host::RECT device = MapRectToDevice(ToRECT(r));
        const Point deviceOval = current.record->mapping.scaled ? MapSizeToDevice(oval) : oval;
        Fill(verb, verb == kFrame ? RoundFrame(device, deviceOval) : RoundRegion(device, deviceOval));
    }
    picture::RecordRoundRect(verb, r, oval);
}

void DrawArc(GrafVerb verb, const Rect& r, int16_t startAngle, int16_t arcAngle) {
    const GrafPtr port = current.port;
    if (port->grafProcs && port->grafProcs->arcProc && port->grafProcs->arcProc != StdArc) {
        return port->grafProcs->arcProc(verb, &r, startAngle, arcAngle);
    }
    if (EmptyRect(&r) || arcAngle == 0) return;
    if (CanDraw()) {
        const host::RECT device = MapRectToDevice(ToRECT(r));
        const Point oval = {int16_t(device.bottom - device.top), int16_t(device.right - device.left)};
        HostRegion shape = verb == kFrame ? RoundFrame(device, oval) : RoundRegion(device, oval);
        if (std::abs(arcAngle) < 360) shape = Sector(shape, device, startAngle, arcAngle);
        Fill(verb, shape);
    }
    picture::RecordArc(verb, r, startAngle, arcAngle);
}

std::vector<Point> DevicePoints(const Polygon& poly) {
    std::vector<Point> points;
    for (int i = 0; i < PointCount(poly); ++i) points.push_back(MapPointToDevice(poly.polyPoints[i]));
    return points;
}

std::vector<host::POINT> HostPoints(const std::vector<Point>& points) {
    std::vector<host::POINT> corners;
    for (const Point pt : points) corners.push_back({pt.h, pt.v});
    return corners;
}

void FrameOutline(const std::vector<Point>& points) {
    const Point pen = FramePen();
    if (!pen.h || !pen.v) return;
    Prepare(kFrame);
    if (pen != Point{1, 1} || MixesPixels(kFrame)) return FillSweptOutline(points, pen);
    const std::vector<host::POINT> corners = HostPoints(points);
    host::SetBkMode(current.dc, BkModeForMode(current.port->pnMode));
    RealizePen();
    host::Polyline(current.dc, corners.data(), int(corners.size()));
}

void DrawPoly(GrafVerb verb, PolyHandle poly) {
    const GrafPtr port = current.port;
    if (port->grafProcs && port->grafProcs->polyProc && port->grafProcs->polyProc != StdPoly) {
        return port->grafProcs->polyProc(verb, poly);
    }
    if (!HasRecord(poly) || PointCount(**poly) == 0) return;
    if (verb == kFrame && port->polySave && port->polySave != poly) {
        // A framed polygon joins the outline being recorded.
        const std::vector<Point> points(&(*poly)->polyPoints[0], &(*poly)->polyPoints[0] + PointCount(**poly));
        MoveTo(points[0].h, points[0].v);
        for (size_t i = 1; i < points.size(); ++i) LineTo(points[i].h, points[i].v);
    }
    if (CanDraw()) {
        const std::vector<Point> points = DevicePoints(**poly);
        if (verb == kFrame) {
            FrameOutline(points);
        } else {
            Fill(verb, HostRegion(host::CreateVisiblePolygonRgn(current.dc, HostPoints(points), host::ALTERNATE)));
        }
    }
    picture::RecordPolygon(verb, poly);
}

void DrawRgn(GrafVerb verb, RgnHandle region) {
    const GrafPtr port = current.port;
    if (port->grafProcs && port->grafProcs->rgnProc && port->grafProcs->rgnProc != StdRgn) {
        return port->grafProcs->rgnProc(verb, region);
    }
    if (!HasRecord(region) || !CanDraw()) return;
    const Rect box = (*region)->rgnBBox;
    if (EmptyRect(&box)) return;
    if (FormOf(region) == RegionForm::Rectangle && verb == kFrame) return FrameRectangle(box);

    const RgnHandle device = NewRgn();
    CopyRgn(region, device);
    MapRgnToDevice(device);
    const HostRegion shape(HostRegionOf(device));
    DisposeRgn(device);
    if (verb != kFrame) return Fill(verb, shape);
    const Point pen = FramePen();
    host::FrameRgn(current.dc, shape.get(), Prepare(kFrame), pen.h, pen.v);
}

// Fills with a pixel pattern that is the port's own only for this call.
template <typename Draw>
void WithPixelPattern(PixPatHandle pattern, Draw&& draw) {
    const PixPatHandle before = current.port->fillPixPat;
    SetFillPixPat(pattern);
    draw();
    SetFillPixPat(before);
}

}  // namespace

void FillDeviceRect(const host::RECT& r) {
    SelectGdiObject(current.dc, host::GetStockObject(host::NULL_PEN));
    const int dot = IsPrinter(current.dc) ? printingState.drawingDot : 0;
    host::Rectangle(current.dc, r.left, r.top, std::max(r.right, r.left + dot) + 1,
                    std::max(r.bottom, r.top + dot) + 1);
}

// ---- The published calls -------------------------------------------------------------------------------------------

void FrameRect(const Rect* r) {
    DrawRect(kFrame, *r), MarkDrawn();
}
void PaintRect(const Rect* r) {
    DrawRect(kPaint, *r), MarkDrawn();
}
static ReplaceableCall eraseRect(
    0xA8A3, +[](const Rect* r) { DrawRect(kErase, *r); });
void EraseRect(const Rect* r) {
    eraseRect(r);
}
void InvertRect(const Rect* r) {
    DrawRect(kInvert, *r), MarkDrawn();
}
void FillRect(const Rect* r, const Pattern* pattern) {
    SetFillPat(pattern), DrawRect(kFill, *r);
}
void FillCRect(const Rect* r, PixPatHandle pattern) {
    WithPixelPattern(pattern, [&] { DrawRect(kFill, *r); });
}

void FrameOval(const Rect* r) {
    DrawOval(kFrame, *r), MarkDrawn();
}
void PaintOval(const Rect* r) {
    DrawOval(kPaint, *r), MarkDrawn();
}
void EraseOval(const Rect* r) {
    DrawOval(kErase, *r);
}
void InvertOval(const Rect* r) {
    DrawOval(kInvert, *r), MarkDrawn();
}
void FillOval(const Rect* r, const Pattern* pattern) {
    SetFillPat(pattern), DrawOval(kFill, *r);
}
void FillCOval(const Rect* r, PixPatHandle pattern) {
    WithPixelPattern(pattern, [&] { DrawOval(kFill, *r); });
}

void FrameRoundRect(const Rect* r, int16_t ovalWidth, int16_t ovalHeight) {
    DrawRoundRect(kFrame, *r, ovalWidth, ovalHeight), MarkDrawn();
}
void PaintRoundRect(const Rect* r, int16_t ovalWidth, int16_t ovalHeight) {
    DrawRoundRect(kPaint, *r, ovalWidth, ovalHeight), MarkDrawn();
}
void EraseRoundRect(const Rect* r, int16_t ovalWidth, int16_t ovalHeight) {
    DrawRoundRect(kErase, *r, ovalWidth, ovalHeight);
}
void InvertRoundRect(const Rect* r, int16_t ovalWidth, int16_t ovalHeight) {
    DrawRoundRect(kInvert, *r, ovalWidth, ovalHeight), MarkDrawn();
}
void FillRoundRect(const Rect* r, int16_t ovalWidth, int16_t ovalHeight, const Pattern* pattern) {
    SetFillPat(pattern), DrawRoundRect(kFill, *r, ovalWidth, ovalHeight);
}
void FillCRoundRect(const Rect* r, int16_t ovalWidth, int16_t ovalHeight, PixPatHandle pattern) {
    WithPixelPattern(pattern, [&] { DrawRoundRect(kFill, *r, ovalWidth, ovalHeight); });
}

void FrameArc(const Rect* r, int16_t startAngle, int16_t arcAngle) {
    DrawArc(kFrame, *r, startAngle, arcAngle), MarkDrawn();
}
void PaintArc(const Rect* r, int16_t startAngle, int16_t arcAngle) {
    DrawArc(kPaint, *r, startAngle, arcAngle), MarkDrawn();
}
void EraseArc(const Rect* r, int16_t startAngle, int16_t arcAngle) {
    DrawArc(kErase, *r, startAngle, arcAngle);
}
void InvertArc(const Rect* r, int16_t startAngle, int16_t arcAngle) {
    DrawArc(kInvert, *r, startAngle, arcAngle), MarkDrawn();
}
void FillArc(const Rect* r, int16_t startAngle, int16_t arcAngle, const Pattern* pattern) {
    SetFillPat(pattern), DrawArc(kFill, *r, startAngle, arcAngle);
}
void FillCArc(const Rect* r, int16_t startAngle, int16_t arcAngle, PixPatHandle pattern) {
    WithPixelPattern(pattern, [&] { DrawArc(kFill, *r, startAngle, arcAngle); });
}

PolyHandle OpenPoly() {
    HidePen();
    return current.port->polySave = NewRecord<Polygon>();
}
void ClosePoly() {
    ShowPen();
    current.port->polySave = nullptr;
}
void KillPoly(PolyHandle poly) {
    DisposeHandle(AsHandle(poly));
}
void OffsetPoly(PolyHandle poly, int16_t dh, int16_t dv) {
    for (int i = 0; i < PointCount(**poly); ++i) AddPt({dv, dh}, &(*poly)->polyPoints[i]);
    OffsetRect(&(*poly)->polyBBox, dh, dv);
}
void FramePoly(PolyHandle poly) {
    DrawPoly(kFrame, poly), MarkDrawn();
}
void PaintPoly(PolyHandle poly) {
    DrawPoly(kPaint, poly), MarkDrawn();
}
void ErasePoly(PolyHandle poly) {
    DrawPoly(kErase, poly);
}
void InvertPoly(PolyHandle poly) {
    DrawPoly(kInvert, poly), MarkDrawn();
}
void FillPoly(PolyHandle poly, const Pattern* pattern) {
    SetFillPat(pattern), DrawPoly(kFill, poly);
}
void FillCPoly(PolyHandle poly, PixPatHandle pattern) {
    WithPixelPattern(pattern, [&] { DrawPoly(kFill, poly); });
}

int32_t MSH_PolyPolygon(host::HDC dc, const host::POINT* points, const int* counts, int polygons) {
    if (dc && dc != current.dc) return 0;
    Prepare(kPaint);
    SelectGdiObject(current.dc, host::GetStockObject(host::NULL_PEN));
    return host::PolyPolygon(current.dc, points, counts, polygons);
}

void FrameRgn(RgnHandle region) {
    DrawRgn(kFrame, region), MarkDrawn();
}
void PaintRgn(RgnHandle region) {
    DrawRgn(kPaint, region), MarkDrawn();
}
void EraseRgn(RgnHandle region) {
    DrawRgn(kErase, region);
}
void InvertRgn(RgnHandle region) {
    DrawRgn(kInvert, region), MarkDrawn();
}
void FillRgn(RgnHandle region, const Pattern* pattern) {
    SetFillPat(pattern), DrawRgn(kFill, region);
}
void FillCRgn(RgnHandle region, PixPatHandle pattern) {
    WithPixelPattern(pattern, [&] { DrawRgn(kFill, region); });
}

void StdRect(int16_t verb, const Rect* r) {
    const StandardProcedure scope(&QDProcs::rectProc);
    DrawRect(GrafVerb(verb), *r);
}
void StdOval(int16_t verb, const Rect* r) {
    const StandardProcedure scope(&QDProcs::ovalProc);
    DrawOval(GrafVerb(verb), *r);
}
void StdRRect(int16_t verb, const Rect* r, int16_t ovalWidth, int16_t ovalHeight) {
    const StandardProcedure scope(&QDProcs::rRectProc);
    DrawRoundRect(GrafVerb(verb), *r, ovalWidth, ovalHeight);
}
void StdArc(int16_t verb, const Rect* r, int16_t startAngle, int16_t arcAngle) {
    const StandardProcedure scope(&QDProcs::arcProc);
    DrawArc(GrafVerb(verb), *r, startAngle, arcAngle);
}
void StdPoly(int16_t verb, PolyHandle poly) {
    const StandardProcedure scope(&QDProcs::polyProc);
    DrawPoly(GrafVerb(verb), poly);
}
void StdRgn(int16_t verb, RgnHandle region) {
    const StandardProcedure scope(&QDProcs::rgnProc);
    DrawRgn(GrafVerb(verb), region);
}
