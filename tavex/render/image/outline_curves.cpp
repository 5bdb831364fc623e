#include "tavex/render/image/outline_curves.h"

#include "tavex/render/context/mesh_edges.h"
#include "tavex/scene/geometry/mesh.h"

// As long as twice the area of a face, along its normal at rest.
static Vector3 AreaOf(const GeomMesh& mesh, const GeomElement& face) {
    const std::span<const int32_t> corners = mesh.Corners(face);
    const Vector3& first = mesh.verts[corners[0]];
    Vector3 area = {};
    for (size_t k = 2; k < corners.size(); ++k)
        area += Cross(mesh.verts[corners[k - 1]] - first, mesh.verts[corners[k]] - first);
    return area;
}

SmoothOutline::SmoothOutline(const ImageMesh& source) : source(source) {
    if (!source.display || !source.vertexNormals || !source.backFaceFlags) return;
    constexpr float kHard = 0.5f;  // the cosine between two faces at rest: a bent joint is no hard edge
    const GeomMesh& mesh = *source.mesh;
    std::vector<Vector3> areas(mesh.numbElems);
    isHard.resize(mesh.numbVerts);
    normals.resize(mesh.numbVerts);
    for (int i = 0; i < mesh.numbElems; ++i) {
        if (!mesh.elems[i].IsFace()) continue;
        areas[i] = AreaOf(mesh, mesh.elems[i]);
        const Vector3 share = source.faceNormals[i] * Length(areas[i]);
        for (const int vertex : mesh.Corners(mesh.elems[i])) normals[vertex] += share;
    }
    for (const DisplayEdge& edge : source.display->Edges()) {
        if (!edge.opposite) {  // a seam has the normals of the whole skin
            for (const int vertex : {edge.startVertex, edge.endVertex})
                normals[vertex] = (*source.vertexNormals)[vertex];
            continue;
        }
        const Vector3 &area = areas[edge.element], &other = areas[edge.opposite->element];
        if (Dot(area, other) < kHard * Length(area) * Length(other))
            isHard[edge.startVertex] = isHard[edge.endVertex] = true;
    }
}

bool SmoothOutline::Has(const DisplayEdge& edge) const {
    if (isHard.empty() || isHard[edge.startVertex] || isHard[edge.endVertex]) return false;
    return edge.opposite ? source.backFaceFlags[edge.opposite->element] : IsSeam(edge);
}

// There the skin goes on with another mesh, which may turn away.
bool SmoothOutline::IsSeam(const DisplayEdge& edge) const {
    bool isSeam = false;
    source.display->edgeTable->ForEachEdgeAt(edge.startVertex, [&](int number) {
        const TVLEdgeTable::Edge& other = source.display->edgeTable->edges[number];
        isSeam = isSeam || (other.vertex0 + other.vertex1 == edge.startVertex + edge.endVertex && other.flags == 2);
    });
    return isSeam;
}

namespace {

struct Way {
    double x = 0, y = 0;
};

double Cross(const Way& a, const Way& b) {
    return a.x * b.y - a.y * b.x;
}

// How the outline leaves a corner on its way to another: along the edge, without what leads along the normal. Nothing
// where the normal looks to the viewer or the edge leaves the surface.
std::optional<Way> WayAlong(const Way& edge, const Vector3& normal) {
    constexpr double kBeside = 0.7, kSmooth = 0.7;
    const double x = normal.x, y = -normal.y, length = std::hypot(x, y);  // rows of an image run downwards
    if (length < kBeside) return std::nullopt;
    const double off = (edge.x * x + edge.y * y) / length;
    if (std::abs(off) > kSmooth * std::hypot(edge.x, edge.y)) return std::nullopt;
    return Way{edge.x - off * x / length, edge.y - off * y / length};
}

ImageCorner Between(const ImageCorner& from, const ImageCorner& to, double share) {
    const auto mix = [](const auto& a, const auto& b, auto t) { return a + (b - a) * t; };
    const float onSurface = float(share * to.w / mix(double(from.w), double(to.w), share));
    return {.z = mix(from.z, to.z, share),
            .w = mix(from.w, to.w, float(share)),
            .normal = Normalized(mix(from.normal, to.normal, onSurface)),
            .position = mix(from.position, to.position, onSurface),
            .tex = {mix(from.tex.u, to.tex.u, onSurface), mix(from.tex.v, to.tex.v, onSurface)},
            .basis = {mix(from.basis.u, to.basis.u, onSurface), mix(from.basis.v, to.basis.v, onSurface)}};
}

}  // namespace

void AppendOutlineCurve(const ImageCorner& from, const Vector3& fromNormal, const ImageCorner& to,
                        const Vector3& toNormal, std::vector<ImageCorner>& corners) {
    constexpr double kInvisible = 0.15;  // pixels
    constexpr int kMost = 12;
    const Way edge = {to.x - from.x, to.y - from.y};
    std::optional<Way> start = WayAlong(edge, fromNormal), end = WayAlong(edge, toNormal);
    if (!start || !end) return;
    if (Cross(edge, *start) < 0) start = edge;
    if (Cross(edge, *end) > 0) end = edge;
    const double off = std::hypot(start->x - end->x, start->y - end->y) / 8;
    const int steps = int(std::min(std::ceil(std::sqrt(off / kInvisible)), double(kMost)));
    for (int step = 1; step < steps; ++step) {
        const double t = double(step) / steps, rest = 1 - t;
        ImageCorner& corner = corners.emplace_back(Between(from, to, t));
        const double atStart = rest * rest * t, atEnd = -rest * t * t, atTo = t * t * (3 - 2 * t);
        corner.x = from.x + edge.x * atTo + start->x * atStart + end->x * atEnd;
        corner.y = from.y + edge.y * atTo + start->y * atStart + end->y * atEnd;
    }
}
