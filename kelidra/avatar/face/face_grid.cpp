#include "kelidra/avatar/face/face_grid.h"

#include <algorithm>

namespace kelidra {
namespace {

bool IsZone(int zone) {
    return zone >= 0 && zone < CFaceGrid::kZones;
}

GridBox BoxOf(const std::vector<GridVertex>& vertices, int zone) {
    GridBox box;
    for (const GridVertex& vertex : vertices) {
        if (vertex.zone != zone) continue;
        box.min = {std::min(box.min.x, vertex.x), std::min(box.min.y, vertex.y)};
        box.max = {std::max(box.max.x, vertex.x), std::max(box.max.y, vertex.y)};
    }
    return box;
}

void PlaceOnPhoto(GridVertex& vertex, CVector2 place) {
    vertex.x = std::clamp(place.x, 0.0f, kGridEnd);
    vertex.y = std::clamp(place.y, 0.0f, kGridEnd);
}

// The vertices stay on the photo; the quad may leave it.
template <typename Mapping>
void MapZone(CFaceGrid& grid, int zone, Mapping mapped) {
    if (!IsZone(zone)) return;
    for (GridVertex& vertex : grid.vertices) {
        if (vertex.zone == zone) PlaceOnPhoto(vertex, mapped({vertex.x, vertex.y}));
    }
    for (CVector2& corner : grid.zones[zone].quad) corner = mapped(corner);
}

CVector2 Between(CVector2 from, CVector2 to, float t) {
    return {from.x + (to.x - from.x) * t, from.y + (to.y - from.y) * t};
}

float FractionOf(float value, float from, float to) {
    return to > from ? (value - from) / (to - from) : 0;
}

}  // namespace

std::array<GridVertex, 3> CFaceGrid::CornersOf(int face) const {
    const auto corner = [&](int i) { return vertices[edges[faces[face].edges[i]].first]; };
    return {corner(0), corner(1), corner(2)};
}

bool CFaceGrid::ZoneHasEdge(int zone, int edge) const {
    return std::ranges::any_of(zones[zone].edges, [&](int listed) {
        return edges[listed].first == edges[edge].first && edges[listed].second == edges[edge].second;
    });
}

void CFaceGrid::UpdateZoneFaces(int zone) {
    zones[zone].faces.clear();
    for (int face = 0; face < std::ssize(faces); ++face) {
        if (std::ranges::all_of(faces[face].edges, [&](int edge) { return ZoneHasEdge(zone, edge); })) {
            zones[zone].faces.push_back(face);
        }
    }
}

void CFaceGrid::UpdateZoneBox(int zone) {
    if (IsZone(zone)) zones[zone].box = BoxOf(vertices, zone);
}

void CFaceGrid::UpdateAllBoxes() {
    for (int zone = 0; zone < kZones; ++zone) UpdateZoneBox(zone);
}

void CFaceGrid::ResetQuads() {
    for (GridZone& zone : zones) zone.quad = zone.box.Corners();
}

void CFaceGrid::ReturnToRest() {
    vertices = rest;
    UpdateAllBoxes();
    ResetQuads();
}

void CFaceGrid::TakeSnapshot() {
    snapshot = {vertices};
    std::ranges::transform(zones, snapshot->quads.begin(), &GridZone::quad);
}

void CFaceGrid::RestoreSnapshot() {
    if (snapshot) {
        vertices = snapshot->vertices;
        for (int zone = 0; zone < kZones; ++zone) zones[zone].quad = snapshot->quads[zone];
    }
    UpdateAllBoxes();
}

void CFaceGrid::TranslateZone(int zone, int dx, int dy) {
    MapZone(*this, zone, [&](CVector2 p) { return CVector2{p.x + dx, p.y + dy}; });
}

void CFaceGrid::ScaleZone(int zone, float ax, float ay, float sx, float sy) {
    MapZone(*this, zone, [&](CVector2 p) { return CVector2{ax + sx * (p.x - ax), ay + sy * (p.y - ay)}; });
}

void CFaceGrid::WarpZone(int zone) {
    if (!IsZone(zone)) return;
    const GridBox box = BoxOf(rest, zone);
    const GridQuad& quad = zones[zone].quad;
    for (size_t i = 0; i < vertices.size(); ++i) {
        if (vertices[i].zone != zone) continue;
        const float s = FractionOf(rest[i].x, box.min.x, box.max.x), t = FractionOf(rest[i].y, box.min.y, box.max.y);
        PlaceOnPhoto(vertices[i], Between(Between(quad[0], quad[3], t), Between(quad[1], quad[2], t), s));
    }
}

}  // namespace kelidra
