// Points, matrices and rotations. What is done with them stands in vectors_and_matrices.h and its neighbours.
#pragma once

#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>

// A point or a direction.
struct Vector3 {
    float x = 0, y = 0, z = 0;

    // By axis number: 0 = x, 1 = y, 2 = z.
    float& operator[](size_t axis) { return (&x)[axis]; }
    float operator[](size_t axis) const { return (&x)[axis]; }

    Vector3& operator+=(const Vector3& v) { return *this = {x + v.x, y + v.y, z + v.z}; }
    Vector3& operator-=(const Vector3& v) { return *this = {x - v.x, y - v.y, z - v.z}; }
    Vector3& operator*=(float factor) { return *this = {x * factor, y * factor, z * factor}; }
    bool operator==(const Vector3&) const = default;
};
static_assert(sizeof(Vector3) == 12, "arrays of them are arrays of floats");

inline Vector3 operator+(Vector3 a, const Vector3& b) {
    return a += b;
}
inline Vector3 operator-(Vector3 a, const Vector3& b) {
    return a -= b;
}
inline Vector3 operator-(const Vector3& v) {
    return {-v.x, -v.y, -v.z};
}
inline Vector3 operator*(Vector3 v, float factor) {
    return v *= factor;
}
inline Vector3 operator*(float factor, Vector3 v) {
    return v *= factor;
}

inline float Dot(const Vector3& a, const Vector3& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline Vector3 Cross(const Vector3& a, const Vector3& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float Length(const Vector3& v) {
    return std::sqrt(Dot(v, v));
}

// A vector without length stays as it is.
inline Vector3 Normalized(const Vector3& v) {
    const float length = Length(v);
    return length > 0 ? v * (1 / length) : v;
}

struct Vector3d {
    double x = 0, y = 0, z = 0;

    bool operator==(const Vector3d&) const = default;
};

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
