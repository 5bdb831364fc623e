#include "tavex/scene/dragging/part_pull.h"

#include <algorithm>
#include <cmath>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/dragging/pulled_chain.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr float kStiff = 0.25f;   // gives so much less than the part above: a foot
constexpr float kMostMotion = 8;  // of any part, in motions of the pointer: nothing leaps
constexpr int kMostStrides = 50;
constexpr float kSamePlace = 0.0005f;  // in the world

// In lengths of what turns.
constexpr float kLongestStride = 0.015f;
constexpr float kUnderPointer = 0.05f;  // who misses it by less is still there
constexpr float kBeyondFinger = 3;      // none reaches there
constexpr float kSlackOfFinger = 0.2f;  // so far the pointer may leave it before its hand comes along

bool IsHandOrFoot(const actor& part) {
    constexpr const char* kNames[] = {"lHand", "rHand", "lFoot", "rFoot"};
    return std::ranges::any_of(kNames, [&](const char* name) { return part.HasBaseName(name); });
}

}  // namespace

// ---- Taking it ----

void PartPull::Begin(actor& pulled, const Viewer& viewer, const PartPull* finger) {
    const bool isAsLeft = IsAsLeft();
    const auto before = std::pair(top.Get(), grip);
    const Vector3 heldBefore = held;
    part = &pulled;
    TakeHold();
    held = part->endPoint;
    if (finger) {
        const Vector3 end = MatrixTransformPoint(finger->endInLimb, finger->handOrFoot->displayMatrix);
        held = MatrixTransformPoint(end, part->inverseDisplayMatrix);
    }
    hasFollowed = false;
    const bool goesOn = isAsLeft && before == std::pair(top.Get(), grip);
    isHeldAnew |= Length(held - heldBefore) > kSamePlace;
    if (goesOn && memory.IsCarriedAsLeft(*top) && memory.CanGoOn(viewer.sight)) {
        if (isHeldAnew && grip == Grip::Joint) KeepWayToJoint();
        const bool byBentFinger = finger && finger->IsAsLeft();
        if (!handOrFoot) memory.TakeAgain(!byBentFinger);  // else that does it
        return;
    }

    isHeldAnew = false;
    memory.Begin(MatrixTransformPoint(held, part->displayMatrix), viewer.sight);
    handOrFoot = !part->IsFreeMoving() && top->parent && IsHandOrFoot(*top->parent) ? top->parent : nullptr;
    if (handOrFoot) {
        handOrFootAtStart = handOrFoot->worldMatrix;
        endInLimb = MatrixTransformPoint(Place(), handOrFoot->inverseDisplayMatrix);
    }
    wayOfLimb = {};
    if (grip != Grip::Joint) return;
    if (!goesOn) direction.Begin(*part, Carrier());
    KeepWayToJoint();
}

void PartPull::KeepWayToJoint() {
    Matrix4 back;
    MatrixInvert(direction.Turn(), back);
    toJoint = MatrixTransformDirection(JointInWorld(*part) - MatrixTransformPoint(held, part->displayMatrix), back);
}

void PartPull::TakeHold() {
    gDraggedActor = part;
    part->UpdateEndPoint();
    if (part->scene) part->scene->PrepareDragChain();
    if (part->IsFreeMoving()) {
        const inkyChain* links = Links();
        top = links ? links->LinkActor(0) : part.Get();
        grip = links ? Grip::Joint : Grip::Whole;
        return;
    }
    top = part;
    while (top->parent && top->parent->FollowsDrag()) top = top->parent;
    const bool isFoot = part.Get() != top.Get() && GreatestGive(*part) < kStiff * GreatestGive(*part->parent);
    grip = isFoot ? Grip::Joint : Grip::End;
}

inkyChain* PartPull::Links() const {
    inkyChain* const links = part->IsFreeMoving() ? part->goalOfChain.Get() : nullptr;
    return links && links->LeadsToGoal() ? links : nullptr;
}

actor& PartPull::Carrier() const {
    return *part->AnatomicalParent();
}

// A finger that is as it was can bend anew.
bool PartPull::IsAsLeft() const {
    return part && memory.IsAsLeft(*part) && !(handOrFoot && memory.IsAtStart());
}

// ---- Pulling it ----

void PartPull::Follow(const Vector3& way, const Viewer& viewer) {
    if (grip == Grip::Whole) {
        memory.now.place += way;
        return part->MoveInWorld(way);
    }
    inkyChain* const links = Links();
    if (links && !hasFollowed) links->KeepPose();
    hasFollowed = true;

    // By its joint it is pulled as if it was the end of what carries it, also where it leads that.
    const bool byJoint = grip == Grip::Joint;
    actor& pulled = byJoint ? Carrier() : *part;
    // A finger or toe bends as if its hand or foot had stayed.
    Matrix4 none;
    const Restoring limb(handOrFoot ? handOrFoot->worldMatrix : none, handOrFootAtStart);

    const TurningParts parts(pulled, *top, byJoint ? part->origin : held);
    memory.HeedOthers(parts.PresentPose());
    DragTrail& trail = memory.trail;
    Vector3& place = memory.now.place;
    if (std::exchange(isHeldAnew, false)) {
        trail.FindPlaces([&](const Pose& pose) {
            parts.Take(pose);
            return parts.End() - WayToJoint();
        });
        place = trail.Last().place;
    }
    parts.Take(trail.First().pose);
    PulledChain chain(parts, viewer);
    parts.Take(trail.Last().pose);
    const Vector3 pointer = viewer.Slide(place, Start(), viewer.sight) + way;  // moves at the depth of the start
    GoTo(chain.AtSameDepth(pointer, place), chain, parts);
    if (links) links->PutGoalAtEnd();
    if (byJoint) direction.Follow();
}

Vector3 PartPull::WayToJoint() const {
    return grip == Grip::Joint ? MatrixTransformDirection(toJoint, direction.Turn()) : Vector3{};
}

// In strides of one length, wherever the pointer rests between them: a fast one leads to the same pose as a slow one.
void PartPull::GoTo(const Vector3& goal, PulledChain& chain, const TurningParts& parts) {
    DragTrail& trail = memory.trail;
    Stride& now = memory.now;
    const float length = parts.Length(), whole = Length(goal - trail.Last().place);
    if (handOrFoot && Length(goal - Start()) > kBeyondFinger * length) {
        now.place = goal;  // its limb does it all
        return;
    }
    const float stride = std::max(kLongestStride * length, whole / float(kMostStrides));
    for (bool isThere = false; !isThere;) {
        const Vector3 from = trail.Last().place, left = goal - from, next = from + Normalized(left) * stride;
        isThere = !(Length(left) > stride) || next == from;  // very far out no two places are that near
        now.place = isThere ? goal : next;
        if (trail.GoBackTo(now.place, stride)) {
            parts.Take(trail.Last().pose);
            isThere = false;
            continue;
        }
        const Vector3 end = now.place + WayToJoint();
        chain.Bring(end, kMostMotion * Length(now.place - from));
        now.missed = chain.Missed(end);
        if (Length(now.missed) < kUnderPointer * length) now.missed = {};
        now.pose = parts.PresentPose();
        if (!isThere) trail.Add(now);
    }
}

// The farther the limb goes along, the more the finger or toe is as it was.
Vector3 PartPull::LeaveToLimb(const Viewer& viewer) {
    const auto seen = [&](const Vector3& place) { return viewer.Slide(place, Start(), viewer.sight) - Start(); };
    const TurningParts parts(*part, *top, part->endPoint);
    Stride& now = memory.now;
    const Vector3 whole = seen(now.place), bent = seen(parts.End());
    const float length = parts.Length(), slack = kSlackOfFinger * length;
    const float share = std::clamp((Length(whole - bent) - slack) / length, 0.0f, 1.0f);
    for (size_t i = 0; i < now.pose.size(); ++i)
        now.pose[i].second = std::lerp(now.pose[i].second, memory.trail.First().pose[i].second, share);
    parts.Take(now.pose);

    const Vector3 rest = whole - bent * (1 - share);
    const Vector3 way = rest * std::max(1 - slack * (1 - share) / std::max(Length(rest), slack), 0.0f);
    return way - std::exchange(wayOfLimb, way);
}

void PartPull::Refresh() const {
    (part->figure && part->figure->root ? *part->figure->root : *top).RefreshAfterPose();
}

void PartPull::Leave() {
    memory.Leave(*part, *top);
}
