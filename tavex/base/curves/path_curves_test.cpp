#include "tavex/base/curves/path_curves.h"

#include <gtest/gtest.h>

namespace {

const std::vector<Vector3d> kLine = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}};

std::vector<Vector3d> Circle(int count) {
    std::vector<Vector3d> points;
    for (int i = 0; i < count; ++i) points.push_back({std::cos(2 * kPi * i / count), 0, std::sin(2 * kPi * i / count)});
    return points;
}

TEST(PathCurve, RunsThroughItsPoints) {
    CPathCurve line(kLine, CPathCurve::kOpen);
    EXPECT_EQ(line.Controls().front(), Vector3d(-1, 0, 0));
    EXPECT_EQ(line.Controls().back(), Vector3d(3, 0, 0));
    EXPECT_FALSE(line.SetPoints({kLine.data(), 1}, CPathCurve::kOpen));
    EXPECT_EQ(line.Controls().size(), 5u);

    line.Resample(50);
    line.MeasureSamples();
    EXPECT_NEAR(line.TotalLength(), 2, 1e-12);
    for (auto& sample : line.Samples()) {
        EXPECT_EQ(sample.tangent, Vector3d(1, 0, 0));
        EXPECT_NEAR(sample.curvature, 0, 1e-12);
    }
    Vector3d point, direction;
    line.PointAtDistance(2.5, point, direction);
    EXPECT_NEAR(point.x, 2.5, 1e-9) << "straight on behind the end";
    line.PointAtDistance(-1, point, direction);
    EXPECT_NEAR(point.x, -1, 1e-9);
}

TEST(PathCurve, ALoopIsRound) {
    CPathCurve loop(Circle(12), CPathCurve::kClosed);
    loop.Resample(300);
    loop.MeasureSamples();
    EXPECT_NEAR(loop.TotalLength(), 2 * kPi, 0.02);
    Vector3d point, direction;
    for (double distance = 0; distance < 6.2; distance += 0.1) {
        loop.PointAtDistance(distance, point, direction);
        EXPECT_NEAR(std::hypot(point.x, point.z), 1, 0.01);
        EXPECT_NEAR(point.x * direction.x + point.z * direction.z, 0, 0.03);
    }
    EXPECT_EQ(loop.NearestSegment({-0.3, 0, 1.1}, 0.2), 3);
    EXPECT_EQ(loop.NearestSegment({-0.3, 0, 1.1}, 0.05), -1);
}

TEST(PathCurve, RepeatedPointsDoNoHarm) {
    for (int samples : {0, 1, 2, 100}) {
        for (auto points : {std::vector<Vector3d>(4), {{0, 0, 0}, {1, 0, 0}, {1, 0, 0}, {1, 0, 0}, {2, 1, 0}}}) {
            CPathCurve path(points, CPathCurve::kOpen);
            path.Resample(samples);
            path.MeasureSamples();
            Vector3d point, direction;
            EXPECT_TRUE(std::isfinite(path.PointAtDistance(0.5, point, direction)));
            EXPECT_TRUE(std::isfinite(point.x) && std::isfinite(direction.x));
        }
    }
}

TEST(PathCurve, InsertedPointsCanBeUndone) {
    CPathCurve path(kLine, CPathCurve::kOpen);
    path.SaveControls();
    EXPECT_EQ(path.InsertPoint(1, {0.5, 1, 0}), 2);
    EXPECT_EQ(path.InsertPoint(5, {9, 9, 9}), 6) << "behind the last one";
    EXPECT_EQ(path.InsertPoint(7, {}), 0);
    path.Controls()[3].y = 5;
    path.RestoreControls();
    EXPECT_EQ(path.Controls(), CPathCurve(kLine, CPathCurve::kOpen).Controls());
}

}  // namespace
