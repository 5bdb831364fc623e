#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/deform/zone_channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

void actor::SetOriginPoint(const Vector3& point, bool setRest) {
    if (setRest) {
        origin0 = point;
        for (CChannel* channel : channels) {
            auto* zone = channel->IsKindOf(kAnyZoneChannel) ? static_cast<CZoneChannel*>(channel) : nullptr;
            if (zone && !zone->IsFlipped()) zone->center = point;
        }
    }
    for (int axis = 0; axis < 3; ++axis) {
        SetForGood(kXOffsetAId + 2 * axis, point[axis]);
        SetForGood(kXOffsetAId + 2 * axis + 1, -point[axis]);
    }
    origin = point;
    if (orientation != Vector3{}) SetOrientation(orientation.x, orientation.y, orientation.z, false);
}

void actor::SetEndPoint(const Vector3& point) {
    endPoint = endPoint0 = point;
}

void actor::NotifyEndPointChanged() {
    if (scene) scene->Notify(cmdRedraw);
}

void actor::ResetEndPoint() {
    endPoint = endPoint0;
    SetOriginPoint(origin0, false);
}

void actor::EndPointFromChild() {
    const actor* child = children.GetFirst();
    if (!child || HasBaseName("BODY") || HasBaseName("hip") || IsKindOf(kAnyProp) || child->IsKindOf(kAnyProp) ||
        child->IsKindOf(kCameraType) || child->IsKindOf(kLightType))
        return;
    endPoint = child->origin;
}

void actor::ResetSidePoint() {
    const Vector3 bone = endPoint - origin;
    const Vector3 size = {std::abs(bone.x), std::abs(bone.y), std::abs(bone.z)};
    Vector3 across;
    if (size.z <= size.x && size.z <= size.y)
        across.z = 1;
    else if (size.y <= size.x)
        across.y = 1;
    else
        across.x = 1;
    sidePoint = (origin + endPoint) * 0.5f + 0.15f * Cross(Normalized(bone), across);
}

bool actor::HasOwnEnd() const {
    for (const char* name : {"BODY", "hip", "head", "lHand", "rHand"})
        if (HasBaseName(name)) return true;
    return !IsKindOf(kBodyPartType) || !NextInLimb(*this);
}

void actor::EndWhereChildBegins() {
    if (!HasOwnEnd()) endPoint = NextInLimb(*this)->origin;
}

JointPoints actor::ComputeJointPoints() {
    EndWhereChildBegins();
    if (HasBaseName("hip")) {
        endPoint = origin;
        endPoint[RotationOrder().order[0]] -= 0.1f;
    }
    ResetSidePoint();
    return {MatrixTransformPoint(origin, displayMatrix), MatrixTransformPoint(endPoint, displayMatrix),
            MatrixTransformPoint(sidePoint, displayMatrix)};
}

void actor::TakeJointPoints(const JointPoints& points) {
    worldOrigin = points.origin;
    worldEndPoint = points.end;
    worldSidePoint = points.side;
}

void actor::UpdateFromConformingTarget() {
    if (!conformingTarget) return;
    UpdateWorldMatrix();
    TakeJointPoints(ComputeJointPoints());
    const JointPoints points = conformingTarget->ComputeJointPoints();
    worldSidePoint = points.side;
    const Vector3 fromTarget = origin - conformingTarget->origin;
    sidePoint = conformingTarget->sidePoint + fromTarget;
    // Of a garment without a neck the chest points there all the same, not to one of its sleeves.
    const actor* next = HasOwnEnd() ? nullptr : NextInLimb(*this);
    if (next && next->conformingTarget != NextInLimb(*conformingTarget))
        endPoint = conformingTarget->endPoint + fromTarget;
    const bool isFirst = figure && figure->root && (figure->root == this || figure->root == parent);
    AlignToJoint(isFirst, true, &points.origin, &points.end);
    UpdateInverseDisplayMatrix();
}

void actor::RefreshAfterPose() {
    if (!scene) return UpdateTransforms();
    actor* start = parent && parent->internalName != "UNIVERSE" ? parent.Get() : this;
    if (IsConforming() && scene->rootActor) start = scene->rootActor;
    scene->ClearMarks(true);
    scene->MarkForUpdate(start);
    scene->UpdateMarked();
    scene->ClearMarks(true);
}
