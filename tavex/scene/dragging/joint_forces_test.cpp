#include "tavex/scene/dragging/joint_forces.h"

#include <gtest/gtest.h>

namespace {

// All turn the same thing along the only way that is asked for, at an arm's length of 1.
std::vector<double> TurnsFor(std::vector<JointSpring> joints, double way, bool isPush = false) {
    ForceGoals goals = {.count = 1, .pushes = isPush, .ways = {way}};
    goals.slack[0][0] = 1e-6;
    for (JointSpring& joint : joints) joint.effect[0] = 1;
    const Forces forces = ForcesFor(joints, goals);
    std::vector<double> turns;
    for (const JointSpring& joint : joints) turns.push_back(joint.TurnUnder(forces));
    return turns;
}

TEST(JointForces, JointsShareTheWayAsEasilyAsTheyTurn) {
    const JointSpring easy = {.least = -1, .greatest = 1, .give = 0.3},
                      stiff = {.least = -1, .greatest = 1, .give = 0.1};
    JointSpring limited = easy, locked = easy, away = easy;
    limited.greatest = 0.1;
    locked.give = 0;
    away.value = 0.2;
    const struct {
        const char* what;
        std::vector<JointSpring> joints;
        double way;
        bool isPush;
        std::vector<double> turns;
    } cases[] = {
        {"by what they give", {easy, stiff}, 0.4, false, {0.3, 0.1}},
        {"a limit leaves the rest to the others", {limited, stiff}, 0.4, false, {0.1, 0.3}},
        {"so does a lock", {locked, stiff}, 0.4, false, {0, 0.4}},
        {"who was moved goes back, as far as the others make up for it", {away, stiff}, 0, false, {-0.05, 0.05}},
        {"out of reach all are at their limits", {limited, stiff}, 5, false, {0.1, 1}},
        {"a push pushes", {easy, stiff}, 0.4, true, {0.3, 0.1}},
        {"and never pulls", {easy, stiff}, -0.4, true, {0, 0}},
    };
    for (const auto& c : cases) {
        const std::vector<double> turns = TurnsFor(c.joints, c.way, c.isPush);
        for (size_t i = 0; i < turns.size(); ++i) EXPECT_NEAR(turns[i], c.turns[i], 0.001) << c.what << " " << i;
    }
}

}  // namespace
