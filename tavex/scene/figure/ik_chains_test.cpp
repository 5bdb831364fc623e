#include "tavex/scene/figure/ik_chains.h"

#include <gtest/gtest.h>

#include "tavex/base/vectors_and_matrices.h"

namespace {

// Three links of length 1 up the y axis, slightly bent as limbs are, with the weights that the figure gives.
inkyChain Limb() {
    inkyChain chain;
    const Vector3 joints[] = {{0, 0, 0}, {0.05f, 1, 0}, {0, 2, 0.05f}, {0, 3, 0}};
    for (int i = 0; i < 3; ++i) {
        chain.AddLink(std::pow(0.2f, float(i)), joints[i], joints[i + 1], nullptr, JointKind::Ball);
        chain.SetLinkParentKeep(i, i - 1, true);
    }
    return chain;
}

Vector3 Reach(inkyChain& chain, const Vector3& goal, float tolerance = 0.01f) {
    for (InkyLink& link : chain.links) link.matrix = {};
    chain.SetGoalPoint(goal);
    chain.PrepareLinks();
    chain.Solve(tolerance);
    return chain.links.back().endWorld;
}

void ExpectNear(const Vector3& a, const Vector3& b, float tolerance) {
    EXPECT_LE(Length(a - b), tolerance) << a.x << " " << a.y << " " << a.z << " / " << b.x << " " << b.y << " " << b.z;
}

void ExpectConnected(const inkyChain& chain) {
    ExpectNear(chain.links[0].startWorld, {0, 0, 0}, 1e-4f);
    for (int i = 1; i < chain.LinkCount(); ++i) {
        ExpectNear(chain.links[i].startWorld, chain.links[i - 1].endWorld, 1e-4f);
        EXPECT_NEAR(Length(chain.links[i].endWorld - chain.links[i].startWorld), 1, 0.01f);
    }
}

TEST(IkChain, ReachesWhatItCanAndPointsAtTheRest) {
    inkyChain chain = Limb();
    for (const Vector3 goal : {Vector3{1, 2, 0}, {-2, 0.5f, 1}, {0, -2.5f, 0}, {0.3f, 0.3f, 0.3f}, {0, 2.9f, 0}}) {
        ExpectNear(Reach(chain, goal), goal, 0.01f);
        EXPECT_FALSE(chain.outOfReach);
        ExpectConnected(chain);
    }

    const Vector3 tip = Reach(chain, {10, 0, 0});
    EXPECT_TRUE(chain.outOfReach);
    ExpectNear(tip, {chain.chainLength, 0, 0}, 0.02f);
    ExpectNear(chain.residual, Vector3{10, 0, 0} - tip, 1e-4f);
    ExpectConnected(chain);
}

TEST(IkChain, LeavesAPoseThatIsRightAlready) {
    inkyChain chain = Limb();
    Reach(chain, {0, 3, 0});
    for (const InkyLink& link : chain.links) EXPECT_EQ(link.matrix, Matrix4{});
}

TEST(IkChain, TheFirstPassTurnsEachLinkByItsShare) {
    inkyChain chain;
    chain.AddLink(1, {0, 0, 0}, {0, 1, 0}, nullptr, JointKind::Ball);
    chain.AddLink(2, {0, 1, 0}, {0, 2, 0}, nullptr, JointKind::Fixed);
    ExpectNear(Reach(chain, {2, 0, 0}, 2.5f), {1, std::sqrt(3.0f), 0}, 1e-5f);  // a third of the right angle
}

// A high kick: a shin that turns early bends the knee the wrong way.
TEST(IkChain, WeightsDecideHowALimbFolds) {
    for (const float weight : {0.001f, 100.0f}) {
        inkyChain chain;
        chain.AddLink(1, {0, 2, 0}, {0, 1, 0.05f}, nullptr, JointKind::Ball);
        chain.AddLink(weight, {0, 1, 0.05f}, {0, 0, 0}, nullptr, JointKind::Ball);
        ExpectNear(Reach(chain, {0, 1, 1.2f}), {0, 1, 1.2f}, 0.01f);
        EXPECT_EQ(chain.links[1].startWorld.y > 1.4f, weight < 1) << weight;
    }
}

TEST(IkChain, ALegThatIsNearlyStraightBends) {
    inkyChain chain;
    chain.AddLink(1, {0, 0.36f, 0}, {0, 0.2f, 0.0095f}, nullptr, JointKind::Ball);
    chain.AddLink(0.001f, {0, 0.2f, 0.0095f}, {0, 0.036f, 0}, nullptr, JointKind::Ball);
    ExpectNear(Reach(chain, {0, 0.04f, 0}, 0.0035f), {0, 0.04f, 0}, 0.0035f);
}

TEST(IkChain, HingesTurnAboutTheirAxisWithinTheirLimits) {
    inkyChain chain;
    const Vector3 axis = {0, 0, 1};
    chain.AddLink(1, {0, 0, 0}, {0, 1, 0}, &axis, JointKind::Hinge);

    ExpectNear(Reach(chain, {1, 0, 0}), {1, 0, 0}, 0.01f);
    ExpectNear(Reach(chain, {0, 0, 1}), {0, 1, 0}, 0.002f);  // along the hinge: nothing to turn

    chain.SetLinkLimits(0, -10, 10);
    const double limit = DegreesToRadians(10);
    ExpectNear(Reach(chain, {1, 0, 0}), {float(std::sin(limit)), float(std::cos(limit)), 0}, 0.001f);
    EXPECT_TRUE(chain.outOfReach);
    ExpectNear(Reach(chain, {-1, 0, 0}), {-float(std::sin(limit)), float(std::cos(limit)), 0}, 0.001f);
}

TEST(IkChain, HeavyLinksTurnFirst) {
    inkyChain chain = Limb();
    Reach(chain, {0.4f, 2.8f, 0});
    const auto turned = [&](int link) { return std::acos(chain.links[link].matrix[5]); };
    const float hip = turned(0);
    for (int i = 0; i < 3; ++i) chain.SetLinkWeight(i, std::pow(5.0f, float(i)));
    Reach(chain, {0.4f, 2.8f, 0});
    EXPECT_LT(turned(0), hip);
}

TEST(IkChain, KeepsItsParentsWhenLinksGo) {
    inkyChain chain = Limb();
    EXPECT_EQ(chain.RemoveLink(1), 0);
    ASSERT_EQ(chain.LinkCount(), 2);
    EXPECT_EQ(chain.links[0].parent, -1);
    EXPECT_EQ(chain.links[1].parent, 0);
    EXPECT_EQ(chain.RemoveLink(2), -1);
}

TEST(IkChain, TurnsTowardsAnythingWithoutLosingItsLength) {
    const Vector3 up = {0, 1, 0};
    for (const Vector3 target : {Vector3{0, -1, 0}, Normalized({1e-4f, -1, 0}), {1, 0, 0}, {0, 1, 0}}) {
        ExpectNear(MatrixTransformPoint(up, RotationTowards(target, up, 1)), target, 0.004f);
    }
    const Vector3 side = {1, 0, 0};
    ExpectNear(MatrixTransformPoint(side, RotationTowards({-1, 0, 0}, side, 1)), {-1, 0, 0}, 0.004f);
    ExpectNear(MatrixTransformPoint(up, RotationTowards(side, up, 0.5f)), Normalized({1, 1, 0}), 1e-5f);
}

}  // namespace
