// A pointer that holds a body part by its end.
#pragma once

#include <map>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/scene/actor/kept_direction.h"
#include "tavex/scene/object_ref.h"

class actor;
class CChannel;
class inkyChain;

// One part that is pulled, in one drag or several: who takes it again goes on, as long as it is as he left it.
class PartPull {
  public:
    using Pose = std::vector<std::pair<ObjectRef<CChannel>, float>>;

    void Begin(actor& pulled, const Vector3& view, bool byBentFinger = false);  // or toe
    void Follow(const Vector3& way, const Vector3& sight);
    Vector3 LeaveToLimb(const Vector3& sight);  // answers how the hand or foot of this finger or toe has to go along
    void Refresh() const;
    void Leave();  // after each motion: it may be the last one

    bool IsThere() const { return part; }
    bool IsAsLeft() const;
    actor* LimbEnd() const { return limbEnd; }
    const Vector3& Start() const { return trail.empty() ? place : trail.front().place; }
    const Vector3& Place() const { return place; }

  private:
    // One of the strides that led to where the pointer is, without the loops of its way.
    struct Stride {
        Vector3 place, missed;  // by the end, when that is much
        Pose pose;
    };

    inkyChain* Links() const;
    bool IsCarriedAsLeft() const;
    void TakeAgain(bool byBentFinger);
    bool ComesBackTo(const Vector3& next, float stride);

    ObjectRef<actor> part, top;  // of those that turn
    Vector3 view;                // the line of sight when it was taken
    Vector3 place, missed;
    Vector3 toJoint;            // from the end
    bool isGoal = false;        // of an IK chain
    bool isCarried = false;     // its joint goes where the pointer goes
    bool hasFollowed = false;   // in this drag
    KeptDirection direction;    // of a goal
    ObjectRef<actor> limbEnd;   // the hand or foot whose finger or toe it is
    Matrix4 limbAtStart;        // where that was
    Matrix4 lastAt, carriedAt;  // where the part was left, and what carries its limb
    Vector3 bent, wayOfLimb;    // how far a finger or toe comes by itself, and the rest
    bool isRelaxed = false;     // as the limb does it all
    float size = 0;             // of what turns
    std::vector<Stride> trail;
    Pose restPose, shownPose;
};

// A drag at a finger or toe bends it. What it can't reach its hand or foot goes for, with the limb.
class PointerDrag {
  public:
    void Begin(actor& held, const Vector3& view = {});
    // The end goes along, or as near as the parts above it reach. It comes back where the pointer does. With a line of
    // sight the depth is kept only as far as that is easy.
    void Follow(const Vector3& way, const Vector3& sight = {});

    const Vector3& Place() const { return pull->Place(); }  // where the end should be
    // Of the limb, in the first of the drags with which this one goes on.
    const Vector3& Start() const { return (limb ? limb : pull)->Start(); }

  private:
    using Pulls = std::map<const actor*, PartPull>;

    Pulls pulls, before;                        // the last drag
    PartPull *pull = nullptr, *limb = nullptr;  // that of the hand or foot whose finger or toe is held
};
