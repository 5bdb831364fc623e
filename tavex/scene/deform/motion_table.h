// Motions that depend on one number from 0 to 1, made for steps of it and blended between them: vertices then cost a
// few multiplications instead of a motion of their own.
#pragma once

#include <algorithm>
#include <array>

#include "tavex/base/vectors_and_matrices.h"

template <int steps>
class MotionTable {
  public:
    // The function gives the matrix for a share.
    template <typename MakeMatrix>
    explicit MotionTable(MakeMatrix makeMatrix) {
        for (int step = 0; step <= steps; ++step) matrices[step] = makeMatrix(float(step) / steps);
    }

    Vector3 Move(const Vector3& point, float share) const {
        const float place = share * steps;
        const int step = std::clamp(int(place), 0, steps - 1);
        const Vector3 low = MatrixTransformPoint(point, matrices[step]);
        return low + (MatrixTransformPoint(point, matrices[step + 1]) - low) * (place - float(step));
    }

  private:
    std::array<Matrix4, steps + 1> matrices;
};

// The matrices one after the other.
inline Matrix4 Product(std::initializer_list<const Matrix4*> factors) {
    Matrix4 product;
    for (const Matrix4* factor : factors) MatrixMultiply(product, *factor, product);
    return product;
}
