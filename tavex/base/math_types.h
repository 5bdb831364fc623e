// Points, matrices and rotations. What is done with them stands in vectors_and_matrices.h and its neighbours.
#pragma once

#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>

// A point or a direction. What works on numbers works on vectors of them.
template <typename Number>
struct VectorOf {
    Number x = 0, y = 0, z = 0;

    // By axis number: 0 = x, 1 = y, 2 = z.
    Number& operator[](size_t axis) { return axis == 0 ? x : axis == 1 ? y : z; }
    Number operator[](size_t axis) const { return axis == 0 ? x : axis == 1 ? y : z; }

    VectorOf& operator+=(const VectorOf& v) { return *this = {x + v.x, y + v.y, z + v.z}; }
    VectorOf& operator-=(const VectorOf& v) { return *this = {x - v.x, y - v.y, z - v.z}; }
    VectorOf& operator*=(Number factor) { return *this = {x * factor, y * factor, z * factor}; }
    bool operator==(const VectorOf&) const = default;

    friend VectorOf operator+(VectorOf a, const VectorOf& b) { return a += b; }
    friend VectorOf operator-(VectorOf a, const VectorOf& b) { return a -= b; }
    friend VectorOf operator-(const VectorOf& v) { return {-v.x, -v.y, -v.z}; }
    friend VectorOf operator*(VectorOf v, Number factor) { return v *= factor; }
    friend VectorOf operator*(Number factor, VectorOf v) { return v *= factor; }
};

// Numbers in braces are a Vector3.
template <typename Number = float>
Number Dot(const VectorOf<Number>& a, const VectorOf<Number>& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
template <typename Number = float>
VectorOf<Number> Cross(const VectorOf<Number>& a, const VectorOf<Number>& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
template <typename Number = float>
Number Length(const VectorOf<Number>& v) {
    return std::sqrt(Dot(v, v));
}

// A vector without length stays as it is.
template <typename Number = float>
VectorOf<Number> Normalized(const VectorOf<Number>& v) {
    const Number length = Length(v);
    return length > 0 ? v * (1 / length) : v;
}

using Vector3 = VectorOf<float>;
using Vector3d = VectorOf<double>;
static_assert(sizeof(Vector3) == 12, "arrays of them are arrays of floats");

inline Vector3d ToDouble(const Vector3& v) {
    return {v.x, v.y, v.z};
}
inline Vector3 ToFloat(const Vector3d& v) {
    return {static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z)};
}

// Element 4 * row + column. Points are row vectors on the left: the translation is m[12] to m[14], and a * b first
// does a, then b. An affine matrix has 0, 0, 0, 1 in its last column.
struct Matrix4 {
    float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    float& operator[](size_t element) { return m[element]; }
    float operator[](size_t element) const { return m[element]; }

    Vector3 Translation() const { return {m[12], m[13], m[14]}; }
    bool operator==(const Matrix4&) const = default;
};
static_assert(sizeof(Matrix4) == 64);

// The axes (0 = x, 1 = y, 2 = z) in the order in which a point is turned about them.
using AxisOrder = std::array<int32_t, 3>;

constexpr double kPi = 3.14159265358979323846;
constexpr double DegreesToRadians(double degrees) {
    return degrees * (kPi / 180);
}
constexpr double RadiansToDegrees(double radians) {
    return radians * (180 / kPi);
}
