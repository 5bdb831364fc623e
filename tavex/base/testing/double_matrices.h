// Plain double-precision matrices to compare with.
#pragma once

#include <random>

#include "tavex/base/vectors_and_matrices.h"

struct DoubleMatrix {
    double m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

    DoubleMatrix() = default;
    explicit DoubleMatrix(const Matrix4& matrix) {
        for (int i = 0; i < 16; ++i) m[i / 4][i % 4] = matrix[i];
    }
    DoubleMatrix operator*(const DoubleMatrix& b) const {
        DoubleMatrix product;
        for (int row = 0; row < 4; ++row) {
            for (int column = 0; column < 4; ++column) {
                product.m[row][column] = 0;
                for (int k = 0; k < 4; ++k) product.m[row][column] += m[row][k] * b.m[k][column];
            }
        }
        return product;
    }
};

// A turn about a coordinate axis that takes y toward z, z toward x, x toward y.
inline DoubleMatrix DoubleRotation(int axis, double angle) {
    DoubleMatrix turn;
    const int from = (axis + 1) % 3, to = (axis + 2) % 3;
    turn.m[from][from] = turn.m[to][to] = std::cos(angle);
    turn.m[from][to] = std::sin(angle);
    turn.m[to][from] = -std::sin(angle);
    return turn;
}

// The largest difference of two elements.
inline double Difference(const DoubleMatrix& a, const DoubleMatrix& b) {
    double largest = 0;
    for (int i = 0; i < 16; ++i) largest = std::max(largest, std::abs(a.m[i / 4][i % 4] - b.m[i / 4][i % 4]));
    return largest;
}
inline double Difference(const Matrix4& a, const Matrix4& b) {
    return Difference(DoubleMatrix(a), DoubleMatrix(b));
}

// The same numbers in every run.
class TestRandom {
  public:
    double operator()(double low, double high) { return std::uniform_real_distribution(low, high)(engine); }
    Vector3 Vector(double size) {
        return {float((*this)(-size, size)), float((*this)(-size, size)), float((*this)(-size, size))};
    }

  private:
    std::mt19937 engine{1};
};

inline constexpr AxisOrder kAllOrders[] = {{0, 1, 2}, {0, 2, 1}, {1, 0, 2}, {1, 2, 0}, {2, 0, 1}, {2, 1, 0}};
