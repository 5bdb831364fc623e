#include "kelidra/engine/math/vector_math.h"

#include <gtest/gtest.h>

#include "kelidra/engine/math/colours.h"
#include "kelidra/engine/math/euler_angles.h"

namespace kelidra {
namespace {

CQuaternion Turn(const CVector& axis, float degrees) {
    CQuaternion q;
    q.FromAxisAngle(axis, degrees * kPi / 180);
    return q;
}

CMatrix MatrixOf(const CQuaternion& q, const CVector& translation = {}) {
    CMatrix m;
    m.FromQuaternion(q);
    m.SetTranslation(translation);
    return m;
}

float Difference(const CMatrix& a, const CMatrix& b) {
    float sum = 0;
    for (int n = 0; n < 4; ++n) sum += a.GetColumn(n).Distance(b.GetColumn(n));
    return sum;
}

TEST(AngleTables, TakeAnyAngleAndAnySine) {
    EXPECT_FLOAT_EQ(Sin4096(2048), -8.742278e-8f);
    EXPECT_EQ(Sin4096(-1024), -1);
    EXPECT_EQ(CAngle::Cos({-40960}), 0);
    EXPECT_EQ(ArcSin4096(0.5f), 341);
    const std::pair<float, int> sines[] = {{-0.5f, -2730}, {16383 / 16384.f, 8134}, {1, 8192},
                                           {1.01f, 8192},  {-1e30f, -8192},         {NAN, 0}};
    for (auto [sine, units] : sines) EXPECT_EQ(CAngle::ArcSin(sine).units, units) << sine;
    EXPECT_EQ(CAngle::FromRadians(kPi), AngleHalfTurn);
    EXPECT_EQ(FastSqrt(4), 2);
    EXPECT_NEAR(FastSqrt(1234.5f), std::sqrt(1234.5f), 0.01f);
}

TEST(Matrix, MultipliesInPlaceInvertsAndSolves) {
    const CMatrix a = MatrixOf(Turn(VectorZ, 90), {1, 2, 3}), b = MatrixOf(Turn(VectorX, 30), {4, 0, 1});
    CMatrix left = a, right = b, inverse = a;
    left.Multiply(left, b);
    right.Multiply(a, right);
    EXPECT_EQ(left, right);
    EXPECT_TRUE(left.Transform({1, 2, 5}).IsWithin(a.Transform(b.Transform({1, 2, 5})), 1e-5f));
    inverse.Invert();
    inverse.Multiply(inverse, a);
    EXPECT_LT(Difference(inverse, IdentityMatrix), 1e-5f);

    CVector x;
    ASSERT_TRUE(b.Solve(x));
    EXPECT_TRUE(b.Rotate(x).IsWithin(b.Translation(), 1e-5f));
    left.ScaleRows({1, 0, 1});
    EXPECT_FALSE(left.Solve(x));
}

TEST(Matrix, TurnsAsItsAnglesAndVectorsSay) {
    CMatrix m;
    m.FromEulerAngles(256, 512, 128);
    EXPECT_LT(Difference(m, MatrixOf(Turn(VectorY, 45).Times(Turn(VectorX, 22.5f)).Times(Turn(VectorZ, -11.25f)))),
              1e-5f);
    m.FromDirection({3, 4, 0});
    EXPECT_TRUE(m.Rotate({3, 4, 0}).IsWithin({0, 0, 5}, 1e-2f));
}

TEST(Quaternion, SlerpGoesTheShortWayUnlessSpunAndSurvivesTinyAngles) {
    struct {
        float to;
        int spin;
        float halfWay;
    } cases[] = {{90, 0, 45}, {90, 1, 225}, {270, 0, -45}, {0, 0, 0}, {0.5f, 0, 0.25f}};
    for (auto& c : cases) {
        CQuaternion q;
        q.Slerp({}, Turn(VectorZ, c.to), 0.5f, c.spin);
        EXPECT_NEAR(q.Dot(Turn(VectorZ, c.halfWay)), 1, 1e-3f) << c.to;
    }
}

TEST(EulerAngles, AgreeWithMatrixAndQuaternionInEveryOrder) {
    for (int order = 0; order < 24; ++order) {
        const CEulerAngles angles{{3000}, {5000}, {-7000}, order};
        CMatrix m, again;
        EulerToMatrix(m, angles);
        EXPECT_LT(Difference(m, MatrixOf(angles.ToQuaternion())), 1e-3f) << order;
        CEulerAngles back{.order = order};
        back.FromMatrix(m);
        EulerToMatrix(again, back);
        EXPECT_LT(Difference(m, again), 2e-3f) << order;
    }
}

TEST(Colours, GoToHueAndBack) {
    for (float hue = 0; hue < 360; hue += 15) {
        CColor rgb, hsv;
        rgb.FromHsv(hue, 0.5f, 0.8f);
        hsv.ToHsv(rgb[1], rgb[2], rgb[3]);
        EXPECT_TRUE((CVector{hsv[1], hsv[2], hsv[3]}.IsWithin({hue, 0.5f, 0.8f}, 1e-3f))) << hue;
    }
    CColor yellow;
    yellow.FromHsv(60, 1, 1);
    EXPECT_EQ(yellow, (CVector4{0, 1, 1, 0}));
}

}  // namespace
}  // namespace kelidra
