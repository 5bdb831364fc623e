// Finds the pose that brings the end of a part to a place.
#pragma once

#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/scene/dragging/joint_forces.h"
#include "tavex/scene/dragging/trunk_contacts.h"
#include "tavex/scene/dragging/turning_parts.h"
#include "tavex/scene/dragging/viewer.h"

class PulledChain {
  public:
    // The parts are at rest, as they want to be. Without a line of sight the end is pulled in all directions alike.
    PulledChain(const TurningParts& parts, const Viewer& viewer);

    void Bring(const Vector3& place, float farthest);                    // no part moves farther
    Vector3 Missed(const Vector3& place) const;                          // as it is seen
    Vector3 AtSameDepth(const Vector3& place, const Vector3& as) const;  // of the figure, where it is seen

  private:
    struct Joint {
        CChannel* dial;
        actor* part;
        size_t axis;
        float reach;  // from there to the end, along the parts
        bool isTwist, isOfTrunk;
        float bend = 0;           // the side to which it folds when it is pushed from straight, in radians
        bool leansAside = false;  // with what is in the middle of the figure
    };

    JointSpring SpringOf(const Joint& joint) const;
    void FollowHabits(Joint& joint, JointSpring& spring, const Vector3& borne) const;
    float WayInFront(const Vector3& place) const;
    float TurnTowards(const Vector3& goal, float farthest);
    ForceGoals GoalsFor(const Vector3& goal, const std::vector<Contact>& contacts) const;
    void MeasureEffects(const ForceGoals& goals, const std::vector<Contact>& contacts);

    const TurningParts& parts;
    actor &pulled, &firstBone;
    const Viewer viewer;
    const Vector3 sideways, front;  // of the figure
    const float length;
    const bool isInMiddle;  // of the figure
    const Trunk trunk;
    const float inFrontAtRest;
    std::vector<Joint> joints;
    std::vector<JointSpring> springs;  // of the joints
};
