#include "kelidra/avatar/face/grid_fitting.h"

#include "kelidra/engine/images/triangle_fill.h"
#include "kelidra/shell/widgets/texture_brush.h"

namespace kelidra {
namespace {

constexpr int kOutlineZone = 1;
constexpr int kHandleReach = 8;
constexpr GridPoint kHotSpotInsets[4] = {{3, 3}, {-3, 3}, {-3, -3}, {3, -3}};
constexpr Rgb8 kGridColour = {255, 0, 0}, kDraggedColour = {0, 0, 255}, kHandleColour = {100, 255, 0};

GridPoint Truncated(CVector2 point) {
    return {TruncateToInt(point.x), TruncateToInt(point.y)};
}

GridPoint HotSpot(const GridQuad& handles, int corner) {
    const GridPoint point = Truncated(handles[corner]);
    return {point.x + kHotSpotInsets[corner].x, point.y + kHotSpotInsets[corner].y};
}

void DrawLine(CTextureBrush& brush, CVector2 from, CVector2 to) {
    const GridPoint a = Truncated(from), b = Truncated(to);
    brush.Line(a.x, a.y, b.x, b.y);
}

void UsePen(CTextureBrush& brush, Rgb8 colour) {
    brush.SetColor(colour.red, colour.green, colour.blue);
}

// A movement along one axis that keeps the span on the photo.
int Limited(int movement, float from, float to) {
    return std::max(std::min(movement, TruncateToInt(kGridEnd) - TruncateToInt(to)), -TruncateToInt(from));
}

// A box without width keeps it.
float Stretch(float anchor, float before, float after) {
    return before == anchor ? 1 : (after - anchor) / (before - anchor);
}

}  // namespace

void GridFitting::Restart() {
    selectedZone = kNoZone;
    drag = Drag::None;
    BuildZoneMap();
}

void GridFitting::BuildZoneMap() {
    std::ranges::fill(zoneMap, 0);
    for (int zone = 1; zone < CFaceGrid::kZones; ++zone) {
        for (const int face : grid.zones[zone].faces) {
            const auto [a, b, c] = grid.CornersOf(face);
            FillTriangle(zoneMap, kMapSide, zone, {c.x, c.y}, {b.x, b.y}, {a.x, a.y});
        }
    }
}

int GridFitting::ZoneAt(GridPoint point) const {
    if (std::min(point.x, point.y) <= 0 || std::max(point.x, point.y) >= kMapSide) return kNoZone;
    return std::max<int>(zoneMap[point.y * kMapSide + point.x], kOutlineZone);
}

GridQuad GridFitting::Handles() const {
    const GridZone& zone = grid.zones[selectedZone];
    return quadMode ? zone.quad : zone.box.Corners();
}

void GridFitting::PointerPressed(GridPoint pointer) {
    grid.TakeSnapshot();
    grabPoint = pointer;
    if (selectedZone != kNoZone && GrabHandle(pointer)) return;
    if (const int zone = ZoneAt(pointer); zone != kNoZone) {
        selectedZone = zone;
        drag = Drag::Move;
    }
}

bool GridFitting::GrabHandle(GridPoint pointer) {
    for (int corner = 0; corner < 4; ++corner) {
        const GridPoint spot = HotSpot(Handles(), corner);
        if (std::abs(pointer.x - spot.x) >= kHandleReach || std::abs(pointer.y - spot.y) >= kHandleReach) continue;
        drag = Drag::Corner;
        draggedCorner = corner;
        return true;
    }
    return false;
}

bool GridFitting::PointerDragged(GridPoint pointer) {
    if (drag == Drag::None) return false;
    grid.RestoreSnapshot();
    if (drag == Drag::Move) {
        MoveZone(pointer);
    } else {
        const GridPoint start = Truncated(Handles()[draggedCorner]);
        const CVector2 corner = {std::clamp<float>(start.x + pointer.x - grabPoint.x, 0, kGridEnd),
                                 std::clamp<float>(start.y + pointer.y - grabPoint.y, 0, kGridEnd)};
        quadMode ? DragQuad(corner) : DragBox(corner);
    }
    grid.UpdateZoneBox(selectedZone);
    return true;
}

void GridFitting::MoveZone(GridPoint pointer) {
    const GridBox& box = grid.zones[selectedZone].box;
    grid.TranslateZone(selectedZone, Limited(pointer.x - grabPoint.x, box.min.x, box.max.x),
                       Limited(pointer.y - grabPoint.y, box.min.y, box.max.y));
}

void GridFitting::DragQuad(CVector2 corner) {
    grid.zones[selectedZone].quad[draggedCorner] = corner;
    grid.WarpZone(selectedZone);
}

void GridFitting::DragBox(CVector2 corner) {
    const CVector2 before = Handles()[draggedCorner], anchor = Handles()[(draggedCorner + 2) % 4];
    grid.ScaleZone(selectedZone, anchor.x, anchor.y, Stretch(anchor.x, before.x, corner.x),
                   Stretch(anchor.y, before.y, corner.y));
}

void GridFitting::PointerReleased() {
    if (std::exchange(drag, Drag::None) != Drag::None) BuildZoneMap();
}

void GridFitting::Draw(CTextureBrush& brush) const {
    for (int zone = 1; zone < CFaceGrid::kZones; ++zone) {
        UsePen(brush, zone == selectedZone && drag != Drag::None ? kDraggedColour : kGridColour);
        for (const int edge : grid.zones[zone].edges) {
            const GridVertex &from = grid.vertices[grid.edges[edge].first],
                             &to = grid.vertices[grid.edges[edge].second];
            DrawLine(brush, {from.x, from.y}, {to.x, to.y});
        }
    }
    if (selectedZone != kNoZone && drag != Drag::Move) DrawHandles(brush);
}

void GridFitting::DrawHandles(CTextureBrush& brush) const {
    UsePen(brush, kHandleColour);
    const GridQuad handles = Handles();
    for (int corner = 0; corner < 4; ++corner) {
        DrawLine(brush, handles[corner], handles[(corner + 1) % 4]);
        const GridPoint spot = HotSpot(handles, corner);
        brush.Dot(spot.x, spot.y);
    }
}

}  // namespace kelidra
