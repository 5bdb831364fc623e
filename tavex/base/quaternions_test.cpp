#include "tavex/base/quaternions.h"

#include <gtest/gtest.h>

#include "tavex/base/testing/double_matrices.h"

namespace {

Quaternion RandomTurn(TestRandom& random) {
    Matrix4 turn;
    MatrixFromAngles(random(-7, 7), random(-7, 7), random(-7, 7), {0, 1, 2}, turn);
    Quaternion q;
    q.FromMatrix(turn);
    return q;
}

// Of the rotations: q and -q are the same.
double Distance(const Quaternion& a, const Quaternion& b) {
    Matrix4 first, second;
    return Difference(a.ToMatrix(first), b.ToMatrix(second));
}

TEST(Quaternions, TurnLikeTheMatrix) {
    TestRandom random;
    for (int i = 0; i < 5000; ++i) {
        Matrix4 turn, again;
        // Also half turns, where the matrix looks the same for both directions.
        const double angle = i % 4 == 0 ? kPi : i % 4 == 1 ? kPi - random(0, 1e-4) : random(-7, 7);
        MatrixRotationAboutAxis(Normalized(random.Vector(1)), RadiansToDegrees(angle), turn);
        Quaternion q;
        q.FromMatrix(turn);
        ASSERT_LE(Difference(q.ToMatrix(again), turn), 1e-6);
        ASSERT_NEAR(QuatDot(q, q), 1, 1e-6);
    }
    Matrix4 quarter;
    MatrixRotation('z', kPi / 2, quarter);
    Quaternion q;
    q.FromMatrix(quarter);
    EXPECT_NEAR(q.w, 0.70711f, 1e-5);
    EXPECT_NEAR(q.z, 0.70711f, 1e-5);
}

TEST(Quaternions, BlendAtConstantSpeed) {
    TestRandom random;
    for (int i = 0; i < 2000; ++i) {
        const Quaternion a = RandomTurn(random), b = RandomTurn(random);
        Quaternion start, middle, end, again;
        start.Slerp(a, b, 0);
        middle.Slerp(a, b, 0.5);
        end.Slerp(a, b, 1);
        ASSERT_LE(Distance(start, a), 1e-5);
        ASSERT_LE(Distance(end, b), 1e-5);
        ASSERT_NEAR(std::abs(QuatDot(a, middle)), std::abs(QuatDot(middle, b)), 1e-5);
        ASSERT_GE(std::abs(QuatDot(a, middle)), 0.7071) << "the shorter way";

        end.Slerp(a, b, 1, 1);
        ASSERT_LE(Distance(end, b), 1e-4) << "with a turn more";
    }
    const Quaternion q = {0.6f, 0, 0.8f, 0}, opposite = {-0.6f, 0, -0.8f, 0};
    Quaternion between;
    between.Slerp(q, opposite, 0.5);
    EXPECT_EQ(between, q);
}

TEST(Quaternions, ASplinePassesThroughItsKeys) {
    TestRandom random;
    for (int i = 0; i < 500; ++i) {
        Quaternion q[4], at;
        for (Quaternion& key : q) key = RandomTurn(random);
        at.CatmullRom(q[0], q[1], q[2], q[3], 0);
        ASSERT_LE(Distance(at, q[1]), 1e-4);
        at.CatmullRom(q[0], q[1], q[2], q[3], 1);
        ASSERT_LE(Distance(at, q[2]), 1e-4);
    }
}

TEST(Quaternions, WithoutLengthBecomeTheIdentity) {
    Quaternion q = {0, 0, 0, 0};
    Matrix4 turn;
    EXPECT_EQ(q.ToMatrix(turn), Matrix4());
    q.Normalize();
    EXPECT_EQ(q, Quaternion());
    q = {0, 0, 3, 4};
    q.Normalize();
    EXPECT_FLOAT_EQ(q.z, 0.8f);
}

}  // namespace
