// A pointer that holds a body part by its end.
#pragma once

#include <vector>

#include "tavex/base/math_types.h"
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
    void TakeLimbEnd(const Vector3& sight);

    ObjectRef<actor> part;
    Vector3 start = {}, place = {};
    Vector3 toJoint = {};      // from the end
    bool isGoal = false;       // of an IK chain
    bool isCarried = false;    // its joint goes where the pointer goes
    ObjectRef<actor> limbEnd;  // the hand or foot whose finger or toe is held
    Vector3 passed = {};       // the last whole step on the pointer's way
    Pose restPose, passedPose, shownPose;
};
