#include "cvkwriter/simplify/conversion.h"

#include <algorithm>

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/mesh/triangle_mesh.h"
#include "cvkwriter/simplify/history_builder.h"
#include "cvkwriter/simplify/mesh_compaction.h"
#include "cvkwriter/simplify/quadric_simplifier.h"
#include "cvkwriter/stream/errors.h"

namespace kvo {
namespace {

void DescribeMaterials(const DuTrans& object, IMESH& mesh) {
    if (const MaterialGroupSet* set = object.MaterialGroups()) {
        for (const MaterialGroup& group : set->groups) {
            const bool textured = bool(group.texture);
            const std::string number = std::to_string(mesh.materials.size());
            ImeshMaterial& material = mesh.materials.emplace_back();
            material.name = "Material #" + number + (textured ? ", Textured" : ", Non-Textured");
            material.textured = textured;
            if (textured) material.textureFile = "In Memory";
        }
        mesh.texCoords = set->texCoords;
    } else if (!object.texCoords.empty()) {
        mesh.materials.emplace_back().textured = true;
        mesh.texCoords = object.texCoords;
    }
}

// Indices come from outside: what does not exist becomes the first.
template <typename Value>
void CopyIndices(const int32_t* from, const std::vector<Value>& values, int32_t* to) {
    std::transform(from, from + 3, to, [&](int32_t index) { return size_t(index) < values.size() ? index : 0; });
}

ImeshFaceAttributes AttributesOf(Face* face, const std::array<int32_t, 3>& vertices, const DuTrans& object,
                                 const IMESH& mesh) {
    ImeshFaceAttributes attributes;
    if (const MaterialGroupSet* set = object.MaterialGroups()) {
        if (set->groupSlot) attributes.material = *face->Words(set->groupSlot);
        const size_t group = size_t(attributes.material);
        if (set->cornerSlot && group < set->groups.size() && set->groups[group].texture)
            CopyIndices(face->Words(set->cornerSlot), mesh.texCoords, attributes.texCoords);
    } else {
        CopyIndices(vertices.data(), mesh.texCoords, attributes.texCoords);
    }
    if (const CreaseNormalSet* set = object.CreaseNormals()) {
        if (set->smoothingSlot) attributes.smoothingGroup = *face->Words(set->smoothingSlot);
        if (set->normalSlot) CopyIndices(face->Words(set->normalSlot), mesh.normals, attributes.normals);
    } else {
        CopyIndices(vertices.data(), mesh.normals, attributes.normals);
    }
    return attributes;
}

IMESH Describe(DuTrans& object) {
    IMESH mesh;
    mesh.vertices = object.positions;
    mesh.sourceVertices.resize(mesh.vertices.size());
    for (Vertex* vertex : object.Mesh()->Vertices()) mesh.sourceVertices[size_t(vertex->index)] = vertex;
    DescribeMaterials(object, mesh);
    const CreaseNormalSet* set = object.CreaseNormals();
    if (!set || set->normals.empty()) object.ComputeNormals(false);
    mesh.normals = set ? set->normals : object.normals;
    for (Face* face : object.Mesh()->Faces()) {
        const std::array<int32_t, 3> vertices = {face->vertices[0]->index, face->vertices[1]->index,
                                                 face->vertices[2]->index};
        mesh.sourceFaces.push_back(face);
        mesh.faces.push_back(vertices);
        mesh.faceAttributes.push_back(AttributesOf(face, vertices, object, mesh));
    }
    return mesh;
}

bool IsFinite(const Vec3& p) {
    return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z);
}

std::unique_ptr<DuTrans> MakeProgressiveDuTrans(const SimplifiedMesh& simplified, DuTrans& source, int options) {
    auto progressive = std::make_unique<DuTrans>();
    source.TellAggregates([&](DuTransAgg& aggregate) { aggregate.CopyTo(*progressive); });
    if (source.properties) progressive->properties = std::make_unique<PropertyDictionary>(*source.properties);
    BuildUmfHistory(simplified, source, !(options & kDropNormals), *progressive);
    return progressive;
}

}  // namespace

std::unique_ptr<DuTrans> ConvertToDuTrans(DuTrans& object, const std::function<void(int)>& progress, int options) {
    if (object.positions.empty()) throw ErrorX("Unknown", "object doesn't have coords");
    if (!object.Mesh()) return nullptr;
    object.UpdateBounds(false);
    const Box box = object.Bounds();
    CompactDuTrans(object);
    if (object.positions.empty() || !std::ranges::all_of(object.positions, IsFinite)) return nullptr;

    constexpr float kProximity = 0.003f;  // of the largest side
    const Vec3 size = box.max - box.min;
    const std::optional<SimplifiedMesh> simplified =
        SimplifyMesh(Describe(object), {.proximity = kProximity * std::max({size.x, size.y, size.z}),
                                        .progress = progress,
                                        .progressInterval = std::max(1, object.VertexCount() / 100)});
    if (!simplified || simplified->mesh.faces.empty()) return nullptr;

    std::unique_ptr<DuTrans> progressive = MakeProgressiveDuTrans(*simplified, object, options);
    CompactDuTrans(*progressive);
    return progressive;
}

}  // namespace kvo
