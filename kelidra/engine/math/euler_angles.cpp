#include "kelidra/engine/math/euler_angles.h"

#include <limits>
#include <utility>

namespace kelidra {
namespace {

constexpr float kGimbalLimit = 16 * std::numeric_limits<float>::epsilon();

struct Order {
    bool rotating, repeated, odd;
    int i, j, k;

    explicit Order(int code)
        : rotating(code & 1),
          repeated(code & 2),
          odd(code & 4),
          i((code >> 3 & 3) % 3),
          j((i + 1 + odd) % 3),
          k((i + 2 - odd) % 3) {}
};

struct Terms {
    float ci, si, cj, sj, ch, sh, cc = ci * ch, cs = ci * sh, sc = si * ch, ss = si * sh;
};

Terms TermsOf(const CEulerAngles& e) {
    return {CAngle::Cos(e.first),  CAngle::Sin(e.first), CAngle::Cos(e.second),
            CAngle::Sin(e.second), CAngle::Cos(e.third), CAngle::Sin(e.third)};
}

CAngle ArcTan(float y, float x) {
    return CAngle::FromRadians(std::atan2(y, x));
}

}  // namespace

void CEulerAngles::FromMatrix(const CMatrix& m) {
    const auto [rotating, repeated, odd, i, j, k] = Order(order);
    const float spread = repeated ? std::hypot(m[i][j], m[i][k]) : std::hypot(m[i][i], m[j][i]);
    second = repeated ? ArcTan(spread, m[i][i]) : ArcTan(-m[k][i], spread);
    if (spread > kGimbalLimit) {
        first = repeated ? ArcTan(m[i][j], m[i][k]) : ArcTan(m[k][j], m[k][k]);
        third = repeated ? ArcTan(m[j][i], -m[k][i]) : ArcTan(m[j][i], m[i][i]);
    } else {
        first = ArcTan(-m[j][k], m[j][j]);
        third = AngleZero;
    }
    if (odd) Negate();
    if (rotating) std::swap(first, third);
}

void CEulerAngles::FromQuaternion(const CQuaternion& q) {
    CMatrix m;
    m.FromQuaternion(q);
    FromMatrix(m);
}

CQuaternion CEulerAngles::ToQuaternion() const {
    const auto [rotating, repeated, odd, i, j, k] = Order(order);
    CEulerAngles half = *this;
    if (rotating) std::swap(half.first, half.third);
    if (odd) half.second = half.second.Negated();
    for (CAngle* angle : {&half.first, &half.second, &half.third}) angle->DivideBy(2);

    const auto [ci, si, cj, sj, ch, sh, cc, cs, sc, ss] = TermsOf(half);
    CVector v;
    v[i] = repeated ? cj * (cs + sc) : cj * sc - sj * cs;
    v[j] = repeated ? sj * (cc + ss) : cj * ss + sj * cc;
    v[k] = repeated ? sj * (cs - sc) : cj * cs - sj * sc;
    if (odd) v[j] = -v[j];
    return {v.x, v.y, v.z, repeated ? cj * (cc - ss) : cj * cc + sj * ss};
}

void EulerToMatrix(CMatrix& m, const CEulerAngles& euler) {
    const auto [rotating, repeated, odd, i, j, k] = Order(euler.order);
    CEulerAngles angles = euler;
    if (rotating) std::swap(angles.first, angles.third);
    if (odd) angles.Negate();

    const auto [ci, si, cj, sj, ch, sh, cc, cs, sc, ss] = TermsOf(angles);
    if (repeated) {
        m[i][i] = cj, m[i][j] = sj * si, m[i][k] = sj * ci;
        m[j][i] = sj * sh, m[j][j] = -cj * ss + cc, m[j][k] = -cj * cs - sc;
        m[k][i] = -sj * ch, m[k][j] = cj * sc + cs, m[k][k] = cj * cc - ss;
    } else {
        m[i][i] = cj * ch, m[i][j] = sj * sc - cs, m[i][k] = sj * cc + ss;
        m[j][i] = cj * sh, m[j][j] = sj * ss + cc, m[j][k] = sj * cs - sc;
        m[k][i] = -sj, m[k][j] = cj * si, m[k][k] = cj * ci;
    }
}

}  // namespace kelidra
