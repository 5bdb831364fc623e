// The operations on turns and places with which nodes are posed and animated.
#pragma once

#include "kelidra/engine/math/vector_math.h"

namespace kelidra {

CVector NormalizeVector(const CVector& vector);
CVector LerpVector(const CVector& from, const CVector& to, float t);

inline CQuaternion QuaternionProduct(const CQuaternion& a, const CQuaternion& b) {
    return a.Times(b);
}
inline void QuaternionMultiplyInto(const CQuaternion& q, CQuaternion& inout) {
    inout = q.Times(inout);
}
CQuaternion QuaternionSlerp(const CQuaternion& from, const CQuaternion& to, float t);  // the short way, without tables

// These three leave the translation alone.
inline void QuaternionToMatrix(CMatrix& matrix, const CQuaternion& q) {
    matrix.FromQuaternion(q);
}
void ScaleMatrixRows(CMatrix& out, const CVector& factors, const CMatrix& source);
void EulerToMatrix4096(CMatrix& matrix, int first, int second, int third, int orderCode);

}  // namespace kelidra
