// The drag of a body part's end: the parts above it follow like a rope that is pulled.
//
// The chain goes up from the dragged part to one that holds still. Each part turns towards its target, and drifts
// between that and the end of its parent; the target of the next one up is where it has drifted to. Four passes
// integrate this motion. Only the turns are kept.

#include "tavex/scene/actor/drag_chain.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr float kLeastCosine = 0.8f;  // of the turn that one pass asks for
constexpr float kDamping = 0.8f;      // of that turn
constexpr float kDrift = 0.15f;
constexpr float kNoTurn = 0.00001f;  // radians

struct DragPass {
    float step;    // how far it looks ahead
    float weight;  // in the sum
};
constexpr DragPass kPasses[] = {{0.5f, 1 / 6.0f}, {0.5f, 1 / 3.0f}, {1, 1 / 3.0f}, {1, 1 / 6.0f}};

int gDragPass = 0;  // from 1

const DragPass& CurrentPass() {
    return kPasses[std::clamp(gDragPass, 1, int(std::size(kPasses))) - 1];
}

Matrix4 TurnAboutOrigin(const actor& part, float angle) {
    if (std::abs(angle) < kNoTurn) return {};
    Matrix4 matrix, turn;
    MatrixTranslation(-part.origin.x, -part.origin.y, -part.origin.z, matrix);
    MatrixRotationAboutAxis(part.stepAxis, RadiansToDegrees(angle), turn);
    MatrixTranslateBy(AffineProduct(matrix, turn), part.origin.x, part.origin.y, part.origin.z, matrix);
    return matrix;
}

// The world points are where the bend and the shift bring the saved ones.
void MoveWorldPoints(actor& part, const Vector3& shift) {
    const Matrix4 motion = AffineProduct(AffineProduct(part.inverseDisplayMatrix, part.bendMatrix), part.displayMatrix);
    part.worldOrigin = MatrixTransformPoint(part.savedWorldOrigin, motion) + shift;
    part.worldEndPoint = MatrixTransformPoint(part.savedWorldEndPoint, motion) + shift;
}

void RunOnChain(void (actor::*step)()) {
    for (actor* part = gDraggedActor; part && part->endPointFollows; part = part->parent) (part->*step)();
}

void TurnMarkedChain() {
    RunOnChain(&actor::UpdateJointPoints);
    for (gDragPass = 1; gDragPass <= int(std::size(kPasses)); ++gDragPass) {
        RunOnChain(&actor::UpdateBendReference);
        RunOnChain(&actor::DragComputeRotation);
        RunOnChain(&actor::DragPredictPoints);
        RunOnChain(&actor::DragAccumulate);
    }
    RunOnChain(&actor::DragApplyMotion);
    RunOnChain(&actor::DragWriteRotation);
}

}  // namespace

void actor::MoveEndPoint(float dx, float dy, float dz) {
    gDraggedActor = this;
    UpdateEndPoint();
    dragTarget = MatrixTransformPoint(endPoint, displayMatrix) + Vector3{dx, dy, dz};
    if (scene) scene->Notify(cmdDragEndPoint);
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
        EndWhereChildBegins();
    } else if (endPointFollows && endPointSource) {
        endPoint = endPointSource->origin;
    }
}

bool actor::IsLockedAndCurrent() const {
    return dynamicsLock && IsCurrentActor();
}

bool actor::FollowsDrag() const {
    return endPointFollows && (!dynamicsLock || IsLockedAndCurrent());
}

void actor::UpdateJointPoints() {
    if (!endPointFollows) return;
    endPoint0 = endPoint;
    if (gDraggedActor != this) UpdateEndPoint();
    // Not the origin that drawing has left: there may be many solves between two pictures.
    savedWorldOrigin = worldOrigin = MatrixTransformPoint(origin, displayMatrix);
    savedWorldEndPoint = worldEndPoint = MatrixTransformPoint(endPoint, displayMatrix);
    bendMatrix = {};
    shiftSum = {};
    angleSum = 0;
}

void actor::UpdateBendReference() {
    if (!FollowsDrag()) return;
    bendReference = parent ? parent->worldEndPoint : worldOrigin;
    if (gDraggedActor != this && endPointSource) dragTarget = endPointSource->worldOrigin;
}

void actor::DragComputeRotation() {
    if (!FollowsDrag()) return;
    const Vector3 bone = Normalized(MatrixTransformPoint(worldEndPoint, inverseDisplayMatrix) - origin);
    const Vector3 pull = Normalized(MatrixTransformPoint(dragTarget, inverseDisplayMatrix) - origin);
    const Vector3 across = Cross(bone, pull);
    const float cosine = std::max(Dot(bone, pull), kLeastCosine);

    // A bone of no length, or one that points straight away from its target, has no axis to turn about.
    const bool turns = 1 - cosine > 0.000001f && Length(across) > kNoTurn;
    stepAxis = turns ? Normalized(across) : Vector3{0, 0, 1};
    stepAngle = turns ? std::acos(cosine) * kDamping : 0;
    bendMatrix = TurnAboutOrigin(*this, stepAngle * CurrentPass().step);
    shiftRate = kDrift * ((bendReference - worldOrigin) + (dragTarget - worldEndPoint));
}

void actor::DragPredictPoints() {
    if (FollowsDrag()) MoveWorldPoints(*this, shiftRate * CurrentPass().step);
}

void actor::DragAccumulate() {
    if (!FollowsDrag()) return;
    shiftSum += shiftRate * CurrentPass().weight;
    angleSum += stepAngle * CurrentPass().weight;
}

void actor::DragTakeRates() {
    if (!FollowsDrag()) return;
    shiftSum = shiftRate;
    angleSum = stepAngle;
}

void actor::DragApplyMotion() {
    if (!endPointFollows || dynamicsLock) return;
    bendMatrix = TurnAboutOrigin(*this, angleSum);
    MoveWorldPoints(*this, shiftSum);
    savedWorldOrigin = worldOrigin;
    savedWorldEndPoint = worldEndPoint;
}

void actor::DragWriteRotation() {
    if (!endPointFollows) return;
    if (FollowsDrag()) SetRotationFromMatrix(WithoutOrientation(AffineProduct(bendMatrix, localMatrix)));
    endPoint = endPoint0;  // of the part that holds still, too
}

void CUniverse::PrepareDragChain() {
    const auto solverActors = CollectCurrentActors();
    for (actor* object : *solverActors) object->endPointFollows = false;
    if (gDraggedActor) gDraggedActor->MarkDragChain();
}

void CUniverse::SolveDragChain() {
    PrepareDragChain();
    TurnMarkedChain();

    const bool isInFigure = currentActor && currentFigure && currentActor->figure == currentFigure;
    actor* top = isInFigure && currentFigure->root ? currentFigure->root : rootActor;
    if (top) top->RefreshAfterPose();
}

// ---- Following a pointer ----
//
// Little of a pull gets beyond the next joint: pulled by its hand alone, an arm would fold at the wrist and never move
// at the shoulder. So the two bones of the limb are pulled in turn, each by its own end, until the pointer is reached.

namespace {

constexpr int kMostRounds = 16;
constexpr float kCloseEnough = 0.003f;  // of the limb's length
constexpr float kWristShare = 0.15f;    // of the pointer's way
constexpr float kShareOfSolve = 0.55f;  // of a small turn that it is asked for
// So it is asked for more; a limb that is nearly straight needs still more to begin to fold.
constexpr float kUpperLead = 1.6f, kLowerLead = 2.2f;
constexpr float kLargestSwing = 0.6f;  // radians

Vector3 OriginInWorld(const actor& part) {
    return MatrixTransformPoint(part.origin, part.displayMatrix);
}

Vector3 EndInWorld(const actor& part) {
    return MatrixTransformPoint(part.endPoint, part.displayMatrix);
}

actor* FreeParent(const actor& part) {
    actor* parent = part.parent;
    return parent && parent->figure && parent->endPointFollows && !parent->dynamicsLock ? parent : nullptr;
}

void UpdateChainDownTo(actor& part) {
    if (part.parent && part.parent->endPointFollows && !part.parent->dynamicsLock) UpdateChainDownTo(*part.parent);
    part.UpdateLocalMatrix();
    part.UpdateWorldMatrix();
    part.UpdateInverseDisplayMatrix();
}

// The turn about a joint that moves a point the given way: its axis, as long as the angle in radians.
Vector3 TurnFor(const actor& bone, const Vector3& point, const Vector3& way, float lead) {
    const Vector3 from = point - OriginInWorld(bone), to = from + way, axis = Cross(from, to);
    return Normalized(axis) * std::min(std::atan2(Length(axis), Dot(from, to)) * lead, kLargestSwing);
}

Matrix4 MatrixOf(const Vector3& turn) {
    Matrix4 matrix;
    MatrixRotationAboutAxis(Normalized(turn), RadiansToDegrees(Length(turn)), matrix);
    return matrix;
}

// One solve, in which the end of the bone is pulled to where the turn would bring it.
void Swing(actor& bone, const Vector3& turn) {
    const Restoring dragged(gDraggedActor, ObjectRef<actor>(&bone));
    bone.UpdateEndPoint();
    bone.MarkDragChain();
    const Vector3 joint = OriginInWorld(bone);
    bone.dragTarget = joint + MatrixTransformDirection(EndInWorld(bone) - joint, MatrixOf(turn));
    TurnMarkedChain();
}

// A pull at the end can't roll a bone. Without that the elbow would wander round the arm while it swings.
void SwingUpperBone(actor& bone, const Vector3& turn) {
    Swing(bone, turn);
    UpdateChainDownTo(bone);
    const Vector3 along = Normalized(EndInWorld(bone) - OriginInWorld(bone));
    bone.TurnInWorld(MatrixOf(along * (Dot(along, turn) * kShareOfSolve)), false);
}

// Where the limits of an elbow cut a turn short, the twist that came with it would be left over and add up.
void SwingLowerBone(actor& bone, Vector3 turn) {
    const RotationChannels rotations = bone.RotationOrder();
    // A hinge stays in the plane of its limb: while that is nearly straight, a hair to the side would tilt it far.
    const CChannel* bend = rotations.InOrder(1);
    const Vector3 joint = OriginInWorld(bone);
    const Vector3 across = Normalized(Cross(joint - OriginInWorld(*bone.parent), EndInWorld(bone) - joint));
    if (bend && bend->flags & kForceLimits && across != Vector3{}) turn = across * Dot(across, turn);

    const float before = bone.rotationAngles[rotations.order[0]];
    Swing(bone, turn);
    if (CChannel* twist = rotations.InOrder(0)) twist->SetValue(before);
}

// A hand, a head or a foot goes along with its limb.
actor& LowerBoneOf(actor& part) {
    actor* parent = FreeParent(part);
    if (!parent) return part;
    const bool isShort = 2 * Length(part.endPoint - part.origin) < Length(part.origin - parent->origin);
    return part.HasOwnEnd() || isShort ? *parent : part;
}

// The hand or foot of which this is a finger or a toe.
actor* HolderOfDigit(actor& part) {
    const bool isToe = part.parent && (part.parent->HasBaseName("lFoot") || part.parent->HasBaseName("rFoot"));
    return part.typeCode != kBodyPartType ? nullptr : isToe ? part.parent.Get() : part.HandAncestor();
}

bool IsUpperArm(const actor& part) {
    return part.HasBaseName("lShldr") || part.HasBaseName("rShldr");
}

}  // namespace

void DragEndTo(actor& part, const Vector3& place, const Vector3& way) {
    if (actor* holder = HolderOfDigit(part)) {  // who takes a finger takes the hand
        const Restoring dragged(gDraggedActor, ObjectRef<actor>(holder));
        holder->UpdateEndPoint();
        holder->MarkDragChain();
        return DragEndTo(*holder, EndInWorld(*holder) + (place - EndInWorld(part)), way);
    }
    const Vector3 ownWay = way * kWristShare;
    part.MoveEndPoint(ownWay.x, ownWay.y, ownWay.z);

    actor& lower = LowerBoneOf(part);
    actor* const upper = FreeParent(lower);
    actor& top = upper ? *upper : lower;
    const auto gap = [&] { return place - EndInWorld(part); };
    const float tolerance = kCloseEnough * Length(EndInWorld(part) - OriginInWorld(top));
    for (int round = 0; round < kMostRounds && Length(gap()) > tolerance; ++round) {
        {
            // Without its limits an arm would take the short way, through the trunk.
            const Restoring limits(gUseLimits, gUseLimits || IsUpperArm(top));
            SwingUpperBone(top, TurnFor(top, EndInWorld(part), gap(), kUpperLead));
        }
        UpdateChainDownTo(part);
        if (!upper) continue;
        SwingLowerBone(lower, TurnFor(lower, EndInWorld(lower), gap(), kLowerLead));
        UpdateChainDownTo(part);
    }
    (part.figure && part.figure->root ? *part.figure->root : top).RefreshAfterPose();
}
