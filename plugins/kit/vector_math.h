// Transforms as files describe them: points are columns on the right of a matrix. Vectors are the program's.
#pragma once

#include "tavex/base/math_types.h"

// Element 4 * row + column; the translation is m[3], m[7] and m[11].
struct M4 {
    float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    float operator[](int element) const { return m[element]; }
};

inline Vector3 V3Cross(const Vector3& a, const Vector3& b) {
    return Cross(a, b);
}
inline float V3Length(const Vector3& v) {
    return Length(v);
}
inline Vector3 V3Normalize(const Vector3& v) {  // one without length stays as it is
    return Normalized(v);
}
Vector3 V3TransformPoint(const Vector3& point, const M4& matrix);
Vector3 V3TransformVector(const Vector3& direction, const M4& matrix);  // without the translation

inline M4 M4Identity() {
    return {};
}
inline void M4Copy(const M4& source, M4* destination) {
    *destination = source;
}
M4 M4Multiply(const M4& a, const M4& b);  // does b first
M4 M4Scale(const Vector3& factors);
M4 M4Translate(const Vector3& way);
M4 M4Quaternion(float w, float x, float y, float z);
M4 M4Rotate(int axis, float radians);  // 0 = x, 1 = y, 2 = z
M4 M4RotateAboutPoint(int axis, float radians, const Vector3& point);
M4 M4RotateAboutAxis(const Vector3& origin, const Vector3& axis, float radians);
M4 M4CameraPlacement(const Vector3& location, const Vector3& pointOfInterest, const Vector3& up);
