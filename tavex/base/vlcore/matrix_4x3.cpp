#include "tavex/base/vlcore/PublicAPI/matrix_4x3.h"

Vector3& VLTransformPoint(Vector3& out, const Vector3& in, const TVLMatrix& matrix) {
    out = in;
    return VLTransformInPlace(matrix, out, true);
}

Vector3& VLTransformInPlace(const TVLMatrix& m, Vector3& v, bool withTranslation) {
    const Vector3 offset = withTranslation ? Vector3{m[9], m[10], m[11]} : Vector3{};
    return v = {v.x * m[0] + v.y * m[3] + v.z * m[6] + offset.x, v.x * m[1] + v.y * m[4] + v.z * m[7] + offset.y,
                v.x * m[2] + v.y * m[5] + v.z * m[8] + offset.z};
}

void VLTransformPoints(const TVLMatrix& matrix, float* out, int32_t outStride, const float* source,
                       int32_t sourceStride, uint32_t count, bool withTranslation) {
    const bool isFlat = sourceStride == 2;
    for (; count > 0; --count, out += outStride, source += sourceStride) {
        Vector3 point = {source[0], source[1], isFlat ? 1 : source[2]};
        VLTransformInPlace(matrix, point, withTranslation);
        out[0] = point.x;
        out[1] = point.y;
        out[2] = isFlat ? 1 : point.z;
    }
}

void VLScaleMatrix(TVLMatrix& matrix, const Vector3& scale) {
    for (int i = 0; i < 12; ++i) matrix[i] *= scale[i % 3];
}

void VLTranslateMatrix(TVLMatrix& matrix, const Vector3& offset) {
    for (int i = 0; i < 3; ++i) matrix[9 + i] += offset[i];
}

void VLRotateMatrixZ(TVLMatrix& matrix, float angle) {
    const float c = std::cos(angle), s = std::sin(angle);
    for (int row = 0; row < 12; row += 3) {
        const float x = matrix[row], y = matrix[row + 1];
        matrix[row] = x * c + y * s;
        matrix[row + 1] = y * c - x * s;
    }
}
