// Keeping the weight of a figure in its place while a part is dragged, and taking over recorded motion.

#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/switched_limbs.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/services.h"
#include "tavex/scene/universe/universe.h"

namespace {

// What hangs on the head and on the hands weighs nothing.
bool EndsMassCount(const actor* part) {
    return part->HasBaseName("head") || part->HasBaseName("lHand") || part->HasBaseName("rHand");
}

template <typename Visit>
void ForEachCountedPart(actor* part, Visit visit) {
    visit(part);
    if (EndsMassCount(part)) return;
    for (actor* child : part->children) ForEachCountedPart(child, visit);
}

// From joint to joint, and to the end of the last one, as skeletons are recorded.
void MeasureHeight(const actor* part, float* lowest, float* highest) {
    bool isLast = true;
    const auto include = [&](float y) { *lowest = std::min(*lowest, y), *highest = std::max(*highest, y); };
    for (const actor* child : part->children) {
        if (child->figure != part->figure || child->typeCode != kBodyPartType) continue;
        isLast = false;
        include(child->origin.y);
        MeasureHeight(child, lowest, highest);
    }
    if (isLast) include(part->endPoint.y);
}

}  // namespace

void figure::UpdateCentreOfMass() {
    if (!root) return;
    for (actor* part : actors) part->UpdateMassCentre();
    root->AccumulateSubtreeMass();
    centreOfMass = root->massFraction * root->massCentre + root->childMassCentre;
    totalMass = root->mass + root->childMass;
}

void figure::InitBalance(const actor& dragged) {
    if (!gDoBalance || !root) return;

    double total = 0;
    ForEachCountedPart(root, [&](const actor* part) { total += part->mass; });
    ForEachCountedPart(root, [&](actor* part) { part->SetMassFraction(total); });
    UpdateCentreOfMass();

    // The reference is taken only once: leaning over doesn't make a new balance.
    if (!hasBalanceReference) {
        Matrix4 toRoot;
        if (!MatrixInvert(root->displayMatrix, toRoot)) return;
        centreLocal = MatrixTransformPoint(centreOfMass, toRoot);
        hasBalanceReference = true;
    }
    referenceCentre = MatrixTransformPoint(centreLocal, root->displayMatrix);
    for (actor* part : actors) part->UpdateHeadDirection(dragged);
}

void figure::Balance(const actor& dragged) {
    if (!gDoBalance || !root || root == &dragged || !hasBalanceReference) return;

    UpdateCentreOfMass();
    const Restoring limits(gUseLimits, true);
    root->CorrectBalance(dragged);
    root->RefreshAfterPose();
    UpdateCentreOfMass();
}

// Hands and feet that hang on something although their limb is free, and whose limb the motion moves.
static std::vector<actor*> EndsToTakeAlong(const figure& person, FigureMotion& motion) {
    std::vector<actor*> ends = EndsApart(person);
    std::erase_if(ends, [&](const actor* end) {
        return std::ranges::none_of(motion.PoseAt(0), [end](const FigureMotion::JointPose& pose) {
            return pose.part && (pose.part == end || pose.part->linkOfChain == end->goalOfChain);
        });
    });
    return ends;
}

bool figure::ApplyMotion(FigureMotion* motion, bool continuous) {
    if (!motion || !root) return false;

    float lowest = std::numeric_limits<float>::max(), highest = std::numeric_limits<float>::lowest();
    MeasureHeight(root, &lowest, &highest);
    const float motionHeight = motion->HighestY() - motion->LowestY();
    const float scale = motionHeight > 0 && highest > lowest ? (highest - lowest) / motionHeight : 1;
    motion->MapToFigure(this);

    CAnimController* controller = scene->animController.get();
    const int first = int(controller->CurrentFrame()), count = motion->FrameCount();
    if (controller->FrameCount() < first + count) controller->SetFrameCount(first + count, false, false);
    scene->Notify(cmdWatchCursor);
    std::optional<SwitchedLimbs> limbs(std::in_place, *this, ChainsInUse(*this), EndsToTakeAlong(*this, *motion));

    // Every channel of the moving parts gets its keys at once: after each new key its curve would be computed again.
    for (const FigureMotion::JointPose& pose : motion->PoseAt(0)) {
        if (!pose.part) continue;
        for (CChannel* channel : pose.part->channels) {
            CKeyTrack& track = *channel->track;
            track.AddKeysInRange(first, first + count - 1);
            // What the figure does before and after the motion doesn't swing with it.
            for (const int frame : {first, first + count - 1}) track.SetBreakAtFrame(frame);
        }
    }
    for (int frame = 0; frame < count && GoesOn(frame, count); ++frame) {
        controller->SetCurrentFrame(float(first + frame), false, false);
        for (const FigureMotion::JointPose& pose : motion->PoseAt(frame)) {
            actor* part = pose.part;
            if (!part) continue;

            const RotationChannels rotations = part->RotationOrder();
            if (part->parent == root) {
                // Recorded heights count from the ground; the skeleton at rest stands on it.
                const Vector3 place = pose.local.Translation() + Vector3{0, motion->LowestY(), 0};
                const Vector3 rest = {part->origin.x, 0, part->origin.z};
                for (int axis = 0; axis < 3; ++axis)
                    if (CChannel* channel = part->FindChannelById(kTranslateXId + axis))
                        channel->SetValue(place[axis] * scale - rest[axis]);
            }
            Matrix4 turn = pose.local;
            if (part->HasFlag(kActorOriented)) {
                MatrixMultiplyAffine(part->inverseOrientationMatrix, turn, turn);
                MatrixMultiplyAffine(turn, part->orientationMatrix, turn);
            }
            // Of the two ways to reach a turn, the one near the rest stays within a joint's limits.
            Vector3 angles;
            MatrixToAngles(turn, angles, rotations.order,
                           continuous && frame > 0 ? part->rotationAngles : Vector3{0, 0, 0});
            for (int axis = 0; axis < 3; ++axis) {
                if (std::abs(angles[axis]) <= 0.00001f) angles[axis] = 0;
                if (rotations.channels[axis]) rotations.channels[axis]->SetValue(angles[axis]);
            }
            part->rotationAngles = angles;
            part->Invalidate();
        }
    }
    limbs.reset();
    scene->Notify(cmdBodyPartMoved);
    controller->SetCurrentFrame(float(first), false, false);
    scene->Notify(cmdEvaluateRedraw);
    return true;
}
