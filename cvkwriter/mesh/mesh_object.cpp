#include "cvkwriter/mesh/mesh_object.h"

#include <numbers>

#include "cvkwriter/mesh/triangle_mesh.h"
#include "cvkwriter/simplify/mesh_compaction.h"
#include "cvkwriter/umf/history.h"

namespace kvo {

DuTrans::DuTrans() = default;

DuTrans::~DuTrans() {
    TellAggregates([this](DuTransAgg& aggregate) { aggregate.ObjectDestroyed(*this); });
}

const char* DuTrans::GetName() const {
    return properties ? properties->Find("name") : nullptr;
}

void DuTrans::SetMesh(std::unique_ptr<DuTriang> mesh) {
    DetachMesh(false, false);
    mesh_ = std::move(mesh);
}

void DuTrans::DetachMesh(bool makeNew, bool tidy) {
    if (mesh_) {
        if (tidy && mesh_->faceCount) CompactDuTrans(*this);
        mesh_->SetHistory(nullptr);
        if (creaseNormals_ && creaseNormals_->Mesh() == mesh_.get()) creaseNormals_.reset();
        if (materialGroups_ && materialGroups_->Mesh() == mesh_.get()) materialGroups_.reset();
    }
    faceColourSlot = vertexColourSlot = 0;
    mesh_ = makeNew ? std::make_unique<DuTriang>() : nullptr;
}

void DuTrans::SetTriangles(const std::vector<std::array<int32_t, 3>>& triangles) {
    if (!mesh_) mesh_ = std::make_unique<DuTriang>();
    if (!triangles.empty() && !positions.empty()) BuildTriangleMesh(triangles, *mesh_, int(positions.size()));
}

void DuTrans::SetCreaseNormals(std::unique_ptr<CreaseNormalSet> set) {
    if (creaseNormals_) creaseNormals_->Attach(nullptr);
    creaseNormals_ = std::move(set);
    if (creaseNormals_) normals.clear();
}

void DuTrans::SetMaterialGroups(std::unique_ptr<MaterialGroupSet> set) {
    if (materialGroups_) materialGroups_->Attach(nullptr);
    materialGroups_ = std::move(set);
    if (!materialGroups_) return;
    texture = nullptr;
    texCoords.clear();
}

void DuTrans::UpdateBounds(bool force) {
    if (flags & kBoundsValid && !force) return;
    bounds_ = {};
    for (const Vec3& position : positions) bounds_.Widen(position);
    flags |= kBoundsValid;
}

void DuTrans::UpdateNormalsFlag() {
    if (!normals.empty() || creaseNormals_) flags &= ~kNormalsValid;
}

void DuTrans::ComputeNormals(bool force) {
    if (flags & kNormalsValid && !force) return;
    flags |= kNormalsValid;
    if (!mesh_) return;
    if (creaseNormals_) {
        creaseNormals_->ComputeCreaseNormals(positions);
        flags |= kNormalsWeighted;
    } else {
        normals.assign(positions.size(), {});
        for (const Face* face : mesh_->Faces()) AddFaceNormal(*face);
        flags &= ~kNormalsWeighted;
        if (flags & kWeightNormals) {
            for (Vec3& normal : normals) normal = Normalised(normal);
            flags |= kNormalsWeighted;
        }
    }
    TellAggregates([this](DuTransAgg& aggregate) { aggregate.NormalsComputed(*this); });
}

// Every corner counts as much as its angle. Slivers say nothing of the surface.
void DuTrans::AddFaceNormal(const Face& face) {
    constexpr double kLeastAngle = 0.00001;
    size_t at[3];
    for (int i = 0; i < 3; ++i) {
        at[i] = size_t(face.vertices[i]->index);
        if (at[i] >= positions.size()) return;
    }
    const Vec3 &p0 = positions[at[0]], &p1 = positions[at[1]], &p2 = positions[at[2]];
    const Vec3 across = Cross(p1 - p0, p2 - p0);
    const double area = Length(across);
    if (area == 0) return;

    const double first = std::atan2(area, double(Dot(p1 - p0, p2 - p0)));
    const double second = std::atan2(area, double(Dot(p2 - p1, p0 - p1)));
    const double angles[3] = {first, second, std::numbers::pi - first - second};
    if (std::min({angles[0], angles[1], angles[2]}) <= kLeastAngle) return;
    for (int i = 0; i < 3; ++i) normals[at[i]] += across * float(angles[i] / area);
}

void DuTrans::TellResolutionChanged() {
    flags &= ~kShown;
    TellAggregates([this](DuTransAgg& aggregate) { aggregate.ResolutionChanged(*this); });
}

UMFHistory* DuTrans::History() const {
    return mesh_ ? mesh_->History() : nullptr;
}

int DuTrans::Moved(int before, int after) {
    if (before == after) return after;
    if (!History()->creaseNormals) UpdateNormalsFlag();
    TellResolutionChanged();
    return after;
}

int DuTrans::FaceCount() const {
    return mesh_ ? mesh_->faceCount : 0;
}
int DuTrans::MinFaceCount() const {
    return History() ? History()->MinFaceCount() : FaceCount();
}
int DuTrans::MaxFaceCount() const {
    return History() ? History()->MaxFaceCount() : FaceCount();
}
void DuTrans::FaceCountRange(int& least, int& current, int& most) const {
    least = MinFaceCount(), current = FaceCount(), most = MaxFaceCount();
}
int DuTrans::SetFaceCount(int count) {
    const int before = FaceCount();
    return History() ? Moved(before, History()->SetFaceCount(count)) : before;
}

int DuTrans::VertexCount() const {
    return mesh_ ? mesh_->vertexCount : 0;
}
int DuTrans::MinVertexCount() const {
    return History() ? History()->MinVertexCount() : VertexCount();
}
int DuTrans::MaxVertexCount() const {
    return History() ? History()->MaxVertexCount() : VertexCount();
}
void DuTrans::VertexCountRange(int& least, int& current, int& most) const {
    least = MinVertexCount(), current = VertexCount(), most = MaxVertexCount();
}
int DuTrans::SetVertexCount(int count) {
    const int before = VertexCount();
    return History() ? Moved(before, History()->SetVertexCount(count)) : before;
}

int DuTrans::FirstSplit() const {
    return History() ? History()->FirstSplit() : 0;
}
int DuTrans::SplitPosition() const {
    return History() ? History()->SplitPosition() : 0;
}
int DuTrans::SplitCount() const {
    return History() ? History()->SplitCount() : 0;
}
void DuTrans::SplitRange(int& first, int& current, int& count) const {
    first = FirstSplit(), current = SplitPosition(), count = SplitCount();
}
int DuTrans::SetSplitPosition(int position) {
    const int before = SplitPosition();
    return History() ? Moved(before, History()->SetSplitPosition(position)) : before;
}

}  // namespace kvo
