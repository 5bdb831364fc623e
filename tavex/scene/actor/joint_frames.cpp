// The joint of an actor, and the drag of an end point: the dragged part pulls the chain of parts above it along.
//
// The scene integrates the motion in four passes. In each one every part of the chain turns about its joint towards
// what it is pulled by, and follows the part that it hangs on; the weighted sum goes into the rotate channels.

#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/deform/zone_channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr float kNoTurn = 0.00001f;     // radians
constexpr float kLargestCosine = 0.8f;  // a pass turns by no more than this
constexpr float kDamping = 0.8f;
constexpr float kPull = 0.15f;  // how far a part is shifted towards what pulls at it

Matrix4 Product(const Matrix4& a, const Matrix4& b) {
    Matrix4 result;
    MatrixMultiplyAffine(a, b, result);
    return result;
}

Matrix4 TurnAbout(const Vector3& point, const Vector3& axis, double angle) {
    Matrix4 turn;
    if (std::abs(angle) < kNoTurn) return turn;
    MatrixRotationAboutAxis(axis, RadiansToDegrees(angle), turn);
    const Vector3 shift = point - MatrixTransformPoint(point, turn);
    MatrixTranslateBy(turn, shift.x, shift.y, shift.z, turn);
    return turn;
}

// Parts whose end is not where their first child begins.
bool HasOwnEnd(const actor& part) {
    for (const char* name : {"BODY", "hip", "head", "lHand", "rHand"})
        if (part.HasBaseName(name)) return true;
    return false;
}

bool IsBodyPart(const actor* object) {
    return object && object->IsKindOf(kBodyPartType);
}

}  // namespace

void actor::SetOriginPoint(const Vector3& point, bool setRest) {
    if (setRest) {
        origin0 = point;
        for (CChannel* channel : channels) {
            auto* zone = channel->IsKindOf(kAnyZoneChannel) ? static_cast<CZoneChannel*>(channel) : nullptr;
            if (zone && !zone->IsFlipped()) zone->center = point;
        }
    }
    for (int axis = 0; axis < 3; ++axis) {
        for (const int back : {0, 1}) {
            CChannel* offset = FindChannelById(kXOffsetAId + 2 * axis + back);
            if (!offset) continue;
            const float value = back ? -point[axis] : point[axis];
            offset->KeyAllWithValue(value);
            offset->SetStoredValue(value);
        }
    }
    origin = point;
    if (orientation != Vector3{}) SetOrientation(orientation.x, orientation.y, orientation.z, false);
}

void actor::SetEndPoint(const Vector3& point) {
    endPoint = endPoint0 = point;
}

void actor::NotifyEndPointChanged() {
    if (scene) scene->Notify(kPoseChangedCode);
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

JointPoints actor::ComputeJointPoints() {
    const actor* child = children.GetFirst();
    if (IsBodyPart(this) && IsBodyPart(child) && !HasOwnEnd(*this)) endPoint = child->origin;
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

void actor::RefreshAfterPose() {
    if (!scene) return UpdateTransforms();
    actor* start = parent && parent->internalName != "UNIVERSE" ? parent.Get() : this;
    if (IsConforming() && scene->rootActor) start = scene->rootActor;
    scene->ClearMarks(true);
    scene->MarkForUpdate(start);
    scene->UpdateMarked();
    scene->ClearMarks(true);
}

void actor::MoveEndPoint(float dx, float dy, float dz) {
    gDraggedActor = this;
    UpdateEndPoint();
    dragTarget = MatrixTransformPoint(endPoint, displayMatrix) + Vector3{dx, dy, dz};
    if (scene) scene->Notify(kDragEndPointCode);
}

void actor::MarkDragChain() {
    endPointFollows = true;
    endPointSource = nullptr;
    for (actor *child = this, *part = parent; part; child = part, part = part->parent) {
        part->endPointFollows = true;
        part->endPointSource = child;
        if (part->dynamicsLock) return;

        // The part below the root of the figure holds still: otherwise every drag would carry the whole body away.
        const actor* above = part->parent;
        if (above && part->figure && above != part->inkyParent && above == part->figure->root) {
            part->dynamicsLock = true;
            return;
        }
    }
}

void actor::UpdateEndPoint() {
    if (gDraggedActor == this) {
        const actor* child = children.GetFirst();
        if (IsBodyPart(this) && IsBodyPart(child) && !HasOwnEnd(*this)) endPoint = child->origin;
    } else if (endPointFollows && endPointSource) {
        endPoint = endPointSource->origin;
    }
}

bool actor::TakesPartInDrag() const {
    return endPointFollows && (!dynamicsLock || IsCurrentActor());
}

void actor::UpdateJointPoints() {
    if (!endPointFollows) return;
    endPoint0 = endPoint;
    if (gDraggedActor != this) UpdateEndPoint();
    worldOrigin = savedWorldOrigin = MatrixTransformPoint(origin, displayMatrix);
    worldEndPoint = savedWorldEndPoint = MatrixTransformPoint(endPoint, displayMatrix);
    if (!TakesPartInDrag()) return;
    bendMatrix = {};
    shiftSum = {};
    angleSum = 0;
}

void actor::UpdateBendReference() {
    if (!TakesPartInDrag()) return;
    bendReference = parent ? parent->worldEndPoint : worldOrigin;
    if (gDraggedActor != this && endPointSource) dragTarget = endPointSource->worldOrigin;
}

void actor::DragComputeRotation() {
    if (!TakesPartInDrag()) return;
    const Vector3 bone = Normalized(MatrixTransformPoint(worldEndPoint, inverseDisplayMatrix) - origin);
    const Vector3 pull = Normalized(MatrixTransformPoint(dragTarget, inverseDisplayMatrix) - origin);
    const float cosine = std::max(Dot(bone, pull), kLargestCosine);
    stepAxis = Normalized(Cross(bone, pull));
    stepAngle = 1 - cosine <= 0.000001f ? 0 : std::acos(cosine) * kDamping;
    if (stepAngle < kNoTurn || stepAxis == Vector3{}) {
        stepAngle = 0;
        stepAxis = {0, 0, 1};
    }
    shiftRate = kPull * ((bendReference - worldOrigin) + (dragTarget - worldEndPoint));
    bendMatrix = TurnAbout(origin, stepAxis, gDragPass <= 2 ? stepAngle / 2 : stepAngle);
}

// A turn in the actor's own coordinates, as it looks in the world.
Matrix4 actor::InWorld(const Matrix4& turn) const {
    return Product(Product(inverseDisplayMatrix, turn), displayMatrix);
}

void actor::DragPredictPoints() {
    if (!TakesPartInDrag()) return;
    const Matrix4 motion = InWorld(bendMatrix);
    const Vector3 shift = shiftRate * (gDragPass <= 2 ? 0.5f : 1.0f);
    worldOrigin = MatrixTransformPoint(savedWorldOrigin, motion) + shift;
    worldEndPoint = MatrixTransformPoint(savedWorldEndPoint, motion) + shift;
}

void actor::DragAccumulate() {
    if (!TakesPartInDrag()) return;
    const float weight = gDragPass == 2 || gDragPass == 3 ? 1 / 3.0f : 1 / 6.0f;
    shiftSum += shiftRate * weight;
    angleSum += stepAngle * weight;
}

void actor::DragTakeRates() {
    if (!TakesPartInDrag()) return;
    shiftSum = shiftRate;
    angleSum = stepAngle;
}

void actor::DragApplyMotion() {
    if (!endPointFollows || dynamicsLock) return;
    bendMatrix = TurnAbout(origin, stepAxis, angleSum);
    const Matrix4 motion = InWorld(bendMatrix);
    worldOrigin = savedWorldOrigin = MatrixTransformPoint(savedWorldOrigin, motion) + shiftSum;
    worldEndPoint = savedWorldEndPoint = MatrixTransformPoint(savedWorldEndPoint, motion) + shiftSum;
}

void actor::DragWriteRotation() {
    if (!TakesPartInDrag()) return;
    SetRotationFromMatrix(WithoutOrientation(Product(bendMatrix, localMatrix)));
    endPoint = endPoint0;
}
