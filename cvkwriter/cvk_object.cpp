#include "cvkwriter/cvk_object.h"

#include <algorithm>
#include <cstring>

#include "cvkwriter/mesh/triangle_mesh.h"

namespace kvo {

ICvkTexture* CCvkTexture::Bind(TxtInfo* texture, const std::string& otherName) {
    texture_ = texture;
    if (!texture) return nullptr;
    name_ = texture->name.empty() ? otherName : texture->name;
    return this;
}

void CCvkTexture::GetSize(int32_t* width, int32_t* height, int32_t* components) {
    if (const Snap* image = texture_->image.get())
        *width = image->width, *height = image->height, *components = image->components;
}

const void* CCvkTexture::GetRow(int32_t row) {
    const Snap* image = texture_->image.get();
    return image && row >= 0 && row < image->height ? image->Row(row) : nullptr;
}

void CCvkTexture::GetFlags8(int32_t* first, int32_t* second) {
    *first = texture_->flags8[0], *second = texture_->flags8[1];
}

ICvkMaterial* CCvkMaterial::Bind(const MaterialRecord* material, std::string name) {
    material_ = material;
    name_ = std::move(name);
    return material ? this : nullptr;
}

bool CCvkMaterial::GetColour(MaterialRecord::Index index, float* rgb) const {
    if (!material_->Has(index)) return false;
    for (int i = 0; i < 3; ++i) rgb[i] = float(material_->colours[index] >> 8 * i & 0xFF) / 255;
    return true;
}

bool CCvkMaterial::GetInt(int32_t* shininess) {
    if (!(material_->flags & MaterialRecord::kHasShininess)) return false;
    *shininess = material_->shininess;
    return true;
}

CCvkObject::CCvkObject(std::unique_ptr<DuTrans> mesh) : mesh_(std::move(mesh)) {
    if (!mesh_->MaterialGroups()) return;
    groupTextures_.resize(mesh_->MaterialGroups()->groups.size());
    groupMaterials_.resize(mesh_->MaterialGroups()->groups.size());
}

const char* CCvkObject::GetName() {
    return mesh_->GetName() ? mesh_->GetName() : "";
}

std::string CCvkObject::NumberedName(int number) {
    return std::string(GetName()) + "_" + std::to_string(number);
}

void CCvkObject::GetBounds(float* minMax) {
    mesh_->UpdateBounds(false);
    std::memcpy(minMax, &mesh_->Bounds(), sizeof(Box));
}

const float* CCvkObject::GetPositions() {
    return reinterpret_cast<const float*>(mesh_->positions.data());
}

const std::vector<Vec2>& CCvkObject::TexCoords() const {
    return mesh_->MaterialGroups() ? mesh_->MaterialGroups()->texCoords : mesh_->texCoords;
}

const float* CCvkObject::GetTexCoords() {
    return TexCoords().empty() ? nullptr : reinterpret_cast<const float*>(TexCoords().data());
}

const std::vector<Vec3>& CCvkObject::Normals() const {
    return mesh_->CreaseNormals() ? mesh_->CreaseNormals()->normals : mesh_->normals;
}

const float* CCvkObject::GetNormals() {
    return reinterpret_cast<const float*>(Normals().data());
}

namespace {

// Fills an array with so many words for each face, each at the place of its face's index.
template <typename Word, typename WordOf>
void FillByFace(DuTrans& mesh, Word* out, int words, WordOf wordOf) {
    if (!mesh.Mesh()) return;
    for (Face* face : mesh.Mesh()->Faces())
        for (int i = 0; i < words; ++i) out[size_t(face->index) * words + i] = Word(wordOf(*face, i));
}

void CopyWords(std::span<Face* const> faces, int slot, int32_t* triples) {
    if (!slot) return;
    for (Face* face : faces) triples = std::copy_n(face->Words(slot), 3, triples);
}

}  // namespace

void CCvkObject::GetTriangles(int32_t* triples) {
    FillByFace(*mesh_, triples, 3, [](Face& face, int corner) { return face.vertices[corner]->index; });
}

void CCvkObject::GetTriangleNormalIndices(int32_t* triples) {
    if (const CreaseNormalSet* set = mesh_->CreaseNormals())
        FillByFace(*mesh_, triples, 3, [=](Face& face, int corner) { return face.Words(set->normalSlot)[corner]; });
}

bool CCvkObject::HasSmoothingGroups() {
    return mesh_->CreaseNormals() && mesh_->CreaseNormals()->UsesSmoothingGroups();
}

void CCvkObject::GetSmoothingGroups(uint32_t* words) {
    if (!HasSmoothingGroups()) return;
    const int slot = mesh_->CreaseNormals()->smoothingSlot;
    FillByFace(*mesh_, words, 1, [=](Face& face, int) { return *face.Words(slot); });
}

bool CCvkObject::HasCreaseAngle() {
    return mesh_->CreaseNormals() && mesh_->CreaseNormals()->IsAngleBased();
}

float CCvkObject::GetCreaseAngle() {
    return HasCreaseAngle() ? mesh_->CreaseNormals()->creaseAngle : 0;
}

CvkTransform* CCvkObject::GetTransform(CvkTransform* transform) {
    const XFormRecord& t = mesh_->transform;
    *transform = {{t.translation.x, t.translation.y, t.translation.z}, t.scale, {t.x, t.y, t.z}, t.Angle()};
    return transform;
}

void CCvkObject::GetFaceColours(uint32_t* colours) {
    const int slot = mesh_->faceColourSlot;
    if (slot) FillByFace(*mesh_, colours, 1, [=](Face& face, int) { return *face.Words(slot); });
}

ICvkTexture* CCvkObject::GetTexture() {
    return texture_.Bind(mesh_->texture.get(), NumberedName(0));
}

ICvkMaterial* CCvkObject::GetMaterial() {
    return material_.Bind(mesh_->material.get(), NumberedName(0));
}

std::span<Face* const> CCvkObject::GroupFaces(int32_t group) {
    if (group < 0 || group >= GetGroupCount()) return {};
    mesh_->MaterialGroups()->RebuildFaceLists(false);
    const std::vector<Face*>& faces = mesh_->MaterialGroups()->groups[group].faces;
    return {faces.begin(), std::ranges::lower_bound(faces, mesh_->FaceCount(), {}, &Face::index)};
}

void CCvkObject::GetGroupTriangles(int32_t group, int32_t* triangles) {
    std::ranges::transform(GroupFaces(group), triangles, &Face::index);
}

void CCvkObject::GetGroupTexCoordIndices(int32_t group, int32_t* triples) {
    const std::span<Face* const> faces = GroupFaces(group);
    if (!faces.empty()) CopyWords(faces, mesh_->MaterialGroups()->cornerSlot, triples);
}

void CCvkObject::GetGroupNormalIndices(int32_t group, int32_t* triples) {
    if (mesh_->CreaseNormals()) CopyWords(GroupFaces(group), mesh_->CreaseNormals()->normalSlot, triples);
}

ICvkTexture* CCvkObject::GetGroupTexture(int32_t group) {
    if (group < 0 || group >= GetGroupCount()) return nullptr;
    return groupTextures_[group].Bind(mesh_->MaterialGroups()->groups[group].texture.get(), NumberedName(group + 1));
}

ICvkMaterial* CCvkObject::GetGroupMaterial(int32_t group) {
    if (group < 0 || group >= GetGroupCount()) return nullptr;
    const MaterialGroup& source = mesh_->MaterialGroups()->groups[group];
    return groupMaterials_[group].Bind(source.HasMaterial() ? &source.material : nullptr, NumberedName(group + 1));
}

}  // namespace kvo
