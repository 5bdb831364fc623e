// A pointer that holds a body part by its end.
#pragma once

#include <map>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/scene/actor/kept_direction.h"
#include "tavex/scene/object_ref.h"

class actor;
class CChannel;

class PointerDrag {
  public:
    using Pose = std::vector<std::pair<ObjectRef<CChannel>, float>>;

    void Begin(actor& held);
    // The end goes along, or as near as the parts above it reach. It comes back where the pointer does. With a line of
    // sight the depth is kept only as far as that is easy.
    void Follow(const Vector3& way, const Vector3& sight = {});

    const Vector3& Place() const { return place; }  // where the end should be

  private:
    // One of the strides that led to where the pointer is, without the loops of its way.
    struct Stride {
        Vector3 place;
        Pose pose;
    };

    void TakeLimbEnd(const Vector3& sight);
    bool ComesBackTo(const Vector3& next, float stride);

    ObjectRef<actor> part;
    Vector3 start = {}, place = {};
    Vector3 toJoint = {};                              // from the end
    bool isGoal = false;                               // of an IK chain
    bool isCarried = false;                            // its joint goes where the pointer goes
    ObjectRef<actor> limbEnd;                          // the hand or foot whose finger or toe is held
    std::map<const actor*, KeptDirection> directions;  // of the goals that it has held
    std::vector<Stride> trail;
    Pose restPose, shownPose;
};
