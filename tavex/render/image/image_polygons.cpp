#include "tavex/render/image/image_polygons.h"

#include <map>

#include "tavex/base/all_processors.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/geometry/mesh.h"

ImageMaterial::ImageMaterial(const MaterialRecord& record) : record(&record), highlight(kSteps + 1) {
    for (int i = 0; i <= kSteps; ++i)
        highlight[i] = std::max(float(std::pow(i / double(kSteps), record.NsExponent)), 1e-16f);
}

namespace {

// What a surface without a material of its own looks like.
const MaterialRecord kPlainMaterial = {.name = "Plain", .ReflectionColor = {}, .reflectionStrength = 0, .tExpo = 0};

// The materials of an image, each once.
class MaterialList {
  public:
    explicit MaterialList(std::vector<std::unique_ptr<ImageMaterial>>& materials) : materials(materials) {}

    // Those of a mesh, by name from the actor's list, and the plain one behind them.
    std::vector<const ImageMaterial*> Of(const ImageMesh& source) {
        std::vector<const ImageMaterial*> found;
        for (const GeomMaterial& entry : source.mesh->Materials()) {
            const std::string_view name = entry.name;
            const MaterialRecord* record = source.materials;
            while (record && name != record->name) record = record->next;
            found.push_back(Find(record ? *record : kPlainMaterial));
        }
        found.push_back(Find(kPlainMaterial));
        return found;
    }

  private:
    const ImageMaterial* Find(const MaterialRecord& record) {
        const ImageMaterial*& material = known[&record];
        if (!material) material = materials.emplace_back(std::make_unique<ImageMaterial>(record)).get();
        return material;
    }

    std::vector<std::unique_ptr<ImageMaterial>>& materials;
    std::map<const MaterialRecord*, const ImageMaterial*> known;
};

// Some of the polygons of a mesh.
class PolygonBatch {
  public:
    PolygonBatch(const ImageMesh& source, std::span<const ImageMaterial* const> materials, int first, int end)
        : source(source), materials(materials), first(first), end(end) {}

    void Collect(int left, int top) {
        const GeomMesh& mesh = *source.mesh;
        size_t most = 0;  // the eye's plane can cut a corner into two, but rarely does
        for (int i = first; i < end; ++i) most += mesh.elems[i].count;
        corners.reserve(most);
        polygons.reserve(end - first);
        for (int i = first; i < end; ++i) {
            const GeomElement& element = mesh.elems[i];
            if (!element.IsFace() || element.IsHidden() || element.count < 3) continue;

            const bool fromBehind = IsSeenFromBehind(i);
            if (fromBehind && source.isFloor) continue;
            ImagePolygon polygon{.isFloor = source.isFloor};
            const std::span<const int32_t> tex = mesh.TexCorners(i);
            polygon.hasTexture = int(tex.size()) >= element.count;
            polygon.hasBasis = source.bumpFrames != nullptr;
            outline.clear();
            for (int k = 0; k < element.count; ++k) {
                outline.push_back(CornerOf(i, mesh.sets[element.first + k], fromBehind));
                if (!polygon.hasTexture) continue;
                const GeomTexVertex& place = mesh.texture->tverts[tex[k]];
                outline.back().tex = {place.u, place.v};
            }
            if (polygon.hasBasis) TurnMirroredBasis(fromBehind);
            ClipPolygon(outline);
            if (outline.size() < 3) continue;
            polygon.material = materials[std::min(size_t(element.material), materials.size() - 1)];
            Append(polygon, left, top);
        }
        // Only now do the corners stay where they are.
        const ImageCorner* corner = corners.data();
        for (ImagePolygon& polygon : polygons) {
            polygon.corners = {corner, polygon.corners.size()};
            corner += polygon.corners.size();
        }
    }

    std::vector<ImageCorner> corners;
    std::vector<ImagePolygon> polygons;

  private:
    // Where a body turns away, a bent polygon may show a corner of its front although its whole does not.
    bool IsSeenFromBehind(int element) const {
        if (!source.backFaceFlags || !source.backFaceFlags[element]) return false;
        const std::span<const int32_t> vertices = source.mesh->Corners(source.mesh->elems[element]);
        const size_t count = vertices.size();
        const auto pixel = [&](size_t k) {
            const int32_t vertex = vertices[k % count];
            return source.vertices[vertex] * (1 / source.vertexW[vertex]);
        };
        const auto isBeforeEye = [&](int32_t vertex) {
            return source.vertexW[vertex] < 0 || source.vertexW[vertex] == 1;
        };
        if (count < 4 || !std::ranges::all_of(vertices, isBeforeEye)) return true;
        double front = 0, back = 0;
        for (size_t k = 0; k < count; ++k) {
            const Vector3 a = pixel(k), b = pixel(k + 1) - a, c = pixel(k + 2) - a;
            const double area = double(b.x) * c.y - double(b.y) * c.x;
            (area < 0 ? front : back) += std::abs(area);
        }
        constexpr double kVisible = 0.001;
        return front <= kVisible * back;
    }

    ImageCorner CornerOf(int element, int vertex, bool fromBehind) const {
        const Vector3& point = source.vertices[vertex];
        ImageCorner corner{.x = point.x, .y = point.y, .z = point.z, .w = source.vertexW[vertex]};
        corner.position = source.vertexPositions[vertex];
        corner.normal = source.vertexNormals ? (*source.vertexNormals)[vertex] : source.faceNormals[element];
        if (fromBehind) corner.normal = -corner.normal;
        if (source.bumpFrames) corner.basis = (*source.bumpFrames)[vertex];
        return corner;
    }

    // Where the texture is mirrored, as on the second half of many bodies, its directions run the other way round. The
    // opposite ones then turn the normal to the right side.
    void TurnMirroredBasis(bool seenFromBehind) {
        float side = 0;
        for (const ImageCorner& corner : outline) side += Dot(Cross(corner.basis.u, corner.basis.v), corner.normal);
        if ((side < 0) == seenFromBehind) return;
        for (ImageCorner& corner : outline) corner.basis = {-corner.basis.u, -corner.basis.v};
    }

    void Append(ImagePolygon& polygon, int left, int top) {
        constexpr double kFloorDepth = 1e-5;  // more than rounding makes of one depth
        polygon.top = 1e30f;
        polygon.bottom = -1e30f;
        for (ImageCorner& corner : outline) {
            const float inverse = 1 / corner.w;
            corner.x = corner.x * inverse - left;
            corner.y = corner.y * inverse - top;
            corner.z = corner.z * inverse - (source.isFloor ? kFloorDepth : 0);
            corner.w = inverse;
            polygon.top = std::min(polygon.top, float(corner.y));
            polygon.bottom = std::max(polygon.bottom, float(corner.y));
        }
        polygon.corners = outline;  // how many
        corners.insert(corners.end(), outline.begin(), outline.end());
        polygons.push_back(polygon);
    }

    const ImageMesh& source;
    const std::span<const ImageMaterial* const> materials;
    const int first, end;
    std::vector<ImageCorner> outline;
};

}  // namespace

ImagePolygons::ImagePolygons(std::span<const ImageMesh> meshes, int left, int top) {
    constexpr int kBatch = 1024;
    MaterialList list(materials);
    std::vector<std::vector<const ImageMaterial*>> ofMeshes;
    for (const ImageMesh& mesh : meshes) ofMeshes.push_back(list.Of(mesh));
    std::vector<PolygonBatch> batches;
    for (size_t m = 0; m < meshes.size(); ++m) {
        const int count = meshes[m].mesh->numbElems;
        for (int i = 0; i < count; i += kBatch)
            batches.emplace_back(meshes[m], ofMeshes[m], i, std::min(i + kBatch, count));
    }
    ForEachAtOnce(int(batches.size()), [&](int i) { batches[i].Collect(left, top); });
    size_t count = 0;
    for (const PolygonBatch& batch : batches) count += batch.polygons.size();
    polygons.reserve(count);
    for (PolygonBatch& batch : batches) {
        polygons.insert(polygons.end(), batch.polygons.begin(), batch.polygons.end());
        corners.push_back(std::move(batch.corners));
    }
}
