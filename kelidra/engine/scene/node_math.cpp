#include "kelidra/engine/scene/node_math.h"

#include "kelidra/engine/math/euler_angles.h"

namespace kelidra {

CVector NormalizeVector(const CVector& vector) {
    return vector.Normalized();
}

CVector LerpVector(const CVector& from, const CVector& to, float t) {
    return from.Plus(from.To(to).Scaled(t));
}

CQuaternion QuaternionSlerp(const CQuaternion& from, const CQuaternion& to, float t) {
    const float cosine = from.Dot(to);
    float w0 = 1 - t, w1 = t;
    if (1 - std::abs(cosine) >= 1e-6f) {
        const float angle = std::acos(std::abs(cosine));
        w0 = std::sin(angle - t * angle) / std::sin(angle);
        w1 = std::sin(t * angle) / std::sin(angle);
    }
    if (cosine < 0) w1 = -w1;
    return {w0 * from.x + w1 * to.x, w0 * from.y + w1 * to.y, w0 * from.z + w1 * to.z, w0 * from.w + w1 * to.w};
}

void ScaleMatrixRows(CMatrix& out, const CVector& factors, const CMatrix& source) {
    out.ScaleRotationRowsFrom(factors, source);
}

void EulerToMatrix4096(CMatrix& matrix, int first, int second, int third, int orderCode) {
    const auto fine = [](int angle) { return CAngle{angle % kEngineTurn * (AngleFullTurn.units / kEngineTurn)}; };
    EulerToMatrix(matrix, {fine(first), fine(second), fine(third), orderCode});
}

}  // namespace kelidra
