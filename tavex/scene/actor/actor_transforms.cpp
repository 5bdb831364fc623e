#include "tavex/base/rotation_angles.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/deform/zone_channel.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/universe.h"

namespace {

void MoveBy(Matrix4& matrix, const Vector3& offset) {
    MatrixTranslateBy(matrix, offset.x, offset.y, offset.z, matrix);
}

// The matrix done about a point instead of the origin.
Matrix4 AboutPoint(const Matrix4& matrix, const Vector3& point) {
    Matrix4 result;
    MoveBy(result, -point);
    result = AffineProduct(result, matrix);
    MoveBy(result, point);
    return result;
}

// First about the vertical: the horizon of a camera stays level, also when what it points at passes by.
Matrix4 LevelTurn(const Vector3& from, const Vector3& to, float share) {
    const auto across = [](const Vector3& way) { return std::hypot(way.x, way.z); };
    const auto isSteep = [&](const Vector3& way) { return across(way) < 0.01f * Length(way); };
    Matrix4 aside, up;
    if (isSteep(from)) return MatrixRotationTowards(from, to, up, share), up;

    const double angle = std::atan2(to.x, to.z) - std::atan2(from.x, from.z);
    if (!isSteep(to)) MatrixRotation(1, std::remainder(angle, 2 * kPi) * share, aside);
    const Vector3 turned = MatrixTransformDirection(from, aside);
    const float distance = across(to) / across(from);
    MatrixRotationTowards(turned, {turned.x * distance, to.y, turned.z * distance}, up, share);
    return AffineProduct(aside, up);
}

// Whether it is long or flat at one frame, and not at another.
bool ChangesShape(const actor& carrier) {
    const auto isAnimatedAxis = [](const CChannel* channel) {
        const bool isAxis =
            channel->typeCode >= kPropagatingScaleXChannel && channel->typeCode <= kPropagatingScaleZChannel;
        const auto keys = channel->track->Keys();
        return isAxis && std::ranges::adjacent_find(keys, std::not_equal_to(), &KeyRecord::value) != keys.end();
    };
    for (const actor* each = &carrier; each; each = each->parent)
        if (each->channels.Find(isAnimatedAxis)) return true;
    return false;
}

}  // namespace

void actor::SetWorldMatrix(const Matrix4& matrix) {
    // Scales multiply along a limb: unbounded, they would leave the numbers altogether.
    worldMatrix = matrix;
    for (float& element : worldMatrix.m) element = Bounded(element, kLargestValue);
    displayMatrix = AffineProduct(scaleMatrix, worldMatrix);
    for (float& element : displayMatrix.m) element = Bounded(element, kLargestValue);
}

void actor::UpdateLocalMatrix() {
    localMatrix = scaleMatrix = {};
    channels.ForEach([](CChannel* channel) { channel->Apply(1); });
    if (!(flags & kActorOriented)) return;

    localMatrix = AffineProduct(AffineProduct(orientationMatrix, localMatrix), inverseOrientationMatrix);
    MoveBy(localMatrix, translation);
    scaleMatrix = AffineProduct(AffineProduct(orientationMatrix, scaleMatrix), inverseOrientationMatrix);
}

bool actor::IsRigidOn(const actor* carrier) const {
    if (typeCode == kPropType) return isRigid && carrier == parent;
    if (!carrier || typeCode != kBodyPartType || !IsOutsideBody(*this, *carrier)) return false;
    if (carrier == parent) return isRigid;
    return carrier->IsKindOf(kAnyProp) || IsStretched(carrier->worldMatrix) || ChangesShape(*carrier);
}

CarrierPlace actor::CarriedBy(const actor* carrier) const {
    if (!carrier) return {};
    return IsRigidOn(carrier) ? PlaceForRiders(*carrier) : CarrierPlace{carrier->worldMatrix, carrier->scaleMatrix};
}

Vector3 actor::ParentDisplacement() const {
    const auto moved = [this](Vector3 point) {
        for (CChannel* channel : parent->channels) channel->Deform(&point, 1, parent->origin);
        return MatrixTransformPoint(point, parent->scaleMatrix);
    };
    const Vector3 pivot = translation + origin;
    if (!isRigid || !IsRigidOn(parent)) return moved(pivot) - pivot;

    Matrix4 toParent, back;
    MatrixInvert(parent->worldMatrix, toParent);
    toParent = AffineProduct(ParentFrame(), toParent);
    MatrixInvert(toParent, back);
    return MatrixTransformPoint(moved(MatrixTransformPoint(pivot, toParent)), back) - pivot;
}

void actor::UpdateWorldMatrix() {
    Matrix4 local = localMatrix;
    if (parent) {
        MoveBy(local, ParentDisplacement());
        local = isRigid ? AffineProduct(local, ParentFrame()) : AffineProduct(local, parent->worldMatrix);
    }
    SetWorldMatrix(local);
    if (figure) figure->chainsDirty = true;
}

void actor::UpdateInverseDisplayMatrix() {
    MatrixInvert(displayMatrix, inverseDisplayMatrix);
}

void actor::UpdateTransforms() {
    if (figure) figure->chainsDirty = true;
    UpdateSubtree();
}

void actor::UpdateDownFrom(const actor& top) {
    if (this != &top && parent) parent->UpdateDownFrom(top);
    UpdateLocalMatrix();
    UpdateWorldMatrix();
    UpdateInverseDisplayMatrix();
}

void actor::UpdateSubtree() {
    SetChangedForDisplay(true);
    if (scene && parent && scene->currentCamera.Get() == this) scene->InvalidateAllForDisplay();
    UpdateLocalMatrix();
    UpdateWorldMatrix();
    UpdateInverseDisplayMatrix();
    for (actor* child : children) child->UpdateSubtree();
}

void actor::SetChangedForDisplay(bool on) {
    const bool tellOthers = on && !changedForDisplay;
    changedForDisplay = on;
    if (!tellOthers) return;
    for (actor* target : notifyTargets)
        if (target) target->SetChangedForDisplay(true);
}

void actor::AddNotifyTarget(actor* target) {
    if (!target) return;
    RemoveNotifyTarget(target);
    notifyTargets.emplace_back(target);
}

void actor::RemoveNotifyTarget(actor* target) {
    std::erase_if(notifyTargets, [&](const actor* other) { return !other || other == target; });
}

void actor::Invalidate() {
    flags |= kActorInvalid;
    if (scene) scene->MarkNeedsRedraw();
}

void actor::SetOrientation(float x, float y, float z, bool force) {
    orientation = {x, y, z};
    const bool isTurned = orientation != Vector3{};
    SetFlag(kActorOriented, isTurned);
    orientationMatrix = inverseOrientationMatrix = {};
    UpdateOrientationMatrices();
    RefreshReferringZoneChannels();
    if (!geometry || !(force || isTurned)) return;

    // The box stands along the turned axes.
    std::vector<Vector3> turned(geometry->numbVerts);
    MatrixTransformPoints(geometry->verts, turned.data(), geometry->numbVerts, orientationMatrix);
    BoundingBox box;
    InitBounds(&box);
    ::ExtendBounds(turned.data(), int(turned.size()), &box);
    if (box.IsEmpty()) return;
    const Vector3 size = box.maximum - box.minimum, centre = (box.minimum + box.maximum) * 0.5f;
    BuildBoxGeometry(size.x, size.y, size.z, centre.x, centre.y, centre.z);
    if (altGeometry)
        MatrixTransformPoints(altGeometry->verts, altGeometry->verts, altGeometry->numbVerts, inverseOrientationMatrix);
}

void actor::UpdateOrientationMatrices() {
    if (!(flags & kActorOriented)) return;
    const double x = DegreesToRadians(orientation.x);
    const double y = DegreesToRadians(orientation.y);
    const double z = DegreesToRadians(orientation.z);
    Matrix4 turn;
    MatrixFromAngles(-x, -y, -z, {2, 1, 0}, turn);
    orientationMatrix = AboutPoint(turn, origin);
    MatrixFromAngles(x, y, z, {0, 1, 2}, turn);
    inverseOrientationMatrix = AboutPoint(turn, origin);
}

void actor::OrientToJoint() {
    const actor* const next = OnlyLimbOf(*this);
    const Vector3 bone = (next ? next->origin : endPoint) - origin;
    Vector3 axis;
    axis[RotationOrder().order[0]] = 1;
    if (Dot(axis, bone) < 0) axis = -axis;

    Matrix4 turn;
    Vector3 angles;
    MatrixRotationBetween(axis, bone, turn);
    MatrixToAnglesDirect(turn, angles, {0, 1, 2});
    SetOrientation(angles.x, angles.y, angles.z, false);
}

void actor::ApplyRotationMatrix(const Matrix4& matrix, bool keyNow, bool skipFirst) {
    const RotationChannels rotations = RotationOrder();
    Vector3 angles;
    for (int axis = 0; axis < 3; ++axis)
        if (CChannel* channel = rotations.channels[axis]) angles[axis] = float(DegreesToRadians(channel->GetValue()));

    Matrix4 present;
    MatrixFromAngles(angles.x, angles.y, angles.z, rotations.order, present);
    SetRotationFromMatrix(AffineProduct(present, WithoutOrientation(matrix)), keyNow, skipFirst);
}

// A rotation of the mesh as the channels, which work in the turned axes, have to make it.
Matrix4 actor::WithoutOrientation(const Matrix4& matrix) const {
    if (!(flags & kActorOriented)) return matrix;
    return AffineProduct(AffineProduct(inverseOrientationMatrix, matrix), orientationMatrix);
}

void actor::SetRotationFromMatrix(const Matrix4& matrix, bool keyNow, bool skipFirst) {
    const RotationChannels rotations = RotationOrder();
    Vector3 angles;
    MatrixToAngles(matrix, angles, rotations.order, rotationAngles);
    for (int place = skipFirst; place < 3; ++place) {
        CChannel* channel = rotations.InOrder(place);
        if (!channel) continue;
        const float angle = angles[rotations.order[place]];
        channel->SetValue(std::abs(angle) < 0.00001f ? 0 : angle);
        if (keyNow && channel->track && gCurrentAnimController)
            channel->track->AddKeyAtFrame(int(gCurrentAnimController->CurrentFrame()));
    }
}

void actor::SetConformTarget(actor* target) {
    if (actor* old = conformingTarget) {
        for (CChannel* channel : channels) channel->KeepInStep();  // it keeps the size that it has there
        --old->conformerCount;
        conformingTarget = nullptr;
        if (!pointAtChannel || pointAtChannel->target != old) old->DropDependent(this);
    }
    if (!target) return;
    conformingTarget = target;
    target->AddDependent(this);
    ++target->conformerCount;
    if (figure) figure->flags |= kFigureConforming;
}

void actor::SetPointAtTarget(actor* target) {
    if (target && !pointAtChannel) {
        pointAtParm* channel = NewObject<pointAtParm>(kPointAtChannel);
        channel->Init("Point At", 1, kPointAtParmId, this, kForceLimits);
        channel->SetForGood(1);
        channel->SetTrackingScale(0.005f);
        channel->SetMin(0);
        channel->SetMax(1);
        PrependChannel(channel);
        pointAtChannel = channel;
    }
    if (!pointAtChannel) return;

    actor* old = pointAtChannel->target;
    if (old && old != target && old != conformingTarget) old->DropDependent(this);
    pointAtChannel->SetTarget(target);
    if (target) target->AddDependent(this);
}

void actor::SetPointAtChannel(pointAtParm* channel) {
    pointAtChannel = channel;
}

// Clothes have their pose from who wears them.
float actor::PointingShare() const {
    return !conformingTarget && pointAtChannel && pointAtChannel->target ? pointAtChannel->GetValue() : 0;
}

void actor::UpdatePose() {
    UpdateWorldMatrix();
    if (const float share = PointingShare(); share > 0) AimAt(*pointAtChannel->target, share);
    UpdateInverseDisplayMatrix();
}

// Aimed actors start from their own pose each time: the pass may run over them again without any change. Limbs below
// those that stay as they are have been solved, and stay so, too.
bool actor::ApplyPointAtPass(bool updateFirst) {
    bool moved = false;
    if (updateFirst || PointingShare() > 0) {
        const Matrix4 old = displayMatrix;
        const bool wasDirty = figure && figure->chainsDirty;
        UpdatePose();
        moved = displayMatrix != old;
        if (moved)
            SetChangedForDisplay(true);
        else if (figure)
            figure->chainsDirty = wasDirty;
    }
    bool anyMoved = moved;
    for (actor* child : children) anyMoved |= child->ApplyPointAtPass(moved);
    return anyMoved;
}

void actor::AimAt(actor& target, float share) {
    const Vector3 keptEnd = endPoint, keptEnd0 = endPoint0;
    const bool looksAlongZ = IsKindOf(kLightType) || IsKindOf(kCameraType);
    if (looksAlongZ) endPoint = endPoint0 = origin - Vector3{0, 0, 0.1f};
    TakeJointPoints(ComputeJointPoints());
    endPoint = keptEnd;
    endPoint0 = keptEnd0;

    const Vector3 targetOrigin = target.ComputeJointPoints().origin;  // of a camera: its eye
    const Vector3 from = worldEndPoint - worldOrigin, to = targetOrigin - worldOrigin;
    Matrix4 turn;
    if (IsKindOf(kCameraType)) {
        turn = LevelTurn(from, to, share);
    } else {
        MatrixRotationTowards(from, to, turn, share);
    }
    SetWorldMatrix(AffineProduct(worldMatrix, AboutPoint(turn, worldOrigin)));
}

void actor::RefreshZoneChannels() {
    for (CChannel* channel : channels)
        if (channel->IsKindOf(kAnyZoneChannel)) static_cast<CZoneChannel*>(channel)->RecalcWeights();
}

void actor::RefreshReferringZoneChannels() {
    if (!figure) return RefreshZoneChannels();
    for (actor* part : figure->actors) {
        for (CChannel* channel : part->channels) {
            if (!channel->IsKindOf(kAnyZoneChannel)) continue;
            auto* zone = static_cast<CZoneChannel*>(channel);
            if (zone->otherActor == this || zone->owner == this || zone->matrixActor == this) zone->RecalcWeights();
        }
    }
}
