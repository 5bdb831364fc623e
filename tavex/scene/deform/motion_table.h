// Motions that depend on one number from 0 to 1, made for steps of it and blended between them: vertices then cost a
// few multiplications instead of a motion of their own.
#pragma once

#include <algorithm>
#include <array>

#include "tavex/base/vectors_and_matrices.h"

template <int steps, typename MakeMatrix>
class MotionTable {
  public:
    explicit MotionTable(MakeMatrix makeMatrix) : makeMatrix(makeMatrix) {
        for (int step = 0; step <= steps; ++step) matrices[step] = makeMatrix(float(step) / steps);
    }

    // The few shares below 0 and above 1 do get a motion of their own.
    Vector3 Move(const Vector3& point, float share) const {
        if (!(share >= 0 && share <= 1)) return MatrixTransformPoint(point, makeMatrix(share));
        const float place = share * steps;
        const int step = std::min(int(place), steps - 1);
        const Vector3 low = MatrixTransformPoint(point, matrices[step]);
        return low + (MatrixTransformPoint(point, matrices[step + 1]) - low) * (place - float(step));
    }

  private:
    MakeMatrix makeMatrix;
    std::array<Matrix4, steps + 1> matrices;
};

// The function gives the matrix for a share.
template <int steps, typename MakeMatrix>
MotionTable<steps, MakeMatrix> MakeMotionTable(MakeMatrix makeMatrix) {
    return MotionTable<steps, MakeMatrix>(makeMatrix);
}

// The matrices one after the other.
inline Matrix4 Product(std::initializer_list<const Matrix4*> factors) {
    Matrix4 product;
    for (const Matrix4* factor : factors) MatrixMultiply(product, *factor, product);
    return product;
}
