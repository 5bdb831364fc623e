#include "tavex/scene/geometry/mesh_measures.h"

#include "tavex/base/arrays.h"
#include "tavex/base/fast_loops.h"
#include "tavex/base/four_numbers.h"
#include "tavex/scene/geometry/mesh.h"

namespace {

constexpr float kEyeDistance = 1.1f;  // of the facing test, along z

Vector3 Middle(const BoundingBox& box) {
    return (box.minimum + box.maximum) * 0.5f;
}

void StoreBounds(const BoundingBox& box, Vector3* minimum, Vector3* maximum, Vector3* centre) {
    *minimum = box.minimum;
    *maximum = box.maximum;
    *centre = Middle(box);
}

BoundingBox VertexBounds(const GeomMesh* mesh) {
    BoundingBox box;
    InitBounds(&box);
    ExtendBounds(mesh->verts, mesh->numbVerts, &box);
    return box;
}

bool HasNormal(const GeomElement& element) {
    return element.IsFace() && element.count >= 3;
}

Float4 SideBySide(const Vector3& v) {
    return Float4{v.x, v.y, v.z, 0};
}

// Newell's sums over the corners of an element: they point along its normal.
Vector3 AlongNormal(const Float4* points, std::span<const int32_t> corners) {
    Float4 sum = {}, previous = points[corners.back()];
    for (const int32_t vertex : corners) {
        const Float4 corner = points[vertex];
        const Float4 way = previous - corner, both = previous + corner;
        sum += __builtin_shufflevector(way, way, 1, 2, 0, 3) * __builtin_shufflevector(both, both, 2, 0, 1, 3);
        previous = corner;
    }
    return {sum[0], sum[1], sum[2]};
}

// The direction from the centre of a triangle in which one texture coordinate grows while the other stays. The corner
// coordinates are (across, along): the direction leads where an edge crosses the centre's line on the growing side.
Vector3 TextureDirection(const Vector3 positions[3], const float along[3], const float across[3]) {
    const Vector3 centre = (positions[0] + positions[1] + positions[2]) * (1 / 3.0f);
    const float alongCentre = (along[0] + along[1] + along[2]) / 3,
                acrossCentre = (across[0] + across[1] + across[2]) / 3;
    Vector3 direction;
    for (int i = 0; i < 3; ++i) {
        const int next = (i + 1) % 3;
        if ((across[i] < acrossCentre) == (across[next] < acrossCentre) || across[i] == acrossCentre ||
            across[next] == acrossCentre)
            continue;
        const float t = (acrossCentre - across[i]) / (across[next] - across[i]);
        if (along[i] + t * (along[next] - along[i]) > alongCentre)
            direction = Normalized(positions[i] + (positions[next] - positions[i]) * t - centre);
    }
    return direction;
}

// Cuts one polygon into triangles of its own corners, given as positions in the polygon: ear after ear, so that hollow
// polygons keep their outline. Empty for a polygon without area.
std::vector<std::array<int, 3>> CutIntoTriangles(std::span<const Vector3> points) {
    Vector3 normal;
    NewellNormal(points.data(), int(points.size()), &normal, false);
    if (normal == Vector3()) return {};

    // Seen along the axis that the polygon faces most, counter-clockwise.
    const Vector3 size = {std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)};
    const int axis = size.x > size.y ? (size.x > size.z ? 0 : 2) : (size.y > size.z ? 1 : 2);
    const int right = (axis + (normal[axis] > 0 ? 1 : 2)) % 3, up = (axis + (normal[axis] > 0 ? 2 : 1)) % 3;
    auto turn = [&](int a, int b, int c) {
        return (double(points[b][right]) - points[a][right]) * (double(points[c][up]) - points[a][up]) -
               (double(points[b][up]) - points[a][up]) * (double(points[c][right]) - points[a][right]);
    };

    std::vector<int> left(points.size());
    for (size_t i = 0; i < left.size(); ++i) left[i] = int(i);
    std::vector<std::array<int, 3>> triangles;
    size_t at = 0, tried = 0;
    while (left.size() > 3) {
        const size_t count = left.size();
        const int previous = left[at % count], corner = left[(at + 1) % count], next = left[(at + 2) % count];
        const bool convex = turn(previous, corner, next) > 0;
        const bool free = std::ranges::none_of(left, [&](int other) {
            return points[other] != points[previous] && points[other] != points[corner] &&
                   points[other] != points[next] && turn(previous, corner, other) >= 0 &&
                   turn(corner, next, other) >= 0 && turn(next, previous, other) >= 0;
        });
        // When no ear is left the outline crosses itself: any corner will do.
        if ((convex && free) || tried > 2 * count) {
            triangles.push_back({previous, corner, next});
            at = (at + 1) % count;
            left.erase(left.begin() + at);  // what is left begins at the next corner
            tried = 0;
        } else {
            ++at;
            ++tried;
        }
        at %= left.size();
    }
    triangles.push_back({left[at], left[(at + 1) % 3], left[(at + 2) % 3]});
    return triangles;
}

}  // namespace

void InitBounds(BoundingBox* box) {
    *box = {{1e24f, 1e24f, 1e24f}, {-1e24f, -1e24f, -1e24f}};
}

void ExtendBounds(const Vector3* points, int count, BoundingBox* box) {
    Vector3 minimum = box->minimum, maximum = box->maximum;
    for (const Vector3& point : std::span(points, size_t(count))) {
        minimum = {std::min(minimum.x, point.x), std::min(minimum.y, point.y), std::min(minimum.z, point.z)};
        maximum = {std::max(maximum.x, point.x), std::max(maximum.y, point.y), std::max(maximum.z, point.z)};
    }
    *box = {minimum, maximum};
}

void BoundsCorners(Vector3 corners[8], const BoundingBox& box) {
    const Vector3 &low = box.minimum, &high = box.maximum;
    for (int top = 0; top < 2; ++top) {
        const float z = top ? high.z : low.z;
        corners[4 * top] = {low.x, low.y, z};
        corners[4 * top + 1] = {high.x, low.y, z};
        corners[4 * top + 2] = {high.x, high.y, z};
        corners[4 * top + 3] = {low.x, high.y, z};
    }
}

void GeomBounds(const GeomMesh* mesh, Vector3* minimum, Vector3* maximum, Vector3* centre) {
    StoreBounds(mesh->numbVerts > 0 ? VertexBounds(mesh) : BoundingBox(), minimum, maximum, centre);
}

void GeomFaceBounds(const GeomMesh* mesh, Vector3* minimum, Vector3* maximum, Vector3* centre) {
    if (mesh->numbVerts == 0) return;
    BoundingBox box;
    InitBounds(&box);
    for (const GeomElement& element : mesh->Elements()) {
        if (element.IsHidden() || !HasNormal(element)) continue;
        for (int32_t vertex : mesh->Corners(element)) ExtendBounds(&mesh->verts[vertex], 1, &box);
    }
    StoreBounds(box, minimum, maximum, centre);
}

void GeomNormalizeSize(GeomMesh* mesh) {
    const BoundingBox box = VertexBounds(mesh);
    const Vector3 size = box.maximum - box.minimum;
    const float largest = std::max({size.x, size.y, size.z});
    if (mesh->numbVerts == 0 || largest == 0) return;
    const Vector3 centre = Middle(box);
    for (Vector3& vertex : mesh->Vertices()) vertex = (vertex - centre) * (0.75f / largest);
}

void GeomScale(GeomMesh* mesh, float factor) {
    if (factor == 1) return;
    for (Vector3& vertex : mesh->Vertices()) vertex *= factor;
}

void GeomTranslate(GeomMesh* mesh, float dx, float dy, float dz) {
    for (Vector3& vertex : mesh->Vertices()) vertex += {dx, dy, dz};
}

void GeomSetFloor(GeomMesh* mesh, float height) {
    if (mesh->numbVerts > 0) GeomTranslate(mesh, 0, height - VertexBounds(mesh).minimum.y, 0);
}

const GeomElement* GeomElementPoints(const GeomMesh* mesh, int element, Vector3* points, int* count) {
    if (!mesh || !points || !count) return nullptr;
    const GeomElement& found = mesh->elems[element];
    for (int32_t vertex : mesh->Corners(found)) *points++ = mesh->verts[vertex];
    *count = found.count;
    return &found;
}

void NewellNormal(const Vector3* points, int count, Vector3* normal, bool normalize) {
    if (!points || count == 0) return;
    Vector3 sum;
    const Vector3* previous = &points[count - 1];
    for (const Vector3& point : std::span(points, size_t(count))) {
        sum.x += (previous->y - point.y) * (previous->z + point.z);
        sum.y += (previous->z - point.z) * (previous->x + point.x);
        sum.z += (previous->x - point.x) * (previous->y + point.y);
        previous = &point;
    }
    *normal = normalize ? Normalized(sum) : sum;
}

// Those without length stay as they are.
FAST_LOOP static void NormalizeAll(Vector3* vectors, int count) {
    for (int i = 0; i < count; ++i) {
        const float length = Length(vectors[i]);
        vectors[i] *= length > 0 ? 1 / length : 1;
    }
}

void GeomElementNormals(const GeomMesh* mesh, Vector3* normals) {
    static std::vector<Float4> points;
    points.resize(std::max(points.size(), size_t(mesh->numbVerts)));
    std::ranges::transform(mesh->Vertices(), points.begin(), SideBySide);
    for (const GeomElement& element : mesh->Elements()) {
        if (HasNormal(element)) *normals = AlongNormal(points.data(), mesh->Corners(element));
        ++normals;
    }
    NormalizeAll(normals - mesh->numbElems, mesh->numbElems);
}

void GeomElementNormalsFacing(GeomMesh* mesh, Vector3* normals) {
    GeomElementNormals(mesh, normals);
    for (GeomElement& element : mesh->Elements()) {
        const Vector3& normal = *normals++;
        element.elemFlags &= ~kElementFacesAway;
        if (!HasNormal(element)) continue;
        const Vector3& corner = mesh->verts[mesh->sets[element.first]];
        if (Dot(corner - Vector3{0, 0, kEyeDistance}, normal) >= 0) element.elemFlags |= kElementFacesAway;
    }
}

Vector3* GeomVertexNormals(const GeomMesh* mesh, const Vector3* elementNormals, Vector3* vertexNormals) {
    if (!vertexNormals) vertexNormals = NewArrayOf<Vector3>(mesh->numbVerts);
    if (!vertexNormals) return nullptr;
    static std::vector<Float4> sums;
    sums.assign(mesh->numbVerts, Float4{});
    for (const GeomElement& element : mesh->Elements()) {
        const Float4 normal = SideBySide(*elementNormals++);
        for (int32_t vertex : mesh->Corners(element)) sums[vertex] += normal;
    }
    for (int i = 0; i < mesh->numbVerts; ++i) vertexNormals[i] = {sums[i][0], sums[i][1], sums[i][2]};
    NormalizeAll(vertexNormals, mesh->numbVerts);
    return vertexNormals;
}

bool GeomVertexNormalsAndBasis(const GeomMesh* mesh, const Vector3* elementNormals, Vector3** vertexNormals,
                               const TextureBasis* elementBasis, TextureBasis* vertexBasis) {
    *vertexNormals = GeomVertexNormals(mesh, elementNormals, nullptr);
    if (!*vertexNormals) return false;
    if (!vertexBasis) return true;

    const std::span basis(vertexBasis, size_t(mesh->numbVerts));
    std::ranges::fill(basis, TextureBasis());
    for (const GeomElement& element : mesh->Elements()) {
        for (int32_t vertex : mesh->Corners(element)) {
            basis[vertex].u += elementBasis->u;
            basis[vertex].v += elementBasis->v;
        }
        ++elementBasis;
    }
    for (TextureBasis& directions : basis) directions = {Normalized(directions.u), Normalized(directions.v)};
    return true;
}

TextureBasis* GeomTextureBasis(const GeomMesh* mesh) {
    if (!mesh->texture) return nullptr;
    TextureBasis* basis = NewArrayOfZeroed<TextureBasis>(mesh->numbElems);
    if (!basis) return nullptr;
    for (int i = 0; i < mesh->numbElems; ++i) {
        const std::span<int32_t> texCorners = mesh->TexCorners(i);
        if (mesh->elems[i].count < 3 || texCorners.size() < 3) continue;

        Vector3 positions[3];
        float u[3], v[3];
        for (int corner = 0; corner < 3; ++corner) {
            positions[corner] = mesh->verts[mesh->sets[mesh->elems[i].first + corner]];
            u[corner] = mesh->texture->tverts[texCorners[corner]].u;
            v[corner] = mesh->texture->tverts[texCorners[corner]].v;
        }
        basis[i] = {TextureDirection(positions, u, v), TextureDirection(positions, v, u)};
    }
    return basis;
}

void GeomTriangulate(GeomMesh* mesh) {
    const int polygonCount = mesh->numbElems;
    std::vector<Vector3> points;
    for (int i = 0; i < polygonCount; ++i) {
        const GeomElement element = mesh->elems[i];
        if (element.IsHidden() || !element.IsFace() || element.count <= 3) continue;
        points.resize(element.count);
        int count = 0;
        GeomElementPoints(mesh, i, points.data(), &count);

        const std::vector<uint32_t> groups(mesh->Groups(i).begin(), mesh->Groups(i).end());
        bool complete = true;
        const std::vector<std::array<int, 3>> triangles = CutIntoTriangles(points);
        for (const std::array<int, 3>& triangle : triangles) {
            const std::span<int32_t> corners = mesh->Corners(element), texCorners = mesh->TexCorners(i);
            int32_t vertices[3], texVertices[3] = {};
            for (int k = 0; k < 3; ++k) {
                vertices[k] = corners[triangle[k]];
                if (!texCorners.empty()) texVertices[k] = texCorners[triangle[k]];
            }
            complete = complete && GeomAddElement(mesh, vertices, 3, texCorners.empty() ? nullptr : texVertices, 3,
                                                  GeomElementKind(element.kind), groups.data(), element.material);
        }
        if (complete && !triangles.empty()) mesh->elems[i].elemFlags |= kElementHidden;
    }
}
