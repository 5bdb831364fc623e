#include "tavex/scene/props/sphere_handles.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/deform/prop_channels.h"
#include "tavex/scene/deform/zone_channel.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/universe/universe.h"

namespace {

// The prop stands on the ground and is small; the zones are balls of radius 1 around their own centre. Props of the
// same geometry keep their shape.
bool MakeBall(actor* object) {
    GeomMesh* ball =
        LoadProgramGeometry(object, "props:ball.obj") && object->geometry ? CopyGeomMesh(object->geometry) : nullptr;
    if (!ball) return false;
    object->SetGeometry(ball);
    for (Vector3& vertex : object->geometry->Vertices()) vertex = (vertex - Vector3{0, 0.05f, 0}) * 20;
    object->CopyGeometryAsAlternate();
    object->geometryCentre = {};
    object->RecomputeBounds();
    object->BuildDisplayMeshes();
    return true;
}

}  // namespace

// ---- Handles of the joint editor ----

void CMatSphere::BuildGeometry() {
    MakeBall(this);
}

void CMatSphere::Reset() {
    actor::Reset();
    editedMatrix = nullptr;
    target = nullptr;
    SetFlag(kActorCustomMaterial, true);
    displayMode = kEdgesOnly;
    if (!materials) return;
    for (float* colour : {materials->KdColor, materials->KsColor, materials->KaColor}) {
        std::copy_n(std::array<float, 4>{0, 1, 1, 1}.begin(), 4, colour);
    }
}

void CMatSphere::SetTarget(CZoneChannel* channel) {
    target = channel;
    editedMatrix = nullptr;
    if (!channel) return;
    SetParent(channel->owner);
    SetVisible(true);
}

void CMatSphere::SetMatrix(Matrix4* matrix) {
    editedMatrix = matrix;
    Vector3 scale, angles, place;
    MatrixDecompose(*matrix, scale, angles, place);
    const struct {
        int id;
        float value;
    } values[] = {
        {kScaleId, 1},
        {kScaleXId, scale.x},
        {kScaleYId, scale.y},
        {kScaleZId, scale.z},
        {kRotateXId, angles.x},
        {kRotateYId, angles.y},
        {kRotateZId, angles.z},
        {kTranslateXId, place.x},
        {kTranslateYId, place.y},
        {kTranslateZId, place.z},
    };
    for (const auto& [id, value] : values) {
        if (CChannel* channel = FindChannelById(id)) channel->SetValue(value);
    }
    UpdateTransforms();
    RefreshChannels();
}

// As for any actor, but without the turned axes of the parent: the zone lies in the coordinates of its mesh.
void CMatSphere::UpdateWorldMatrix() {
    Matrix4 local = localMatrix;
    if (parent) {
        if (parent->HasFlag(kActorOriented)) MatrixMultiplyAffine(local, parent->inverseOrientationMatrix, local);
        const Vector3 shift = ParentDisplacement();
        MatrixTranslateBy(local, shift.x, shift.y, shift.z, local);
        MatrixMultiplyAffine(local, parent->worldMatrix, local);
    }
    SetWorldMatrix(local);
    MatrixMultiply(scaleMatrix, localMatrix, handleMatrix);
    SetChangedForDisplay(true);
    if (figure) figure->chainsDirty = true;
}

void CMatSphere::StoreMatrix() {
    if (!target || !editedMatrix || !target->owner) return;
    target->owner->SetChangedForDisplay(true);
    *editedMatrix = handleMatrix;
}

bool CMatSphere::IsActive() const {
    return target && !HasFlag(kActorOff) && target->hasSphereMats;
}

// ---- The ball zone ----

void sphereZoneProp::Reset() {
    CZoneProp::Reset();
    displayMode = kEdgesOnly;
    SetIncludeInDepthCue(false);
    dynamicsLock = true;
    clampFalloff = false;
    SetFlag(kActorCustomMaterial, true);
}

void sphereZoneProp::BuildGeometry() {
    const bool isNew = !geometry;  // one from a file has its end and colours
    if (!MakeBall(this) || !isNew) return;
    SetEndPoint({0, 0.6f, 0});
    SetPropMaterial(this, "Preview", {0.13f, 0.764965f, 0.166598f}, {0.1f, 0.1f, 0.1f});
}

void sphereZoneProp::ZoneWeights(const Vector3* positions, int count, float* weights, actor* target) {
    Matrix4 toZone;
    MatrixMultiply(target->displayMatrix, inverseDisplayMatrix, toZone);
    if (hasZoneGroups) ZoneGroupMask(target, weights, count);
    for (int i = 0; i < count; ++i) {
        if (hasZoneGroups && weights[i] == 0) continue;
        weights[i] = FalloffAt(Length(MatrixTransformPoint(positions[i], toZone)));
    }
}

void sphereZoneProp::FitToParent() {
    if (parent) ::FitToParent(this, 0.8f * LargestExtent(parent), (parent->boundsMin + parent->boundsMax) * 0.5f);
}

int sphereZoneProp::Draw(const Matrix4& view) {
    if (!geometry) BuildGeometry();
    if (!geometry) return 0;
    return scene && scene->deformerDisplay == DeformerDisplay::CurrentOnly ? 0 : CZoneProp::Draw(view);
}
