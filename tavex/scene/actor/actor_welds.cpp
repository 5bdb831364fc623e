// Seams between body parts: vertices that lie in the same place at rest stay together in every pose.

#include "tavex/render/context/mesh_edges.h"
#include "tavex/scene/actor/actor.h"

namespace {

constexpr float kTolerance = 0.00001f;

bool IsNear(float a, float b) {
    return std::abs(a - b) < kTolerance;
}

// The vertices of a mesh by their x: finds the one at a given place without a look at all of them.
class VerticesByX {
  public:
    explicit VerticesByX(const GeomMesh& mesh) : verts(mesh.verts), order(mesh.numbVerts) {
        for (int i = 0; i < mesh.numbVerts; ++i) order[i] = {verts[i].x, i};
        std::sort(order.begin(), order.end());
    }

    int FindCoincidentVertex(const Vector3& point) const {
        auto entry = std::lower_bound(order.begin(), order.end(), std::pair(point.x - kTolerance, 0));
        for (; entry != order.end() && entry->first < point.x + kTolerance; ++entry) {
            const Vector3& vertex = verts[entry->second];
            if (IsNear(vertex.x, point.x) && IsNear(vertex.y, point.y) && IsNear(vertex.z, point.z))
                return entry->second;
        }
        return -1;
    }

  private:
    const Vector3* verts;
    std::vector<std::pair<float, int>> order;
};

}  // namespace

void actor::WeldTo(actor* other) {
    if (!other || other == this) return;
    int slot = 0;
    while (slot < weldCount && weldedActors[slot] != other) ++slot;
    if (slot == kMaxWelds) return;
    if (slot == weldCount) {
        weldedActors[weldCount++] = other;
        other->AddNotifyTarget(this);
    }

    std::vector<int32_t>& map = weldMaps[slot];
    map.clear();
    weldedVertices[slot].clear();
    weldSeamsCounted = false;
    if (!geometry || !other->geometry) return;
    const VerticesByX vertices(*other->geometry);
    for (const Vector3& vertex : geometry->Vertices()) {
        const int32_t same = vertices.FindCoincidentVertex(vertex);
        if (same >= 0) weldedVertices[slot].emplace_back(int32_t(map.size()), same);
        map.push_back(same);
    }
}

void actor::RebuildWelds() {
    for (int slot = 0; slot < weldCount; ++slot) WeldTo(weldedActors[slot]);
}

// After a change of the mesh: on both sides.
void actor::RebuildSeams() {
    RebuildWelds();
    for (actor* target : notifyTargets)
        if (target) target->RebuildWelds();
    // What lay at the old seam may be an outline now: all that share one with a neighbour look for its edges again.
    const auto forgetSeams = [](actor* neighbour) {
        if (!neighbour) return;
        neighbour->weldSeamsCounted = false;
        for (actor* target : neighbour->notifyTargets)
            if (target) target->weldSeamsCounted = false;
        if (!neighbour->displayMesh) return;
        TVLEdgeTable& table = *neighbour->displayMesh->edgeTable;
        for (int i = 0; i < int(table.edges.Count()); ++i) table.edges[i].flags = 0;
    };
    for (int slot = 0; slot < weldCount; ++slot) forgetSeams(weldedActors[slot]);
    for (actor* target : notifyTargets) forgetSeams(target);
}
