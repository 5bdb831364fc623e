#include "tavex/base/rotation_angles.h"

#include <gtest/gtest.h>

#include "tavex/base/testing/double_matrices.h"

namespace {

Matrix4 Turn(const Vector3& degreesByAxis, const AxisOrder& order) {
    Matrix4 turn;
    MatrixFromAngles(DegreesToRadians(degreesByAxis.x), DegreesToRadians(degreesByAxis.y),
                     DegreesToRadians(degreesByAxis.z), order, turn);
    return turn;
}

TEST(RotationAngles, RebuildTheMatrixInEveryOrder) {
    TestRandom random;
    for (int i = 0; i < 20000; ++i) {
        const AxisOrder order = kAllOrders[i % 6];
        Vector3 angles = random.Vector(400), reference = random.Vector(400), found, direct;
        // Now and then exactly, or nearly, where two axes coincide.
        if (i % 5 == 0) angles[order[1]] = (i % 2 ? 90 : -90) + (i % 3 ? 0 : float(random(-1e-3, 1e-3)));
        if (i % 7 == 0) angles = {180, 0, -180};
        const Matrix4 turn = Turn(angles, order);
        MatrixToAngles(turn, found, order, reference);
        MatrixToAnglesDirect(turn, direct, order);
        ASSERT_LE(Difference(Turn(found, order), turn), 5e-6) << "order " << order[0] << order[1];
        ASSERT_LE(Difference(Turn(direct, order), turn), 5e-6) << "order " << order[0] << order[1];
        for (int axis : order) ASSERT_LE(std::abs(direct[axis]), 180.001);
    }
}

// While a body part is dragged its dials follow without a jump.
TEST(RotationAngles, StayNearTheReference) {
    TestRandom random;
    for (int i = 0; i < 20000; ++i) {
        const AxisOrder order = kAllOrders[i % 6];
        const Vector3 reference = random.Vector(700), angles = reference + random.Vector(15);
        Vector3 found;
        MatrixToAngles(Turn(angles, order), found, order, reference);
        const Vector3 difference = found - reference;
        ASSERT_LE(Length(difference), Length(angles - reference) + 0.01) << "order " << order[0] << order[1];
    }
}

TEST(RotationAngles, WhereTwoAxesCoincideTheDialsStay) {
    for (const AxisOrder& order : kAllOrders) {
        Vector3 angles = {30, 30, 30}, found;
        angles[order[1]] = 90;
        angles[order[2]] = -20;
        MatrixToAngles(Turn(angles, order), found, order, angles);
        EXPECT_LE(Length(found - angles), 0.01) << "order " << order[0] << order[1] << order[2];
    }
}

TEST(RotationAngles, NoOrderChangesNothing) {
    Vector3 angles = {1, 2, 3};
    MatrixToAngles(Turn({10, 20, 30}, {0, 1, 2}), angles, {0, 0, 2}, {});
    EXPECT_EQ(angles, Vector3(1, 2, 3));
}

}  // namespace
