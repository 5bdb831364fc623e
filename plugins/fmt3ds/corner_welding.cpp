#include "plugins/fmt3ds/corner_welding.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "plugins/fmt3ds/record_sort.h"

namespace {

// Sorting needs numbers that compare.
float Sound(float number) {
    return std::isfinite(number) ? number : 0;
}

Vector3 Sound(const Vector3& v) {
    return {Sound(v.x), Sound(v.y), Sound(v.z)};
}

auto Key(const Vector3& v) {
    return std::tuple(v.x, v.y, v.z);
}

// The part behind the point; a little below 1 counts as a little below 0.
float Folded(float coordinate) {
    const float part = coordinate - std::floor(coordinate);
    return part > 0.999f ? part - 1 : part;
}

struct Corner {
    Vector3 place, normal;
    GeomTexVertex texture;
    float foldedU = 0, foldedV = 0;
    size_t number = 0;  // 3 for each triangle

    auto Order() const { return std::tuple_cat(Key(place), Key(normal), std::tuple(foldedU, foldedV)); }
};

bool Weld(const Corner& a, const Corner& b) {
    constexpr float kTolerance = 0.00001f;
    return a.place == b.place && a.normal == b.normal && std::abs(a.foldedU - b.foldedU) <= kTolerance &&
           std::abs(a.foldedV - b.foldedV) <= kTolerance;
}

bool Wraps(const WeldedMesh& mesh, const WeldedMesh::Triangle& triangle, float GeomTexVertex::*axis) {
    constexpr float kMostWithoutSeam = 0.8f;
    const auto at = [&](int i) { return mesh.vertices[size_t(triangle.vertices[size_t(i)])].texture.*axis; };
    const auto [least, most] = std::minmax({at(0), at(1), at(2)});
    return most - least > kMostWithoutSeam;
}

}  // namespace

WeldedMesh BuildWeldedMesh(std::span<const ResolvedTriangle> triangles) {
    WeldedMesh mesh;
    std::vector<Corner> corners;
    corners.reserve(triangles.size() * 3);
    for (const ResolvedTriangle& triangle : triangles) {
        mesh.triangles.push_back({.edges = triangle.edges, .photometry = triangle.photometry});
        for (int i = 0; i < 3; ++i) {
            const GeomTexVertex texture{Sound(triangle.textureCoordinates[i].u),
                                        Sound(triangle.textureCoordinates[i].v)};
            corners.push_back({Sound(triangle.coordinates[i]), Sound(triangle.normals[i]), texture, Folded(texture.u),
                               Folded(texture.v), corners.size()});
        }
    }

    SortRecords(corners, &Corner::Order);
    for (size_t i = 0; i < corners.size(); ++i) {
        const Corner& corner = corners[i];
        if (i && Weld(corners[i - 1], corner)) {
            float& u = mesh.vertices.back().texture.u;
            u = std::min(u, corner.texture.u);
        } else {
            mesh.vertices.push_back({corner.place, corner.texture});
        }
        mesh.triangles[corner.number / 3].vertices[corner.number % 3] = int32_t(mesh.vertices.size()) - 1;
    }

    SortRecords(corners, [](const Corner& corner) { return Key(corner.normal); });
    for (const Corner& corner : corners) {
        if (mesh.normals.empty() || mesh.normals.back() != corner.normal) mesh.normals.push_back(corner.normal);
        mesh.triangles[corner.number / 3].normals[corner.number % 3] = int32_t(mesh.normals.size()) - 1;
    }

    for (WeldedMesh::Triangle& triangle : mesh.triangles) {
        triangle.wrapsInU = Wraps(mesh, triangle, &GeomTexVertex::u);
        triangle.wrapsInV = Wraps(mesh, triangle, &GeomTexVertex::v);
    }
    return mesh;
}
