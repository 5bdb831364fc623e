// How joints turn under forces that act on what hangs on them: each is a spring that wants back to its rest.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

constexpr size_t kMostForces = 7;
using Forces = std::array<double, kMostForces>;  // from the first on; unused ones are 0

// One axis of a joint. Angles are in radians.
struct JointSpring {
    double rest = 0, least = 0, greatest = 0;
    double give = 0, giveBeyond = 0;  // how easily it turns within its limits, and beyond them
    double value = 0;
    Forces effect = {};  // of one radian on the place of each force, along the force
    Forces lever = {};   // from the axis to there, likewise

    double firmness = 1;  // when its lever is stretched

    double TurnUnder(const Forces& forces) const;
    double EaseUnder(const Forces& forces) const;  // how much more it turns under more force
};

struct ForceGoals {
    size_t count = 0, pushes = 0;  // the last ones only push
    Forces ways = {};
    std::array<Forces, kMostForces> slack = {};  // how far they lag behind for each unit of force
};

// The forces under which all joints together bring everything its way.
Forces ForcesFor(std::vector<JointSpring>& joints, const ForceGoals& goals);
