#include "tools/mkcontent/field_skin.h"

#include <map>

namespace {

using Node = std::array<int, 3>;

Node Moved(Node node, size_t axis, int steps) {
    node[axis % 3] += steps;
    return node;
}

void Relax(BodyMesh& mesh, const BodyField& field, int rounds) {
    for (int round = 0; round < rounds; ++round) {
        std::vector<Vec> sums(mesh.points.size());
        std::vector<double> counts(mesh.points.size());
        for (const BodyMesh::Face& face : mesh.faces) {
            for (size_t i = 0; i < 4; ++i) {
                sums[size_t(face.corners[i].point)] += mesh.points[size_t(face.corners[(i + 1) % 4].point)];
                ++counts[size_t(face.corners[i].point)];
            }
        }
        for (size_t i = 0; i < sums.size(); ++i)
            mesh.points[i] = AboveSkin(field, Mix(mesh.points[i], sums[i] / counts[i], 0.7), 0);
    }
}

}  // namespace

Vec AboveSkin(const BodyField& field, const Vec& p, double height) {
    if (p.x < 0) return Mirrored(AboveSkin(field, Mirrored(p), height));
    const Vec place = field.OnSkin(p, height == 0 ? 2 : 6);
    return height == 0 ? place : place + Normalized(field.Gradient(place)) * height;
}

BodyMesh SkinOfField(const BodyField& field, const Vec& low, const Vec& high, double cell) {
    const Node last = {int(high.x / cell), int((high.y - low.y) / cell), int((high.z - low.z) / cell)};
    const auto placeOf = [&](const Node& node) {
        return Vec{0, low.y, low.z} + Vec{1.0 * node[0], 1.0 * node[1], 1.0 * node[2]} * cell;
    };
    std::vector<bool> inside;
    for (int x = 0; x <= last[0]; ++x)
        for (int y = 0; y <= last[1]; ++y)
            for (int z = 0; z <= last[2]; ++z) inside.push_back(field(placeOf({x, y, z})) < 0);
    const auto isInside = [&](const Node& node) -> bool {
        return inside[size_t((std::abs(node[0]) * (last[1] + 1) + node[1]) * (last[2] + 1) + node[2])];
    };

    BodyMesh mesh;
    std::map<Node, int> points;
    const auto cornerIn = [&](const Node& node) {
        const auto [entry, isNew] = points.try_emplace(node, int(mesh.points.size()));
        if (isNew) mesh.points.push_back(placeOf(node) + Vec{0.5, 0.5, 0.5} * cell);
        return BodyMesh::Corner{entry->second, -1};
    };
    // Each edge that leaves the body gives a quad between the four cells around it.
    for (int x = -last[0]; x < last[0]; ++x) {
        for (int y = 0; y < last[1]; ++y) {
            for (int z = 0; z < last[2]; ++z) {
                const Node node = {x, y, z};
                for (size_t axis = 0; axis < 3; ++axis) {
                    if (isInside(node) == isInside(Moved(node, axis, 1))) continue;
                    const Node before = Moved(node, axis + 1, -1);
                    BodyMesh::Face face = {{cornerIn(node), cornerIn(before), cornerIn(Moved(before, axis + 2, -1)),
                                            cornerIn(Moved(node, axis + 2, -1))}};
                    if (!isInside(node)) std::ranges::reverse(face.corners);
                    mesh.faces.push_back(std::move(face));
                }
            }
        }
    }
    Relax(mesh, field, 4);
    return mesh;
}
