#include "plugins/fmt3dmf/pending_geometry.h"

#include <algorithm>

namespace {

uint64_t CornerKey(uint32_t vertex, uint32_t face) {
    return uint64_t(vertex) << 32 | face;
}

// Those that the file does not give come from the others, or from the plane.
void CompleteNormals(Vector3 (&normals)[3], const Vector3 (&points)[3]) {
    const auto missing = std::ranges::count(normals, Vector3());
    const Vector3 substitute = V3Normalize(missing == 3 ? V3Cross(points[1] - points[0], points[2] - points[0])
                                                        : normals[0] + normals[1] + normals[2]);
    for (Vector3& normal : normals) {
        if (!missing) normal = V3Normalize(normal);
        if (normal == Vector3()) normal = substitute;
    }
}

}  // namespace

void PendingGeometry::Convert3dmfMesh(const MF3DMesh& mesh) {
    points.assign(mesh.vertices.begin(), mesh.vertices.end());
    std::span rest(mesh.indices);
    uint32_t face = 0;
    for (const int32_t size : mesh.sizes) {
        const auto polygon = rest.first(size_t(std::abs(size)));
        rest = rest.subspan(polygon.size());
        if (size < 0) continue;
        if (std::ranges::max(polygon) < points.size())
            for (size_t i = 2; i < polygon.size(); ++i)
                triangles.push_back({{polygon[0], polygon[i - 1], polygon[i]}, face});
        ++face;
    }
}

void PendingGeometry::Convert3dmfTriangle(const MF3DTriangle& triangle) {
    points.assign(triangle.points.begin(), triangle.points.end());
    triangles = {{{0, 1, 2}}};
}

void PendingGeometry::Convert3dmfTriGrid(const MF3DTriGrid& grid) {
    points.assign(grid.vertices.begin(), grid.vertices.end());
    for (uint32_t row = 0; row + 1 < grid.rows; ++row)
        for (uint32_t column = 0; column + 1 < grid.columns; ++column) {
            const uint32_t here = row * grid.columns + column, right = here + 1;
            const uint32_t below = here + grid.columns, across = below + 1;
            if ((row + column) % 2 == 0)
                triangles.insert(triangles.end(), {{{here, across, below}}, {{here, right, across}}});
            else
                triangles.insert(triangles.end(), {{{here, right, below}}, {{right, across, below}}});
        }
}

void PendingGeometry::BeginVertexSets(const MF3DAttributeSetList& list, size_t depth) {
    const bool excludes = list.packing.value == list.kExclude || list.indices.empty();
    vertexSets = {.depth = depth, .excludes = excludes, .listed = {list.indices.begin(), list.indices.end()}};
    if (excludes) std::ranges::sort(vertexSets->listed);
}

void PendingGeometry::BeginCorners(const MF3DMeshCorners& object, size_t depth) {
    CornerNumbers numbers(object.faces.size());
    auto face = object.faces.begin();
    for (uint32_t i = 0; i < object.corners.size(); ++i)
        for (uint32_t left = object.corners[i].faceCount; left > 0; --left)
            numbers.try_emplace(CornerKey(object.corners[i].vertex, *face++), i);
    corners = std::make_shared<const CornerNumbers>(std::move(numbers));
    cornerDepth = depth;
    cornerSets = 0;
    vertexSets.reset();
}

void PendingGeometry::BeginAttributeSet() {
    if (!vertexSets) return void(++cornerSets);
    VertexSets& sets = *vertexSets;
    if (sets.excludes) {
        while (std::ranges::binary_search(sets.listed, sets.next)) ++sets.next;
        sets.vertex = sets.next++;
    } else {
        sets.vertex = sets.next < sets.listed.size() ? sets.listed[sets.next++] : SIZE_MAX;
    }
}

template <typename Value>
void PendingGeometry::Add(Attribute<Value>& attribute, const Value& value) {
    if (vertexSets) {
        attribute.ofVertices.resize(points.size());
        if (vertexSets->vertex < points.size()) attribute.ofVertices[vertexSets->vertex] = value;
    } else if (corners) {
        if (attribute.corners != corners) attribute.corners = corners, attribute.ofCorners.clear();
        if (cornerSets > attribute.ofCorners.size()) attribute.ofCorners.resize(cornerSets - 1);
        attribute.ofCorners.push_back(value);
    }
}
template void PendingGeometry::Add(Attribute<Vector3>&, const Vector3&);
template void PendingGeometry::Add(Attribute<GeomTexVertex>&, const GeomTexVertex&);

void PendingGeometry::EndContainer(size_t depth) {
    if (vertexSets && vertexSets->depth == depth) vertexSets.reset();
    if (cornerDepth == depth) corners = nullptr;
}

template <typename Value>
Value PendingGeometry::Attribute<Value>::At(uint32_t vertex, uint32_t face) const {
    if (corners) {
        const auto corner = corners->find(CornerKey(vertex, face));
        if (corner != corners->end() && corner->second < ofCorners.size() && ofCorners[corner->second])
            return *ofCorners[corner->second];
    }
    return ofVertices.empty() ? Value() : ofVertices[vertex];
}

ResolvedTriangle PendingGeometry::Build3dmfTriangle(size_t index, const M4& matrix) const {
    const Triangle& triangle = triangles[index];
    ResolvedTriangle out;
    for (int i = 0; i < 3; ++i) {
        out.coordinates[i] = points[triangle.vertices[i]];
        out.normals[i] = normals.At(triangle.vertices[i], triangle.face);
        out.textureCoordinates[i] = places.At(triangle.vertices[i], triangle.face);
    }
    CompleteNormals(out.normals, out.coordinates);
    for (Vector3& point : out.coordinates) point = V3TransformPoint(point, matrix);
    for (Vector3& normal : out.normals) normal = V3TransformVector(normal, matrix);
    return out;
}
