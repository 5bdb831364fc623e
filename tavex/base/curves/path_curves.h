// A smooth path in space through given points, measured along its length.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/base/small_blocks.h"

class CPathCurve : public SmallBlockObject {
  public:
    enum Mode : int32_t {
        kOpen = 0,
        kClosed = 1,
        kControls = 2,  // The points are the controls, with one more at either end than the path passes.
    };

    struct Sample {
        Vector3d point;
        Vector3d tangent;  // Of length 1, or 0 where the path stands still.
        double curvature = 0;
        double length = 0;    // Along the path up to here.
        double param = 0;     // Within its segment, 0 .. 1.
        int32_t segment = 0;  // Segment s runs from control s + 1 to control s + 2.
    };

    CPathCurve() = default;
    CPathCurve(std::span<const Vector3d> points, Mode mode) { SetPoints(points, mode); }

    // False for fewer than two points; the path stays as it was.
    bool SetPoints(std::span<const Vector3d> points, Mode mode);
    Mode GetMode() const { return mode; }

    // ---- The controls, those before the first and behind the last point included ----

    std::vector<Vector3d>& Controls() { return controls; }
    const std::vector<Vector3d>& Controls() const { return controls; }
    void AddPoint(const Vector3d& point) { controls.push_back(point); }

    // Behind the control of that index. Answers the new one's index, or 0 when there is no such control.
    int32_t InsertPoint(int32_t index, const Vector3d& point);

    // For undoing.
    void SaveControls() { savedControls = controls; }
    void RestoreControls() { controls = savedControls; }

    // ---- The curve ----

    Vector3d EvaluateSegment(int32_t segment, double u) const;
    Vector3d SegmentTangent(int32_t segment, double u) const;  // The first derivative.

    // How sharply the path turns away from the tangent: 1 / radius for the first derivative. Samples hold it for the
    // tangent of length 1.
    double SegmentCurvature(int32_t segment, double u, const Vector3d& tangent) const;

    // ---- Samples, evenly spread over the straight lines between the controls ----

    void Resample(int32_t sampleCount);
    void MeasureSamples();  // Also sets the total length.
    const std::vector<Sample>& Samples() const { return samples; }
    double TotalLength() const { return totalLength; }

    // The point so far along the path; the ends go on straight. Answers the curvature there.
    double PointAtDistance(double distance, Vector3d& point, Vector3d& direction);
    int32_t CurrentSample() const { return currentSample; }  // The one found last.

    // Of the sample nearest to the point, -1 when that is as far as the greatest distance or farther.
    int32_t NearestSegment(const Vector3d& point, double maxDistance) const;

  private:
    std::vector<Vector3d> controls, savedControls;
    std::vector<Sample> samples;
    double totalLength = 0;
    int32_t currentSample = 0;
    Mode mode = kOpen;
};
