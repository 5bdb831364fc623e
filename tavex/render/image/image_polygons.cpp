#include "tavex/render/image/image_polygons.h"

#include <map>

#include "tavex/scene/geometry/material.h"
#include "tavex/scene/geometry/mesh.h"

ImageMaterial::ImageMaterial(const MaterialRecord& record) : record(&record), highlight(kSteps + 1) {
    for (int i = 0; i <= kSteps; ++i)
        highlight[i] = std::max(float(std::pow(i / double(kSteps), record.NsExponent)), 1e-16f);
}

namespace {

// What a surface without a material of its own looks like.
const MaterialRecord kPlainMaterial = {.name = "Plain", .ReflectionColor = {}, .reflectionStrength = 0, .tExpo = 0};

// Collects the polygons of all meshes.
class PolygonCollector {
  public:
    PolygonCollector(ImagePolygons& result, int left, int top) : result(result), left(left), top(top) {}

    void Add(const ImageMesh& source) {
        const GeomMesh& mesh = *source.mesh;
        for (int i = 0; i < mesh.numbElems; ++i) {
            const GeomElement& element = mesh.elems[i];
            if (!element.IsFace() || element.IsHidden() || element.count < 3) continue;

            ImagePolygon polygon;
            const std::span<const int32_t> tex = mesh.TexCorners(i);
            polygon.hasTexture = int(tex.size()) >= element.count;
            polygon.hasBasis = source.bumpFrames != nullptr;
            corners.clear();
            for (int k = 0; k < element.count; ++k) {
                corners.push_back(CornerOf(source, i, mesh.sets[element.first + k]));
                if (!polygon.hasTexture) continue;
                const GeomTexVertex& place = mesh.texture->tverts[tex[k]];
                corners.back().tex = {place.u, place.v};
            }
            if (polygon.hasBasis) TurnMirroredBasis(source.backFaceFlags && source.backFaceFlags[i]);
            ClipBehindEye(corners);
            if (corners.size() < 3) continue;
            polygon.material = MaterialOf(source, element.material);
            Append(polygon);
        }
    }

  private:
    static ImageCorner CornerOf(const ImageMesh& source, int element, int vertex) {
        const Vector3& point = source.vertices[vertex];
        ImageCorner corner{.x = point.x, .y = point.y, .z = point.z, .w = source.vertexW[vertex]};
        corner.position = source.vertexPositions[vertex];
        corner.normal = source.vertexNormals ? (*source.vertexNormals)[vertex] : source.faceNormals[element];
        if (source.backFaceFlags && source.backFaceFlags[element]) corner.normal = -corner.normal;
        if (source.bumpFrames) corner.basis = (*source.bumpFrames)[vertex];
        return corner;
    }

    // Where the texture is mirrored, as on the second half of many bodies, its directions run the other way round. The
    // opposite ones then turn the normal to the right side.
    void TurnMirroredBasis(bool seenFromBehind) {
        float side = 0;
        for (const ImageCorner& corner : corners) side += Dot(Cross(corner.basis.u, corner.basis.v), corner.normal);
        if ((side < 0) == seenFromBehind) return;
        for (ImageCorner& corner : corners) corner.basis = {-corner.basis.u, -corner.basis.v};
    }

    // By name from the actor's list.
    const ImageMaterial* MaterialOf(const ImageMesh& source, int index) {
        const MaterialRecord* record = source.materials ? nullptr : &kPlainMaterial;
        if (source.materials && index < source.mesh->numbMaterials) {
            const std::string_view name = source.mesh->materials[index].name;
            for (record = source.materials; record && name != record->name;) record = record->next;
        }
        if (!record) record = &kPlainMaterial;
        const ImageMaterial*& material = known[record];
        if (!material) material = result.materials.emplace_back(std::make_unique<ImageMaterial>(*record)).get();
        return material;
    }

    void Append(ImagePolygon& polygon) {
        polygon.firstCorner = int(result.corners.size());
        polygon.cornerCount = int(corners.size());
        polygon.top = 1e30f;
        polygon.bottom = -1e30f;
        for (ImageCorner& corner : corners) {
            const float inverse = 1 / corner.w;
            corner.x = corner.x * inverse - left;
            corner.y = corner.y * inverse - top;
            corner.z *= inverse;
            corner.w = inverse;
            polygon.top = std::min(polygon.top, float(corner.y));
            polygon.bottom = std::max(polygon.bottom, float(corner.y));
            result.corners.push_back(corner);
        }
        result.polygons.push_back(polygon);
    }

    ImagePolygons& result;
    const int left, top;
    std::vector<ImageCorner> corners;
    std::map<const MaterialRecord*, const ImageMaterial*> known;
};

}  // namespace

ImagePolygons::ImagePolygons(std::span<const ImageMesh> meshes, int left, int top) {
    PolygonCollector collector(*this, left, top);
    for (const ImageMesh& mesh : meshes) collector.Add(mesh);
}
