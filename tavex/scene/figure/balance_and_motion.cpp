// Keeping the weight of a figure over its feet while a part is dragged, and taking over recorded motion.

#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr const char* kFeet[] = {"lFoot", "rFoot"};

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

Vector3 EndInWorld(const actor& part) {
    return MatrixTransformPoint(part.endPoint, part.displayMatrix);
}

bool IsHeldByChain(const actor& part) {
    return (part.linkOfChain && part.linkOfChain->IsOn()) || (part.goalOfChain && part.goalOfChain->IsOn());
}

bool HangsBelow(const actor* part, const actor& above) {
    while (part && part != &above) part = part->parent;
    return part;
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

// The weight rests more on the foot that stands lower. Without feet it rests on the root.
Vector3 figure::PlaceBetweenFeet() const {
    const actor* feet[] = {PartNamed(kFeet[0]), PartNamed(kFeet[1])};
    if (!feet[0] || !feet[1]) return MatrixTransformPoint(root->origin, root->displayMatrix);

    constexpr float kLifted = 0.02f;  // a foot that high carries nothing
    const Vector3 left = MatrixTransformPoint(feet[0]->origin, feet[0]->displayMatrix);
    const Vector3 right = MatrixTransformPoint(feet[1]->origin, feet[1]->displayMatrix);
    const float share = std::clamp(0.5f + (left.y - right.y) / (2 * kLifted), 0.0f, 1.0f);
    return left * (1 - share) + right * share;
}

void figure::UpdateCentreOfMass() {
    if (!root) return;
    for (actor* part : actors) part->UpdateMassCentre();
    root->AccumulateSubtreeMass();
    centreOfMass = root->massFraction * root->massCentre + root->childMassCentre;
    totalMass = root->mass + root->childMass;
}

void figure::InitBalance() {
    if (!gDoBalance || !root) return;

    double total = 0;
    ForEachCountedPart(root, [&](const actor* part) { total += part->mass; });
    ForEachCountedPart(root, [&](actor* part) { part->SetMassFraction(total); });
    UpdateCentreOfMass();

    // The reference is taken only once: leaning over doesn't make a new balance.
    if (!hasBalanceReference) {
        Matrix4 toRoot;
        if (!MatrixInvert(root->displayMatrix, toRoot)) return;
        centreLocal = MatrixTransformDirection(centreOfMass - PlaceBetweenFeet(), toRoot);
        hasBalanceReference = true;
    }
    for (actor* part : actors) part->UpdateHeadDirection();
}

void figure::Balance() {
    if (!gDoBalance || !root || root->IsCurrentActor()) return;

    UpdateCentreOfMass();
    referenceCentre = PlaceBetweenFeet() + MatrixTransformDirection(centreLocal, root->displayMatrix);

    // The feet stay where they stand, but for one that is being dragged or held by a chain.
    std::vector<std::pair<actor*, Vector3>> feet;
    for (const char* name : kFeet) {
        actor* foot = PartNamed(name);
        actor* thigh = foot && foot->parent ? foot->parent->parent.Get() : nullptr;
        if (!thigh || IsHeldByChain(*foot) || HangsBelow(gCurrentActor, *thigh)) continue;
        feet.emplace_back(foot, EndInWorld(*foot));
        standingLegs.push_back(thigh);
    }
    {
        const Restoring limits(gUseLimits, true);
        root->CorrectBalance();
        root->RefreshAfterPose();
    }
    standingLegs.clear();
    for (const auto& [foot, place] : feet) foot->PullLimb(place);
    if (!feet.empty()) root->RefreshAfterPose();
    UpdateCentreOfMass();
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
    BakeAllChains(false);

    for (int frame = 0; frame < count; ++frame) {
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
            Vector3 angles;
            if (continuous && frame > 0) {
                MatrixToAngles(turn, angles, rotations.order, part->rotationAngles);
            } else {
                MatrixToAnglesDirect(turn, angles, rotations.order);
            }
            for (int axis = 0; axis < 3; ++axis) {
                if (std::abs(angles[axis]) <= 0.00001f) angles[axis] = 0;
                if (rotations.channels[axis]) rotations.channels[axis]->SetValue(angles[axis]);
            }
            part->rotationAngles = angles;
            part->KeyChannelsAtCurrentFrame(false);
        }
    }
    BakeAllChainsFromOff(false);
    scene->Notify(cmdBodyPartMoved);
    controller->SetCurrentFrame(float(first), false, false);
    scene->Notify(cmdEvaluateRedraw);
    return true;
}
