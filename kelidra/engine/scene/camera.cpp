#include "kelidra/engine/scene/camera.h"

namespace kelidra {
namespace {

constexpr float kHalfFilmDiagonal = 21.6f;  // millimetres

float EngineAngle(float opposite, float adjacent) {
    return std::atan2(opposite, adjacent) * (kEngineTurn / 2) / kPi;
}

}  // namespace

void CCamera::SetAngles(float first, float second, float third) {
    angles = {first, second, third};
    BuildMatrix();
}

void CCamera::AddAngles(float first, float second, float third) {
    SetAngles(angles.x + first, angles.y + second, angles.z + third);
}

void CCamera::BuildMatrix() {
    const int a1 = TruncateToInt(angles.x), a2 = TruncateToInt(angles.y), a3 = TruncateToInt(angles.z);
    const float s1 = Sin4096(a1), s2 = Sin4096(a2), s3 = Sin4096(a3);
    const float c1 = Cos4096(a1), c2 = Cos4096(a2), c3 = Cos4096(a3);
    local[0] = {c3 * c2, s1 * c3 * s2 + s3 * c1, s3 * s1 - s2 * c3 * c1, position.x};
    local[1] = {-c2 * s3, c3 * c1 - s2 * s3 * s1, s1 * c3 + s2 * s3 * c1, position.y};
    local[2] = {s2, -c2 * s1, c2 * c1, position.z};
}

void CCamera::LookAtTarget() {
    const CVector way = position.To(target);
    SetAngles(EngineAngle(way.y, std::sqrt(way.x * way.x + way.z * way.z)), -EngineAngle(way.x, way.z), angles.z);
}

void CCamera::SetFocalLength(float millimetres) {
    halfFieldOfView = TruncateToInt(EngineAngle(kHalfFilmDiagonal, millimetres));
}

float CCamera::GetFocalLength() const {
    return kHalfFilmDiagonal * Cos4096(halfFieldOfView) / Sin4096(halfFieldOfView);
}

void CCamera::SetFieldOfView(float degrees) {
    halfFieldOfView = TruncateToInt(degrees * kEngineTurn / 720);
    BuildMatrix();
}

void CCamera::BuildViewMatrix(CMatrix& out, float scaleX, float scaleY, float scaleZ) {
    local.SetTranslation(position);
    out.SetInverseOf(local);
    out.ScaleRows({scaleX, scaleY, scaleZ});
    world.Multiply(out, local);
}

}  // namespace kelidra
