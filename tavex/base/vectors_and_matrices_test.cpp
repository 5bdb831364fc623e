#include "tavex/base/vectors_and_matrices.h"

#include <gtest/gtest.h>

#include "tavex/base/testing/double_matrices.h"

namespace {

void ExpectNear(const Vector3& a, const Vector3& b, double tolerance, const std::string& what = "") {
    EXPECT_LE(Length(a - b), tolerance) << what << ": " << a.x << " " << a.y << " " << a.z << " instead of " << b.x
                                        << " " << b.y << " " << b.z;
}

Matrix4 RandomAffine(TestRandom& random) {
    Matrix4 scale, turn, move;
    MatrixScale(random(0.2, 3), random(0.2, 3), random(0.2, 3), scale);
    MatrixFromAngles(random(-4, 4), random(-4, 4), random(-4, 4), {2, 0, 1}, turn);
    MatrixTranslation(random(-5, 5), random(-5, 5), random(-5, 5), move);
    MatrixMultiply(scale, turn, turn);
    MatrixMultiply(turn, move, move);
    return move;
}

TEST(Matrices, AgreeWithDoublePrecision) {
    TestRandom random;
    for (int i = 0; i < 3000; ++i) {
        const double angles[] = {random(-7, 7), random(-7, 7), random(-7, 7)};
        const AxisOrder order = kAllOrders[i % 6];
        Matrix4 turn;
        MatrixFromAngles(angles[0], angles[1], angles[2], order, turn);
        DoubleMatrix expected;
        for (int axis : order) expected = expected * DoubleRotation(axis, angles[axis]);
        ASSERT_LE(Difference(DoubleMatrix(turn), expected), 3e-7);

        const Matrix4 a = RandomAffine(random), b = RandomAffine(random);
        Matrix4 product = a, affine = b, inverse = a;
        MatrixMultiply(product, b, product);
        MatrixMultiplyAffine(a, affine, affine);
        ASSERT_LE(Difference(DoubleMatrix(product), DoubleMatrix(a) * DoubleMatrix(b)), 1e-5);
        ASSERT_LE(Difference(product, affine), 1e-6);

        ASSERT_TRUE(MatrixInvert(inverse, inverse));
        ASSERT_LE(Difference(DoubleMatrix(a) * DoubleMatrix(inverse), DoubleMatrix()), 2e-5);
        ASSERT_TRUE(inverse[3] == 0 && inverse[7] == 0 && inverse[11] == 0 && inverse[15] == 1)
            << "not in perspective, to the last bit: parallel views are told by it";
    }
}

TEST(Matrices, WithoutAnInverseAreReported) {
    Matrix4 flat, out;
    MatrixScale(1, 0, 1, flat);
    out[0] = 5;
    EXPECT_FALSE(MatrixInvert(flat, out));
    EXPECT_EQ(out[0], 5);
    MatrixScale(1e-30f, 1e-30f, 1e-30f, flat);
    flat[15] = 1e-30f;
    EXPECT_TRUE(MatrixInvert(flat, out));
    flat[0] = 1e-40f;
    EXPECT_FALSE(MatrixInvert(flat, out)) << "an inverse with infinite numbers is none";
}

TEST(Matrices, TurnOneDirectionOntoAnother) {
    TestRandom random;
    std::vector<std::pair<Vector3, Vector3>> cases = {
        {{1, 0, 0}, {-1, 0, 0}}, {{1, 1, 1}, {-1, -1, -1}}, {{0, 2, 0}, {0, -1, 0}},     {{0, 0, 3}, {0, 0, -3}},
        {{1, 2, 3}, {1, 2, 3}},  {{1, -1, 0}, {-1, 1, 0}},  {{1, 0, 0}, {-1, 1e-6f, 0}},
    };
    for (int i = 0; i < 3000; ++i) {
        const Vector3 from = random.Vector(10);
        cases.push_back({from, random.Vector(1)});
        cases.push_back({from, from * -0.3f + random.Vector(1e-5)});
        cases.push_back({from, from * 2 + random.Vector(1e-5)});
    }
    for (const auto& [from, to] : cases) {
        Matrix4 turn, half;
        MatrixRotationBetween(from, to, turn);
        ExpectNear(MatrixTransformDirection(Normalized(from), turn), Normalized(to), 1e-6, "whole turn");
        MatrixRotationTowards(from, to, half, 0.5);
        MatrixMultiply(half, half, half);
        ASSERT_LE(Difference(half, turn), 1e-6) << "half the turn, twice";
    }

    Matrix4 turn;
    MatrixRotationBetween({1, 0, 0}, {-1, 0, 0}, turn);
    ExpectNear(MatrixTransformDirection({0, 0, 1}, turn), {0, 0, 1}, 1e-7, "a half turn in the ground plane");
    for (const Vector3& to : {Vector3{-1, 1e-5f, 0}, {-1, -1e-5f, 0}, {-1, 0, 1e-5f}, {-1, 0, -1e-5f}}) {
        Matrix4 other;
        MatrixRotationTowards({1, 0, 0}, to, other, 1);
        EXPECT_LE(Difference(other, turn), 1e-4) << "the last digits don't choose the way round";
    }
    MatrixRotationBetween({0, 0, 0}, {1, 0, 0}, turn);
    EXPECT_EQ(turn, Matrix4()) << "no direction";
}

TEST(Matrices, TransformPointsInPlaceAndInPerspective) {
    TestRandom random;
    Matrix4 affine = RandomAffine(random), camera;
    ASSERT_TRUE(MatrixCameraProjection(2, 1, 4, camera));
    EXPECT_FALSE(MatrixCameraProjection(0, 1, 4, camera));
    for (const Matrix4& matrix : {affine, camera}) {
        std::vector<Vector3> points(300), inPlace, apart(300);
        std::vector<float> w(300);
        for (Vector3& point : points) point = random.Vector(3);
        inPlace = points;
        MatrixTransformPoints(inPlace.data(), inPlace.data(), 300, matrix);
        MatrixTransformPointsW(points.data(), apart.data(), w.data(), 300, matrix);
        for (int i = 0; i < 300; ++i) {
            ExpectNear(inPlace[i], MatrixTransformPoint(points[i], matrix), 1e-5);
            if (std::abs(w[i]) > 0.1) ExpectNear(inPlace[i], apart[i] * (1 / w[i]), 1e-3);
        }
    }
    const Vector3 inEyePlane = MatrixTransformPoint({1, 1, 0}, camera);
    EXPECT_TRUE(std::isfinite(inEyePlane.x)) << "a point in the plane of the eye stays a number";
}

TEST(Matrices, ComeApartIntoScaleTurnAndTranslation) {
    TestRandom random;
    for (int i = 0; i < 1000; ++i) {
        const Matrix4 matrix = RandomAffine(random);
        Vector3 scale, degrees, move;
        MatrixDecompose(matrix, scale, degrees, move);
        Matrix4 again, turn;
        MatrixScale(scale.x, scale.y, scale.z, again);
        MatrixFromAngles(DegreesToRadians(degrees[0]), DegreesToRadians(degrees[1]), DegreesToRadians(degrees[2]),
                         {0, 1, 2}, turn);
        MatrixMultiply(again, turn, again);
        MatrixTranslateBy(again, move.x, move.y, move.z, again);
        ASSERT_LE(Difference(again, matrix), 5e-6);
    }
    Vector3 scale, degrees, move;
    Matrix4 flat;
    MatrixScale(0, 0, 0, flat);
    MatrixDecompose(flat, scale, degrees, move);
    EXPECT_EQ(scale, Vector3());
    EXPECT_TRUE(std::isfinite(degrees.x));
}

TEST(Vectors, CrossAndMeet) {
    float x = 7, y = 7;
    EXPECT_TRUE(LineIntersect2D({0, 0}, {2, 2}, {0, 2}, {2, 0}, x, y));
    EXPECT_EQ(x, 1);
    EXPECT_EQ(y, 1);
    EXPECT_FALSE(LineIntersect2D({0, 0}, {2, 2}, {1, 0}, {3, 2}, x, y));
    EXPECT_EQ(x, 1) << "parallel lines leave it alone";
    EXPECT_EQ(InvSqrt(0), 0);
    EXPECT_DOUBLE_EQ(InvSqrt(4), 0.5);
}

TEST(Vectors, ATrackballTurnsWithTheMouse) {
    Matrix4 turn;
    MatrixTrackballRotation({320, 240}, {320, 240}, 640, 480, turn);
    EXPECT_LE(Difference(turn, Matrix4()), 1e-6) << "no drag, no turn";
    MatrixTrackballRotation({320, 240}, {420, 240}, 640, 480, turn);
    ExpectNear(MatrixTransformDirection({0, 1, 0}, turn), {0, 1, 0}, 1e-5, "a drag to the side turns about y");
    EXPECT_GT(std::abs(turn[2]), 0.05f);
}

}  // namespace
