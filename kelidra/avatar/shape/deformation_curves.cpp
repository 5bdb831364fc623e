#include "kelidra/avatar/shape/deformation_curves.h"

#include <algorithm>

#include "kelidra/engine/files/sectioned_file.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

// With fewer points the two end conditions of the spline say the same, and its equations have no single solution.
constexpr size_t kFewestSplinePoints = 4;

bool AscendsStrictly(const std::vector<CVector2>& points) {
    return std::ranges::adjacent_find(points, std::ranges::greater_equal(), &CVector2::x) == points.end();
}

// The slopes at the points of the cubic spline whose first two and last two segments are one polynomial each.
std::vector<float> NotAKnotSlopes(const std::vector<CVector2>& points) {
    const size_t last = points.size() - 1;
    const auto h = [&](size_t i) { return points[i + 1].x - points[i].x; };
    const auto m = [&](size_t i) { return (points[i + 1].y - points[i].y) / h(i); };

    struct Row {
        float before, diagonal, after, value;
    };
    std::vector<Row> rows;
    const float firstSpan = h(0) + h(1);
    rows.push_back(
        {0, h(1) * firstSpan, firstSpan * firstSpan, (3 * h(0) + 2 * h(1)) * h(1) * m(0) + h(0) * h(0) * m(1)});
    for (size_t i = 1; i < last; ++i) {
        rows.push_back({h(i), 2 * (h(i - 1) + h(i)), h(i - 1), 3 * (h(i) * m(i - 1) + h(i - 1) * m(i))});
    }
    const float a = h(last - 2), b = h(last - 1);
    rows.push_back({(a + b) * (a + b), a * (a + b), 0, b * b * m(last - 2) + (3 * a * b + 2 * a * a) * m(last - 1)});

    for (size_t i = 1; i <= last; ++i) {
        const float share = rows[i].before / rows[i - 1].diagonal;
        rows[i].diagonal -= share * rows[i - 1].after;
        rows[i].value -= share * rows[i - 1].value;
    }
    std::vector<float> slopes(points.size());
    slopes[last] = rows[last].value / rows[last].diagonal;
    for (size_t i = last; i-- > 0;) slopes[i] = (rows[i].value - rows[i].after * slopes[i + 1]) / rows[i].diagonal;
    return slopes;
}

float CubicAt(float x, CVector2 from, CVector2 to, float slopeFrom, float slopeTo) {
    const float g = 1 / (to.x - from.x);
    const float chord = (to.y - from.y) * g;
    const float cubic = g * g * (slopeFrom + slopeTo - 2 * chord);
    const float square = g * (3 * chord - 2 * slopeFrom - slopeTo);
    const float d = x - from.x;
    return from.y + d * (slopeFrom + d * (square + d * cubic));
}

}  // namespace

void CDeformCurve::Reset() {
    dirty = true;
    points = {{0, 0}, {0.25f, 0}, {0.5f, 0}, {0.75f, 0}, {1, 0}};
    scale = 0;
    scaledTable = rawTable = {};
    CopyToLinked();
}

void CDeformCurve::Link(CDeformCurve* twin) {
    if (twin == this) return;
    linkedCurve = twin;
    CopyToLinked();
    if (twin) twin->dirty = true;
}

void CDeformCurve::CopyToLinked() const {
    if (linkedCurve) static_cast<CurveShape&>(*linkedCurve) = *this;
}

void CDeformCurve::SetWeight(float weight) {
    factor = followsWeight ? minimum + (maximum - minimum) * weight : 1;
}

void CDeformCurve::SetSample(int index, float y) {
    rawTable[index] = std::isfinite(y) ? y : 0;
    scaledTable[index] = rawTable[index] * scale;
}

void CDeformCurve::FinishSampling() {
    SetSample(kSampleCount, rawTable[kSampleCount - 1]);
}

void CDeformCurve::SampleSegments() {
    int sample = 0;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const int end = std::clamp(TruncateToInt(kSampleCount * points[i + 1].x), 0, kSampleCount);
        const float rise = points[i + 1].y - points[i].y;
        for (int k = sample; k < end; ++k) SetSample(k, points[i].y + rise * float(k - sample) / float(end - sample));
        sample = end;
    }
    FinishSampling();
}

void CDeformCurve::SampleLinear() {
    kind = Kind::Linear;
    SampleSegments();
}

void CDeformCurve::SampleSpline() {
    kind = Kind::Spline;
    if (points.size() < kFewestSplinePoints || !AscendsStrictly(points)) return SampleSegments();

    const std::vector<float> slopes = NotAKnotSlopes(points);
    const float step = (points.back().x - points.front().x) / kSampleCount;
    size_t segment = 0;
    for (int k = 0; k < kSampleCount; ++k) {
        const float x = points.front().x + float(k) * step;
        while (segment + 2 < points.size() && x >= points[segment + 1].x) ++segment;
        SetSample(k, CubicAt(x, points[segment], points[segment + 1], slopes[segment], slopes[segment + 1]));
    }
    FinishSampling();
}

bool CDeformCurve::SampleIfDirty() {
    if (!dirty) return false;
    kind == Kind::Spline ? SampleSpline() : SampleLinear();
    dirty = false;
    return true;
}

void CDeformCurve::WriteSection(CDPFile& file, std::string_view name) const {
    file.AddSection(name);
    file.WriteLine("   Michu", followsWeight ? "ON" : "OFF", minimum, maximum);
    file.WriteLine(kind == Kind::Spline ? "   Spline" : "   Linear");
    file.WriteLine("   scale", scale);
    for (const CVector2& point : points) file.WriteLine(point.x, point.y);
}

void CDeformCurve::ReadSection(CDPFile& file, std::string_view name) {
    if (!file.FindSection(name)) return;
    dirty = true;
    kind = Kind::Spline;

    bool hasScale = false;
    for (; !file.EndOfSection() && !hasScale; file.NextLine()) {
        const std::string key = file.ReadString();
        if (host::EqualIgnoringCase(key, "Michu")) {
            followsWeight = host::EqualIgnoringCase(file.ReadString(), "ON");
            minimum = file.ReadFloat();
            maximum = file.ReadFloat();
        } else if (host::EqualIgnoringCase(key, "Linear")) {
            kind = Kind::Linear;
        } else if (host::EqualIgnoringCase(key, "scale")) {
            scale = file.ReadFloat();
            hasScale = true;
        }
    }
    if (hasScale) points.clear();
    for (; !file.EndOfSection() && points.size() < kMostPoints; file.NextLine()) {
        points.push_back({file.ReadFloat(), file.ReadFloat()});
    }
    CopyToLinked();
}

}  // namespace kelidra
