// Affine transforms as the core library and the renderers pass them: the rows are the x, y and z axis and the
// translation; points are row vectors on the left.
#pragma once

#include "tavex/base/math_types.h"

struct TVLMatrix {
    float m[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};

    float& operator[](size_t element) { return m[element]; }
    float operator[](size_t element) const { return m[element]; }
    bool operator==(const TVLMatrix&) const = default;
};

// Without the translation it is a direction that is transformed.
Vector3& VLTransformInPlace(const TVLMatrix& matrix, Vector3& v, bool withTranslation);
Vector3& VLTransformPoint(Vector3& out, const Vector3& in, const TVLMatrix& matrix);

// Strides in floats. A source of two floats a point is read as (x, y, 1), and the third result is always 1.
void VLTransformPoints(const TVLMatrix& matrix, float* out, int32_t outStride, const float* source,
                       int32_t sourceStride, uint32_t count, bool withTranslation);

// The matrix followed by a scaling, a move, a turn about z by an angle in radians.
void VLScaleMatrix(TVLMatrix& matrix, const Vector3& scale);
void VLTranslateMatrix(TVLMatrix& matrix, const Vector3& offset);
void VLRotateMatrixZ(TVLMatrix& matrix, float angle);
