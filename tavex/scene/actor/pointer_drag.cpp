// Who pulls at a part wants its end under the pointer and all else as it is. So of the poses that bring it there the
// figure takes the one for which its joints turn least, counted from where the drag began: it ends the same, however
// fast the pointer came, and goes back when the pointer does. Beyond its reach a limb stretches towards the pointer.
//
// A joint turns the more easily, the farther its dials reach. So an elbow folds as a hinge, the wrist gives a little,
// and the trunk leans when an arm is stretched out. Where it could as well lean to one side as to the other, as in the
// depth of the picture, it takes the one that people take: otherwise chance would choose.

#include "tavex/scene/actor/pointer_drag.h"

#include <cmath>
#include <limits>
#include <tuple>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/joint_forces.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/actor/trunk_contacts.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr float kMuchStiffer = 0.25f;    // than its parent: such a part is carried along by its joint
constexpr float kStiff = 0.02f;          // gives no more than this: a part of the trunk
constexpr float kTwist = 0.1f;           // of what a joint gives otherwise: a pull hardly rolls a bone
constexpr float kBeyondLimit = 0.001f;   // likewise, where the scene uses no limits
constexpr float kSlack = 1e-6f;          // how far a pull lags behind, against the square of the chain's length
constexpr float kStrength = 5000;        // of a pull, against that length: with more, a limb would block itself
constexpr float kSlackInDepth = 0.02f;   // lets a hand pass before the trunk
constexpr float kLeastInDepth = 0.003f;  // lets a foot leave its depth where it has to
constexpr float kSlackOfTrunk = 1e-8f;   // which a pull can't press in
constexpr float kBend = 0.1f;            // radians, by which a straight limb counts as bent when it is pushed
constexpr float kOneSided = 4;           // degrees, by which a joint reaches farther to one side
constexpr float kLongestStep = 0.03f;    // between two looks at the pose, of the length of the chain
constexpr float kNear = 0.05f;           // to the trunk, likewise
constexpr float kMostMotion = 8;         // of any part, of the pointer's: nothing jumps
constexpr float kCloseEnough = 0.0005f;  // likewise
constexpr int kMostSteps = 25;
constexpr float kLongestWay = 0.015f;  // of the pointer at once, of the length of the chain
constexpr int kMostWays = 50;
constexpr float kAtStart = 0.01f;       // strides from where the pointer began
constexpr float kStridesNear = 2;       // to where the pointer has been
constexpr size_t kStridesAway = 4;      // that it has gone on since
constexpr size_t kLongestTrail = 1000;  // with which another drag goes on: each step looks through it
constexpr float kBackwards = -0.7f;     // cosine between its way and that from then
constexpr float kFromFront = 0.5f;      // cosine between the line of sight and where the figure faces
constexpr float kInDepth = 0.82f;       // between a motion and the line of sight
constexpr float kOnlyInDepth = 0.95f;   // likewise
constexpr float kFolded = 1.4f;         // of its first bone: how near a limb comes to where it hangs on
constexpr float kSlackOfFinger = 0.2f;  // of its length: so far the pointer may leave it before its hand comes along
constexpr float kSurelyBeyond = 3;      // likewise: no finger reaches there
constexpr float kUnderPointer = 0.05f;  // of the length of the chain: who misses it by less is still there
constexpr float kInMiddle = 0.05f;      // of the length of what is held

// A rotate channel of a part that follows.
struct Joint {
    CChannel* channel;
    actor* part;
    int axis;
    float bend;   // the side to which it turns when it is pushed from straight, in radians
    float reach;  // from there to the end of what is held
    bool turnsBack, turnsForth;
    const actor* carried;     // whose end it bears: in the trunk that of the shoulder
    bool leansAside = false;  // with what is in the middle of the figure
};

Vector3 OriginInWorld(const actor& part) {
    return MatrixTransformPoint(part.origin, part.displayMatrix);
}

Vector3 EndInWorld(const actor& part) {
    return MatrixTransformPoint(part.endPoint, part.displayMatrix);
}

void Pull(actor& part, const Vector3& way) {
    part.MoveEndPoint(way.x, way.y, way.z);
}

// The power keeps a trunk of many small turns from doing the work of an arm.
float Give(const CChannel& channel) {
    if (!channel.clampMin || !channel.clampMax) return 1;
    return std::pow(std::clamp((channel.max - channel.min) / 180, 0.0f, 1.0f), 5.0f);
}

float GreatestGive(actor& part) {
    float greatest = 0;
    for (const CChannel* channel : part.RotationOrder().channels)
        if (channel) greatest = std::max(greatest, Give(*channel));
    return greatest;
}

// Whose finger or toe the part is.
actor* HandOrFootOf(actor& part) {
    if (actor* hand = part.HandAncestor()) return hand;
    for (actor* above = part.parent; above && above->figure == part.figure; above = above->parent)
        if (above->HasBaseName("lFoot") || above->HasBaseName("rFoot")) return above;
    return nullptr;
}

// A hand leaves the work to the longer bones above it.
float ShareOfHeld(actor& part) {
    const float own = Length(part.endPoint - part.origin);
    const float above = part.parent ? Length(part.origin - part.parent->origin) : 0;
    return own < above && GreatestGive(*part.parent) > GreatestGive(part) ? std::pow(own / above, 3.0f) : 1;
}

// The parts that carry nothing but the lowest one.
actor& TopOfLimb(actor& lowest) {
    const actor* root = lowest.figure ? lowest.figure->root.Get() : nullptr;
    actor* limb = &lowest;
    while (limb->parent && limb->parent != root && OnlyLimbOf(*limb->parent) == limb) limb = limb->parent;
    return *limb;
}

// The part that turns where the limb hangs on.
const actor& FirstBone(actor& lowest) {
    const actor& top = TopOfLimb(lowest);
    actor* bone = &lowest;
    while (bone != &top && GreatestGive(*bone->parent) > kStiff) bone = bone->parent;
    return *bone;
}

const actor& Ground(const actor& top) {
    return top.parent ? *top.parent : top;
}

// The parts that turn for a drag, from the lowest up to the top one; the lowest is the held part or carries it.
class Chain {
  public:
    Chain(actor& held, actor& lowest, actor& top, const Vector3& sight);
    float Size() const { return size; }
    Vector3 AtSameDepth(const Vector3& way) const;  // of the figure, as far as the way that is seen
    PartPull::Pose Pose() const;
    void Take(const PartPull::Pose& pose) const;
    void SetRest(const PartPull::Pose& pose, const Vector3& pulled);
    void Bring(const Vector3& place, float farthest);
    Vector3 Missed(const Vector3& place) const;  // as it is seen

  private:
    void LeanAsPeople(Joint& joint, bool isTwist) const;
    float WayInFront(const Vector3& place) const;
    ForceGoals Look(const Vector3& point, const Vector3& way, float slack, float slackInDepth);
    float Turn(const ForceGoals& goals, float farthest);

    actor &held, &top;
    const actor& firstBone;
    const Vector3 sight, sideways, front;  // of the figure
    const bool isInMiddle;                 // what is held
    const bool keepsDepth;                 // as a single bone can't
    Trunk trunk;
    std::vector<Joint> joints;
    std::vector<JointSpring> springs;  // of the joints
    float size = 0;
    Vector3 point;        // of what is held, that is pulled
    float wayAtRest = 0;  // in front
};

Chain::Chain(actor& held, actor& lowest, actor& top, const Vector3& sight)
    : held(held),
      top(top),
      firstBone(FirstBone(lowest)),
      sight(sight),
      sideways(Normalized(MatrixTransformDirection({1, 0, 0}, Ground(top).displayMatrix))),
      front(Normalized(MatrixTransformDirection({0, 0, 1}, Ground(top).displayMatrix))),
      isInMiddle(std::abs(held.endPoint.x) < kInMiddle * Length(held.endPoint - held.origin)),
      keepsDepth(!isInMiddle && &firstBone != &lowest),
      trunk(held, TopOfLimb(lowest), sight) {
    const actor& topOfLimb = TopOfLimb(lowest);
    bool turns = false, isLimb = false;
    for (actor* part = &held; part != topOfLimb.parent; part = part->parent) isLimb |= GreatestGive(*part) > kStiff;
    const actor& carried = isLimb ? topOfLimb : held;
    Vector3 end = EndInWorld(held);
    for (actor* part = &held; part; part = part == &top ? nullptr : part->parent.Get()) {
        const Vector3 joint = OriginInWorld(*part);
        size += Length(end - std::exchange(end, joint));
        turns |= part == &lowest;
        const RotationChannels rotations = part->RotationOrder();
        for (int axis = 0; axis < 3 && turns; ++axis) {
            CChannel* channel = rotations.channels[axis];
            if (!channel) continue;
            const bool isTwist = axis == rotations.order[0];
            const float share = (part == &held ? ShareOfHeld(held) : 1) * (isTwist ? kTwist : 1);
            const float give = part->IsLocked() ? 0 : Give(*channel) * share;
            const bool canStretch = isLimb && !isInMiddle;  // a neck would break
            const float giveBeyond = canStretch && !channel->LimitsApply() ? std::min(give * 0.2f, kBeyondLimit) : 0;
            const float sides = channel->min + channel->max;
            const float bend = std::abs(sides) > kOneSided ? std::copysign(kBend, sides) : 0;
            joints.push_back({channel, part, axis, bend, size, true, true, isLimb ? &held : &carried});
            springs.push_back({.give = give, .giveBeyond = giveBeyond});
            if (!isLimb && sight != Vector3{}) LeanAsPeople(joints.back(), isTwist);
        }
        isLimb &= part != &topOfLimb;
    }
}

// Forwards, when they are seen from the front, and the shoulder comes towards the viewer; not sideways, when they are
// seen from the side.
void Chain::LeanAsPeople(Joint& joint, bool isTwist) const {
    const Vector3 viewer = Normalized(MatrixTransformDirection(sight, Ground(top).inverseDisplayMatrix));
    Vector3 axis;
    axis[size_t(joint.axis)] = 1;
    const Vector3 way = Normalized(Cross(axis, joint.carried->endPoint - joint.part->origin));
    const float nearer = Dot(way, viewer), side = isTwist ? nearer : way.z;
    joint.bend = std::abs(side) > kFromFront ? std::copysign(kBend, side) : 0;
    if (std::abs(nearer) < (isTwist ? kFromFront : kInDepth)) return;
    const bool isFromFront = viewer.z > kFromFront, isFromSide = !isTwist && std::abs(viewer.x) > kInDepth;
    if (isFromSide || (isFromFront && nearer > 0)) joint.turnsBack = false;
    if (isFromSide || (isFromFront && nearer < 0)) joint.turnsForth = false;
}

Vector3 Chain::AtSameDepth(const Vector3& way) const {
    const Vector3 forwards = trunk.Forwards();
    return sight == Vector3{} ? way : way - sight * (Dot(forwards, way) / Dot(forwards, sight));
}

PartPull::Pose Chain::Pose() const {
    PartPull::Pose pose;
    const Restoring raw(held.scene->rawValues, true);
    for (actor* part = &held; part; part = part == &top ? nullptr : part->parent.Get())
        for (CChannel* channel : part->RotationOrder().channels)
            if (channel) pose.emplace_back(channel, channel->GetValue());
    return pose;
}

void Chain::Take(const PartPull::Pose& pose) const {
    for (const auto& [channel, value] : pose)
        if (channel) channel->SetValue(value);
    held.UpdateDownFrom(top);
}

// Who was beyond its limits or in the trunk may stay there.
void Chain::SetRest(const PartPull::Pose& pose, const Vector3& pulled) {
    Take(pose);
    trunk.AllowPresent();
    point = pulled;
    wayAtRest = WayInFront(MatrixTransformPoint(point, held.displayMatrix));
    const bool isLegFromSide = trunk.CarriesLeg() && std::abs(Dot(sideways, sight)) > kInDepth;
    constexpr double kNoLimit = std::numeric_limits<float>::max();
    auto value = pose.end() - std::ptrdiff_t(joints.size());  // what is carried comes first
    for (size_t i = 0; i < joints.size(); ++i) {
        Joint& joint = joints[i];
        const Vector3 axis = joint.part->RotationAxes()[size_t(joint.axis)], origin = OriginInWorld(*joint.part);
        const Vector3 side = Normalized(Cross(axis, EndInWorld(*joint.carried) - origin));
        // A leg that is pulled too high would swing out to the side, where nobody sees it.
        const Vector3 swing = Cross(axis, Normalized(EndInWorld(*joint.part) - origin));
        if (isLegFromSide && std::abs(Dot(swing, sight)) > kOnlyInDepth) springs[i].give = springs[i].giveBeyond = 0;
        const CChannel& channel = *joint.channel;
        const bool isOfBack = isInMiddle && Give(channel) < 1;  // not of the arm of a lamp, which turns freely
        joint.leansAside = isOfBack && std::abs(Dot(side, sideways)) > kFromFront;
        const double rest = DegreesToRadians((value++)->second);
        const double least = channel.clampMin ? double(DegreesToRadians(channel.min)) : -kNoLimit;
        const double greatest = channel.clampMax ? double(DegreesToRadians(channel.max)) : kNoLimit;
        springs[i].rest = rest;
        springs[i].least = joint.turnsBack ? std::min(rest, least) : rest;
        springs[i].greatest = joint.turnsForth ? std::max(rest, greatest) : rest;
    }
}

// What the pull and the trunk do to each joint.
ForceGoals Chain::Look(const Vector3& point, const Vector3& way, float slack, float slackInDepth) {
    const Restoring raw(held.scene->rawValues, true);
    // A head rests on its neck.
    const std::vector<Contact> contacts =
        isInMiddle ? std::vector<Contact>() : trunk.Contacts(kNear * size, kMostForces - 3);
    const Vector3 depth = trunk.Forwards();
    const double unit = double(size) * size;
    ForceGoals goals = {.count = 3 + contacts.size(), .pushes = contacts.size()};
    for (size_t i = 0; i < 3; ++i) {
        goals.ways[i] = way[i];
        for (size_t k = 0; k < 3; ++k) goals.slack[i][k] = unit * slackInDepth * depth[i] * depth[k];
        goals.slack[i][i] += unit * slack;
    }
    for (size_t i = 0; i < contacts.size(); ++i) {
        goals.ways[3 + i] = contacts[i].way;
        goals.slack[3 + i][3 + i] = unit * kSlackOfTrunk;
    }

    const bool isPulled = Length(way) > kCloseEnough * size;
    const actor* part = nullptr;
    std::array<Vector3, 3> axes;
    Vector3 origin;
    std::array<bool, kMostForces> moves = {};
    for (size_t i = 0; i < contacts.size(); ++i) moves[i] = contacts[i].part == &held;
    for (size_t i = 0; i < joints.size(); ++i) {
        const Joint& joint = joints[i];
        JointSpring& spring = springs[i];
        if (joint.part != part) {
            part = joint.part;
            axes = joint.part->RotationAxes();
            origin = OriginInWorld(*part);
        }
        const Vector3 axis = axes[size_t(joint.axis)];
        spring.value = DegreesToRadians(joint.channel->GetValue());
        Vector3 effect = Cross(axis, point - origin);
        const Vector3 lever = Cross(effect, axis);
        // Only to get to the side: who can't bow any lower would tip over.
        if (joint.leansAside) effect = sideways * Dot(sideways, effect);
        // Who is straight and pushed has to fold to one side.
        const Vector3 borne = Cross(axis, EndInWorld(*joint.carried) - origin), height = Cross(borne, axis);
        const float push = -Dot(way, height), gain = Dot(way, borne);
        if (isPulled && joint.bend != 0 && std::abs(gain) < kBend * push) effect -= height * (joint.bend - gain / push);
        for (size_t k = 0; k < 3; ++k) {
            spring.effect[k] = effect[k];
            spring.lever[k] = lever[k];
        }
        for (size_t k = 0; k < contacts.size(); ++k) {
            // Who turns the trunk takes both along.
            moves[k] = (moves[k] || part == contacts[k].part) && !Carries(*part, contacts[k].trunk);
            const Vector3 turned = Cross(axis, contacts[k].place - origin);
            spring.effect[3 + k] = moves[k] ? Dot(turned, contacts[k].out) : 0;
            spring.lever[3 + k] = moves[k] ? Dot(Cross(turned, axis), contacts[k].out) : 0;
        }
    }
    return goals;
}

// Answers how far that moves any part of the chain.
float Chain::Turn(const ForceGoals& goals, float farthest) {
    const Forces forces = ForcesFor(springs, goals);
    if (!std::ranges::all_of(forces, [](double force) { return std::isfinite(force); })) return 0;
    double moved = 0;
    for (size_t i = 0; i < joints.size(); ++i)
        moved = std::max(moved, std::abs(springs[i].TurnUnder(forces)) * joints[i].reach);
    const double share = moved > farthest ? farthest / moved : 1;
    for (size_t i = 0; i < joints.size(); ++i) {
        const double turn = springs[i].TurnUnder(forces) * share;
        if (turn != 0) joints[i].channel->SetValue(float(RadiansToDegrees(springs[i].value + turn)));
    }
    held.UpdateDownFrom(top);
    return float(moved * share);
}

// What comes near to the joint that its limb hangs on passes in front of it: a limb that is folded there can't go on.
float Chain::WayInFront(const Vector3& place) const {
    const float isSeen = Dot(front, sight);
    if (isSeen < kFromFront) return 0;
    const Vector3 joint = OriginInWorld(firstBone), from = place - joint;
    const float depth = Dot(front, from), aside = Length(from - front * depth);
    return std::max(kFolded * Length(EndInWorld(firstBone) - joint) - aside - depth, 0.0f) / isSeen;
}

// Turns the chain until the point is in its place, or something has moved as far as it may.
void Chain::Bring(const Vector3& place, float farthest) {
    const float longestStep = kLongestStep * size, closeEnough = kCloseEnough * size;
    const Vector3 forwards = trunk.Forwards();
    const Vector3 goal = place + sight * std::max(WayInFront(place) - wayAtRest, 0.0f);
    const float across = trunk.Across(), slackInDepth = kSlackInDepth * across * across + kLeastInDepth;
    const auto within = [&](float length) { return longestStep / std::max(length, longestStep); };
    for (int step = 0; step < kMostSteps; ++step) {
        const Vector3 present = MatrixTransformPoint(point, held.displayMatrix);
        const Vector3 way = goal - present, seen = AtSameDepth(way), pull = seen * within(Length(seen));
        // It goes back to its depth, but does not strain for it.
        const float off = Dot(forwards, way), back = within(std::abs(off));
        const float slack = kSlack + Length(pull) / (kStrength * size);
        const float moved = Turn(keepsDepth ? Look(present, pull + forwards * (off * back), slack, slackInDepth * back)
                                            : Look(present, pull, slack, slackInDepth),
                                 farthest);
        farthest -= moved;
        if (std::min(moved, farthest) <= closeEnough) return;
    }
}

Vector3 Chain::Missed(const Vector3& place) const {
    return AtSameDepth(place - MatrixTransformPoint(point, held.displayMatrix));
}

}  // namespace

inkyChain* PartPull::Links() const {
    inkyChain* const links = isGoal ? part->goalOfChain.Get() : nullptr;
    return links && links->LeadsToGoal() ? links : nullptr;
}

void PartPull::Begin(actor& pulled, const Vector3& newView, bool byBentFinger) {
    const auto held = [&] { return std::tuple(part.Get(), top.Get(), isGoal); };
    const auto before = held();
    const bool isAsLeft = IsAsLeft();
    part = &pulled;
    gDraggedActor = part;
    part->UpdateEndPoint();
    if (part->scene) part->scene->PrepareDragChain();
    actor* parent = part->parent;
    isGoal = part->typeCode == kBodyPartType && part->IsFreeMoving();
    isCarried =
        isGoal || (parent && parent->FollowsDrag() && GreatestGive(*part) < kMuchStiffer * GreatestGive(*parent));
    const inkyChain* links = Links();
    top = links ? links->LinkActor(0) : part.Get();
    while (!links && top->parent && top->parent->FollowsDrag()) top = top->parent;
    hasFollowed = false;

    const bool goesOn = isAsLeft && held() == before;
    if (goesOn && newView == view && trail.size() < kLongestTrail) return TakeAgain(byBentFinger);
    view = newView;
    trail.clear();
    restPose.clear();
    shownPose.clear();
    place = EndInWorld(*part);
    toJoint = OriginInWorld(*part) - place;
    wayOfLimb = {};
    isRelaxed = false;
    limbEnd = part->typeCode == kBodyPartType && !isGoal ? HandOrFootOf(*part) : nullptr;
    if (limbEnd != top->parent) limbEnd = nullptr;
    if (limbEnd) limbAtStart = limbEnd->worldMatrix;
    if (!links) return;
    if (!goesOn) direction.Begin(*part, *part->nonInkyParent);
    Matrix4 back;
    if (MatrixInvert(direction.Turn(), back)) toJoint = MatrixTransformDirection(toJoint, back);
}

// Other tools, an undo or a key may have changed it since. A finger that is as it was can bend anew.
bool PartPull::IsAsLeft() const {
    if (!part || shownPose.empty() || isRelaxed) return false;
    constexpr float kSameAngle = 0.1f, kSame = 0.002f;  // degrees; elements of a matrix
    const auto isNear = [](float a, float b) { return std::abs(a - b) < kSame; };
    const Restoring raw(part->scene->rawValues, true);
    return std::ranges::equal(part->worldMatrix.m, lastAt.m, isNear) &&
           std::ranges::all_of(shownPose, [](const auto& each) {
               return each.first && std::abs(each.first->GetValue() - each.second) < kSameAngle;
           });
}

// Where it did not reach the pointer, it is taken where it is: as if the pointer had always been where the end was.
void PartPull::TakeAgain(bool byBentFinger) {
    if (limbEnd) return;  // its hand or foot does that
    if (place != trail.back().place) trail.push_back({place, missed, shownPose});
    if (missed != Vector3{} && !byBentFinger)
        for (Stride& each : trail) each.place -= std::exchange(each.missed, {});
    place = trail.back().place;
    missed = {};
}

// Several poses may bring the end to one place. Who goes back the way that he came, or to where he began, finds the
// pose from then; who only crosses his way goes on.
bool PartPull::ComesBackTo(const Vector3& next, float stride) {
    if (trail.size() > 1 && Length(trail[0].place - next) < kAtStart * stride) return trail.resize(1), true;
    const Vector3 way = Normalized(next - trail.back().place);
    for (size_t i = 0; i + kStridesAway < trail.size(); ++i) {
        if (Length(trail[i].place - next) > kStridesNear * stride) continue;
        const Vector3 wayThen = Normalized(trail[i + 1].place - trail[i].place);
        if (i > 0 && Dot(way, wayThen) > kBackwards) continue;
        trail.resize(i + 1);
        return true;
    }
    return false;
}

void PartPull::Follow(const Vector3& way, const Vector3& sight) {
    inkyChain* const links = Links();
    if (isGoal && !links) {
        place += way;
        return part->MoveInWorld(way);
    }

    // The links of an IK chain turn as if its goal hung on them; then it goes to where they end.
    if (links && !hasFollowed) links->KeepPose();
    hasFollowed = true;
    actor& held = links ? *part->nonInkyParent : *part;
    const Restoring end(held.endPoint, links ? part->origin : part->endPoint);
    Matrix4 none;
    const Restoring limb(limbEnd ? limbEnd->worldMatrix : none, limbAtStart);
    Chain chain(held, isCarried && !links ? *part->parent : held, *top, sight);
    size = chain.Size();
    const Vector3 from = std::exchange(place, place + chain.AtSameDepth(way));
    // What others turn meanwhile stays, as the balance of the figure does.
    const Pose present = chain.Pose();
    if (present != shownPose) {
        if (trail.empty()) trail = {{from, {}, restPose = shownPose = present}};
        for (size_t i = 0; i < present.size(); ++i) {
            const float turn = present[i].second - shownPose[i].second;
            restPose[i].second += turn;
            for (Stride& each : trail) each.pose[i].second += turn;
        }
    }
    if (limbEnd && Length(place - Start()) > kSurelyBeyond * size) return;

    const auto step = [&](const Vector3& end) {
        const float farthest = kMostMotion * Length(end - trail.back().place);
        const Vector3 turned = links ? MatrixTransformDirection(toJoint, direction.Turn()) : toJoint;
        const Vector3 goal = isCarried ? end + turned : end;
        chain.Bring(goal, farthest);
        missed = chain.Missed(goal);
        if (Length(missed) < kUnderPointer * size) missed = {};
        if (!isCarried || links) return;
        const Vector3 slip = sight * Dot(sight, OriginInWorld(*part) - goal);
        const Restoring limits(gUseLimits, true);  // it doesn't strain to point there, too
        const Restoring lock(part->dynamicsLock, part->dynamicsLock && part->IsCurrentActor());  // held by a toe
        Pull(*part, end + slip - EndInWorld(*part));
    };
    // The way is made in steps of one length, wherever the pointer rests between them: a fast one goes as a slow one.
    chain.SetRest(restPose, isCarried ? part->origin : part->endPoint);
    chain.Take(trail.back().pose);
    const float stride = std::max(kLongestWay * size, Length(place - trail.back().place) / float(kMostWays));
    for (bool isThere = false; !isThere;) {
        const Vector3 left = place - trail.back().place;
        isThere = !(Length(left) > stride);
        const Vector3 next = isThere ? place : trail.back().place + Normalized(left) * stride;
        if (ComesBackTo(next, stride)) {
            chain.Take(trail.back().pose);
            isThere = false;
            continue;
        }
        step(next);
        if (!isThere) trail.push_back({next, missed, chain.Pose()});
    }
    shownPose = chain.Pose();
    bent = EndInWorld(*part) - Start();
    if (links) {
        links->PutGoalAtEnd();
        direction.Follow();
    }
}

// The farther the limb goes along, the more the finger or toe is as it was.
Vector3 PartPull::LeaveToLimb(const Vector3& sight) {
    const auto seen = [&](const Vector3& way) { return way - sight * Dot(sight, way); };
    const Vector3 whole = seen(place - Start());
    const float slack = kSlackOfFinger * size;
    const float share = std::clamp((Length(whole - seen(bent)) - slack) / size, 0.0f, 1.0f);
    isRelaxed = share == 1;
    if (share > 0) {
        for (size_t i = 0; i < shownPose.size(); ++i) {
            auto& [channel, value] = shownPose[i];
            value = std::lerp(value, restPose[i].second, share);
            if (channel) channel->SetValue(value);
        }
    }
    part->UpdateDownFrom(*top);
    const Vector3 rest = whole - seen(bent) * (1 - share);
    const Vector3 way = rest * std::max(1 - slack * (1 - share) / std::max(Length(rest), slack), 0.0f);
    return way - std::exchange(wayOfLimb, way);
}

void PartPull::Refresh() const {
    (part->figure && part->figure->root ? *part->figure->root : *top).RefreshAfterPose();
}

void PartPull::Leave() {
    lastAt = part->worldMatrix;
}

// A limb that an IK chain drives goes where its goal goes.
static actor& Leading(actor& held) {
    const inkyChain* chain = held.linkOfChain;
    return chain && chain->IsOn() && chain->Goal() ? *chain->Goal() : held;
}

void PointerDrag::Begin(actor& held, const Vector3& view) {
    // An undo leads back to where the last drag began.
    for (Pulls* each : {&pulls, &before}) std::erase_if(*each, [](const auto& one) { return !one.second.IsAsLeft(); });
    pulls.merge(before);
    before = pulls;
    actor& part = Leading(held);
    pull = &pulls[&part];
    pull->Begin(part, view);
    limb = nullptr;
    if (!pull->LimbEnd()) return;
    actor& limbEnd = Leading(*pull->LimbEnd());
    limb = &pulls[&limbEnd];
    limb->Begin(limbEnd, view, pull->IsAsLeft());
}

void PointerDrag::Follow(const Vector3& way, const Vector3& sight) {
    if (!pull || !pull->IsThere()) return;
    pull->Follow(way, sight);
    if (limb)
        if (const Vector3 rest = pull->LeaveToLimb(sight); rest != Vector3{}) limb->Follow(rest, sight);
    pull->Refresh();
    for (PartPull* each : {pull, limb})
        if (each) each->Leave();
}
