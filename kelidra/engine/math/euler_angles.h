// Three turns about axes that an order code names, and their conversions (after Shoemake, Graphics Gems IV).
#pragma once

#include "kelidra/engine/math/vector_math.h"

namespace kelidra {

// Order codes. Bit 0: rotating axes; 1: the first axis is also the last; 2: odd parity; 3-4: the first axis.
constexpr int kOrderStaticXyz = 0, kOrderRotatingXyz = 21;

struct CEulerAngles {
    CAngle first, second, third;
    int order = kOrderStaticXyz;

    bool operator==(const CEulerAngles&) const = default;

    // The results have the order code 0.
    CEulerAngles Negated() const { return {first.Negated(), second.Negated(), third.Negated()}; }
    CEulerAngles Plus(const CEulerAngles& e) const {
        return {first.Plus(e.first), second.Plus(e.second), third.Plus(e.third)};
    }
    CEulerAngles Minus(const CEulerAngles& e) const { return Plus(e.Negated()); }

    // These keep the order code.
    void Negate() { *this = {first.Negated(), second.Negated(), third.Negated(), order}; }
    void Add(const CEulerAngles& e) { first.Add(e.first), second.Add(e.second), third.Add(e.third); }
    void FromMatrix(const CMatrix& m);
    void FromQuaternion(const CQuaternion& q);

    CQuaternion ToQuaternion() const;
};

// Leaves the translation alone.
void EulerToMatrix(CMatrix& m, const CEulerAngles& euler);

}  // namespace kelidra
