// Points and directions in double precision, and the smooth curves from which the body's outlines are made.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "tavex/base/math_types.h"

using Vec = Vector3d;

inline Vec operator/(const Vec& a, double divisor) {
    return a * (1 / divisor);
}
inline Vec Times(const Vec& a, const Vec& b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}
inline Vec Over(const Vec& a, const Vec& b) {
    return {a.x / b.x, a.y / b.y, a.z / b.z};
}
inline Vec Mirrored(const Vec& a) {
    return {-a.x, a.y, a.z};
}

template <typename T>
T Mix(const T& a, const T& b, double t) {
    return a * (1 - t) + b * t;
}
// 0 below a, 1 above b, smooth between them.
inline double Smooth(double a, double b, double x) {
    const double t = std::clamp((x - a) / (b - a), 0.0, 1.0);
    return t * t * (3 - 2 * t);
}
inline double Radians(double degrees) {
    return degrees * std::numbers::pi / 180;
}
inline double Degrees(double radians) {
    return radians * 180 / std::numbers::pi;
}

// A rotation about x, then y, then z.
struct Turn {
    std::array<Vec, 3> rows = {Vec{1, 0, 0}, Vec{0, 1, 0}, Vec{0, 0, 1}};

    Turn() = default;
    explicit Turn(const Vec& degrees);
    Vec Apply(const Vec& v) const { return {Dot(rows[0], v), Dot(rows[1], v), Dot(rows[2], v)}; }
    Vec Undo(const Vec& v) const { return rows[0] * v.x + rows[1] * v.y + rows[2] * v.z; }
};

inline Turn::Turn(const Vec& degrees) {
    const double sx = std::sin(Radians(degrees.x)), cx = std::cos(Radians(degrees.x));
    const double sy = std::sin(Radians(degrees.y)), cy = std::cos(Radians(degrees.y));
    const double sz = std::sin(Radians(degrees.z)), cz = std::cos(Radians(degrees.z));
    rows = {Vec{cz * cy, cz * sy * sx - sz * cx, cz * sy * cx + sz * sx},
            Vec{sz * cy, sz * sy * sx + cz * cx, sz * sy * cx - cz * sx}, Vec{-sy, cy * sx, cy * cx}};
}

// A natural cubic spline through points with rising x; straight on at both ends.
class Curve {
  public:
    Curve() = default;
    Curve(std::vector<double> xs, std::vector<double> ys);
    static Curve FromPairs(const std::vector<double>& pairs);

    double operator()(double x) const;
    bool Empty() const { return x_.empty(); }
    double First() const { return x_.front(); }
    double Last() const { return x_.back(); }

  private:
    std::vector<double> x_, y_, second_;
};

inline Curve::Curve(std::vector<double> xs, std::vector<double> ys)
    : x_(std::move(xs)), y_(std::move(ys)), second_(x_.size(), 0.0) {
    const int n = int(x_.size());
    std::vector<double> u(x_.size(), 0.0);
    for (int i = 1; i < n - 1; ++i) {
        const double part = (x_[i] - x_[i - 1]) / (x_[i + 1] - x_[i - 1]), p = part * second_[i - 1] + 2;
        const double bend = (y_[i + 1] - y_[i]) / (x_[i + 1] - x_[i]) - (y_[i] - y_[i - 1]) / (x_[i] - x_[i - 1]);
        second_[i] = (part - 1) / p;
        u[i] = (6 * bend / (x_[i + 1] - x_[i - 1]) - part * u[i - 1]) / p;
    }
    for (int i = n - 2; i > 0; --i) second_[i] = second_[i] * second_[i + 1] + u[i];
}

inline Curve Curve::FromPairs(const std::vector<double>& pairs) {
    std::vector<double> xs, ys;
    for (size_t i = 0; i + 1 < pairs.size(); i += 2) {
        xs.push_back(pairs[i]);
        ys.push_back(pairs[i + 1]);
    }
    return Curve(std::move(xs), std::move(ys));
}

inline double Curve::operator()(double x) const {
    if (x_.size() < 2) return y_.empty() ? 0 : y_[0];
    const size_t above = std::clamp<size_t>(std::upper_bound(x_.begin(), x_.end(), x) - x_.begin(), 1, x_.size() - 1);
    const double h = x_[above] - x_[above - 1];
    if (x < x_.front() || x > x_.back()) {
        const bool low = x < x_.front();
        const double slope =
            (y_[above] - y_[above - 1]) / h + (low ? -h / 6 * second_[above] : h / 6 * second_[above - 1]);
        return low ? y_.front() + slope * (x - x_.front()) : y_.back() + slope * (x - x_.back());
    }
    const double a = (x_[above] - x) / h, b = 1 - a;
    return a * y_[above - 1] + b * y_[above] +
           ((a * a * a - a) * second_[above - 1] + (b * b * b - b) * second_[above]) * h * h / 6;
}
