// The plain drag of a body part's end: the parts above it follow like a rope that is pulled. The tools have a better
// one (PointerDrag).
//
// The chain goes up from the dragged part to one that holds still. Each part turns towards its target, and drifts
// between that and the end of its parent; the target of the next one up is where it has drifted to. Four passes
// integrate this motion. Only the turns are kept.

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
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
    if (scene) scene->SolveDragChain();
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
    return dynamicsLock && gDraggedActor == this;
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
    ForEachActor([](actor* object) { object->endPointFollows = false; });
    if (gDraggedActor) gDraggedActor->MarkDragChain();
}

void CUniverse::SolveDragChain() {
    const Restoring hold(gHoldJointPoints, true);
    PrepareDragChain();
    TurnMarkedChain();

    const figure* const person = gDraggedActor ? gDraggedActor->figure : nullptr;
    actor* const top = person && person->root ? person->root : rootActor;
    if (top) top->RefreshAfterPose();
}
