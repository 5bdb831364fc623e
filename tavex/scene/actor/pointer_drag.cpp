// Who pulls at a part wants its end under the pointer and all else as it is. So of the poses that bring it there the
// figure takes the one for which its joints turn least, counted from where the drag began: it ends the same, however
// fast the pointer came, and goes back when the pointer does. Beyond its reach a limb stretches towards the pointer.
//
// A joint turns the more easily, the farther its dials reach. So an elbow folds as a hinge, the wrist gives a little,
// and the trunk leans when an arm is stretched out.

#include "tavex/scene/actor/pointer_drag.h"

#include <limits>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr float kMuchStiffer = 0.25f;    // than its parent: such a part is carried along by its joint
constexpr float kTwist = 0.1f;           // of what a joint gives otherwise: a pull hardly rolls a bone
constexpr float kBeyondLimit = 0.001f;   // likewise, where the scene uses no limits
constexpr float kSlack = 1e-6f;          // how far a pull lags behind, against the square of the chain's length
constexpr float kSlackInDepth = 0.01f;   // lets a hand pass before the trunk
constexpr float kTautness = 4;           // of a stretched limb; more than 1, as its joints turn each other's levers
constexpr float kBend = 0.02f;           // radians, by which a straight limb counts as bent when it is pushed
constexpr int kRounds = 8;               // until the pull and what it stretches agree
constexpr float kLongestStep = 0.03f;    // between two looks at the pose, of the length of the chain
constexpr float kMostMotion = 4;         // of any part, of the pointer's: nothing jumps
constexpr float kCloseEnough = 0.0005f;  // likewise
constexpr int kMostSteps = 25;
constexpr float kLongestWay = 0.015f;  // of the pointer at once, of the length of the chain
constexpr int kMostWays = 50;
constexpr float kRoomBeforeTrunk = 1.2f;  // of its thickness
constexpr float kFrontIsSeen = 0.82f;     // cosine between the line of sight and where the trunk faces

// A rotate channel of a part that follows, in radians.
struct Joint {
    CChannel* channel;
    actor* part;
    int axis;
    float rest;        // where it was when the drag began
    float give;        // how easily it turns
    float giveBeyond;  // its limits
    float least, greatest;

    // As it stands:
    float value = 0;
    Vector3 effect = {};  // of one radian on what is pulled
    Vector3 lever = {};   // from the axis to there

    // In one step:
    int side = 0;  // of the limits, beyond which it goes
    float answer = 0, turn = 0;

    void Prepare(const Vector3& pull);
    void Answer(const Vector3& pull);
};

// Without a pull it would go back. The more a pull stretches its lever, the less it turns.
void Joint::Prepare(const Vector3& pull) {
    const float home = side == 0 ? rest : side > 0 ? greatest : least;
    const float easily = side == 0 ? give : giveBeyond;
    const float firmness = 1 + easily * kTautness * std::max(0.0f, Dot(pull, lever));
    answer = easily / firmness;
    turn = (home - value) / firmness;
}

void Joint::Answer(const Vector3& pull) {
    turn += answer * Dot(effect, pull);
    if (side == 0) side = value + turn > greatest ? 1 : value + turn < least ? -1 : 0;
}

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

// A hand leaves the work to the longer bones above it.
float ShareOfHeld(actor& part) {
    const float own = Length(part.endPoint - part.origin);
    const float above = part.parent ? Length(part.origin - part.parent->origin) : 0;
    return own < above && GreatestGive(*part.parent) > GreatestGive(part) ? std::pow(own / above, 3.0f) : 1;
}

// The parts that carry nothing but the lowest one.
actor& TopOfLimb(actor& lowest, const actor& top) {
    actor* limb = &lowest;
    while (limb != &top && limb->parent && OnlyLimbOf(*limb->parent) == limb) limb = limb->parent;
    return *limb;
}

// What a limb hangs on and passes before, as seen by the viewer. Its parts are round about their length.
class Trunk {
  public:
    Trunk(actor& held, actor& limb, const Vector3& sight);
    float WayOut() const;      // of the limb, towards the viewer
    Vector3 Forwards() const;  // from the plane in which the limb goes past
    float Across() const;      // the share of the line of sight in which the limb passes

  private:
    struct Outline {
        actor* part;
        int length;  // axis
        Vector3 middle, radius;

        // The place in the round, from its middle on.
        Vector3 Place(const Vector3& point) const {
            const Vector3 from = point - middle;
            return {from.x / radius.x, from.y / radius.y, from.z / radius.z};
        }
        bool Holds(Vector3 place) const {
            if (std::abs(place[length]) > 1) return false;
            place[length] = 0;
            return Dot(place, place) < 1;
        }
    };
    float WayOut(const Outline& outline, const Vector3& point) const;

    actor& held;
    const Vector3 sight;
    std::vector<Outline> outlines;
    std::vector<const actor*> joints;  // that are free of the trunk when the figure is at rest, from the held part on
    std::vector<Vector3> carried;      // middles and ends of what hangs on the held part, in its coordinates
};

Trunk::Trunk(actor& held, actor& limb, const Vector3& sight) : held(held), sight(sight) {
    if (sight == Vector3{} || !held.figure) return;
    for (actor* part = limb.parent; part && part->figure == held.figure; part = part->parent) {
        if (part == held.figure->root) break;
        const int length = part->RotationOrder().order[0];
        Vector3 least = part->boundsMin, greatest = part->boundsMax;
        // From joint to joint: the shapes themselves may leave a gap.
        for (const actor* joint : {part, outlines.empty() ? part : outlines.back().part}) {
            least[length] = std::min(least[length], joint->origin[length]);
            greatest[length] = std::max(greatest[length], joint->origin[length]);
        }
        Outline outline = {part, length, (least + greatest) * 0.5f, (greatest - least) * 0.5f};
        for (int axis = 0; axis < 3; ++axis)
            if (axis != outline.length) outline.radius[axis] *= kRoomBeforeTrunk;
        outlines.push_back(outline);
    }
    for (const actor* part = &held; part != limb.parent; part = part->parent) {
        const auto holds = [&](const Outline& outline) { return outline.Holds(outline.Place(part->origin)); };
        if (std::ranges::any_of(outlines, holds)) break;
        joints.push_back(part);
    }
    Vector3 above = EndInWorld(held);
    for (const actor* part = &held; part; part = OnlyLimbOf(*part)) {
        const Vector3 end = EndInWorld(*part);
        for (const Vector3& point : {(above + end) * 0.5f, end})
            carried.push_back(MatrixTransformPoint(point, held.inverseDisplayMatrix));
        above = end;
    }
}

float Trunk::WayOut(const Outline& outline, const Vector3& point) const {
    Vector3 place = outline.Place(MatrixTransformPoint(point, outline.part->inverseDisplayMatrix));
    if (!outline.Holds(place)) return 0;
    const Vector3 way = MatrixTransformDirection(sight, outline.part->inverseDisplayMatrix);
    Vector3 step = {way.x / outline.radius.x, way.y / outline.radius.y, way.z / outline.radius.z};
    place[outline.length] = step[outline.length] = 0;
    const float speed = Dot(step, step), approach = Dot(place, step);
    if (speed <= 0) return 0;
    return (std::sqrt(approach * approach + (1 - Dot(place, place)) * speed) - approach) / speed;
}

// The trunk's own, when its front is seen: a limb that kept its distance from the viewer would get behind its back.
Vector3 Trunk::Forwards() const {
    const auto isBeside = [&](const Outline& outline) {
        const Vector3 place = MatrixTransformPoint(EndInWorld(held), outline.part->inverseDisplayMatrix);
        return std::abs(outline.Place(place)[outline.length]) < 1;
    };
    if (std::ranges::none_of(outlines, isBeside)) return sight;
    const Vector3 forwards = Normalized(MatrixTransformDirection({0, 0, 1}, outlines[0].part->displayMatrix));
    return Dot(forwards, sight) > kFrontIsSeen ? forwards : sight;
}

float Trunk::Across() const {
    if (outlines.size() < 2) return 0;  // a leg folds below it
    Vector3 length;
    length[outlines[0].length] = 1;
    length = Normalized(MatrixTransformDirection(length, outlines[0].part->displayMatrix));
    return Length(Cross(length, sight));
}

float Trunk::WayOut() const {
    float farthest = 0;
    const auto look = [&](const Vector3& point) {
        for (const Outline& outline : outlines) farthest = std::max(farthest, WayOut(outline, point));
    };
    for (const Vector3& end : carried) look(MatrixTransformPoint(end, held.displayMatrix));
    Vector3 below = EndInWorld(held);
    for (const actor* part : joints) {
        const Vector3 joint = OriginInWorld(*part);
        look(joint);
        look((joint + below) * 0.5f);
        below = joint;
    }
    return farthest;
}

// The parts that turn for a drag, from the lowest up to the top one; the lowest is the held part or carries it.
class Chain {
  public:
    Chain(actor& held, actor& lowest, actor& top, const Vector3& sight);
    float Size() const { return size; }
    PointerDrag::Pose Pose() const;
    void Take(const PointerDrag::Pose& pose) const;
    void SetRest(const PointerDrag::Pose& pose);
    void Bring(const Vector3& point, const Vector3& place, float farthest);

  private:
    void Look(const Vector3& point, const Vector3& way);
    Vector3 PullFor(const Vector3& way, const Vector3& depth) const;
    float Turn(const Vector3& way, const Vector3& depth, float farthest);

    actor &held, &top;
    const Vector3 sight;
    const Trunk trunk;
    std::vector<Joint> joints;
    float size = 0;
};

Chain::Chain(actor& held, actor& lowest, actor& top, const Vector3& sight)
    : held(held), top(top), sight(sight), trunk(held, TopOfLimb(lowest, top), sight) {
    const actor& topOfLimb = TopOfLimb(lowest, top);
    bool turns = false, isLimb = true;
    Vector3 end = EndInWorld(held);
    for (actor* part = &held; part; part = part == &top ? nullptr : part->parent.Get()) {
        const Vector3 joint = OriginInWorld(*part);
        size += Length(end - std::exchange(end, joint));
        turns |= part == &lowest;
        const RotationChannels rotations = part->RotationOrder();
        for (int axis = 0; axis < 3 && turns; ++axis) {
            CChannel* channel = rotations.channels[axis];
            if (!channel) continue;
            const float share = (part == &held ? ShareOfHeld(held) : 1) * (axis == rotations.order[0] ? kTwist : 1);
            const float give = part->IsLocked() ? 0 : Give(*channel) * share;
            const float giveBeyond = isLimb && !channel->LimitsApply() ? std::min(give * 0.2f, kBeyondLimit) : 0;
            joints.push_back({channel, part, axis, 0, give, giveBeyond});
        }
        isLimb &= part != &topOfLimb;
    }
}

PointerDrag::Pose Chain::Pose() const {
    PointerDrag::Pose pose;
    const Restoring raw(held.scene->rawValues, true);
    for (actor* part = &held; part; part = part == &top ? nullptr : part->parent.Get())
        for (CChannel* channel : part->RotationOrder().channels)
            if (channel) pose.emplace_back(channel, channel->GetValue());
    return pose;
}

void Chain::Take(const PointerDrag::Pose& pose) const {
    for (const auto& [channel, value] : pose)
        if (channel) channel->SetValue(value);
    held.UpdateDownFrom(top);
}

// Who was beyond its limits may stay there.
void Chain::SetRest(const PointerDrag::Pose& pose) {
    constexpr float kNoLimit = std::numeric_limits<float>::max();
    auto value = pose.end() - std::ptrdiff_t(joints.size());  // what is carried comes first
    for (Joint& joint : joints) {
        const CChannel& channel = *joint.channel;
        joint.rest = DegreesToRadians((value++)->second);
        joint.least = channel.clampMin ? std::min(joint.rest, float(DegreesToRadians(channel.min))) : -kNoLimit;
        joint.greatest = channel.clampMax ? std::max(joint.rest, float(DegreesToRadians(channel.max))) : kNoLimit;
    }
}

// A straight limb that is pushed folds to the side on which it reaches farther.
void Chain::Look(const Vector3& point, const Vector3& way) {
    const Restoring raw(held.scene->rawValues, true);
    const actor* part = nullptr;
    std::array<Vector3, 3> axes;
    Vector3 toPoint;
    for (Joint& joint : joints) {
        if (joint.part != part) {
            part = joint.part;
            axes = joint.part->RotationAxes();
            toPoint = point - OriginInWorld(*part);
        }
        joint.value = DegreesToRadians(joint.channel->GetValue());
        joint.effect = Cross(axes[joint.axis], toPoint);
        joint.lever = Cross(joint.effect, axes[joint.axis]);
        joint.side = 0;
        const float sides = joint.least + joint.greatest;
        if (std::abs(sides) > kBend && Dot(way, joint.lever) < 0)
            joint.effect -= joint.lever * std::copysign(kBend, sides);
    }
}

// Under which all joints together move what is pulled the given way.
Vector3 Chain::PullFor(const Vector3& way, const Vector3& depth) const {
    Vector3 rows[3];
    for (const Joint& joint : joints)
        for (size_t axis = 0; axis < 3; ++axis) rows[axis] += joint.effect * (joint.effect[axis] * joint.answer);
    for (size_t axis = 0; axis < 3; ++axis) {
        rows[axis][axis] += kSlack * size * size;
        rows[axis] += depth * (depth[axis] * kSlackInDepth * size * size);
    }
    const Vector3 yz = Cross(rows[1], rows[2]), zx = Cross(rows[2], rows[0]), xy = Cross(rows[0], rows[1]);
    const float volume = Dot(rows[0], yz);
    return volume > 0 ? Vector3{Dot(way, yz), Dot(way, zx), Dot(way, xy)} * (1 / volume) : Vector3{};
}

// Answers how far that moves any part of the chain.
float Chain::Turn(const Vector3& way, const Vector3& depth, float farthest) {
    Vector3 pull = size > 0 ? way * (1 / (kSlack * size * size)) : Vector3{};
    bool isNew = true;
    for (int round = 0; isNew || round < kRounds; ++round) {
        Vector3 whole = way;
        for (Joint& joint : joints) {
            joint.Prepare(pull);
            whole -= joint.effect * joint.turn;
        }
        pull = PullFor(whole, depth);
        isNew = false;
        for (Joint& joint : joints) {
            const int side = joint.side;
            joint.Answer(pull);
            isNew |= joint.side != side;
        }
    }
    float moved = 0;
    for (const Joint& joint : joints) moved = std::max(moved, std::abs(joint.turn) * Length(joint.effect));
    const float share = moved > farthest ? farthest / moved : 1;
    for (const Joint& joint : joints)
        if (joint.turn != 0) joint.channel->SetValue(float(RadiansToDegrees(joint.value + joint.turn * share)));
    held.UpdateDownFrom(top);
    return moved * share;
}

// Turns the chain until a point of the held part is in its place, or something has moved as far as it may.
void Chain::Bring(const Vector3& point, const Vector3& place, float farthest) {
    const float longestStep = kLongestStep * size, closeEnough = kCloseEnough * size;
    const Vector3 forwards = trunk.Forwards();
    const Vector3 depth = forwards * trunk.Across();  // kept where nothing passes before the trunk
    for (int step = 0; step < kMostSteps; ++step) {
        const Vector3 present = MatrixTransformPoint(point, held.displayMatrix);
        Vector3 way = place - present;
        if (sight != Vector3{}) way -= sight * (Dot(forwards, way) / Dot(forwards, sight));
        const float out = trunk.WayOut();
        way += sight * out;
        way *= std::min(longestStep / std::max(Length(way), longestStep), 1.0f);
        Look(present, way);
        const float moved = Turn(way, out > 0 ? Vector3{} : depth, farthest);
        farthest -= moved;
        if (std::min(moved, farthest) <= closeEnough) return;
    }
}

}  // namespace

void PointerDrag::Begin(actor& held) {
    // A limb that an IK chain drives goes where its goal goes.
    const inkyChain* chain = held.linkOfChain;
    part = chain && chain->IsOn() && chain->Goal() ? chain->Goal() : &held;
    hand = part->typeCode == kBodyPartType ? part->HandAncestor() : nullptr;

    gDraggedActor = part;
    part->UpdateEndPoint();
    if (part->scene) part->scene->PrepareDragChain();
    place = start = EndInWorld(*part);
    toJoint = OriginInWorld(*part) - place;
    restPose.clear();
    shownPose.clear();
    actor* parent = part->parent;
    isCarried = parent && parent->FollowsDrag() && GreatestGive(*part) < kMuchStiffer * GreatestGive(*parent);
}

// Drags at a finger bend it. Who pulls farther than it reaches wants the arm: the finger goes back to how it was.
void PointerDrag::TakeHand(const Vector3& sight) {
    const Vector3 whole = place - start;
    for (const auto& [channel, value] : restPose)
        if (channel) channel->SetValue(value);
    Begin(*std::exchange(hand, nullptr));
    hand = nullptr;  // a chain may lead from the hand to its fingers
    part->UpdateTransforms();
    Follow(whole, sight);
}

void PointerDrag::Follow(const Vector3& way, const Vector3& sight) {
    if (!part) return;
    place += way;
    if (part->typeCode == kBodyPartType && part->IsFreeMoving()) {
        part->MoveInWorld(way);
        return part->RefreshAfterPose();
    }

    actor* top = part;
    while (top->parent && top->parent->FollowsDrag()) top = top->parent;
    Chain chain(*part, isCarried ? *part->parent : *part, *top, sight);
    // What others turn meanwhile stays, as the balance of the figure does.
    const Pose present = chain.Pose();
    if (present != shownPose) {
        if (restPose.empty()) restPose = shownPose = present;
        for (size_t i = 0; i < restPose.size(); ++i) restPose[i].second += present[i].second - shownPose[i].second;
        passedPose = present;
        passed = place - way;
    }
    if (hand && Length(place - start) > chain.Size()) return TakeHand(sight);

    const auto step = [&](const Vector3& end) {
        const float farthest = kMostMotion * Length(end - passed);
        if (isCarried) {
            const Vector3 joint = end + toJoint;
            chain.Bring(part->origin, joint, farthest);
            const Vector3 slip = sight * Dot(sight, OriginInWorld(*part) - joint);
            const Restoring limits(gUseLimits, true);  // it doesn't strain to point there, too
            Pull(*part, end + slip - EndInWorld(*part));
        } else {
            chain.Bring(part->endPoint, end, farthest);
        }
    };
    // The way is made in steps of one length, wherever the pointer rests between them: a fast one goes as a slow one.
    chain.SetRest(restPose);
    chain.Take(passedPose);
    const float stride = std::max(kLongestWay * chain.Size(), Length(place - passed) / float(kMostWays));
    for (int left = kMostWays; left > 0 && Length(place - passed) > stride; --left) {
        const Vector3 next = passed + Normalized(place - passed) * stride;
        step(next);
        passed = next;
        passedPose = chain.Pose();
    }
    step(place);
    shownPose = chain.Pose();
    (part->figure && part->figure->root ? *part->figure->root : *top).RefreshAfterPose();
}
