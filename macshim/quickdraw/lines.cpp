#include "macshim/quickdraw/lines.h"

#include "macshim/quickdraw/copy_bits.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/picture_recording.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/regions.h"
#include "macshim/quickdraw/shapes.h"
#include "macshim/quickdraw/wide_outlines.h"
#include "macshim/toolbox_globals.h"

namespace {

int16_t wideLineOption = 0;

void AddPolyPoint() {
    const PolyHandle poly = current.port->polySave;
    constexpr int kLongestPolygon = 32767;
    const int size = (*poly)->polySize, points = PointCount(**poly);
    if (size + 4 > kLongestPolygon || !SetHandleSize(AsHandle(poly), size + 4 + int(sizeof(Point)))) return;
    Polygon& polygon = **poly;
    const Point pt = current.port->pnLoc;
    polygon.polySize = int16_t(size + 4);
    polygon.polyPoints[points] = pt;
    Rect& box = polygon.polyBBox;
    box = points == 0 ? Rect{pt.v, pt.h, pt.v, pt.h}
                      : Rect{std::min(box.top, pt.v), std::min(box.left, pt.h), std::max(box.bottom, pt.v),
                             std::max(box.right, pt.h)};
}

// Every move of the pen. A move without a line starts a new part of an outline being recorded.
void PenMoved(Point pt, bool start) {
    const GrafPtr port = current.port;
    const bool same = pt == port->pnLoc;
    port->pnLoc = pt;
    current.record->devicePen = MapPointToDevice(pt);
    if (!port->polySave) return;
    const int points = PointCount(**port->polySave);
    if (start && port->rgnSave) {
        if (points) StartRecordedOutline(points);
        AddPolyPoint();
    } else if (!same || points == 0) {
        AddPolyPoint();
    }
}

void DrawSegment(Point from, Point to) {
    const Point pen = DevicePenSize();
    const bool diagonal = from.h != to.h && from.v != to.v, thick = pen.h > 1 || pen.v > 1;
    const bool hairline = current.record->hairline;
    host::SetROP2(current.dc, Rop2ForMode(current.port->pnMode));
    const bool mixes = IsMixingMode(current.port->pnMode);
    if (mixes || (!hairline && (diagonal || wideLineOption) && (thick || PenPatIsPatterned()))) {
        return FillSweptOutline({from, to}, hairline ? Point{1, 1} : pen);
    }
    if (!diagonal) {
        RealizeBrushForLines();
        const Point size = hairline ? Point{1, 1} : pen;
        return FillDeviceRect({std::min(from.h, to.h), std::min(from.v, to.v), std::max(from.h, to.h) + size.h,
                               std::max(from.v, to.v) + size.v});
    }
    // The host leaves out the end: one pixel further draws it.
    host::SetBkMode(current.dc, BkModeForMode(current.port->pnMode));
    RealizePen();
    host::MoveToEx(current.dc, from.h, from.v);
    host::LineTo(current.dc, to.h, to.v);
    host::LineTo(current.dc, to.h + (to.h < from.h ? -1 : 1), to.v);
}

void LineToPoint(Point pt) {
    const GrafPtr port = current.port;
    if (port->grafProcs && port->grafProcs->lineProc && port->grafProcs->lineProc != StdLine) {
        return port->grafProcs->lineProc(pt);
    }
    const Point before = port->pnLoc, deviceBefore = current.record->devicePen;
    PenMoved(pt, false);
    if (port->picSave && !port->polySave && !port->rgnSave) picture::RecordLine(before, pt);
    if (CanDraw() && port->pnSize.h && port->pnSize.v) DrawSegment(deviceBefore, current.record->devicePen);
}

}  // namespace

bool CanDraw() {
    const PortRecord* record = current.record;
    return record && current.port->pnVis >= 0 && record->visible && !record->clipEmpty &&
           !ModeNeedsPixelEngine(current.port->pnMode);
}

void MarkDrawn() {
    *toolboxGlobals.HiliteMode |= 0x80;
}
void SetWideLineOption(int16_t value) {
    wideLineOption = value;
}

// ---- The pen -------------------------------------------------------------------------------------------------------

void PenSize(int16_t width, int16_t height) {
    if (!current.port) return;
    current.port->pnSize = {height, width};
    if (!width || !height) current.record->lineWidthSet = false, current.record->lineWidth = 0x10000;
}

void PenMode(int16_t mode) {
    if (current.port) current.port->pnMode = mode >= 40 && mode < 64 ? int16_t(mode - 8) : mode;
}

void PenNormal() {
    PenSize(1, 1), PenMode(patCopy);
    PenPat(&kBlackPattern);
}

void HidePen() {
    --current.port->pnVis;
}
void ShowPen() {
    ++current.port->pnVis;
}
void GetPen(Point* pt) {
    *pt = current.port->pnLoc;
}

void GetPenState(PenState* state) {
    const GrafPtr port = current.port;
    *state = {.pnLoc = port->pnLoc, .pnSize = port->pnSize, .pnMode = port->pnMode, .pnPat = port->pnPat};
    if (!IsColorPort(port) || !HasRecord(port->pnPixPat)) return;
    if ((*port->pnPixPat)->patType == 0) {
        state->pnPat = (*port->pnPixPat)->pat1Data;
    } else {
        state->pnMode |= int16_t(0x8000);
        state->pixelPattern = port->pnPixPat;
    }
}

void SetPenState(const PenState* state) {
    current.port->pnLoc = state->pnLoc;
    current.record->devicePen = MapPointToDevice(state->pnLoc);
    PenSize(state->pnSize.h, state->pnSize.v);
    current.port->pnMode = state->pnMode & 0x7FFF;
    if (state->pnMode < 0) {
        PenPixPat(state->pixelPattern);
    } else {
        PenPat(&state->pnPat);
    }
}

// ---- Moves and lines -----------------------------------------------------------------------------------------------

void MoveTo(int16_t h, int16_t v) {
    PenMoved({v, h}, true);
}
void Move(int16_t dh, int16_t dv) {
    MoveTo(int16_t(current.port->pnLoc.h + dh), int16_t(current.port->pnLoc.v + dv));
}

void LineTo(int16_t h, int16_t v) {
    LineToPoint({v, h});
    MarkDrawn();
}

void Line(int16_t dh, int16_t dv) {
    LineTo(int16_t(current.port->pnLoc.h + dh), int16_t(current.port->pnLoc.v + dv));
}

void StdLine(Point newPt) {
    const StandardProcedure scope(&QDProcs::lineProc);
    LineToPoint(newPt);
}

void MSH_MoveFixedAmount(int32_t on, Fixed dh, Fixed dv) {
    const Point before = current.record->devicePen, pt = current.port->pnLoc;
    const auto whole = [](Fixed length) { return int(std::lround(length / 65536.0)); };
    PenMoved(on ? Point{int16_t(pt.v + whole(dv)), int16_t(pt.h + whole(dh))} : Point{}, true);
    if (!current.record->mapping.IsNeeded()) return;
    const Point start = on ? before : Point{};
    current.record->devicePen = {int16_t(start.v + ScaleRoundV(dv)), int16_t(start.h + ScaleRoundH(dh))};
}

void MSH_UseRectForLine(int32_t) {}  // straight lines are filled rectangles either way
