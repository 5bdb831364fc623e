#include "platform/gdi/area.h"
#include "platform/gdi/scan.h"
#include "platform/gdi/visible_regions.h"

namespace host {

Area::Area(std::span<const Box> boxes) : Area() {
    if (!boxes.empty()) pixman_region32_init_rects(&region, boxes.data(), int(boxes.size()));
}

RegionType TypeOf(const Area& area) {
    const size_t boxes = area.Boxes().size();
    return area.IsEmpty() ? NULLREGION : boxes == 1 ? SIMPLEREGION : COMPLEXREGION;
}

HRGN CreateRectRgn(int left, int top, int right, int bottom) {
    return new Region(Area(Box{left, top, right, bottom}));
}

HRGN CreateRectRgnIndirect(const RECT* rect) {
    return new Region(Area(BoxOf(*rect)));
}

HRGN CreateEllipticRgnIndirect(const RECT* rect) {
    Boxes boxes;
    ScanEllipse(BoxOf(*rect), boxes);
    return new Region(Area(boxes));
}

HRGN CreateRoundRectRgn(int left, int top, int right, int bottom, int width, int height) {
    Boxes boxes;
    ScanRoundRect({left, top, right, bottom}, width, height, boxes);
    return new Region(Area(boxes));
}

HRGN CreatePolygonRgn(const POINT* points, int count, int fillMode) {
    return CreatePolyPolygonRgn(points, &count, 1, fillMode);
}

HRGN CreatePolyPolygonRgn(const POINT* points, const int* counts, int polygons, int fillMode) {
    Boxes boxes;
    ScanPolygons(points, {counts, size_t(std::max(polygons, 0))}, fillMode == WINDING, kWholePlane, boxes);
    return new Region(Area(boxes));
}

HRGN CreateVisiblePolygonRgn(HDC dc, std::span<const POINT> corners, int fillMode) {
    RECT visible;
    GetClipBox(dc, &visible);
    Boxes boxes;
    const int count = int(corners.size());
    ScanPolygons(corners.data(), {&count, 1}, fillMode == WINDING, BoxOf(visible), boxes);
    return new Region(Area(boxes));
}

HRGN ExtCreateRegion(const XFORM* transform, DWORD size, const RGNDATA* data) {
    if (!data || size < sizeof(RGNDATAHEADER)) return nullptr;
    const RGNDATAHEADER& header = data->rdh;
    if (header.nCount > (size - sizeof header) / sizeof(RECT)) return nullptr;

    const auto* rows = reinterpret_cast<const uint8_t*>(data + 1);
    Boxes boxes;
    for (DWORD i = 0; i < header.nCount; ++i) {
        RECT rect;
        std::memcpy(&rect, rows + i * sizeof rect, sizeof rect);
        if (transform) {
            const auto across = [&](LONG x) { return LONG(std::lround(x * double(transform->eM11) + transform->eDx)); };
            const auto down = [&](LONG y) { return LONG(std::lround(y * double(transform->eM22) + transform->eDy)); };
            rect = {across(rect.left), down(rect.top), across(rect.right), down(rect.bottom)};
            if (rect.left > rect.right) std::swap(rect.left, rect.right);
            if (rect.top > rect.bottom) std::swap(rect.top, rect.bottom);
        }
        if (!IsEmpty(BoxOf(rect))) boxes.push_back(BoxOf(rect));
    }
    return new Region(Area(boxes));
}

BOOL SetRectRgn(HRGN region, int left, int top, int right, int bottom) {
    if (!region) return 0;
    AreaOf(region) = Area(Box{left, top, right, bottom});
    return 1;
}

int CombineRgn(HRGN result, HRGN a, HRGN b, int operation) {
    if (!result || !a || (!b && operation != RGN_COPY)) return ERROR_REGION;
    Area area = AreaOf(a);
    switch (operation) {
        case RGN_AND: area &= AreaOf(b); break;
        case RGN_OR: area |= AreaOf(b); break;
        case RGN_DIFF: area -= AreaOf(b); break;
        case RGN_XOR: {
            Area rest = AreaOf(b);
            rest -= area;
            area -= AreaOf(b);
            area |= rest;
            break;
        }
        case RGN_COPY: break;
        default: return ERROR_REGION;
    }
    AreaOf(result) = std::move(area);
    return TypeOf(AreaOf(result));
}

int OffsetRgn(HRGN region, int dx, int dy) {
    if (!region) return ERROR_REGION;
    return TypeOf(AreaOf(region).Move(dx, dy));
}

int GetRgnBox(HRGN region, RECT* box) {
    if (!region) return ERROR_REGION;
    *box = RectOf(AreaOf(region).Bounds());
    return TypeOf(AreaOf(region));
}

BOOL EqualRgn(HRGN a, HRGN b) {
    return a && b && AreaOf(a) == AreaOf(b);
}
BOOL PtInRegion(HRGN region, int x, int y) {
    return region && AreaOf(region).Contains(x, y);
}
BOOL RectInRegion(HRGN region, const RECT* rect) {
    return region && AreaOf(region).Touches(BoxOf(*rect));
}

DWORD GetRegionData(HRGN region, DWORD size, RGNDATA* data) {
    if (!region) return 0;
    const auto boxes = AreaOf(region).Boxes();
    const DWORD needed = DWORD(sizeof(RGNDATAHEADER) + boxes.size_bytes());
    if (!data) return needed;
    if (size < needed) return 0;
    data->rdh = {.nCount = DWORD(boxes.size()),
                 .nRgnSize = DWORD(boxes.size_bytes()),
                 .rcBound = RectOf(AreaOf(region).Bounds())};
    std::memcpy(static_cast<void*>(data + 1), boxes.data(), boxes.size_bytes());
    return needed;
}

}  // namespace host
