#include "tavex/base/vlcore/PublicAPI/matrix_4x3.h"

#include <gtest/gtest.h>

TEST(Matrix4x3, TransformsPointsAndDirections) {
    TVLMatrix matrix;
    VLTranslateMatrix(matrix, {5, 6, 7});
    Vector3 v = {1, 0, 0};
    EXPECT_EQ(VLTransformInPlace(matrix, v, false), Vector3(1, 0, 0));
    EXPECT_EQ(VLTransformInPlace(matrix, v, true), Vector3(6, 6, 7));
    EXPECT_EQ(VLTransformPoint(v, v, matrix), Vector3(11, 12, 14));

    VLScaleMatrix(matrix, {2, 3, 4});
    EXPECT_EQ(VLTransformPoint(v, {1, 1, 1}, matrix), Vector3(12, 21, 32)) << "the translation is scaled too";

    TVLMatrix turn;
    VLRotateMatrixZ(turn, kPi / 2);
    VLTransformPoint(v, {1, 0, 0}, turn);
    EXPECT_NEAR(v.y, -1, 1e-6);

    const float flat[] = {1, 2, 3, 4};
    float out[6] = {};
    VLTransformPoints(TVLMatrix(), out, 3, flat, 2, 2, true);
    EXPECT_EQ(std::vector<float>(out, out + 6), (std::vector<float>{1, 2, 1, 3, 4, 1}));
}
