// In one solve of the drag chain little of a pull gets beyond the next joint: a hand would fold at the wrist and stay
// behind the pointer. So a solve makes a small share of each step, and then the whole chain turns until the end of the
// held part is where the pointer is.
//
// A joint turns the more, the longer its lever is and the farther its dials reach. So an elbow folds as a hinge, the
// wrist gives a little, and the trunk leans when an arm is stretched out.

#include "tavex/scene/actor/pointer_drag.h"

#include <limits>

#include "tavex/base/safe_numbers.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr float kOwnShare = 0.15f;       // of the pointer's way, for the solve
constexpr float kMuchStiffer = 0.25f;    // than its parent: such a part is carried along by its joint
constexpr float kTwist = 0.1f;           // of what a joint gives otherwise: a pull hardly rolls a bone
constexpr float kDamping = 0.001f;       // keeps a limb that is stretched out from trembling
constexpr float kDampingInDepth = 0.1f;  // lets a hand pass before the trunk
constexpr float kLongestStep = 0.03f;    // between two looks at the pose, of the length of the chain
constexpr float kCloseEnough = 0.0005f;  // likewise
constexpr float kLeastProgress = 0.08f;  // of what a step asks for
constexpr int kMostSteps = 100;
constexpr int kLongestDetour = 5;      // steps that bring nothing nearer, as when a limb gets round the trunk
constexpr float kLongestWay = 0.015f;  // of the pointer at once, of the length of the chain
constexpr int kMostWays = 50;
constexpr float kRoomBeforeTrunk = 1.2f;  // of its thickness
constexpr float kFrontIsSeen = 0.82f;     // cosine between the line of sight and where the trunk faces

// A rotate channel of a part that follows.
struct Joint {
    CChannel* channel;
    float value;     // degrees
    float give;      // how easily it turns
    Vector3 effect;  // of one radian on what is pulled

    float Turn(const Vector3& pull) const { return give * Dot(effect, pull); }
    bool PassesLimit(float turn) const {
        return turn > 0 ? channel->clampMax && value + RadiansToDegrees(turn) > channel->max
                        : channel->clampMin && value + RadiansToDegrees(turn) < channel->min;
    }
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

// A hand leaves the work to the longer bones above it.
float ShareOfHeld(actor& part) {
    const float own = Length(part.endPoint - part.origin);
    const float above = part.parent ? Length(part.origin - part.parent->origin) : 0;
    return own < above && GreatestGive(*part.parent) > GreatestGive(part) ? std::pow(own / above, 3.0f) : 1;
}

// The pull under which all joints together move something the given way.
Vector3 PullFor(const Vector3& way, const Vector3& sight, const std::vector<Joint>& joints) {
    Vector3 rows[3];
    for (const Joint& joint : joints)
        for (size_t axis = 0; axis < 3; ++axis) rows[axis] += joint.effect * (joint.effect[axis] * joint.give);
    const float size = rows[0].x + rows[1].y + rows[2].z;
    for (size_t axis = 0; axis < 3; ++axis) {
        rows[axis][axis] += kDamping * size;
        rows[axis] += sight * (sight[axis] * kDampingInDepth * size);
    }
    const Vector3 yz = Cross(rows[1], rows[2]), zx = Cross(rows[2], rows[0]), xy = Cross(rows[0], rows[1]);
    const float volume = Dot(rows[0], yz);
    return volume > 0 ? Vector3{Dot(way, yz), Dot(way, zx), Dot(way, xy)} * (1 / volume) : Vector3{};
}

void TurnJoints(std::vector<Joint>& joints, const Vector3& way, const Vector3& sight, bool withinLimits) {
    Vector3 pull;
    for (bool isNew = true; isNew;) {
        pull = PullFor(way, sight, joints);
        isNew = false;
        for (Joint& joint : joints) {
            if (joint.give == 0 || !withinLimits || !joint.PassesLimit(joint.Turn(pull))) continue;
            joint.give = 0;
            isNew = true;
        }
    }
    for (const Joint& joint : joints)
        if (joint.give != 0) joint.channel->SetValue(joint.value + float(RadiansToDegrees(joint.Turn(pull))));
}

// Point: what they are to move, in the world.
void AddJoints(actor& part, const Vector3& point, float share, std::vector<Joint>& joints) {
    const RotationChannels rotations = part.RotationOrder();
    const std::array<Vector3, 3> axes = part.RotationAxes();
    const Vector3 lever = point - OriginInWorld(part);
    const Restoring raw(part.scene->rawValues, true);
    for (int axis = 0; axis < 3; ++axis) {
        CChannel* channel = rotations.channels[axis];
        if (!channel) continue;
        const float give = Give(*channel) * share * (axis == rotations.order[0] ? kTwist : 1);
        joints.push_back({channel, channel->GetValue(), give, Cross(axes[axis], lever)});
    }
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
struct Chain {
    actor& held;
    actor& lowest;
    actor& top;
    Vector3 sight;

    float Size() const;
    std::vector<std::pair<ObjectRef<CChannel>, float>> Pose() const;
    void Bring(const Vector3& point, const Vector3& place) const;
};

float Chain::Size() const {
    float size = 0;
    Vector3 end = EndInWorld(held);
    for (const actor* part = &held;; part = part->parent) {
        const Vector3 joint = OriginInWorld(*part);
        size += Length(end - joint);
        if (part == &top) return size;
        end = joint;
    }
}

std::vector<std::pair<ObjectRef<CChannel>, float>> Chain::Pose() const {
    std::vector<std::pair<ObjectRef<CChannel>, float>> pose;
    const Restoring raw(held.scene->rawValues, true);
    for (actor* part = &held; part; part = part == &top ? nullptr : part->parent.Get())
        for (CChannel* channel : part->RotationOrder().channels)
            if (channel) pose.emplace_back(channel, channel->GetValue());
    return pose;
}

// Turns the chain until a point of the held part is in its place. Where the scene uses no limits, a limb passes them
// for what is out of reach otherwise.
void Chain::Bring(const Vector3& point, const Vector3& place) const {
    const float longestStep = kLongestStep * Size(), closeEnough = kCloseEnough * Size(), heldShare = ShareOfHeld(held);
    const auto present = [&] { return MatrixTransformPoint(point, held.displayMatrix); };
    const Trunk trunk(held, TopOfLimb(lowest, top), sight);
    const Vector3 forwards = trunk.Forwards();
    const auto gapInView = [&] {
        const Vector3 whole = place - present();
        return sight == Vector3{} ? whole : whole - sight * (Dot(forwards, whole) / Dot(forwards, sight));
    };
    float out = 0;
    const auto gap = [&] { return gapInView() + sight * (out = trunk.WayOut()); };
    const actor* highest = &top;
    bool withinLimits = true;
    std::vector<Joint> joints, best;
    float least = std::numeric_limits<float>::max();  // gap, of the best pose
    int detour = 0;
    const auto takeBest = [&] {
        for (const Joint& joint : best) joint.channel->SetValue(joint.value);
        held.UpdateDownFrom(top);
    };
    for (int step = 0; step < kMostSteps; ++step) {
        const Vector3 whole = gap();
        const float left = Length(whole);
        if (left < closeEnough) return;
        joints.clear();
        for (actor* part = &lowest; part; part = part == highest ? nullptr : part->parent.Get())
            AddJoints(*part, present(), part == &held ? heldShare : 1, joints);
        if (least - left > kLeastProgress * std::min(longestStep, least)) {
            least = left;
            best = joints;
            detour = 0;
        } else if (++detour > kLongestDetour) {
            takeBest();
            if (!withinLimits || gUseLimits || Length(gapInView()) < closeEnough) return;
            withinLimits = false;
            highest = &TopOfLimb(lowest, top);
            least = std::numeric_limits<float>::max();
            continue;
        }
        const Vector3 way = whole * std::min(longestStep / left, 1.0f);
        TurnJoints(joints, way, out > 0 ? Vector3{} : forwards, withinLimits);
        held.UpdateDownFrom(top);
    }
    if (detour > 0) takeBest();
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
    jointPlace = OriginInWorld(*part);
    actor* parent = part->parent;
    isCarried = parent && parent->FollowsDrag() && GreatestGive(*part) < kMuchStiffer * GreatestGive(*parent);
}

// Drags at a finger bend it. Who pulls farther than it reaches wants the arm: the finger goes back to how it was.
void PointerDrag::TakeHand(const Vector3& sight) {
    const Vector3 whole = place - start;
    for (const auto& [channel, value] : fingerPose)
        if (channel) channel->SetValue(value);
    fingerPose.clear();
    Begin(*std::exchange(hand, nullptr));
    hand = nullptr;  // a chain may lead from the hand to its fingers
    part->UpdateTransforms();
    Follow(whole, sight);
}

void PointerDrag::Follow(const Vector3& way, const Vector3& sight) {
    if (!part) return;
    place += way;
    jointPlace += way;
    if (part->typeCode == kBodyPartType && part->IsFreeMoving()) {
        part->MoveInWorld(way);
        return part->RefreshAfterPose();
    }

    actor* top = part;
    while (top->parent && top->parent->FollowsDrag()) top = top->parent;
    const Chain chain = {*part, isCarried ? *part->parent : *part, *top, sight};
    if (hand) {
        if (fingerPose.empty()) fingerPose = chain.Pose();
        if (Length(place - start) > chain.Size()) return TakeHand(sight);
    }
    // A fast pointer goes the way of a slow one.
    const int steps = std::clamp(ToInt(Length(way) / (kLongestWay * chain.Size())), 1, kMostWays);
    for (int left = steps - 1; left >= 0; --left) {
        const Vector3 rest = way * (float(left) / float(steps));
        if (isCarried) {
            chain.Bring(part->origin, jointPlace - rest);
            const Vector3 slip = sight * Dot(sight, OriginInWorld(*part) - (jointPlace - rest));
            const Restoring limits(gUseLimits, true);  // it doesn't strain to point there, too
            Pull(*part, place - rest + slip - EndInWorld(*part));
        } else {
            Pull(*part, way * (kOwnShare / float(steps)));
            chain.Bring(part->endPoint, place - rest);
        }
    }
    (part->figure && part->figure->root ? *part->figure->root : *top).RefreshAfterPose();
}
