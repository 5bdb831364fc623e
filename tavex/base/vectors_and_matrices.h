// What the program does with points and matrices. Angles are in radians unless a name or comment says degrees. Every
// output may be one of the inputs.
#pragma once

#include <cstdint>
#include <span>

#include "tavex/base/math_types.h"

// ---- Numbers and vectors ----

inline float FastSin(double angle) {
    return static_cast<float>(std::sin(angle));
}
inline float FastCos(double angle) {
    return static_cast<float>(std::cos(angle));
}

// 0 for 0.
inline double InvSqrt(double x) {
    return x > 0 ? 1 / std::sqrt(x) : 0;
}
inline float SqrtF(float x) {
    return std::sqrt(x);
}

// Where the lines ab and cd cross in the plane; false for parallel ones. Of the points only x and y count.
bool LineIntersect2D(const Vector3& a, const Vector3& b, const Vector3& c, const Vector3& d, float& x, float& y);

// Where the sight line through p0 and p1 meets the sphere that a trackball turns: the distance from p0 to the centre
// counts as 1, whatever it is.
bool RaySphereIntersect(const Vector3& p0, const Vector3& p1, const Vector3& centre, float radius, Vector3& point);

// ---- Making matrices ----

void MatrixIdentity(Matrix4& out);
void MatrixCopy(const Matrix4& source, Matrix4& out);
void MatrixScale(float sx, float sy, float sz, Matrix4& out);
void MatrixTranslation(float tx, float ty, float tz, Matrix4& out);
void MatrixTranslateBy(const Matrix4& source, float tx, float ty, float tz, Matrix4& out);

// Positive angles turn y toward z, z toward x and x toward y. The axis is 'x', 'y' or 'z', or its number 0, 1, 2;
// others change nothing.
void MatrixRotation(int axis, double angle, Matrix4& out);

// About a line through the origin in the direction of a unit vector.
void MatrixRotationAboutAxis(const Vector3& axis, double degrees, Matrix4& out);

// About the direction from p to q, through the origin.
void MatrixRotationAboutLine(const Vector3& p, const Vector3& q, double angle, Matrix4& out);

// The shortest turn from one direction to another; the identity when one of them has no length. Opposite directions
// turn about some axis across them.
void MatrixRotationBetween(const Vector3& from, const Vector3& to, Matrix4& out);

// That turn by a fraction of its angle.
void MatrixRotationTowards(const Vector3& from, const Vector3& to, Matrix4& out, double fraction);

// The turns about the three axes, one after the other.
void MatrixFromAngles(double angleX, double angleY, double angleZ, const AxisOrder& order, Matrix4& out);

// The view of a camera: points come out of MatrixTransformPoints as if seen from the eye. Without a distance it is
// parallel. False for a width of 0 or less.
bool MatrixCameraProjection(double width, double aspect, double distance, Matrix4& out);

// From -1 .. 1 to a rectangle in a window.
void MatrixViewport(double left, double right, double bottom, double top, double aspect, Matrix4& out);

// Turns what is seen as if it hung in a glass ball that is dragged from one mouse point to another.
void MatrixTrackballRotation(const Vector3& first, const Vector3& second, float width, float height, Matrix4& out,
                             const Vector3* centre = nullptr);

// ---- Using matrices ----

void MatrixMultiply(const Matrix4& a, const Matrix4& b, Matrix4& out);

// For two affine ones, and faster.
void MatrixMultiplyAffine(const Matrix4& a, const Matrix4& b, Matrix4& out);
inline Matrix4 AffineProduct(const Matrix4& a, const Matrix4& b) {
    Matrix4 out;
    MatrixMultiplyAffine(a, b, out);
    return out;
}

// False for a matrix without an inverse; out stays as it was.
bool MatrixInvert(const Matrix4& source, Matrix4& out);

// Divides by w. A point in the plane of the eye, where w is 0, is not divided.
void MatrixTransformPoints(const Vector3* source, Vector3* out, int32_t count, const Matrix4& matrix);
Vector3 MatrixTransformPoint(const Vector3& point, const Matrix4& matrix);

// Keeps w apart and does not divide.
void MatrixTransformPointsW(const Vector3* source, Vector3* out, float* w, int32_t count, const Matrix4& matrix);

// Turns and scales, without the translation.
Vector3 MatrixTransformDirection(const Vector3& direction, const Matrix4& matrix);

// How long the three unit axes become.
Vector3 MatrixGetScale(const Matrix4& matrix);

// The scale first, then turns about x, y and z by so many degrees, then the translation.
void MatrixDecompose(const Matrix4& matrix, Vector3& scale, Vector3& degrees, Vector3& translation);
