#include "kelidra/engine/math/vector_math.h"

#include <bit>

namespace kelidra {
namespace {

CVector4 PushApart(const CVector& offset, float radius1, float radius2) {
    const float squared = offset.Dot(offset);
    if (squared == 0 || radius1 * radius1 + radius2 * radius2 < squared) return {offset.x, offset.y, offset.z, 0};
    const CVector push = offset.Scaled((radius1 + radius2) / std::sqrt(squared) - 1);
    return {push.x, push.y, push.z, squared};
}

CQuaternion FromHalfAngle(const CVector& axis, float sine, float cosine) {
    return {axis.x * sine, axis.y * sine, axis.z * sine, cosine};
}

// Of sines and cosines of the three angles.
CMatrix YawPitchRoll(const CVector& s, const CVector& c) {
    CMatrix m;
    m[0] = {c.y * c.z - s.x * s.y * s.z, c.y * s.z + s.x * s.y * c.z, s.y * c.x, 0};
    m[1] = {-c.x * s.z, c.x * c.z, -s.x, 0};
    m[2] = {-s.x * c.y * s.z - s.y * c.z, s.x * c.y * c.z - s.y * s.z, c.x * c.y, 0};
    return m;
}

float ClampedArcCos(float cosine) {
    return std::acos(std::clamp(cosine, -1.0f, 1.0f));
}

}  // namespace

int CVector4::SolveQuadratic() {
    const auto [a, b, c] = Xyz();
    const float discriminant = b * b - 4 * a * c;
    const int32_t count = discriminant > 0 ? 2 : discriminant == 0 ? 1 : 0;
    if (count == 1) elements[0] = -b / a / 2;
    if (count == 2) {
        elements[0] = (std::sqrt(discriminant) - b) / (2 * a);
        elements[1] = (-b - std::sqrt(discriminant)) / (2 * a);
    }
    elements[3] = std::bit_cast<float>(count);
    return count;
}

CVector4 CVector4::SpherePush(const CVector4& other) const {
    return PushApart(Xyz().Minus(other.Xyz()), elements[3], other[3]);
}

CVector4 CVector4::CirclePush(const CVector4& other) const {
    return PushApart({elements[0] - other[0], 0, elements[2] - other[2]}, elements[3], other[3]);
}

void CVector4::AddClamped255(const CVector4& colour) {
    for (int i = 0; i < 4; ++i) elements[i] = std::min(elements[i] + colour[i], 255.0f);
}

void CVector4::AddClamped1(const CVector4& colour) {
    for (int i = 0; i < 4; ++i) elements[i] = std::min(elements[i] + colour[i], 1.0f);
}

void CVector4::SubClamped0(const CVector4& colour) {
    for (int i = 0; i < 4; ++i) elements[i] = std::max(elements[i] - colour[i], 0.0f);
}

CQuaternion CQuaternion::Times(const CQuaternion& q) const {
    return {w * q.x + x * q.w + y * q.z - z * q.y, w * q.y + y * q.w + z * q.x - x * q.z,
            w * q.z + z * q.w + x * q.y - y * q.x, w * q.w - x * q.x - y * q.y - z * q.z};
}

void CQuaternion::FromAxisAngle(const CVector& axis, float radians) {
    *this = FromHalfAngle(axis, std::sin(radians / 2), std::cos(radians / 2));
}

void CQuaternion::FromAxisAngleTable(const CVector& axis, CAngle angle) {
    angle.DivideBy(2);
    *this = FromHalfAngle(axis, CAngle::Sin(angle), CAngle::Cos(angle));
}

void CQuaternion::FromTwoVectors(const CVector& from, const CVector& to) {
    FromAxisAngleTable(from.Cross(to).Normalized(), CAngle::ArcCos(from.Dot(to)));
}

void CQuaternion::Slerp(const CQuaternion& q0, const CQuaternion& q1, float t, int spin) {
    const float cosine = q0.Dot(q1);
    float w0 = 1 - t, w1 = t;
    // The table gives no angle below 0.6 degrees; there the chord is as good as the arc.
    if (const CAngle between = CAngle::ArcCos(std::abs(cosine)); between != AngleZero) {
        const CAngle gone = between.Plus({spin * AngleHalfTurn.units}).Times(t);
        w0 = CAngle::Sin(between.Minus(gone)) / CAngle::Sin(between);
        w1 = CAngle::Sin(gone) / CAngle::Sin(between);
    }
    if (cosine < 0) w1 = -w1;
    *this = {w0 * q0.x + w1 * q1.x, w0 * q0.y + w1 * q1.y, w0 * q0.z + w1 * q1.z, w0 * q0.w + w1 * q1.w};
}

void CQuaternion::ToAxisAngle(CVector& axis, float& radians) const {
    const float half = ClampedArcCos(w);
    radians = 2 * half;
    axis = std::abs(w) >= 1 ? VectorX : CVector{x, y, z}.Divided(std::sin(half));
}

void CQuaternion::ToArcPoints(CVector& from, CVector& to) const {
    const float s = std::sqrt(x * x + y * y);
    from = s != 0 ? CVector{-y / s, x / s, 0} : VectorY;
    to = {w * from.x - z * from.y, w * from.y + z * from.x, x * from.y - y * from.x};
    if (w < 0) from = {-from.x, -from.y, 0};
}

void CAxisAngle::FromQuaternion(const CQuaternion& q) {
    // The angle stays within a half turn, so the axis is that of the twin with a positive w.
    const CVector direction = CVector{q.x, q.y, q.z}.Scaled(q.w < 0 ? -1 : 1);
    const float squared = direction.Dot(direction);
    *this = {};
    if (squared > 0) *this = {direction.Normalized(), ClampedArcCos((q.w * q.w - squared) / (q.w * q.w + squared))};
}

void CMatrix::Multiply(const CMatrix& a, const CMatrix& b) {
    const CVector translation = a.Transform(b.Translation());
    MultiplyRotation(a, b);
    SetTranslation(translation);
}

void CMatrix::ScaleRowsFrom(const CVector& factors, const CMatrix& m) {
    ScaleRotationRowsFrom(factors, m);
    for (int row = 0; row < 3; ++row) rows[row][kTranslation] = m[row][kTranslation] * factors[row];
}

void CMatrix::SetInverseOf(const CMatrix& rigid) {
    CMatrix inverse;
    for (int n = 0; n < 3; ++n) inverse.SetColumn(n, rigid[n].Xyz());
    inverse.SetTranslation(rigid.RotateInverse(rigid.Translation()).Negated());
    *this = inverse;
}

void CMatrix::CopyRotation(const CMatrix& m) {
    for (int n = 0; n < 3; ++n) SetColumn(n, m.GetColumn(n));
}

void CMatrix::MultiplyRotation(const CMatrix& a, const CMatrix& b) {
    CMatrix product;
    for (int n = 0; n < 3; ++n) product.SetColumn(n, a.Rotate(b.GetColumn(n)));
    CopyRotation(product);
}

void CMatrix::ScaleRotationRowsFrom(const CVector& factors, const CMatrix& m) {
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) rows[row][column] = m[row][column] * factors[row];
}

void CMatrix::FromQuaternion(const CQuaternion& q) {
    const float norm = q.Dot(q), s = norm > 0 ? 2 / norm : 0;
    const float xs = q.x * s, ys = q.y * s, zs = q.z * s;
    SetColumn(0, {1 - (q.y * ys + q.z * zs), q.x * ys + q.w * zs, q.x * zs - q.w * ys});
    SetColumn(1, {q.x * ys - q.w * zs, 1 - (q.x * xs + q.z * zs), q.y * zs + q.w * xs});
    SetColumn(2, {q.x * zs + q.w * ys, q.y * zs - q.w * xs, 1 - (q.x * xs + q.y * ys)});
}

void CMatrix::FromEulerAngles(int a, int b, int c) {
    CopyRotation(YawPitchRoll({Sin4096(a), Sin4096(b), Sin4096(c)}, {Cos4096(a), Cos4096(b), Cos4096(c)}));
}

void CMatrix::FromAngles(float x, float y, float z) {
    const CAngle a = CAngle::FromRadians(x), b = CAngle::FromRadians(y), c = CAngle::FromRadians(z);
    CopyRotation(YawPitchRoll({CAngle::Sin(a), CAngle::Sin(b), CAngle::Sin(c)},
                              {CAngle::Cos(a), CAngle::Cos(b), CAngle::Cos(c)}));
}

void CMatrix::FromAxisAngleTable(const CVector& axis, CAngle angle) {
    CQuaternion turn;
    turn.FromAxisAngleTable(axis, angle);
    FromQuaternion(turn);
}

void CMatrix::FromDirection(const CVector& direction) {
    CQuaternion turn;
    turn.FromTwoVectors(direction.Normalized(), VectorZ);
    FromQuaternion(turn);
}

void CMatrix::FromTwoVectors(const CVector& from, const CVector& to) {
    if (from.Dot(to) == 1) return SetIdentity();
    CQuaternion turn;
    turn.FromTwoVectors(from, to);
    FromQuaternion(turn);
}

float CMatrix::Determinant() const {
    const CMatrix& m = *this;
    return m[0][0] * m[1][1] * m[2][2] + m[0][1] * m[1][2] * m[2][0] + m[1][0] * m[2][1] * m[0][2] -
           (m[2][0] * m[1][1] * m[0][2] + m[2][2] * m[0][1] * m[1][0] + m[2][1] * m[1][2] * m[0][0]);
}

bool CMatrix::Solve(CVector& x) const {
    const float determinant = Determinant();
    if (determinant == 0) return false;
    for (int n = 0; n < 3; ++n) {
        CMatrix replaced = *this;
        replaced.SetColumn(n, Translation());
        x[n] = replaced.Determinant() / determinant;
    }
    return true;
}

}  // namespace kelidra
