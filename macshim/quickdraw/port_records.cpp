#include "macshim/quickdraw/port_records.h"

#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/fonts.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/ports.h"
#include "macshim/quickdraw/regions.h"
#include "macshim/quickdraw/startup.h"
#include "platform/ui.h"

PortRecord* PortRecordTable[kPortRecords];
CurrentDrawing current;
PrintingState printingState;

namespace {

// Set by MSH_SwaphDC: the context drawn into, and one that gets every object selected there as well.
struct TwinContext {
    host::HDC twin = nullptr, mirror = nullptr;
    host::UINT savedAlign = 0;
} twin;

int16_t Wrap(int value) {
    return int16_t(value);
}
int16_t Saturate(int value) {
    return int16_t(std::clamp(value, int(INT16_MIN), int(INT16_MAX)));
}

// Around the mapping's centre: turned clockwise, then mirrored; back again in the reverse order.
Point Turn(const PortMapping& mapping, Point pt, bool back) {
    const int centreH = mapping.sourceOrigin.h + mapping.rotationCentre.h;
    const int centreV = mapping.sourceOrigin.v + mapping.rotationCentre.v;
    int h = pt.h - centreH, v = pt.v - centreV;
    const auto mirror = [&] {
        if (mapping.flips & 1) {
            h = -h;
        } else if (mapping.flips & 2) {
            v = -v;
        }
    };
    if (back) mirror();
    switch (back ? (360 - mapping.rotation) % 360 : mapping.rotation) {
        case 90: h = -std::exchange(v, h); break;
        case 180: h = -h, v = -v; break;
        case 270: v = -std::exchange(h, v); break;
    }
    if (!back) mirror();
    return {Wrap(v + centreV), Wrap(h + centreH)};
}

int ScaleToDevice(int value, int source, int sourceExtent, int device, int deviceExtent) {
    return host::MulDiv(value - source, deviceExtent, sourceExtent) + device;
}

host::RECT Normalized(host::RECT r) {
    if (r.left > r.right) std::swap(r.left, r.right);
    if (r.top > r.bottom) std::swap(r.top, r.bottom);
    return r;
}

host::RECT TurnedRect(const PortMapping& mapping, const host::RECT& r, bool back) {
    if (!mapping.Turns()) return r;
    const Point a = Turn(mapping, {Wrap(r.top), Wrap(r.left)}, back);
    const Point b = Turn(mapping, {Wrap(r.bottom), Wrap(r.right)}, back);
    return Normalized({a.h, a.v, b.h, b.v});
}

template <typename Edge>
host::RECT EachEdge(const host::RECT& r, Edge&& across, Edge&& down) {
    return {across(r.left), down(r.top), across(r.right), down(r.bottom)};
}

const PortMapping& Mapping() {
    static const PortMapping none;
    return current.record ? current.record->mapping : none;
}

// Makes a record current for as long as this lives.
class OnRecord {
  public:
    explicit OnRecord(PortRecord* record) : saved(current) { current = {record->port, record, record->dc}; }
    ~OnRecord() { current = saved; }

  private:
    CurrentDrawing saved;
};

}  // namespace

host::RECT ToRECT(const Rect& r) {
    return {r.left, r.top, r.right, r.bottom};
}
Rect ToRect(const host::RECT& r) {
    return {Wrap(r.top), Wrap(r.left), Wrap(r.bottom), Wrap(r.right)};
}

bool IsPrinter(host::HDC dc) {
    return dc && dc == printingState.dc;
}
bool HasOneInk(host::HDC dc) {
    return printingState.hasOneInk && IsPrinter(dc);
}

// ---- Records -------------------------------------------------------------------------------------------------------

PortRecord* RecordOf(const GrafPort* port) {
    return port && port->patStretch >= 0 && port->patStretch < kPortRecords ? PortRecordTable[port->patStretch]
                                                                            : nullptr;
}

int AllocPortRecord(GrafPtr port) {
    const auto free = std::find(std::begin(PortRecordTable), std::end(PortRecordTable), nullptr);
    if (free == std::end(PortRecordTable)) return port->patStretch = -1;
    *free = new PortRecord{.port = port};
    port->patStretch = int16_t(free - std::begin(PortRecordTable));
    return port->patStretch;
}

void FreePortRecord(GrafPtr port) {
    PortRecord* record = RecordOf(port);
    current = {};
    if (!record) return;
    ReleasePortObjects(*record);
    if (record->pixelsDC) host::DeleteDC(std::exchange(record->dc, record->pixelsDC));
    if (record->ownsContext && !IsSharedContext(record->dc)) host::DeleteDC(record->dc);
    PortRecordTable[port->patStretch] = nullptr;
    port->patStretch = -1;
    delete record;
    if (std::all_of(std::begin(PortRecordTable), std::end(PortRecordTable), [](auto* record) { return !record; })) {
        FreeFontMap();
    }
}

void FreeRecordOfDC(host::HDC dc) {
    for (PortRecord*& record : PortRecordTable) {
        if (!record || record->dc != dc) continue;
        if (current.record == record) current = {};
        delete record;
        record = nullptr;
        return;
    }
}

void InitPortMapping(PortRecord& record) {
    record.mapping = {};
    if (record.port) record.mapping.sourceOrigin = {record.port->portRect.top, record.port->portRect.left};
    if (IsPrinter(record.dc)) {
        const Rect& page = printingState.page;
        const host::RECT& dots = printingState.printable;
        record.mapping.sourceOrigin = {page.top, page.left};
        record.mapping.sourceExtent = {Wrap(page.bottom - page.top), Wrap(page.right - page.left)};
        record.mapping.deviceOrigin = {Wrap(dots.top), Wrap(dots.left)};
        record.mapping.deviceExtent = {Wrap(dots.bottom - dots.top), Wrap(dots.right - dots.left)};
        record.mapping.scaled = record.mapping.sourceExtent != record.mapping.deviceExtent;
    }
    if (&record == current.record) UpdateDevicePen();
}

void SetCurrentRecordDC(host::HDC dc) {
    if (!current.record) return;
    current.record->dc = current.dc = dc;
    LoadFontMap();
    host::SetTextAlign(dc, host::TA_BASELINE);
}

void SetPortVisible(GrafPtr window, bool visible) {
    PortRecord* record = RecordOf(window);
    if (!record) return;
    record->visible = visible;
    record->isWindow = true;
}

void ReleasePortObjects(PortRecord& record) {
    if (record.dc) {
        SelectGdiObject(record.dc, host::GetStockObject(host::NULL_PEN));
        SelectGdiObject(record.dc, host::GetStockObject(host::BLACK_BRUSH));
        SelectGdiObject(record.dc, host::GetStockObject(host::SYSTEM_FONT));
    }
    for (host::HGDIOBJ object :
         {host::HGDIOBJ(record.pen), host::HGDIOBJ(record.solidBrush), host::HGDIOBJ(record.patternBrush),
          host::HGDIOBJ(record.ownsFont ? record.font : nullptr)}) {
        host::DeleteObject(object);
    }
    record.pen = nullptr, record.solidBrush = record.patternBrush = nullptr;
    record.font = nullptr, record.ownsFont = false, record.textDirty = true;
}

// ---- Contexts ------------------------------------------------------------------------------------------------------

host::HDC MSH_GetCurrentDC() {
    return current.dc;
}

host::HDC MSH_SwaphDC(host::HDC dc, int16_t mode) {
    const host::HDC before = current.dc;
    twin.twin = mode > 0 ? dc : nullptr;
    twin.mirror = mode == 1 ? before : nullptr;
    if (!dc || !current.record) return before;
    if (mode > 0) {
        twin.savedAlign = host::SetTextAlign(dc, host::TA_BASELINE);
    } else {
        host::SetTextAlign(before, twin.savedAlign);
    }
    current.record->dc = current.dc = dc;
    current.record->textDirty = true;
    DropPortBrushes();
    return before;
}

host::HGDIOBJ SelectGdiObject(host::HDC dc, host::HGDIOBJ object) {
    if (!object) return nullptr;
    const host::HGDIOBJ before = host::SelectObject(dc, object);
    return twin.mirror && dc == twin.twin ? host::SelectObject(twin.mirror, object) : before;
}

void MSH_ChangeThePortAttr() {
    if (!current.port) return;
    // Pen and text are read when they are used; only the classic colours have a second form.
    const int32_t fore = std::exchange(current.port->fgColor, 0), back = std::exchange(current.port->bkColor, 0);
    ForeColor(fore), BackColor(back);
    current.record->textDirty = true;
}

// ---- Modes ---------------------------------------------------------------------------------------------------------

int Rop2ForMode(int mode) {
    static constexpr int kOperations[8] = {host::R2_COPYPEN,     host::R2_MASKPEN,    host::R2_NOTXORPEN,
                                           host::R2_MERGENOTPEN, host::R2_NOTCOPYPEN, host::R2_MASKNOTPEN,
                                           host::R2_XORPEN,      host::R2_MERGEPEN};
    if (mode >= 0 && mode < 16) return kOperations[mode & 7];
    switch (mode) {
        case blend: return host::R2_COPYPEN;
        case addPin:
        case addMax: return host::R2_MERGENOTPEN;
        case addOver:
        case subOver: return host::R2_NOTXORPEN;
        default: return host::R2_MASKPEN;
    }
}

int BkModeForMode(int mode) {
    const bool opaque = (mode >= 0 && mode < 16 && ((mode & 7) == 0 || (mode & 7) >= 4)) || mode == blend;
    return opaque ? host::OPAQUE : host::TRANSPARENT;
}

bool ModeNeedsPixelEngine(int mode) {
    const bool known = (mode >= 0 && mode < 16) || (mode >= 32 && mode < 40) || mode == 47;
    return !known;
}

host::COLORREF RGBToColorRef(const RGBColor& colour) {
    const host::COLORREF plain = host::RGB(colour.red >> 8, colour.green >> 8, colour.blue >> 8);
    constexpr host::COLORREF kMatchInPalette = 0x02000000;
    return plain == 0 || plain == 0xFFFFFF ? plain : plain | kMatchInPalette;
}

host::HPEN RealizePen() {
    PortRecord& record = *current.record;
    const Point size = DevicePenSize();
    const Ink ink = InkOfPattern(PatternSelector::Pen);
    const RGBColor colour = HasOneInk(current.dc) ? MonoReduce(ink.colour) : ink.colour;
    const int width = record.hairline ? 1 : (size.h + size.v) >> 1;
    const int style = width == 0 && size == Point{} ? host::PS_NULL : ink.solid ? host::PS_SOLID : host::PS_DOT;
    if (!record.pen || record.penStyle != style || record.penWidth != width || record.penColour != colour) {
        const host::HPEN pen = host::CreatePen(style, width, RGBToColorRef(colour));
        SelectGdiObject(current.dc, pen);
        host::DeleteObject(record.pen);
        record.pen = pen;
        record.penStyle = style, record.penWidth = width, record.penColour = colour;
    } else {
        SelectGdiObject(current.dc, record.pen);
    }
    host::SetBkColor(current.dc, RGBToColorRef(DrawnBackground()));
    return record.pen;
}

// ---- Coordinates ---------------------------------------------------------------------------------------------------

void SetMappingOrigin(int16_t h, int16_t v) {
    current.record->mapping.sourceOrigin = {v, h};
    UpdateDevicePen();
}

void UpdateDevicePen() {
    if (!current.port) return;
    current.record->devicePen = MapPointToDevice(current.port->pnLoc);
    current.record->textDirty = true;
}

Point DevicePenSize() {
    Point size = current.port->pnSize;
    if (Mapping().scaled) size = MapSizeToDevice(size);
    if (current.record->lineWidthSet && size.h && size.v) {
        const auto widened = [](int side) {
            return Wrap(std::max<int64_t>(1, (int64_t(side) * current.record->lineWidth + 0x8000) >> 16));
        };
        size = {widened(size.v), widened(size.h)};
    }
    if (IsPrinter(current.dc) && printingState.drawingDot > 1) {
        const int dot = printingState.drawingDot;
        const auto inDots = [dot](int side) { return Wrap(side ? std::max(side / dot, 1) * dot : 0); };
        size = {inDots(size.v), inDots(size.h)};
    }
    return size;
}

Point MapPointToDevice(Point pt) {
    const PortMapping& m = Mapping();
    if (m.Turns()) pt = Turn(m, pt, false);
    if (m.scaled) {
        return {Wrap(ScaleToDevice(pt.v, m.sourceOrigin.v, m.sourceExtent.v, m.deviceOrigin.v, m.deviceExtent.v)),
                Wrap(ScaleToDevice(pt.h, m.sourceOrigin.h, m.sourceExtent.h, m.deviceOrigin.h, m.deviceExtent.h))};
    }
    return {Wrap(pt.v + m.deviceOrigin.v - m.sourceOrigin.v), Wrap(pt.h + m.deviceOrigin.h - m.sourceOrigin.h)};
}

Point MapPointToLocal(Point pt) {
    const PortMapping& m = Mapping();
    if (m.scaled) {
        pt = {Wrap(ScaleToDevice(pt.v, m.deviceOrigin.v, m.deviceExtent.v, m.sourceOrigin.v, m.sourceExtent.v)),
              Wrap(ScaleToDevice(pt.h, m.deviceOrigin.h, m.deviceExtent.h, m.sourceOrigin.h, m.sourceExtent.h))};
    } else {
        pt = {Wrap(pt.v + m.sourceOrigin.v - m.deviceOrigin.v), Wrap(pt.h + m.sourceOrigin.h - m.deviceOrigin.h)};
    }
    return m.Turns() ? Turn(m, pt, true) : pt;
}

host::RECT MapRectToDevice(const host::RECT& local) {
    const PortMapping& m = Mapping();
    const host::RECT r = TurnedRect(m, local, false);
    if (m.scaled) {
        host::RECT mapped = {
            ScaleToDevice(r.left, m.sourceOrigin.h, m.sourceExtent.h, m.deviceOrigin.h, m.deviceExtent.h),
            ScaleToDevice(r.top, m.sourceOrigin.v, m.sourceExtent.v, m.deviceOrigin.v, m.deviceExtent.v),
            ScaleToDevice(r.right, m.sourceOrigin.h, m.sourceExtent.h, m.deviceOrigin.h, m.deviceExtent.h),
            ScaleToDevice(r.bottom, m.sourceOrigin.v, m.sourceExtent.v, m.deviceOrigin.v, m.deviceExtent.v)};
        if (mapped.left == mapped.right) ++mapped.right;
        if (mapped.top == mapped.bottom) ++mapped.bottom;
        return mapped;
    }
    const int dh = m.deviceOrigin.h - m.sourceOrigin.h, dv = m.deviceOrigin.v - m.sourceOrigin.v;
    if (dh == 0 && dv == 0) return r;
    return {Saturate(r.left + dh), Saturate(r.top + dv), Saturate(r.right + dh), Saturate(r.bottom + dv)};
}

host::RECT MapRectForPort(PortRecord* record, const host::RECT& local) {
    const OnRecord scope(record);
    return MapRectToDevice(local);
}

Rect MapMacRectToDevice(const Rect& local) {
    const PortMapping& m = Mapping();
    if (!m.scaled && !m.Turns()) {
        const int dh = m.deviceOrigin.h - m.sourceOrigin.h, dv = m.deviceOrigin.v - m.sourceOrigin.v;
        return {Wrap(local.top + dv), Wrap(local.left + dh), Wrap(local.bottom + dv), Wrap(local.right + dh)};
    }
    return ToRect(MapRectToDevice(ToRECT(local)));
}

host::RECT MapRectToLocal(const host::RECT& r) {
    const PortMapping& m = Mapping();
    if (m.scaled) {
        return TurnedRect(
            m,
            {ScaleToDevice(r.left, m.deviceOrigin.h, m.deviceExtent.h, m.sourceOrigin.h, m.sourceExtent.h),
             ScaleToDevice(r.top, m.deviceOrigin.v, m.deviceExtent.v, m.sourceOrigin.v, m.sourceExtent.v),
             ScaleToDevice(r.right, m.deviceOrigin.h, m.deviceExtent.h, m.sourceOrigin.h, m.sourceExtent.h),
             ScaleToDevice(r.bottom, m.deviceOrigin.v, m.deviceExtent.v, m.sourceOrigin.v, m.sourceExtent.v)},
            true);
    }
    const int dh = m.sourceOrigin.h - m.deviceOrigin.h, dv = m.sourceOrigin.v - m.deviceOrigin.v;
    return TurnedRect(m, {r.left + dh, r.top + dv, r.right + dh, r.bottom + dv}, true);
}

Point MapSizeToDevice(Point size) {
    const PortMapping& m = Mapping();
    return {Wrap(host::MulDiv(size.v, m.deviceExtent.v, m.sourceExtent.v)),
            Wrap(host::MulDiv(size.h, m.deviceExtent.h, m.sourceExtent.h))};
}

Point MapSizeToLocal(Point size) {
    const PortMapping& m = Mapping();
    return {Wrap(host::MulDiv(size.v, m.sourceExtent.v, m.deviceExtent.v)),
            Wrap(host::MulDiv(size.h, m.sourceExtent.h, m.deviceExtent.h))};
}

int ScaleRoundH(Fixed length) {
    const PortMapping& m = Mapping();
    return int(std::lround(length / 65536.0 * m.deviceExtent.h / m.sourceExtent.h));
}
int ScaleRoundV(Fixed length) {
    const PortMapping& m = Mapping();
    return int(std::lround(length / 65536.0 * m.deviceExtent.v / m.sourceExtent.v));
}

// ---- Regions -------------------------------------------------------------------------------------------------------

namespace {

void MoveRegion(RgnHandle region, const host::RECT& to) {
    const Rect& box = (*region)->rgnBBox;
    OffsetRgn(region, Wrap(to.left - box.left), Wrap(to.top - box.top));
}

}  // namespace

void MapRgnToDevice(RgnHandle region) {
    if (!Mapping().IsNeeded()) return;
    const Rect box = (*region)->rgnBBox;
    const host::RECT mapped = MapRectToDevice(ToRECT(box));
    if (!Mapping().scaled) return MoveRegion(region, mapped);
    const Rect target = ToRect(mapped);
    MapRgn(region, &box, &target);
}

void MapRgnToLocal(RgnHandle region) {
    if (!Mapping().IsNeeded()) return;
    const host::RECT mapped = MapRectToLocal(ToRECT((*region)->rgnBBox));
    if (!Mapping().scaled) return MoveRegion(region, mapped);
    SetRectRgnLong(region, mapped.left, mapped.top, mapped.right, mapped.bottom);
}

void MapRgnForPort(PortRecord* record, RgnHandle region) {
    const OnRecord scope(record);
    MapRgnToDevice(region);
}

void MapRgnToLocalForPort(PortRecord* record, RgnHandle region) {
    const OnRecord scope(record);
    MapRgnToLocal(region);
}

void OffsetRgnToScreen(host::HWND window, RgnHandle region) {
    host::POINT origin;
    host::ClientToScreen(window, &origin);
    OffsetRgn(region, Wrap(origin.x), Wrap(origin.y));
}

void OffsetRgnToClient(host::HWND window, PortRecord* record, RgnHandle region) {
    host::POINT corner = {(*region)->rgnBBox.left, (*region)->rgnBBox.top};
    host::ScreenToClient(window, &corner);
    const OnRecord scope(record);
    MoveRegion(region, MapRectToLocal({corner.x, corner.y, corner.x, corner.y}));
}
