#include "tavex/scene/actor/outlines.h"

#include "tavex/render/context/mesh_edges.h"
#include "tavex/scene/geometry/display_mesh.h"
#include "tavex/scene/geometry/mesh.h"

namespace {

constexpr float kNearPlane = -0.0001f;

// A vertex before the division by w.
struct Projected {
    Vector3 point;
    float w;

    bool IsInFront() const { return point.z <= kNearPlane; }
    Vector3 Pixel() const { return point * (1 / w); }
};

Projected AtNearPlane(const Projected& a, const Projected& b) {
    const float t = a.point.z == b.point.z ? 0 : (kNearPlane - a.point.z) / (b.point.z - a.point.z);
    return {a.point + (b.point - a.point) * t, a.w + (b.w - a.w) * t};
}

class OutlineTracer {
  public:
    OutlineTracer(const GeomDisplayMesh& display, std::vector<std::vector<Vector3>>& polylines,
                  const GeomMesh* withoutLines)
        : display(display), table(*display.edgeTable), polylines(polylines), isDone(table.edges.Count()) {
        if (!withoutLines) return;
        for (size_t edge = 0; edge < isDone.size(); ++edge)
            isDone[edge] = !withoutLines->elems[table.edges[int(edge)].face0].IsFace();
    }

    void Trace() {
        for (int edge = 0; edge < int(isDone.size()); ++edge)
            if (IsOpen(edge)) TraceFrom(edge);
    }

  private:
    bool IsOpen(int edge) const { return !isDone[edge] && IsOutlineEdge(table, edge, display.faceAway); }
    Projected At(int vertex) const { return {display.positions[vertex], display.vertexValues[vertex]}; }

    void TraceFrom(int edge) {
        isDone[edge] = true;
        const Projected start = At(table.edges[edge].vertex0), end = At(table.edges[edge].vertex1);
        if (!start.IsInFront() && !end.IsInFront()) return;

        std::vector<Vector3> line;
        line.push_back((start.IsInFront() ? start : AtNearPlane(start, end)).Pixel());
        line.push_back((end.IsInFront() ? end : AtNearPlane(end, start)).Pixel());
        int vertex = table.edges[edge].vertex1;
        while (At(vertex).IsInFront() && (edge = NextAt(vertex)) >= 0) {
            isDone[edge] = true;
            const int other = table.edges[edge].vertex0 + table.edges[edge].vertex1 - vertex;
            const Projected near = At(vertex), far = At(other);
            line.push_back((far.IsInFront() ? far : AtNearPlane(far, near)).Pixel());
            vertex = other;
        }
        polylines.push_back(std::move(line));
    }

    int NextAt(int vertex) const {
        int found = -1;
        table.ForEachEdgeAt(vertex, [&](int edge) {
            if (found < 0 && IsOpen(edge)) found = edge;
        });
        return found;
    }

    const GeomDisplayMesh& display;
    const TVLEdgeTable& table;
    std::vector<std::vector<Vector3>>& polylines;
    std::vector<bool> isDone;
};

}  // namespace

bool IsOutlineEdge(const TVLEdgeTable& table, int index, const uint8_t* faceAway) {
    const TVLEdgeTable::Edge& edge = table.edges[index];
    if (edge.flags > 1) return false;
    return edge.face1 < 0 ? !faceAway[edge.face0] : faceAway[edge.face0] != faceAway[edge.face1];
}

void CollectOutlinePolylines(const GeomDisplayMesh& display, std::vector<std::vector<Vector3>>& polylines,
                             const GeomMesh* withoutLines) {
    OutlineTracer(display, polylines, withoutLines).Trace();
}
