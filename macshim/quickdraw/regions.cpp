#include "macshim/quickdraw/regions.h"

#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/ports.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/shapes.h"
#include "macshim/session.h"

int16_t UpdateNestingDepth = 0;

namespace {

constexpr int16_t kWideOpen = 16383;

// Compared by identity: what winRgn holds when a region is no region of the host.
host::HRGN rectangleMarker, maskMarker;

// Where the parts of the outline being recorded begin, in points. One recording at a time.
std::vector<int> outlineStarts;

Rect BoxOf(host::HRGN shape) {
    host::RECT box;
    host::GetRgnBox(shape, &box);
    return ToRect(box);
}

void Combine(RgnHandle a, RgnHandle b, RgnHandle result, int operation) {
    const HostRegion first(HostRegionOf(a)), second(HostRegionOf(b));
    const host::HRGN shape = host::CreateRectRgn(0, 0, 0, 0);
    host::CombineRgn(shape, first.get(), second.get(), operation);
    SetHostRegion(result, shape);
    MSH_IsRectRgn(result);
}

host::HRGN RegionOfMask(const Region& region) {
    const auto* packed = reinterpret_cast<const host::BITMAPINFO*>(*region.maskBits);
    const host::BITMAPINFOHEADER& header = packed->bmiHeader;
    const int width = header.biWidth, height = std::abs(header.biHeight), rowBytes = (width + 31) / 32 * 4;
    const auto* rows = reinterpret_cast<const uint8_t*>(packed) + sizeof header + 2 * sizeof(host::RGBQUAD);
    std::vector<host::RECT> boxes;
    for (int y = 0; y < height; ++y) {
        const uint8_t* row = rows + (header.biHeight > 0 ? height - 1 - y : y) * rowBytes;
        const auto inside = [&](int x) { return x < width && !(row[x / 8] >> (7 - x % 8) & 1); };
        for (int x = 0; x < width; ++x) {
            if (!inside(x)) continue;
            const int start = x;
            while (inside(x)) ++x;
            boxes.push_back({start, y, x, y + 1});
        }
    }
    const host::HRGN shape = RegionOfRects(boxes);
    host::OffsetRgn(shape, region.rgnBBox.left, region.rgnBBox.top);
    return shape;
}

}  // namespace

host::HRGN RegionOfRects(const std::vector<host::RECT>& rects) {
    std::vector<uint8_t> data(sizeof(host::RGNDATA) + rects.size() * sizeof(host::RECT));
    auto* packed = new (data.data()) host::RGNDATA;
    packed->rdh.nCount = host::DWORD(rects.size());
    std::ranges::copy(rects, reinterpret_cast<host::RECT*>(data.data() + sizeof(host::RGNDATA)));
    return host::ExtCreateRegion(nullptr, host::DWORD(data.size()), packed);
}

std::vector<host::RECT> RectsOfRegion(host::HRGN region) {
    std::vector<uint8_t> data(host::GetRegionData(region, 0, nullptr));
    auto* packed = new (data.data()) host::RGNDATA;
    host::GetRegionData(region, host::DWORD(data.size()), packed);
    const auto* rects = reinterpret_cast<const host::RECT*>(data.data() + sizeof(host::RGNDATA));
    return {rects, rects + packed->rdh.nCount};
}

void InitRegions() {
    if (rectangleMarker) return;
    rectangleMarker = host::CreateRectRgn(0, 0, 0, 0);
    maskMarker = host::CreateRectRgn(0, 0, 0, 0);
}

void FreeRegions() {
    for (host::HRGN* marker : {&rectangleMarker, &maskMarker}) host::DeleteObject(std::exchange(*marker, nullptr));
}

RegionForm FormOf(RgnHandle region) {
    const Region& record = **region;
    if (record.rgnSize > 10 && record.maskBits) return RegionForm::Mask;
    return !record.winRgn || record.winRgn == rectangleMarker ? RegionForm::Rectangle : RegionForm::Host;
}

// ---- Making and copying --------------------------------------------------------------------------------------------

RgnHandle NewRgnFromRect(int left, int top, int right, int bottom) {
    InitRegions();
    const RgnHandle region = NewRecord<Region>();
    if (!region) return nullptr;
    (*region)->winRgn = rectangleMarker;
    (*region)->rgnBBox = {int16_t(std::max(top, -kWideOpen)), int16_t(std::max(left, -kWideOpen)),
                          int16_t(std::min<int>(bottom, kWideOpen)), int16_t(std::min<int>(right, kWideOpen))};
    return region;
}

RgnHandle NewRgn() {
    return NewRgnFromRect(0, 0, 0, 0);
}

void DisposeRgn(RgnHandle region) {
    if (!HasRecord(region)) return;
    MSH_RgnSetToFakeRectRgn(region);
    DisposeRecord(region);
}

void SetRectRgn(RgnHandle region, int16_t left, int16_t top, int16_t right, int16_t bottom) {
    (*region)->rgnBBox = {top, left, bottom, right};
    MSH_RgnSetToFakeRectRgn(region);
}

void SetRectRgnLong(RgnHandle region, int left, int top, int right, int bottom) {
    const auto saturated = [](int edge) { return int16_t(std::clamp(edge, int(INT16_MIN), int(INT16_MAX))); };
    SetRectRgn(region, saturated(left), saturated(top), saturated(right), saturated(bottom));
}

void SetEmptyRgn(RgnHandle region) {
    SetRectRgn(region, 0, 0, 0, 0);
}
void RectRgn(RgnHandle region, const Rect* r) {
    SetRectRgn(region, r->left, r->top, r->right, r->bottom);
}

void CopyRgn(RgnHandle source, RgnHandle destination) {
    if (source == destination) return;
    switch (FormOf(source)) {
        case RegionForm::Rectangle: return RectRgn(destination, &(*source)->rgnBBox);
        case RegionForm::Host: return SetHostRegion(destination, HostRegionOf(source));
        case RegionForm::Mask: {
            RectRgn(destination, &(*source)->rgnBBox);
            Handle mask = (*source)->maskBits;
            if (HandToHand(&mask) != noErr) return;
            (*destination)->rgnSize = 14, (*destination)->winRgn = maskMarker, (*destination)->maskBits = mask;
        }
    }
}

// ---- Set operations ------------------------------------------------------------------------------------------------

void SectRgn(RgnHandle a, RgnHandle b, RgnHandle result) {
    if (FormOf(a) != RegionForm::Rectangle || FormOf(b) != RegionForm::Rectangle) {
        return Combine(a, b, result, host::RGN_AND);
    }
    Rect both;
    SectRect(&(*a)->rgnBBox, &(*b)->rgnBBox, &both);
    RectRgn(result, &both);
}

void UnionRgn(RgnHandle a, RgnHandle b, RgnHandle result) {
    Combine(a, b, result, host::RGN_OR);
}
void DiffRgn(RgnHandle a, RgnHandle b, RgnHandle result) {
    Combine(a, b, result, host::RGN_DIFF);
}
void XorRgn(RgnHandle a, RgnHandle b, RgnHandle result) {
    Combine(a, b, result, host::RGN_XOR);
}

// ---- Tests ---------------------------------------------------------------------------------------------------------

Boolean EmptyRgn(RgnHandle region) {
    if (FormOf(region) != RegionForm::Mask) return EmptyRect(&(*region)->rgnBBox);
    const HostRegion shape(HostRegionOf(region));
    const Rect box = BoxOf(shape.get());
    if (!EmptyRect(&box)) return false;
    SetEmptyRgn(region);
    return true;
}

Boolean EqualRgn(RgnHandle a, RgnHandle b) {
    if (FormOf(a) == RegionForm::Rectangle && FormOf(b) == RegionForm::Rectangle) {
        return (*a)->rgnBBox == (*b)->rgnBBox;
    }
    const HostRegion first(HostRegionOf(a)), second(HostRegionOf(b));
    return host::EqualRgn(first.get(), second.get()) != 0;
}

Boolean PtInRgn(Point pt, RgnHandle region) {
    if (!PtInRect(pt, &(*region)->rgnBBox)) return false;
    if (FormOf(region) == RegionForm::Rectangle) return true;
    const HostRegion shape(HostRegionOf(region));
    return host::PtInRegion(shape.get(), pt.h, pt.v) != 0;
}

Boolean RectInRgn(const Rect* r, RgnHandle region) {
    Rect both;
    if (EmptyRect(r) || !SectRect(r, &(*region)->rgnBBox, &both)) return false;
    if (FormOf(region) == RegionForm::Rectangle) return true;
    const HostRegion shape(HostRegionOf(region));
    const host::RECT rect = ToRECT(*r);
    return host::RectInRegion(shape.get(), &rect) != 0;
}

// ---- Moving and reshaping ------------------------------------------------------------------------------------------

void OffsetRgn(RgnHandle region, int16_t dh, int16_t dv) {
    if (FormOf(region) == RegionForm::Host) {
        host::OffsetRgn((*region)->winRgn, dh, dv);
        (*region)->rgnBBox = BoxOf((*region)->winRgn);
    } else {
        OffsetRect(&(*region)->rgnBBox, dh, dv);
    }
}

namespace {

// Moves and scales the shape so that its box becomes another.
void FitRegion(RgnHandle region, const Rect& to) {
    const Rect from = (*region)->rgnBBox;
    if (FormOf(region) == RegionForm::Rectangle || EmptyRect(&from) || EmptyRect(&to)) return RectRgn(region, &to);
    const HostRegion shape(HostRegionOf(region));
    std::vector<uint8_t> data(host::GetRegionData(shape.get(), 0, nullptr));
    auto* boxes = new (data.data()) host::RGNDATA;
    host::GetRegionData(shape.get(), host::DWORD(data.size()), boxes);
    host::XFORM scale;
    scale.eM11 = float(Width(to)) / float(Width(from)), scale.eM22 = float(Height(to)) / float(Height(from));
    scale.eDx = float(to.left) - float(from.left) * scale.eM11;
    scale.eDy = float(to.top) - float(from.top) * scale.eM22;
    SetHostRegion(region, host::ExtCreateRegion(&scale, host::DWORD(data.size()), boxes));
    MSH_IsRectRgn(region);
}

}  // namespace

void InsetRgn(RgnHandle region, int16_t dh, int16_t dv) {
    if (dh == 0 && dv == 0) return;
    Rect box = (*region)->rgnBBox;
    InsetRect(&box, dh, dv);
    FitRegion(region, box);
}

void MapRgn(RgnHandle region, const Rect* from, const Rect* to) {
    if (EqualRect(from, to)) return;
    Rect box = (*region)->rgnBBox;
    MapRect(&box, from, to);
    FitRegion(region, box);
}

// ---- Recording -----------------------------------------------------------------------------------------------------

void OpenRgn() {
    current.port->rgnSave = NewRgn();
    outlineStarts.clear();
    OpenPoly();
}

void StartRecordedOutline(int pointsSoFar) {
    outlineStarts.push_back(pointsSoFar);
}

void XorIntoRecordedRgn(host::HRGN shape) {
    const HostRegion before(HostRegionOf(current.port->rgnSave));
    host::CombineRgn(shape, shape, before.get(), host::RGN_XOR);
    SetHostRegion(current.port->rgnSave, shape);
}

void CloseRgn(RgnHandle result) {
    PolyHandle outline = current.port->polySave;
    ClosePoly();
    RgnHandle frames = std::exchange(current.port->rgnSave, nullptr);
    if (!frames) return;

    // Each part of the outline is closed by itself; where parts overlap, they leave a hole.
    std::vector<host::POINT> points;
    for (int i = 0; outline && i < PointCount(**outline); ++i) {
        const Point pt = (*outline)->polyPoints[i];
        points.push_back({pt.h, pt.v});
    }
    std::vector<int> counts;
    int start = 0;
    outlineStarts.push_back(int(points.size()));
    for (const int next : outlineStarts) {
        if (next > start) counts.push_back(next - std::exchange(start, next));
    }
    outlineStarts.clear();
    if (points.size() >= 2) {
        const HostRegion others(HostRegionOf(frames));
        const host::HRGN shape =
            host::CreatePolyPolygonRgn(points.data(), counts.data(), int(counts.size()), host::ALTERNATE);
        host::CombineRgn(shape, shape, others.get(), host::RGN_XOR);
        SetHostRegion(result, shape);
    } else {
        CopyRgn(frames, result);
    }
    MSH_IsRectRgn(result);
    DisposeRgn(frames);
    KillPoly(outline);
}

OSErr BitMapToRegion(RgnHandle region, const BitMap* bits) {
    constexpr OSErr kTooDeep = -148, kUnreadable = -152;
    const PixelOperand operand(*bits);
    if (operand.map->pixelSize > 1) return kTooDeep;
    const Rect bounds = operand.map->bounds;
    if (EmptyRect(&bounds) || !operand.CanBeRead()) return kUnreadable;

    const int width = Width(bounds), height = Height(bounds), rowBytes = (width + 31) / 32 * 4;
    host::BITMAPINFOHEADER header{.biWidth = width, .biHeight = height, .biBitCount = 1};
    header.biSizeImage = host::DWORD(rowBytes * height), header.biClrUsed = 2;
    const Size headerBytes = sizeof header + 2 * sizeof(host::RGBQUAD);
    const Handle mask = NewHandle(headerBytes + rowBytes * height);
    if (!mask) return kUnreadable;
    std::memcpy(*mask, &header, sizeof header);
    const uint32_t colours[] = {0, 0xFFFFFF};
    std::memcpy(*mask + sizeof header, colours, sizeof colours);

    // Black pixels become 0 bits, inside.
    const host::HDC to = host::CreateDCA("DIB", nullptr, nullptr, *mask);
    const ContextOf from(operand);
    host::BitBlt(to, 0, 0, width, height, from.dc, bounds.left, bounds.top, host::SRCCOPY);
    host::DeleteDC(to);

    RectRgn(region, &bounds);
    (*region)->rgnSize = 14, (*region)->winRgn = maskMarker, (*region)->maskBits = mask;
    return noErr;
}

OSErr BitMapToRegionGlue(RgnHandle region, const BitMap* bits) {
    return BitMapToRegion(region, bits);
}

// ---- Towards the host ----------------------------------------------------------------------------------------------

host::HRGN HostRegionOf(RgnHandle region) {
    const Region& record = **region;
    if (FormOf(region) == RegionForm::Mask) return RegionOfMask(record);
    const host::RECT box = ToRECT(record.rgnBBox);
    const host::HRGN copy = host::CreateRectRgnIndirect(&box);
    if (FormOf(region) == RegionForm::Host) host::CombineRgn(copy, record.winRgn, nullptr, host::RGN_COPY);
    return copy;
}

void SetHostRegion(RgnHandle region, host::HRGN shape) {
    MSH_RgnSetToFakeRectRgn(region);
    (*region)->winRgn = shape;
    (*region)->rgnBBox = BoxOf(shape);
}

host::HRGN MSH_RgnSetToFakeRectRgn(RgnHandle region) {
    if (!HasRecord(region)) return rectangleMarker;
    Region& record = **region;
    if (FormOf(region) == RegionForm::Host) host::DeleteObject(record.winRgn);
    if (record.maskBits) DisposeHandle(std::exchange(record.maskBits, nullptr));
    record.rgnSize = 10;
    return record.winRgn = rectangleMarker;
}

host::HRGN MSH_RgnSetToRealRectRgn(RgnHandle region) {
    if (FormOf(region) != RegionForm::Host) {
        const host::RECT box = ToRECT((*region)->rgnBBox);
        (*region)->winRgn = host::CreateRectRgnIndirect(&box);
    }
    return (*region)->winRgn;
}

void MSH_RgnGetBBoxRECTFromRgn(RgnHandle region, host::RECT* box) {
    if (FormOf(region) == RegionForm::Host) (*region)->rgnBBox = BoxOf((*region)->winRgn);
    *box = ToRECT((*region)->rgnBBox);
}

int32_t MSH_IsRectRgn(RgnHandle region) {
    if (FormOf(region) == RegionForm::Rectangle) return 1;
    if ((*region)->rgnBBox != Rect{}) {
        const host::RECT box = ToRECT((*region)->rgnBBox);
        const HostRegion whole(host::CreateRectRgnIndirect(&box)), shape(HostRegionOf(region));
        if (!host::EqualRgn(whole.get(), shape.get())) return 0;
    }
    MSH_RgnSetToFakeRectRgn(region);
    return 1;
}

int16_t MSH_SelectClipRgn(host::HDC dc, RgnHandle region) {
    const bool isRectangle = FormOf(region) == RegionForm::Rectangle;
    const int16_t type = isRectangle ? host::SIMPLEREGION : host::COMPLEXREGION;
    if (librarySettings[kSettingNoClipRegions] || (current.port && current.port->pnVis < 0)) return type;
    const HostRegion shape(HostRegionOf(region));
    return host::SelectClipRgn(dc, shape.get()) == host::NULLREGION ? int16_t(host::NULLREGION) : type;
}

// A printer clips drawings by the squares that they are made of: whole ones at the edges.
static void WidenToDots(RgnHandle region, int dot) {
    const auto down = [dot](int edge) { return edge - ((edge % dot) + dot) % dot; };
    const HostRegion shape(HostRegionOf(region));
    std::vector<host::RECT> rects = RectsOfRegion(shape.get());
    for (host::RECT& r : rects) r = {down(r.left), down(r.top), down(r.right + dot - 1), down(r.bottom + dot - 1)};
    SetHostRegion(region, RegionOfRects(rects));
    MSH_IsRectRgn(region);
}

int32_t MSH_ClipRgnChange(GrafPtr port) {
    PortRecord* record = RecordOf(port);
    if (!record || !record->dc || !port->visRgn || !port->clipRgn) return 0;
    const RgnHandle visible = NewRgn();
    SectRgn(port->visRgn, port->clipRgn, visible);
    MapRgnForPort(record, visible);
    OffsetRgn(visible, record->offscreenShift.h, record->offscreenShift.v);
    if (IsPrinter(record->dc) && printingState.drawingDot > 1) WidenToDots(visible, printingState.drawingDot);
    const int16_t type = MSH_SelectClipRgn(record->dc, visible);
    record->clipEmpty = type == host::NULLREGION;
    DisposeRgn(visible);
    return type;
}

int32_t MSH_VisRgnChange(GrafPtr port) {
    const int16_t depth = std::exchange(UpdateNestingDepth, int16_t(1));
    const int32_t result = MSH_ClipRgnChange(port);
    UpdateNestingDepth = depth;
    return result;
}
