#include "cvkwriter/object_builder.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "cvkwriter/cvk_object.h"
#include "cvkwriter/mesh/triangle_mesh.h"
#include "cvkwriter/ref_counting.h"
#include "cvkwriter/simplify/conversion.h"

namespace kvo {

namespace {

template <typename Item, typename Source>
void Copy(std::vector<Item>& target, const Source* source, int64_t count) {
    target.resize(source && count > 0 ? count : 0);
    if (!target.empty()) std::memcpy(static_cast<void*>(target.data()), source, target.size() * sizeof(Item));
}

// What the program names has to be there: all else means the first item.
std::array<int32_t, 3> Checked(std::array<int32_t, 3> indices, size_t count) {
    for (int32_t& index : indices)
        if (size_t(index) >= count) index = 0;
    return indices;
}

// A face may have been turned to agree with its neighbours: its corners are known by their vertices.
void SetCornerWords(Face& face, int slot, const std::array<int32_t, 3>& vertices, const std::array<int32_t, 3>& words) {
    for (int k = 0; k < 3; ++k)
        face.Words(slot)[k] = words[size_t(std::ranges::find(vertices, face.vertices[k]->index) - vertices.begin())];
}

std::shared_ptr<const Snap> CopyImage(ICvkTexture& texture) {
    constexpr int32_t kLargestSide = 65535;
    int32_t width = 0, height = 0, components = 0;
    texture.GetSize(&width, &height, &components);
    const bool sound = width >= 0 && width <= kLargestSide && height >= 0 && height <= kLargestSide &&
                       components >= 1 && components <= 4;
    if (!sound) return std::make_shared<Snap>();
    auto image = std::make_shared<Snap>(width, height, components);
    for (int32_t y = 0; y < height; ++y)
        if (const void* row = texture.GetRow(y)) std::memcpy(image->Row(y), row, size_t(width) * components);
    return image;
}

Ref<TxtInfo> MakeTxtInfo(ICvkTexture* texture) {
    if (!texture) return nullptr;
    if (void* own = texture->QueryInterface(&kLibraryTexture)) return static_cast<CCvkTexture*>(own)->Texture();
    Ref<TxtInfo> info = new TxtInfo;
    info->image = CopyImage(*texture);
    info->name = texture->GetName() ? texture->GetName() : "";
    info->kind = texture->GetKind() & 1;
    info->quality = std::clamp(texture->GetQuality(), 0, 100);
    info->flag6 = texture->GetFlag6(), info->flag7 = texture->GetFlag7(), info->flag9 = texture->GetFlag9();
    int32_t first = 0, second = 0;
    texture->GetFlags8(&first, &second);
    info->flags8[0] = first & 1, info->flags8[1] = second & 1;
    return info;
}

MaterialRecord MakeMatInfo(ICvkMaterial& material) {
    MaterialRecord record;
    record.colours[MaterialRecord::kColour0] = 0x0C0C0C;
    record.colours[MaterialRecord::kDiffuse] = 0xCCCCCC;
    record.flags = 0x1F;
    float rgb[3] = {};
    if (material.GetDiffuse(rgb)) record.colours[MaterialRecord::kDiffuse] = PackColour(rgb);
    if (material.GetSpecular(rgb)) record.colours[MaterialRecord::kSpecular] = PackColour(rgb);
    if (material.GetAmbient(rgb)) record.colours[MaterialRecord::kAmbient] = PackColour(rgb);
    if (material.GetColour4(rgb)) record.colours[MaterialRecord::kColour0] = PackColour(rgb);
    int32_t shininess = 25;
    material.GetInt(&shininess);
    record.shininess = int16_t(std::clamp(shininess, 0, 128));
    return record;
}

}  // namespace

void CCvkObjectBuilder::SetPositions(const float* positions, int32_t count) {
    Copy(data_.positions, positions, count);
}

void CCvkObjectBuilder::SetTriangles(const int32_t* triples, int32_t count) {
    Copy(data_.triangles, triples, count);
}

void CCvkObjectBuilder::SetTextureCoords(const float* coords, int32_t count) {
    Copy(data_.texCoords, coords, count);
}

void CCvkObjectBuilder::SetNormals(const float* normals, int32_t count) {
    Copy(data_.normals, normals, count);
}

void CCvkObjectBuilder::SetTriangleNormalIndices(const int32_t* triples) {
    Copy(data_.normalIndices, triples, data_.triangles.size());
}

void CCvkObjectBuilder::SetSmoothingGroups(const uint32_t* words) {
    Copy(data_.smoothingGroups, words, data_.triangles.size());
}

void CCvkObjectBuilder::SetTransform(const CvkTransform* t) {
    data_.transform = XFormRecord::FromAxis(t->scale, {t->axis[0], t->axis[1], t->axis[2]}, t->angle,
                                            {t->translation[0], t->translation[1], t->translation[2]});
}

CCvkObjectBuilder::Group* CCvkObjectBuilder::FindGroup(int32_t group) {
    return size_t(group) < data_.groups.size() ? &data_.groups[group] : nullptr;
}

void CCvkObjectBuilder::SetGroupCount(int32_t count) {
    data_.groups.resize(std::max(count, 0));
}

void CCvkObjectBuilder::SetGroupTriangles(int32_t group, const int32_t* triangles, int32_t count) {
    if (Group* g = FindGroup(group)) Copy(g->triangles, triangles, count);
}

void CCvkObjectBuilder::SetGroupTexCoordIndices(int32_t group, const int32_t* triples) {
    if (Group* g = FindGroup(group)) Copy(g->texCoordIndices, triples, g->triangles.size());
}

void CCvkObjectBuilder::SetGroupTexture(int32_t group, ICvkTexture* texture) {
    if (Group* g = FindGroup(group)) g->texture = texture;
}

void CCvkObjectBuilder::SetGroupMaterial(int32_t group, ICvkMaterial* material) {
    if (Group* g = FindGroup(group)) g->material = material;
}

ICvkObject* CCvkObjectBuilder::Build(ICvkCallback* callback) {
    std::unique_ptr<DuTrans> mesh = BuildMesh(callback);
    return mesh ? new irefobj_del<CCvkObject>(std::move(mesh)) : nullptr;
}

std::unique_ptr<DuTrans> CCvkObjectBuilder::BuildMesh(ICvkCallback* callback) {
    Data data = std::exchange(data_, {});
    const auto isFinite = [](const Vec3& p) { return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z); };
    if (data.positions.empty() || data.triangles.empty() || !std::ranges::all_of(data.positions, isFinite))
        return nullptr;

    auto mesh = std::make_unique<DuTrans>();
    mesh->positions = std::move(data.positions);
    mesh->transform = data.transform;
    mesh->texture = MakeTxtInfo(data.texture);
    if (data.material) mesh->material = std::make_unique<MaterialRecord>(MakeMatInfo(*data.material));

    // The faces get room for what they carry before they are made.
    mesh->SetMesh(std::make_unique<DuTriang>());
    if (data.NeedsCreaseNormals()) {
        auto set = std::make_unique<CreaseNormalSet>();
        set->SetAngleBased(data.creaseAngle.has_value());
        if (!data.smoothingGroups.empty()) set->UseSmoothingGroups();
        set->Attach(mesh->Mesh());
        mesh->SetCreaseNormals(std::move(set));
    } else if (data.normalsByVertex && !data.normals.empty()) {
        mesh->normals = std::move(data.normals);
        mesh->normals.resize(mesh->positions.size());
        mesh->flags |= DuTrans::kNormalsValid;
    }
    if (!data.groups.empty()) {
        auto set = std::make_unique<MaterialGroupSet>();
        set->textured = std::ranges::any_of(data.groups, [](const Group& group) { return group.texture != nullptr; });
        set->Attach(mesh->Mesh());
        mesh->SetMaterialGroups(std::move(set));
    } else if (!data.texCoords.empty()) {
        mesh->texCoords = std::move(data.texCoords);
        mesh->texCoords.resize(mesh->positions.size());
    }
    mesh->SetTriangles(data.triangles);

    // Triangles without area have made no face: the others close the gaps.
    std::vector<Face*> faceOf(data.triangles.size());
    int index = mesh->FaceCount();
    for (Face* face : mesh->Mesh()->Faces()) {
        faceOf[face->index] = face;
        face->index = --index;
    }
    if (mesh->CreaseNormals()) FillCreaseNormals(data, *mesh, faceOf);
    if (mesh->MaterialGroups()) FillMaterialGroups(data, *mesh, faceOf);
    if (!data.progressive || mesh->FaceCount() == 0) return mesh;

    int total = 0;
    const auto report = [&](int left) {
        total = std::max({total, left, 1});
        if (callback) callback->Progress(1 - float(left) / float(total));
    };
    std::unique_ptr<DuTrans> progressive = ConvertToDuTrans(*mesh, report);
    return progressive ? std::move(progressive) : std::move(mesh);
}

void CCvkObjectBuilder::FillCreaseNormals(const Data& data, DuTrans& mesh, const std::vector<Face*>& faceOf) {
    CreaseNormalSet& set = *mesh.CreaseNormals();
    set.normals = data.normals;
    for (size_t i = 0; i < faceOf.size(); ++i) {
        if (!faceOf[i]) continue;
        const Triple indices = i < data.normalIndices.size() ? data.normalIndices[i] : Triple{};
        SetCornerWords(*faceOf[i], set.normalSlot, data.triangles[i], Checked(indices, set.normals.size()));
        if (set.UsesSmoothingGroups())
            *faceOf[i]->Words(set.smoothingSlot) = i < data.smoothingGroups.size() ? data.smoothingGroups[i] : 0;
    }
    if (data.creaseAngle) set.creaseAngle = *data.creaseAngle;
    if (set.IsAngleBased() || set.UsesSmoothingGroups()) mesh.ComputeNormals(true);
    mesh.flags |= DuTrans::kNormalsValid;
}

void CCvkObjectBuilder::FillMaterialGroups(const Data& data, DuTrans& mesh, const std::vector<Face*>& faceOf) {
    MaterialGroupSet& set = *mesh.MaterialGroups();
    const int32_t rest = int32_t(data.groups.size());
    if (set.textured) set.texCoords = data.texCoords.empty() ? std::vector<Vec2>(1) : data.texCoords;
    for (Face* face : mesh.Mesh()->Faces()) {
        *face->Words(set.groupSlot) = rest;
        if (set.textured) std::ranges::copy(Triple{}, face->Words(set.cornerSlot));
    }

    size_t grouped = 0;
    for (const Group& source : data.groups) {
        const int32_t number = int32_t(set.groups.size());
        MaterialGroup& group = set.groups.emplace_back();
        group.texture = MakeTxtInfo(source.texture);
        if (source.material) group.material = MakeMatInfo(*source.material);
        for (size_t i = 0; i < source.triangles.size(); ++i) {
            Face* face = size_t(source.triangles[i]) < faceOf.size() ? faceOf[source.triangles[i]] : nullptr;
            if (!face) continue;
            int32_t& groupOfFace = *face->Words(set.groupSlot);
            grouped += groupOfFace == rest;
            groupOfFace = number;
            if (group.texture && i < source.texCoordIndices.size())
                SetCornerWords(*face, set.cornerSlot, data.triangles[size_t(source.triangles[i])],
                               Checked(source.texCoordIndices[i], set.texCoords.size()));
        }
    }
    if (grouped < size_t(mesh.FaceCount())) set.groups.emplace_back();
    set.RebuildFaceLists(true);
}

}  // namespace kvo
