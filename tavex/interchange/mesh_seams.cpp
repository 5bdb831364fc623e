#include "tavex/interchange/mesh_seams.h"

#include <map>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/geometry/mesh_measures.h"

namespace {

constexpr float kFineness = 10000;
using Place = Openings::Place;

Vector3 PointAt(const Place& place) {
    return Vector3{float(place[0]), float(place[1]), float(place[2])} * (1 / kFineness);
}

}  // namespace

Openings OpeningsOf(const GeomMesh& mesh) {
    const auto placeOf = [&](int32_t corner) {
        const Vector3 point = mesh.verts[corner] * kFineness;
        return Place{std::lround(point.x), std::lround(point.y), std::lround(point.z)};
    };
    std::set<std::vector<Place>> faces;  // a cloth and its lining are one
    std::map<std::pair<Place, Place>, int> edges;
    for (const GeomElement& element : mesh.Elements()) {
        if (!element.IsFace() || element.IsHidden() || element.count < 3) continue;
        std::vector<Place> corners;
        for (const int32_t corner : mesh.Corners(element)) corners.push_back(placeOf(corner));
        std::vector<Place> sorted = corners;
        std::ranges::sort(sorted);
        if (!faces.insert(std::move(sorted)).second) continue;
        for (size_t i = 0; i < corners.size(); ++i) {
            const std::pair edge(corners[i], corners[(i + 1) % corners.size()]);
            if (edge.first != edge.second) ++edges[edge];
        }
    }
    Openings openings;
    for (const auto& [edge, count] : edges) {
        if (count != 1 || edges.contains({edge.second, edge.first})) continue;
        openings.edges.push_back(edge);
        openings.points.insert({edge.first, edge.second});
    }
    return openings;
}

std::optional<Seam> SeamBetween(const Openings& part, const Openings& other) {
    constexpr int kLeast = 4;
    const auto isShared = [&](const Place& place) { return other.points.contains(place); };
    BoundingBox box;
    InitBounds(&box);
    int count = 0;
    for (const Place& place : part.points) {
        if (!isShared(place)) continue;
        const Vector3 point = PointAt(place);
        ExtendBounds(&point, 1, &box);
        ++count;
    }
    if (count < kLeast) return {};
    const Vector3 half = (box.maximum - box.minimum) * 0.5f;
    Seam seam{box.minimum + half, std::max({half.x, half.y, half.z}), {}};

    // A few points that lie astray do not move the middle of the edges.
    Vector3 sum, area;
    float length = 0;
    for (const auto& [first, second] : part.edges) {
        if (!isShared(first) || !isShared(second)) continue;
        const Vector3 from = PointAt(first) - seam.middle, to = PointAt(second) - seam.middle;
        const float share = Length(to - from);
        sum += (from + to) * (share / 2);
        length += share;
        area += Cross(from, to);
    }
    if (length > 0) seam.middle += sum * (1 / length);
    constexpr float kIsOpening = 0.5f;  // not just a line, in squares of the radius
    if (Length(area) <= kIsOpening * seam.radius * seam.radius) return seam;
    seam.normal = Normalized(area);
    constexpr float kHardlyLeans = 0.87f;  // a ragged one may
    for (size_t axis = 0; axis < 3; ++axis) {
        if (std::abs(seam.normal[axis]) < kHardlyLeans) continue;
        seam.normal = {};
        seam.normal[axis] = 1;
    }
    return seam;
}
