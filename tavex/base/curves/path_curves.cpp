#include "tavex/base/curves/path_curves.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kNothing = 1e-6;

Vector3d Blend(const Vector3d& a, const Vector3d& b, double t) {
    return a + (b - a) * t;
}

// As long as 1, or 0 when it is shorter than the limit.
Vector3d Direction(const Vector3d& v, double limit) {
    const double length = Length(v);
    return length > limit ? v * (1 / length) : Vector3d{};
}

// The sum of four controls with half these weights.
Vector3d HalfSum(const Vector3d* p, double a, double b, double c, double d) {
    return (p[0] * a + p[1] * b + p[2] * c + p[3] * d) * 0.5;
}

}  // namespace

bool CPathCurve::SetPoints(std::span<const Vector3d> points, Mode newMode) {
    if (points.size() < 2) return false;
    const Vector3d &first = points.front(), &last = points.back();

    std::vector<Vector3d> all;
    all.reserve(points.size() + 3);
    if (newMode == kOpen) all.push_back(Blend(points[1], first, 2));
    if (newMode == kClosed) all.push_back(last);
    all.insert(all.end(), points.begin(), points.end());
    if (newMode == kOpen) all.push_back(Blend(points[points.size() - 2], last, 2));
    if (newMode == kClosed) all.insert(all.end(), {first, points[1]});

    controls = std::move(all);
    mode = newMode;
    return true;
}

int32_t CPathCurve::InsertPoint(int32_t index, const Vector3d& point) {
    if (index < 0 || index >= static_cast<int32_t>(controls.size())) return 0;
    controls.insert(controls.begin() + index + 1, Vector3d(point));
    return index + 1;
}

Vector3d CPathCurve::EvaluateSegment(int32_t segment, double u) const {
    const double u2 = u * u, u3 = u2 * u;
    return HalfSum(&controls[segment], -u3 + 2 * u2 - u, 3 * u3 - 5 * u2 + 2, -3 * u3 + 4 * u2 + u, u3 - u2);
}

Vector3d CPathCurve::SegmentTangent(int32_t segment, double u) const {
    const double u2 = u * u;
    return HalfSum(&controls[segment], -3 * u2 + 4 * u - 1, 9 * u2 - 10 * u, -9 * u2 + 8 * u + 1, 3 * u2 - 2 * u);
}

double CPathCurve::SegmentCurvature(int32_t segment, double u, const Vector3d& t) const {
    const double speed = Length(t);
    if (speed == 0) return 0;
    const Vector3d a = HalfSum(&controls[segment], -6 * u + 4, 18 * u - 10, -18 * u + 8, 6 * u - 2);
    return Length(Cross(a, t)) / (speed * speed * speed);
}

void CPathCurve::Resample(int32_t sampleCount) {
    samples.clear();
    if (controls.size() < 4 || sampleCount < 1) return;

    const int32_t segmentCount = static_cast<int32_t>(controls.size()) - 3;
    std::vector<double> chords(segmentCount + 1);  // Length of the straight lines up to the start of each segment.
    for (int32_t i = 0; i < segmentCount; ++i) {
        chords[i + 1] = chords[i] + Length(controls[i + 2] - controls[i + 1]);
    }

    samples.reserve(sampleCount);
    int32_t segment = 0;
    for (int32_t i = 0; i < sampleCount; ++i) {
        const double target = i * chords.back() / std::max(sampleCount - 1, 1);
        while (segment + 1 < segmentCount && target > chords[segment + 1]) ++segment;
        const double length = chords[segment + 1] - chords[segment];
        const double u = length > 0 ? std::min((target - chords[segment]) / length, 1.0) : 0;

        Sample& sample = samples.emplace_back();
        sample.point = EvaluateSegment(segment, u);
        sample.tangent = Direction(SegmentTangent(segment, u), 0);
        sample.curvature = SegmentCurvature(segment, u, sample.tangent);
        sample.param = u;
        sample.segment = segment;
    }
}

void CPathCurve::MeasureSamples() {
    if (samples.size() < 2) return;
    samples[0].length = 0;
    for (size_t i = 1; i < samples.size(); ++i) {
        samples[i].length = samples[i - 1].length + Length(samples[i].point - samples[i - 1].point);
    }
    totalLength = samples.back().length;
    currentSample = 0;
}

double CPathCurve::PointAtDistance(double distance, Vector3d& point, Vector3d& direction) {
    if (samples.size() < 2) return 0;
    const auto next = std::lower_bound(samples.begin() + 1, samples.end() - 1, distance,
                                       [](const Sample& sample, double at) { return sample.length < at; });
    const Sample &a = next[-1], &b = *next;
    currentSample = static_cast<int32_t>(next - samples.begin()) - 1;

    const double length = b.length - a.length, f = length < kNothing ? 0 : (distance - a.length) / length;
    point = Blend(a.point, b.point, f);
    direction = Direction(Blend(a.tangent, b.tangent, f), kNothing);
    return a.curvature + (b.curvature - a.curvature) * f;
}

int32_t CPathCurve::NearestSegment(const Vector3d& point, double maxDistance) const {
    double nearest = maxDistance;
    int32_t segment = -1;
    for (const Sample& sample : samples) {
        const double distance = Length(sample.point - point);
        if (distance >= nearest) continue;
        nearest = distance;
        segment = sample.segment;
    }
    return segment;
}
