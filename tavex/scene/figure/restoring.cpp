#include "tavex/scene/figure/restoring.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/kept_keys.h"
#include "tavex/scene/universe/lookups.h"

// Where the joint of a hand or foot is in the world when its limb and all that carries that are at rest, and where the
// limb ends then. Only the legs of the usual build end where feet have been modelled.
struct EndAtRest {
    Vector3 joint;
    JointPoints ofLimb;
};
static EndAtRest EndOfLimbAtRest(actor& goal) {
    actor& body = *goal.figure->root;
    const auto putToRest = [](actor& part) {
        for (int id = kRotateXId; id <= kScaleId; ++id)
            if (CChannel* channel = part.FindChannelById(id))
                id < kScaleXId ? channel->SetValue(0) : channel->Reapply();
    };
    const auto place = [&](const Vector3& point, const actor& carrier) {
        return MatrixTransformPoint(point, carrier.displayMatrix);
    };
    EndAtRest end;
    {
        const KeptKeys keys(*goal.figure);
        putToRest(goal);
        for (actor* part = goal.nonInkyParent; part && part != &body; part = part->parent) putToRest(*part);
        body.UpdateTransforms();
        goal.UpdateTransforms();
        const actor& limb = *goal.nonInkyParent;
        goal.ComputeJointPoints();
        end = {place(goal.origin, goal),
               {place(goal.origin, limb), place(goal.endPoint, limb), place(goal.sidePoint, limb)}};
    }
    body.UpdateTransforms();
    goal.UpdateTransforms();
    return end;
}

// A hand or foot that something else than its limb holds, and that was never stored elsewhere, returns to the end of
// the limb.
static void PutWhereItRests(actor& goal) {
    for (int axis = 0; axis < 3; ++axis) {
        const CChannel* const channel = goal.FindChannelById(kTranslateXId + axis);
        if (!channel || channel->initValue != 0) return;
    }
    constexpr float kNear = 1e-4f;
    const auto [joint, ofLimb] = EndOfLimbAtRest(goal);
    if (RestsOnSomething(goal)) {  // which may be turned
        goal.worldSidePoint = ofLimb.side;
        return goal.AlignToJoint(true, false, &ofLimb.origin, &ofLimb.end);
    }
    const Vector3 way = ofLimb.origin - joint;
    if (Length(way) > kNear) goal.MoveInWorld(way);
}

void ActorReapplyAndRefresh(actor* object) {
    object->ReapplyChannels();
    const inkyChain* const chain = object->figure && object->figure->root ? object->goalOfChain.Get() : nullptr;
    if (chain && object->nonInkyParent && (chain->IsOn() || RestsOnSomething(*object))) PutWhereItRests(*object);
    object->RefreshAfterPose();
}

void FigureResetOrigin(figure* object) {
    for (const bool restsOnOthers : {false, true})  // whose places count then
        for (actor* part : object->actors)
            if (RestsOnSomething(*part) == restsOnOthers) ActorReapplyAndRefresh(part);
    FigureCentreBody(object);
}

void FigureCentreBody(figure* object) {
    actor* const body = object->root;
    if (!body || body->IsLocked()) return;
    for (const int id : {kRotateXId, kRotateYId, kRotateZId}) {
        const CChannel* const turn = body->FindChannelById(id);
        if (turn && std::ranges::any_of(turn->track->Keys(), &KeyRecord::value)) return;
    }
    body->SetOriginPoint(CentreOfBody(*object), true);
}
