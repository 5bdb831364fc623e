#include "tavex/base/curves/spline_curves.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using Point = CBSplineCurve::Point;

TEST(BSplineCurve, PassesThroughItsPointsWithoutJumps) {
    std::mt19937 random(1);
    for (int run = 0; run < 500; ++run) {
        std::vector<Point> points;
        float frame = random() % 100;
        for (int i = 2 + random() % 12; i > 0; --i) {
            points.push_back({frame, float(random() % 1000) / 10});
            frame += 1 + random() % (run % 3 ? 10 : 300);
        }
        const bool hasNeighbours = run % 2;
        const Point before = {points[0].param - 3, 20}, after = {points.back().param + 5, -20};
        const CBSplineCurve curve = hasNeighbours ? CBSplineCurve(points, before, after) : CBSplineCurve(points);
        for (const Point& point : points) ASSERT_NEAR(curve.EvaluateAt(point.param), point.value, 2e-3);

        float previous = curve.Evaluate(0);
        for (int i = 1; i <= 4000; ++i) {
            const float value = curve.Evaluate(i / 4000.0f);
            ASSERT_LT(std::abs(value - previous), 20) << "at " << i;
            previous = value;
        }
    }
}

TEST(BSplineCurve, NeighboursGiveTheSlopeAtTheEnds) {
    const Point points[] = {{10, 0}, {20, 0}};
    EXPECT_FLOAT_EQ(CBSplineCurve(points).Evaluate(0.3f), 0) << "alone, two points are a line";
    const CBSplineCurve curve(points, Point{0, -10}, Point{30, 10});
    EXPECT_GT(curve.EvaluateAt(11), 0);
    EXPECT_LT(curve.EvaluateAt(19), 0);
    EXPECT_EQ(curve.Evaluate(-0.1f), 0);
    EXPECT_EQ(curve.Evaluate(1.1f), 0);
}

TEST(TensionSpline, PassesThroughItsKeysForEveryTension) {
    CTensionSpline spline(0, 0, 2, 0, 0.01f);
    spline.AddKey(1, 1);
    spline.AddKey(1.1f, 0.5f);
    for (float tension : {-1.0f, 0.0f, 0.3f, 1.0f, 50.0f, 10000.0f}) {
        for (int i = 1; i <= 4; ++i) {
            float x, y;
            ASSERT_TRUE(spline.GetKey(i, x, y));
            EXPECT_NEAR(spline.EvaluateWithTension(x, tension), y, 1e-5) << "tension " << tension;
        }
    }
    EXPECT_NEAR(spline.EvaluateWithTension(0.5, 10000), 0.5, 0.01) << "nearly straight";
    EXPECT_GT(spline.EvaluateWithTension(0.5, 1), 0.6);
}

TEST(TensionSpline, IsSmoothAtItsKeys) {
    std::mt19937 random(1);
    for (int run = 0; run < 300; ++run) {
        CTensionSpline spline;
        float x = 0;
        std::vector<float> positions;
        for (int i = 3 + random() % 8; i > 0; --i) {
            positions.push_back(x);
            spline.AddKey(x, float(random() % 100) / 100);
            x += 0.05f + float(random() % 100) / 50;
        }
        // The tension for which the curve was solved.
        for (size_t i = 1; i + 1 < positions.size(); ++i) {
            const double at = positions[i], h = 1e-3;
            const double before = (spline.Evaluate(at) - spline.Evaluate(at - h)) / h;
            const double after = (spline.Evaluate(at + h) - spline.Evaluate(at)) / h;
            ASSERT_NEAR(before, after, 0.15 + 0.02 * std::abs(before)) << "key " << i << " of " << positions.size();
        }
    }
}

TEST(TensionSpline, KeysAreEditedByHand) {
    CTensionSpline spline(0, 1, 1, 0, 0.05f);
    EXPECT_EQ(spline.AddKey(0.5f, 0.2f), 2);
    EXPECT_EQ(spline.AddKey(0.52f, 0.9f), 2) << "a click near a key takes the key";
    float x = 0.48f, y = 0.9f;
    EXPECT_EQ(spline.KeyNear(x, y, false), 0);
    EXPECT_EQ(spline.KeyNear(x, y, true), 2);
    EXPECT_EQ(y, 0.2f);

    EXPECT_EQ(spline.MoveKey(2, 0.7f, 0.3f), 2);
    EXPECT_EQ(spline.MoveKey(2, 0.02f, 0.3f), 2) << "still between its neighbours";
    spline.AddKey(0.5f, 0.5f);
    EXPECT_EQ(spline.MoveKey(2, 0.52f, 0.3f), 3) << "would land on another key";
    EXPECT_EQ(spline.MoveKey(2, 0.8f, 0.3f), 3) << "passes the other key";
    EXPECT_EQ(spline.CurrentKey(), 3);

    x = 0.8f, y = 0.33f;
    EXPECT_TRUE(spline.Snap(x, y));
    EXPECT_NEAR(y, 0.3f, 1e-5);
    y = 3;
    EXPECT_FALSE(spline.Snap(x, y));

    for (int i = spline.KeyCount(); i > 0; --i) spline.DeleteKey(i);
    spline.DeleteKey(1);
    EXPECT_EQ(spline.Evaluate(0.5), 0);
    EXPECT_FALSE(spline.GetKey(1, x, y));
    EXPECT_EQ(x, -1);
}

}  // namespace
