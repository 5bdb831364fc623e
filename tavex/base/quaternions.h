// Rotations for blending over time.
#pragma once

#include "tavex/base/math_types.h"

struct Quaternion {
    float w = 1, x = 0, y = 0, z = 0;

    void SetIdentity() { *this = {}; }
    void Assign(const Quaternion& other) { *this = other; }

    // Without length it becomes the identity.
    void Normalize();

    void FromMatrix(const Matrix4& matrix);  // Of the rotation only.
    Matrix4& ToMatrix(Matrix4& out) const;   // No unit length needed.

    // From q1 to q2 the shorter way, with so many half turns more.
    void Slerp(const Quaternion& q1, const Quaternion& q2, double t, int extraHalfTurns = 0);

    // From q1 to q2, smoothly coming from q0 and going on to q3.
    void CatmullRom(const Quaternion& q0, const Quaternion& q1, const Quaternion& q2, const Quaternion& q3, double t,
                    int extraHalfTurns = 0);

    bool operator==(const Quaternion&) const = default;
};

void QuatScale(Quaternion& out, float factor, const Quaternion& q);
void QuatSubtract(Quaternion& out, const Quaternion& a, const Quaternion& b);
double QuatDot(const Quaternion& a, const Quaternion& b);
