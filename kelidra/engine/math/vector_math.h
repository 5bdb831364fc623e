// Vectors, quaternions and transforms, all in single precision. Matrices act on column vectors, so the product a·b
// applies b first. Operations named From... and Set... change the object that they are called on.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "kelidra/engine/math/angle_tables.h"

namespace kelidra {

struct CVector2 {
    float x = 0, y = 0;

    bool Equals(const CVector2& p) const { return (x - p.x) * (x - p.x) + (y - p.y) * (y - p.y) <= 1.0000001e-6f; }
    bool Differs(const CVector2& p) const { return !Equals(p); }
};

// A point or a direction.
struct CVector {
    float x = 0, y = 0, z = 0;

    float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
    float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
    bool operator==(const CVector&) const = default;

    float Length() const { return std::sqrt(Dot(*this)); }
    float Distance(const CVector& p) const { return Minus(p).Length(); }
    float Dot(const CVector& v) const { return x * v.x + y * v.y + z * v.z; }
    bool IsWithin(const CVector& p, float distance) const { return Distance(p) <= distance; }
    bool IsBeyond(const CVector& p, float distance) const { return Distance(p) >= distance; }
    bool Equals(const CVector& p) const { return IsWithin(p, 1e-6f); }
    bool Differs(const CVector& p) const { return !Equals(p); }

    [[nodiscard]] CVector Cross(const CVector& v) const {
        return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
    }
    [[nodiscard]] CVector Negated() const { return {-x, -y, -z}; }
    [[nodiscard]] CVector Scaled(float s) const { return {x * s, y * s, z * s}; }
    [[nodiscard]] CVector Divided(float s) const { return {x / s, y / s, z / s}; }
    [[nodiscard]] CVector Plus(const CVector& v) const { return {x + v.x, y + v.y, z + v.z}; }
    [[nodiscard]] CVector Minus(const CVector& v) const { return {x - v.x, y - v.y, z - v.z}; }
    [[nodiscard]] CVector To(const CVector& p) const { return p.Minus(*this); }
    // The zero vector stays as it is.
    [[nodiscard]] CVector Normalized() const {
        const float length = Length();
        return length == 0 ? *this : Scaled(1 / length);
    }

    void Add(const CVector& v) { *this = Plus(v); }
    void Sub(const CVector& v) { *this = Minus(v); }
    void Scale(float s) { *this = Scaled(s); }
    void Divide(float s) { *this = Divided(s); }
    void Negate() { *this = Negated(); }
    void Normalize() { *this = Normalized(); }
    void Min(const CVector& v) { SetMin(*this, v); }
    void Max(const CVector& v) { SetMax(*this, v); }

    void SetCross(const CVector& a, const CVector& b) { *this = a.Cross(b); }
    void SetNegated(const CVector& v) { *this = v.Negated(); }
    void SetScaled(const CVector& v, float s) { *this = v.Scaled(s); }
    void SetSum(const CVector& a, const CVector& b) { *this = a.Plus(b); }
    void SetDifference(const CVector& a, const CVector& b) { *this = a.Minus(b); }
    void SetNormalized(const CVector& v) { *this = v.Normalized(); }
    void SetMin(const CVector& a, const CVector& b) {
        *this = {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
    }
    void SetMax(const CVector& a, const CVector& b) {
        *this = {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
    }
};

constexpr CVector VectorX{1, 0, 0}, VectorY{0, 1, 0}, VectorZ{0, 0, 1}, VectorZero{};

// Four floats: a matrix row, a colour, a sphere (centre and radius), the coefficients of a quadratic.
struct CVector4 {
    std::array<float, 4> elements{};

    float& operator[](int index) { return elements[index]; }
    constexpr float operator[](int index) const { return elements[index]; }
    bool operator==(const CVector4&) const = default;
    CVector Xyz() const { return {elements[0], elements[1], elements[2]}; }

    // Replaces a, b, c by the roots. Their number is returned and also left, as an integer, in element 3.
    int SolveQuadratic();
    // What moves this sphere out of the other, and their squared distance; that is 0 when they are apart.
    CVector4 SpherePush(const CVector4& other) const;
    CVector4 CirclePush(const CVector4& other) const;  // seen from above

    void AddClamped255(const CVector4& colour);
    void AddClamped1(const CVector4& colour);
    void SubClamped0(const CVector4& colour);
};

struct CQuaternion {
    float x = 0, y = 0, z = 0, w = 1;

    bool operator==(const CQuaternion&) const = default;
    [[nodiscard]] CQuaternion Times(const CQuaternion& q) const;
    [[nodiscard]] CQuaternion Conjugate() const { return {-x, -y, -z, w}; }
    float Dot(const CQuaternion& q) const { return x * q.x + y * q.y + z * q.z + w * q.w; }
    void Multiply(const CQuaternion& q) { *this = Times(q); }

    void FromAxisAngle(const CVector& axis, float radians);
    void FromAxisAngleTable(const CVector& axis, CAngle angle);
    void FromTwoVectors(const CVector& from, const CVector& to);  // of unit length
    // `spin` adds half turns to the way. The result is not normalised.
    void Slerp(const CQuaternion& q0, const CQuaternion& q1, float t, int spin = 0);

    void ToAxisAngle(CVector& axis, float& radians) const;
    // The two points of a drag on a ball that would give this rotation.
    void ToArcPoints(CVector& from, CVector& to) const;
};

struct CAxisAngle {
    CVector axis = VectorX;
    float angle = 0;  // radians, 0 to pi

    void FromQuaternion(const CQuaternion& q);
};

// m[row][column]; column 3 is the translation.
struct CMatrix {
    static constexpr int kTranslation = 3;

    std::array<CVector4, 3> rows{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}};

    CVector4& operator[](int row) { return rows[row]; }
    const CVector4& operator[](int row) const { return rows[row]; }
    bool operator==(const CMatrix&) const = default;

    CVector GetColumn(int n) const { return {rows[0][n], rows[1][n], rows[2][n]}; }
    void SetColumn(int n, const CVector& v) { rows[0][n] = v.x, rows[1][n] = v.y, rows[2][n] = v.z; }
    CVector Translation() const { return GetColumn(kTranslation); }
    void SetTranslation(const CVector& v) { SetColumn(kTranslation, v); }

    CVector Rotate(const CVector& v) const {
        return {rows[0].Xyz().Dot(v), rows[1].Xyz().Dot(v), rows[2].Xyz().Dot(v)};
    }
    CVector RotateInverse(const CVector& v) const {
        return {GetColumn(0).Dot(v), GetColumn(1).Dot(v), GetColumn(2).Dot(v)};
    }
    CVector Transform(const CVector& p) const { return Rotate(p).Plus(Translation()); }
    CVector InverseTransform(const CVector& p) const { return RotateInverse(p.Minus(Translation())); }

    // Any operand may be this matrix itself.
    void SetIdentity() { *this = {}; }
    void Multiply(const CMatrix& a, const CMatrix& b);
    void ScaleRowsFrom(const CVector& factors, const CMatrix& m);
    void ScaleRows(const CVector& factors) { ScaleRowsFrom(factors, *this); }
    void SetInverseOf(const CMatrix& rigid);  // knows nothing of scale
    void Invert() { SetInverseOf(*this); }

    // These leave the translation alone.
    void CopyRotation(const CMatrix& m);
    void MultiplyRotation(const CMatrix& a, const CMatrix& b);
    void ScaleRotationRowsFrom(const CVector& factors, const CMatrix& m);
    void ScaleRotationRows(const CVector& factors) { ScaleRotationRowsFrom(factors, *this); }
    void FromQuaternion(const CQuaternion& q);   // of any length
    void FromEulerAngles(int a, int b, int c);   // Ry(b)·Rx(a)·Rz(-c), in 4096ths of a turn
    void FromAngles(float x, float y, float z);  // the same from radians
    void FromAxisAngleTable(const CVector& axis, CAngle angle);
    void FromDirection(const CVector& direction);  // turns it onto +z
    // Except that equal vectors give the whole identity.
    void FromTwoVectors(const CVector& from, const CVector& to);

    float Determinant() const;
    // Finds the x that the rotation part maps to the translation; false if there is no single one.
    bool Solve(CVector& x) const;
};

constexpr CMatrix IdentityMatrix;

}  // namespace kelidra
