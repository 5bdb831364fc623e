#include "tavex/base/rotation_angles.h"

#include <algorithm>
#include <cmath>

#include "tavex/base/vectors_and_matrices.h"

namespace {

// Angles by their place in the order, in radians.
using Angles = std::array<double, 3>;

bool IsPermutation(const AxisOrder& order) {
    for (const int32_t axis : {0, 1, 2}) {
        if (std::find(order.begin(), order.end(), axis) == order.end()) return false;
    }
    return true;
}

// x, y, z and its turns. The others see every rotation mirrored.
bool IsEven(const AxisOrder& order) {
    return (order[1] - order[0] + 3) % 3 == 1;
}

// When the middle turn puts the last axis onto the first one, only the sum of their two angles matters: the last one is
// then free and becomes what the caller says.
Angles Decompose(const Matrix4& matrix, const AxisOrder& order, double freeAngle) {
    const double sign = IsEven(order) ? 1 : -1;
    const auto image = [&](int row, int column) -> double { return matrix[4 * order[row] + order[column]]; };

    const double x = image(0, 0), y = image(0, 1), z = image(0, 2);
    const bool isFree = std::hypot(x, y) <= 1e-6 * std::hypot(x, y, z);
    const double last = isFree ? sign * freeAngle : std::atan2(y, x);
    const double c2 = std::cos(last), s2 = std::sin(last);

    const double middle = std::atan2(-z, x * c2 + y * s2);
    const double c1 = std::cos(middle), s1 = std::sin(middle);

    // Another axis, turned back by the two. With an uneven scale it matters which: x, and y for a turn about x.
    const int other = order[1] == (order[0] == 0 ? 1 : 0) ? 1 : 2;
    const double along = image(other, 0) * c2 + image(other, 1) * s2;
    const double across = image(other, 1) * c2 - image(other, 0) * s2, up = along * s1 + image(other, 2) * c1;
    const double first = other == 1 ? std::atan2(up, across) : std::atan2(-across, up);
    return {sign * first, sign * middle, sign * last};
}

void MoveToTurnsOf(const Angles& reference, Angles& angles) {
    for (int i = 0; i < 3; ++i) {
        const double way = angles[i] - reference[i];
        // The remainder takes long.
        angles[i] = reference[i] + (std::abs(way) <= kPi ? way : std::remainder(way, 2 * kPi));
    }
}

double SquaredDistance(const Angles& a, const Angles& b) {
    double sum = 0;
    for (int i = 0; i < 3; ++i) sum += (a[i] - b[i]) * (a[i] - b[i]);
    return sum;
}

Vector3 InDegreesByAxis(const Angles& angles, const AxisOrder& order) {
    Vector3 degrees;
    for (int i = 0; i < 3; ++i) degrees[order[i]] = float(RadiansToDegrees(angles[i]));
    return degrees;
}

}  // namespace

Matrix4 RotationOf(const Vector3& degrees, const AxisOrder& order) {
    Matrix4 rotation;
    MatrixFromAngles(DegreesToRadians(degrees.x), DegreesToRadians(degrees.y), DegreesToRadians(degrees.z), order,
                     rotation);
    return rotation;
}

void MatrixToAngles(const Matrix4& matrix, Vector3& degrees, const AxisOrder& order, const Vector3& reference) {
    if (!IsPermutation(order)) return;
    Angles wanted;
    for (int i = 0; i < 3; ++i) wanted[i] = DegreesToRadians(reference[order[i]]);

    // Every rotation can be reached in two ways.
    Angles angles = Decompose(matrix, order, wanted[2]);
    Angles others = {angles[0] + kPi, kPi - angles[1], angles[2] + kPi};
    MoveToTurnsOf(wanted, angles);
    MoveToTurnsOf(wanted, others);
    degrees =
        InDegreesByAxis(SquaredDistance(angles, wanted) <= SquaredDistance(others, wanted) ? angles : others, order);
}

void MatrixToAnglesDirect(const Matrix4& matrix, Vector3& degrees, const AxisOrder& order) {
    if (IsPermutation(order)) degrees = InDegreesByAxis(Decompose(matrix, order, 0), order);
}
