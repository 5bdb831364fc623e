// Who pulls at a part wants its end under the pointer and all else as it is. So of the poses that bring it there the
// figure takes the one for which its joints turn least, counted from their rest. Beyond its reach a limb stretches
// towards the pointer.
//
// A joint turns the more easily, the farther its dial reaches. So an elbow folds as a hinge, the wrist gives a little,
// and the trunk leans when an arm is stretched out. Where it could as well lean to one side as to the other, as in the
// depth of the picture, it takes the one that people take: otherwise chance would choose.

#include "tavex/scene/dragging/pulled_chain.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

namespace {

// How easily joints turn.
constexpr float kGiveOfTrunk = 0.02f;  // at most
constexpr float kShareOfTwist = 0.1f;  // a pull hardly rolls a bone
constexpr double kShareBeyondLimits = 0.2, kMostBeyondLimits = 0.001;

// How far a pull lags behind, in squares of the chain's length.
constexpr float kSlack = 1e-6f;
constexpr float kSlackOfTrunk = 1e-8f;   // which a limb can't press in
constexpr float kSlackInDepth = 0.003f;  // lets a foot leave its depth where it has to
constexpr float kSlackAcross = 0.02f;    // likewise a hand, to pass before the trunk
constexpr float kStrength = 5000;        // for each length that is left: with more, a limb would block itself

// In lengths of the chain.
constexpr float kLongestStep = 0.03f;  // between two looks at the pose
constexpr float kCloseEnough = 0.0005f;
constexpr float kNearTrunk = 0.05f;
constexpr int kMostSteps = 25;

// Cosines.
constexpr float kFromFront = 0.5f;  // between the line of sight and where the figure faces
constexpr float kInDepth = 0.82f;   // between the line of sight and a motion

constexpr float kBend = 0.1f;       // radians, by which a straight limb counts as bent when it is pushed
constexpr float kOneSided = 4;      // degrees, by which a dial reaches farther to one side
constexpr float kFolded = 1.4f;     // lengths of its first bone: how near a limb comes to where it hangs on
constexpr float kInMiddle = 0.05f;  // of the length of the part

// The parts that carry nothing but the pulled one.
actor& TopOfLimb(actor& pulled) {
    const actor* root = pulled.figure ? pulled.figure->root.Get() : nullptr;
    actor* limb = &pulled;
    while (limb->parent && limb->parent != root && OnlyLimbOf(*limb->parent) == limb) limb = limb->parent;
    return *limb;
}

// The part that turns where the limb hangs on.
actor& FirstBone(actor& pulled) {
    const actor& top = TopOfLimb(pulled);
    actor* bone = &pulled;
    while (bone != &top && GreatestGive(*bone->parent) > kGiveOfTrunk) bone = bone->parent;
    return *bone;
}

// A hand leaves the work to the longer bones above it.
float ShareOfPulled(const TurningParts& parts) {
    actor& part = parts.Pulled();
    const float own = Length(parts.EndAtRest() - part.origin);
    const float above = part.parent ? Length(part.origin - part.parent->origin) : 0;
    return own < above && GreatestGive(*part.parent) > GreatestGive(part) ? std::pow(own / above, 3.0f) : 1;
}

// Of what carries the parts.
Vector3 DirectionInWorld(const TurningParts& parts, const Vector3& direction) {
    const actor& top = parts.Top();
    return Normalized(MatrixTransformDirection(direction, (top.parent ? *top.parent : top).displayMatrix));
}

}  // namespace

PulledChain::PulledChain(const TurningParts& parts, const Viewer& viewer)
    : parts(parts),
      pulled(parts.Pulled()),
      firstBone(FirstBone(pulled)),
      viewer(viewer),
      sideways(DirectionInWorld(parts, {1, 0, 0})),
      front(DirectionInWorld(parts, {0, 0, 1})),
      length(parts.Length()),
      isInMiddle(std::abs(parts.EndAtRest().x) < kInMiddle * Length(parts.EndAtRest() - pulled.origin)),
      trunk(parts, TopOfLimb(pulled), viewer.sight),
      inFrontAtRest(WayInFront(parts.End())) {
    const Restoring raw(pulled.scene->rawValues, true);
    const actor& topOfLimb = TopOfLimb(pulled);
    const Vector3 end = parts.End();
    bool isOfTrunk = GreatestGive(firstBone) <= kGiveOfTrunk;
    const Vector3 shoulder = isOfTrunk ? end : JointInWorld(firstBone);  // goes with the trunk

    float reach = 0;
    Vector3 last = end;
    for (actor* part : parts) {
        reach += Length(last - std::exchange(last, JointInWorld(*part)));
        const RotationChannels rotations = part->RotationOrder();
        for (size_t axis = 0; axis < 3; ++axis) {
            if (!rotations.channels[axis]) continue;
            const bool isTwist = int(axis) == rotations.order[0];
            Joint joint = {rotations.channels[axis], part, axis, reach, isTwist, isOfTrunk};
            JointSpring spring = SpringOf(joint);
            FollowHabits(joint, spring, isOfTrunk ? shoulder : end);
            joints.push_back(joint);
            springs.push_back(spring);
        }
        isOfTrunk |= part == &topOfLimb;
    }
}

// Who is beyond the limits may stay there. Without limits a joint gives beyond them, too, but a neck would break.
JointSpring PulledChain::SpringOf(const Joint& joint) const {
    constexpr double kNoLimit = std::numeric_limits<float>::max();
    const CChannel& dial = *joint.dial;
    JointSpring spring;
    spring.rest = DegreesToRadians(joint.dial->GetValue());
    spring.least = std::min(spring.rest, dial.clampMin ? double(DegreesToRadians(dial.min)) : -kNoLimit);
    spring.greatest = std::max(spring.rest, dial.clampMax ? double(DegreesToRadians(dial.max)) : kNoLimit);
    if (joint.part->IsLocked()) return spring;
    spring.give = Give(dial) * (joint.isTwist ? kShareOfTwist : 1);
    if (joint.part == &pulled) spring.give *= ShareOfPulled(parts);
    if (!isInMiddle && !dial.LimitsApply())
        spring.giveBeyond = std::min(spring.give * kShareBeyondLimits, kMostBeyondLimits);
    return spring;
}

// What joints do where they could as well do the opposite.
void PulledChain::FollowHabits(Joint& joint, JointSpring& spring, const Vector3& borne) const {
    const Vector3 axis = joint.part->RotationAxes()[joint.axis];
    const Vector3 swing = Normalized(Cross(axis, borne - JointInWorld(*joint.part)));
    const float nearer = Dot(swing, viewer.sight);
    if (std::abs(nearer) > (joint.isTwist ? kFromFront : kInDepth)) {
        // Seen from the side, no leg swings out and no trunk tips over, which nobody would see.
        const bool isFromSide = std::abs(Dot(sideways, viewer.sight)) > kInDepth;
        if (isFromSide && !joint.isTwist && (joint.isOfTrunk || trunk.CarriesLeg()))
            spring.give = spring.giveBeyond = 0;
        // Seen from the front, the trunk bows, and the shoulder comes nearer.
        const bool isFromFront = Dot(front, viewer.sight) > kFromFront;
        if (isFromFront && joint.isOfTrunk) (nearer > 0 ? spring.least : spring.greatest) = spring.rest;
    }

    // A limb folds to the side to which its dial reaches farther, the trunk forwards.
    float side = (joint.dial->min + joint.dial->max) / kOneSided;
    if (joint.isOfTrunk) side = (joint.isTwist ? nearer : Dot(swing, front)) / kFromFront;
    if (std::abs(side) > 1) joint.bend = std::copysign(kBend, side);
    // Not the arm of a lamp, which turns freely.
    joint.leansAside = isInMiddle && Give(*joint.dial) < 1 && std::abs(Dot(swing, sideways)) > kFromFront;
}

// What comes near to the joint that its limb hangs on passes in front of it: a limb that is folded there can't go on.
float PulledChain::WayInFront(const Vector3& place) const {
    const float isSeen = Dot(front, viewer.sight);
    if (isSeen < kFromFront) return 0;
    const Vector3 joint = JointInWorld(firstBone), from = place - joint;
    const float depth = Dot(front, from), aside = Length(from - front * depth);
    const Vector3 end = &firstBone == &pulled ? parts.End() : EndInWorld(firstBone);
    return std::max(kFolded * Length(end - joint) - aside - depth, 0.0f) / isSeen;
}

Vector3 PulledChain::AtSameDepth(const Vector3& place, const Vector3& as) const {
    return viewer.Slide(place, as, trunk.Forwards());
}

Vector3 PulledChain::Missed(const Vector3& place) const {
    const Vector3 end = parts.End();
    return AtSameDepth(place, end) - end;
}

void PulledChain::Bring(const Vector3& place, float farthest) {
    const Vector3 goal = place + viewer.From(place) * std::max(WayInFront(place) - inFrontAtRest, 0.0f);
    for (int step = 0; step < kMostSteps; ++step) {
        const float moved = TurnTowards(goal, farthest);
        farthest -= moved;
        if (std::min(moved, farthest) <= kCloseEnough * length) return;
    }
}

// Answers how far that moves any part.
float PulledChain::TurnTowards(const Vector3& goal, float farthest) {
    std::vector<Contact> contacts;
    if (!isInMiddle) contacts = trunk.Contacts(kNearTrunk * length, kMostForces - 3);  // a head rests on its neck
    const ForceGoals goals = GoalsFor(goal, contacts);
    MeasureEffects(goals, contacts);
    const Forces forces = ForcesFor(springs, goals);
    if (!std::ranges::all_of(forces, [](double force) { return std::isfinite(force); })) return 0;

    double moved = 0;
    for (size_t i = 0; i < joints.size(); ++i)
        moved = std::max(moved, std::abs(springs[i].TurnUnder(forces)) * joints[i].reach);
    const double share = moved > farthest ? farthest / moved : 1;
    for (size_t i = 0; i < joints.size(); ++i) {
        const double turn = springs[i].TurnUnder(forces) * share;
        if (turn != 0) joints[i].dial->SetValue(float(RadiansToDegrees(springs[i].value + turn)));
    }
    parts.Update();
    return float(moved * share);
}

// The end is pulled along the way that is seen, and back to its depth, but does not strain for that. What is in the
// trunk is pushed out.
ForceGoals PulledChain::GoalsFor(const Vector3& goal, const std::vector<Contact>& contacts) const {
    const float longest = kLongestStep * length;
    const auto shorten = [&](float whole) { return longest / std::max(whole, longest); };
    const Vector3 way = goal - parts.End(), seen = Missed(goal), pull = seen * shorten(Length(seen)),
                  depth = trunk.Forwards();
    const bool keepsDepth = !isInMiddle && &firstBone != &pulled;  // a single bone can't
    const float off = keepsDepth ? Dot(depth, way) : 0, across = trunk.Across();
    const Vector3 whole = pull + depth * (off * shorten(std::abs(off)));
    const float slack = kSlack + Length(pull) / (kStrength * length);
    const float slackInDepth = (kSlackInDepth + kSlackAcross * across * across) * shorten(std::abs(off));

    const double unit = double(length) * length;
    ForceGoals goals = {.count = 3 + contacts.size(), .pushes = contacts.size()};
    for (size_t i = 0; i < 3; ++i) {
        goals.ways[i] = whole[i];
        for (size_t k = 0; k < 3; ++k) goals.slack[i][k] = unit * slackInDepth * depth[i] * depth[k];
        goals.slack[i][i] += unit * slack;
    }
    for (size_t i = 0; i < contacts.size(); ++i) {
        goals.ways[3 + i] = contacts[i].way;
        goals.slack[3 + i][3 + i] = unit * kSlackOfTrunk;
    }
    return goals;
}

// How each joint moves the end, and what touches the trunk.
void PulledChain::MeasureEffects(const ForceGoals& goals, const std::vector<Contact>& contacts) {
    const Restoring raw(pulled.scene->rawValues, true);
    const Vector3 end = parts.End(), way = {float(goals.ways[0]), float(goals.ways[1]), float(goals.ways[2])};
    const bool isPulled = Length(way) > kCloseEnough * length;
    actor* part = nullptr;
    std::array<Vector3, 3> axes;
    Vector3 origin;
    std::array<bool, kMostForces> moves = {};
    for (size_t i = 0; i < joints.size(); ++i) {
        const Joint& joint = joints[i];
        if (part != joint.part) {
            part = joint.part;
            axes = part->RotationAxes();
            origin = JointInWorld(*part);
            for (size_t k = 0; k < contacts.size(); ++k)  // who turns the trunk takes both along
                moves[k] = Carries(*part, contacts[k].part) && !Carries(*part, contacts[k].trunk);
        }
        JointSpring& spring = springs[i];
        spring.value = DegreesToRadians(joint.dial->GetValue());
        const Vector3 axis = axes[joint.axis], swing = Cross(axis, end - origin), lever = Cross(swing, axis);
        // Who can't bow any lower would tip over: he leans aside only to get there.
        Vector3 effect = joint.leansAside ? sideways * Dot(sideways, swing) : swing;
        // Who is straight and pushed has to fold to one side.
        const float push = -Dot(way, lever), gain = Dot(way, swing);
        if (isPulled && joint.bend != 0 && std::abs(gain) < kBend * push) effect -= lever * (joint.bend - gain / push);
        for (size_t k = 0; k < 3; ++k) {
            spring.effect[k] = effect[k];
            spring.lever[k] = lever[k];
        }
        for (size_t k = 0; k < contacts.size(); ++k) {
            const Vector3 turned = Cross(axis, contacts[k].place - origin);
            spring.effect[3 + k] = moves[k] ? Dot(turned, contacts[k].out) : 0;
            spring.lever[3 + k] = moves[k] ? Dot(Cross(turned, axis), contacts[k].out) : 0;
        }
    }
}
