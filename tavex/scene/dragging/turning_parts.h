// The parts that turn when one of them is pulled: from that one up.
#pragma once

#include <utility>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/scene/object_ref.h"

class actor;
class CChannel;

Vector3 JointInWorld(const actor& part);
Vector3 EndInWorld(const actor& part);
float Give(const CChannel& dial);  // how easily it turns: 1 for one that turns half around or more
float GreatestGive(actor& part);

using Pose = std::vector<std::pair<ObjectRef<CChannel>, float>>;  // by the dials that turn them

class TurningParts {
  public:
    TurningParts(actor& pulled, actor& top, const Vector3& end);  // which is held, in the coordinates of the pulled one

    actor& Pulled() const { return *parts.front(); }
    actor& Top() const { return *parts.back(); }
    auto begin() const { return parts.begin(); }
    auto end() const { return parts.end(); }

    const Vector3& EndAtRest() const { return heldEnd; }
    Vector3 End() const;   // in the world
    float Length() const;  // from joint to joint
    Pose PresentPose() const;
    void Take(const Pose& pose) const;
    void Update() const;  // after some have turned

  private:
    std::vector<actor*> parts;
    const Vector3 heldEnd;
};
