#include "tavex/base/curves/spline_curves.h"

#include <algorithm>
#include <cmath>

// ---- B-spline ------------------------------------------------------------------------------------------------------

namespace {

// The slope between a point of the run and its neighbour outside.
double Slope(const CBSplineCurve::Point& a, const CBSplineCurve::Point& b) {
    const double distance = double(b.param) - a.param;
    return distance != 0 ? (double(b.value) - a.value) / distance : 0;
}

// The run passes through its inner points: three controls share each of them. Solves for all controls but the outer
// two; the outermost of these are given.
void SolveControls(std::span<const CBSplineCurve::Point> points, const std::vector<double>& knots,
                   std::vector<double>& controls) {
    const size_t count = points.size();
    std::vector<double> upper(count + 2);
    for (size_t j = 1; j + 1 < count; ++j) {
        const double* t = &knots[j + 3];
        const double before = (t[1] - t[0]) * (t[1] - t[0]) / ((t[1] - t[-1]) * (t[1] - t[-2]));
        const double after = (t[0] - t[-1]) * (t[0] - t[-1]) / ((t[1] - t[-1]) * (t[2] - t[-1]));
        const double pivot = 1 - before - after - before * upper[j];
        upper[j + 1] = after / pivot;
        controls[j + 1] = (points[j].value - before * controls[j]) / pivot;
    }
    for (size_t j = count - 1; j >= 2; --j) controls[j] -= upper[j] * controls[j + 1];
}

}  // namespace

CBSplineCurve::CBSplineCurve(std::span<const Point> points, std::optional<Point> before, std::optional<Point> after)
    : start(points.front().param), end(points.back().param), isLine(points.size() == 2 && !before && !after) {
    const size_t count = points.size();
    const Point &first = points[0], &second = points[1], &beforeLast = points[count - 2], &last = points[count - 1];

    knots.assign(4, 0.0);
    for (size_t i = 1; i + 1 < count; ++i) knots.push_back((double(points[i].param) - start) / (double(end) - start));
    knots.insert(knots.end(), 4, 1.0);

    // Without a neighbour a longer run leaves and arrives in the direction of its own outer points.
    const double startSlope = before ? Slope(*before, first) : count > 2 ? Slope(first, second) : 0;
    const double endSlope = after ? Slope(last, *after) : count > 2 ? Slope(beforeLast, last) : 0;
    controls.resize(count + 2);
    controls[0] = first.value;
    controls[1] = first.value + startSlope * (double(second.param) - first.param) * 0.25;
    controls[count] = last.value - endSlope * (double(last.param) - beforeLast.param) * 0.25;
    controls[count + 1] = last.value;
    SolveControls(points, knots, controls);
}

float CBSplineCurve::Evaluate(float u) const {
    if (!(u >= 0 && u <= 1)) return 0;
    if (isLine) return static_cast<float>(controls[0] + u * (controls[3] - controls[0]));

    // De Boor: blends the four controls of the span that holds u.
    const size_t span = std::lower_bound(knots.begin() + 4, knots.end() - 4, u) - knots.begin() - 1;
    double blend[4];
    std::copy_n(&controls[span - 3], 4, blend);
    for (int step = 1; step <= 3; ++step) {
        for (int i = 3; i >= step; --i) {
            const double lower = knots[span - 3 + i], upper = knots[span + 1 + i - step];
            const double alpha = upper > lower ? (u - lower) / (upper - lower) : 1;
            blend[i] = (1 - alpha) * blend[i - 1] + alpha * blend[i];
        }
    }
    return static_cast<float>(blend[3]);
}

// ---- Spline under tension ------------------------------------------------------------------------------------------

namespace {

// sinh(a) / sinh(b) for b > 0, also where both would be infinite.
double SinhRatio(double a, double b) {
    return std::exp(std::abs(a) - b) * std::copysign(std::expm1(-2 * std::abs(a)) / std::expm1(-2 * b), a);
}

// What a coefficient adds to the slope at its own key and at the other end of an interval of that length. d is the
// length times the tension; below the limit the exact forms lose their digits.
struct EndSlopes {
    double own, other;
};
EndSlopes SlopesOfCoefficient(double length, double d) {
    if (d < 1e-3) return {d * d / 3 / length, d * d / 6 / length};
    return {(d / std::tanh(d) - 1) / length, (1 - 2 * d * std::exp(-d) / -std::expm1(-2 * d)) / length};
}

// The slope at the first of three points, by the parabola through them.
double ParabolaSlope(double x0, double y0, double x1, double y1, double x2, double y2) {
    const double first = (y1 - y0) / (x1 - x0), second = (y2 - y1) / (x2 - x1);
    return first - (second - first) / (x2 - x0) * (x1 - x0);
}

}  // namespace

CTensionSpline::CTensionSpline(float x0, float y0, float x1, float y1, float tolerance) {
    AddKey(x0, y0);
    AddKey(x1, y1);
    SetTolerance(tolerance);
}

void CTensionSpline::Reset() {
    keys.clear();
    tension = 1;
    currentKey = 0;
}

int32_t CTensionSpline::AddKey(float x, float y, bool solve) {
    float nearX = x, nearY = y;
    if (const int32_t near = KeyNear(nearX, nearY, true); near && tolerance > 0) return currentKey = near;

    auto place = std::lower_bound(keys.begin(), keys.end(), x, [](const Key& key, float at) { return key.x < at; });
    if (place != keys.end() && place->x == x) {
        place->y = y;
    } else {
        place = keys.insert(place, Key{x, y});
    }
    currentKey = static_cast<int32_t>(place - keys.begin()) + 1;
    if (solve) Solve();
    return currentKey;
}

void CTensionSpline::DeleteKey(int32_t position) {
    if (position < 1 || position > KeyCount()) return;
    keys.erase(keys.begin() + position - 1);
    if (currentKey > position || (currentKey == position && position > 2)) --currentKey;
    currentKey = std::min(currentKey, KeyCount());
    Solve();
}

int32_t CTensionSpline::MoveKey(int32_t position, float x, float y) {
    if (position < 1 || position > KeyCount()) return 0;
    currentKey = position;
    const bool isBehindPrevious = position == 1 || x > keys[position - 2].x;
    const bool isBeforeNext = position == KeyCount() || x < keys[position].x;
    if (isBehindPrevious && isBeforeNext) {
        keys[position - 1] = {x, y};
        Solve();
        return position;
    }
    for (int32_t other = 1; other <= KeyCount(); ++other) {
        if (other != position && std::abs(keys[other - 1].x - x) <= tolerance) return other;
    }
    DeleteKey(position);
    return AddKey(x, y);
}

bool CTensionSpline::GetKey(int32_t position, float& x, float& y) const {
    const bool exists = position >= 1 && position <= KeyCount();
    x = exists ? keys[position - 1].x : -1;
    y = exists ? keys[position - 1].y : -1;
    return exists;
}

int32_t CTensionSpline::KeyNear(float& x, float& y, bool xOnly) const {
    for (const Key& key : keys) {
        if (std::abs(key.x - x) > tolerance || (!xOnly && std::abs(key.y - y) > tolerance)) continue;
        x = key.x;
        y = key.y;
        return static_cast<int32_t>(&key - keys.data()) + 1;
    }
    return 0;
}

bool CTensionSpline::Snap(float& x, float& y) const {
    for (const float at : {x, x - tolerance, x + tolerance}) {
        const float onCurve = Evaluate(at);
        if (std::abs(onCurve - y) > tolerance) continue;
        x = at;
        y = onCurve;
        return true;
    }
    return false;
}

// The slopes of neighbouring intervals have to agree at each key: one equation a key, each with its two neighbours.
void CTensionSpline::SolveFor(double wantedTension) const {
    solvedTension = wantedTension;
    const size_t count = keys.size();
    coefficients.assign(count, 0);
    if (count < 3) return;

    const Key &a = keys[0], &b = keys[1], &c = keys[2], &l = keys[count - 3], &m = keys[count - 2], &n = keys.back();
    const double startSlope = ParabolaSlope(a.x, a.y, b.x, b.y, c.x, c.y);
    const double endSlope = ParabolaSlope(n.x, n.y, m.x, m.y, l.x, l.y);
    const double tensionPerUnit = TensionPerUnit();

    std::vector<double> upper(count);
    double slopeBefore = startSlope;
    EndSlopes before = {0, 0};
    for (size_t i = 0; i < count; ++i) {
        double slopeAfter = endSlope;
        EndSlopes after = {0, 0};
        if (i + 1 < count) {
            const double length = double(keys[i + 1].x) - keys[i].x;
            slopeAfter = (double(keys[i + 1].y) - keys[i].y) / length;
            after = SlopesOfCoefficient(length, tensionPerUnit * length);
        }
        const double previous = i > 0 ? coefficients[i - 1] : 0, previousUpper = i > 0 ? upper[i - 1] : 0;
        const double pivot = before.own + after.own - before.other * previousUpper;
        coefficients[i] = (slopeAfter - slopeBefore - before.other * previous) / pivot;
        upper[i] = after.other / pivot;
        slopeBefore = slopeAfter;
        before = after;
    }
    for (size_t i = count - 1; i-- > 0;) coefficients[i] -= upper[i] * coefficients[i + 1];
}

// The tension means the same for curves of any length.
double CTensionSpline::TensionPerUnit() const {
    return solvedTension * (keys.size() - 1) / (double(keys.back().x) - keys.front().x);
}

float CTensionSpline::EvaluateWithTension(double x, float atTension) const {
    if (keys.size() < 2) return keys.empty() ? 0 : keys[0].y;
    const double wanted = std::max(atTension, 0.001f);
    if (solvedTension != wanted) SolveFor(wanted);

    const auto next =
        std::upper_bound(keys.begin() + 1, keys.end() - 1, x, [](double at, const Key& key) { return at < key.x; });
    const Key &a = next[-1], &b = *next;
    const double coefficientA = coefficients[next - keys.begin() - 1], coefficientB = coefficients[next - keys.begin()];
    const double fromA = x - a.x, toB = b.x - x, length = double(b.x) - a.x, tensionPerUnit = TensionPerUnit();
    const double bend = coefficientB * SinhRatio(tensionPerUnit * fromA, tensionPerUnit * length) +
                        coefficientA * SinhRatio(tensionPerUnit * toB, tensionPerUnit * length);
    return static_cast<float>(bend + ((b.y - coefficientB) * fromA + (a.y - coefficientA) * toB) / length);
}
