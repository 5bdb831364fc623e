#include "tavex/base/quaternions.h"

#include <cmath>

constexpr double kNearlyParallel = 1e-6;

void QuatScale(Quaternion& out, float factor, const Quaternion& q) {
    out = {factor * q.w, factor * q.x, factor * q.y, factor * q.z};
}

void QuatSubtract(Quaternion& out, const Quaternion& a, const Quaternion& b) {
    out = {a.w - b.w, a.x - b.x, a.y - b.y, a.z - b.z};
}

double QuatDot(const Quaternion& a, const Quaternion& b) {
    return double(a.w) * b.w + double(a.x) * b.x + double(a.y) * b.y + double(a.z) * b.z;
}

void Quaternion::Normalize() {
    const double length = std::sqrt(QuatDot(*this, *this));
    if (length > kNearlyParallel) {
        QuatScale(*this, static_cast<float>(1 / length), *this);
    } else {
        SetIdentity();
    }
}

void Quaternion::FromMatrix(const Matrix4& matrix) {
    const auto m = [&](int row, int column) -> double { return matrix[4 * row + column]; };
    const double trace = m(0, 0) + m(1, 1) + m(2, 2);
    if (trace > 0) {
        const double s = std::sqrt(trace + 1), k = 0.5 / s;
        *this = {float(s / 2), float((m(1, 2) - m(2, 1)) * k), float((m(2, 0) - m(0, 2)) * k),
                 float((m(0, 1) - m(1, 0)) * k)};
        return;
    }

    // A large turn: start from the axis that is nearest to its own.
    int i = m(1, 1) > m(0, 0) ? 1 : 0;
    if (m(2, 2) > m(i, i)) i = 2;
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    const double s = std::sqrt(m(i, i) - m(j, j) - m(k, k) + 1), factor = 0.5 / s;
    float* const axis = &x;
    w = static_cast<float>((m(j, k) - m(k, j)) * factor);
    axis[i] = static_cast<float>(s / 2);
    axis[j] = static_cast<float>((m(i, j) + m(j, i)) * factor);
    axis[k] = static_cast<float>((m(i, k) + m(k, i)) * factor);
}

Matrix4& Quaternion::ToMatrix(Matrix4& out) const {
    const double a = w, b = x, c = y, d = z, squares = a * a + b * b + c * c + d * d;
    const double e = squares > 0 ? 2 / squares : 0;
    return out = {.m = {float(1 - e * (c * c + d * d)), float(e * (b * c + a * d)), float(e * (b * d - a * c)), 0,
                        float(e * (b * c - a * d)), float(1 - e * (b * b + d * d)), float(e * (c * d + a * b)), 0,
                        float(e * (b * d + a * c)), float(e * (c * d - a * b)), float(1 - e * (b * b + c * c)), 0,  //
                        0, 0, 0, 1}};
}

void Quaternion::Slerp(const Quaternion& q1, const Quaternion& q2, double t, int extraHalfTurns) {
    const double dot = QuatDot(q1, q2);
    double weight1 = 1 - t, weight2 = t;
    if (1 - std::abs(dot) >= kNearlyParallel) {
        const double angle = std::acos(std::abs(dot)), part = t * (angle + extraHalfTurns * kPi);
        weight1 = std::sin(angle - part) / std::sin(angle);
        weight2 = std::sin(part) / std::sin(angle);
    }
    if (dot < 0) weight2 = -weight2;
    const auto blend = [&](float a, float b) { return static_cast<float>(weight1 * a + weight2 * b); };
    *this = {blend(q1.w, q2.w), blend(q1.x, q2.x), blend(q1.y, q2.y), blend(q1.z, q2.z)};
}

void Quaternion::CatmullRom(const Quaternion& q0, const Quaternion& q1, const Quaternion& q2, const Quaternion& q3,
                            double t, int extraHalfTurns) {
    const auto between = [extraHalfTurns](const Quaternion& a, const Quaternion& b, double at) {
        Quaternion result;
        result.Slerp(a, b, at, extraHalfTurns);
        return result;
    };
    const Quaternion a = between(q0, q1, t + 1), b = between(q1, q2, t), c = between(q2, q3, t - 1);
    *this = between(between(a, b, (t + 1) / 2), between(b, c, t / 2), t);
}
