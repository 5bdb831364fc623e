#include "tavex/scene/actor/place_under.h"

#include <algorithm>
#include <limits>

#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"

namespace {

using Axes = std::array<Vector3, 3>;  // where the three axes of an actor point, as long as they are

Axes AxesOf(const Matrix4& matrix) {
    return {Vector3{matrix[0], matrix[1], matrix[2]},
            {matrix[4], matrix[5], matrix[6]},
            {matrix[8], matrix[9], matrix[10]}};
}

void SetAxes(Matrix4& matrix, const Axes& axes) {
    for (int axis = 0; axis < 3; ++axis)
        for (int k = 0; k < 3; ++k) matrix[4 * axis + k] = axes[axis][k];
}

bool AreSkewed(const Axes& axes) {
    constexpr float kRightAngle = 1e-3f;
    const auto leans = [&](int a, int b) {
        return std::abs(Dot(axes[a], axes[b])) > kRightAngle * Length(axes[a]) * Length(axes[b]);
    };
    return leans(0, 1) || leans(1, 2) || leans(2, 0);
}

// A turn that is none yet: the first axis keeps its direction, the second comes as near to its own as it can.
Axes UprightFrom(const Axes& axes, int first, int second) {
    Axes turn;
    turn[first] = Normalized(axes[first]);
    turn[second] = Normalized(axes[second] - turn[first] * Dot(turn[first], axes[second]));
    const Vector3 across = Cross(turn[first], turn[second]);
    turn[3 - first - second] = second == (first + 1) % 3 ? across : -across;
    return turn;
}

// Of these turns the one after which the axes point most nearly where they did in the world. They count by their
// weights.
Axes NearestTurn(const Axes& axes, const Matrix4& toWorld, const Vector3& weights) {
    const auto inWorld = [&](const Vector3& axis) { return Normalized(MatrixTransformDirection(axis, toWorld)); };
    Axes nearest = axes;
    float least = std::numeric_limits<float>::max();
    for (int first = 0; first < 3; ++first) {
        for (const int second : {(first + 1) % 3, (first + 2) % 3}) {
            const Axes turn = UprightFrom(axes, first, second);
            float error = 0;
            for (int axis = 0; axis < 3; ++axis)
                error += weights[axis] * (1 - Dot(inWorld(turn[axis]), inWorld(axes[axis])));
            if (error < least) least = error, nearest = turn;
        }
    }
    return nearest;
}

// In the axes of the dials, against the carrier.
Matrix4 OnCarrier(const Matrix4& carrier, const Matrix4& inWorld, const DialAxes& axes) {
    Matrix4 fromWorld;
    MatrixInvert(carrier, fromWorld);
    return AffineProduct(AffineProduct(axes.toMesh, AffineProduct(inWorld, fromWorld)), axes.fromMesh);
}

}  // namespace

bool IsStretched(const Matrix4& carrier) {
    constexpr float kSame = 1e-3f;
    const Vector3 size = MatrixGetScale(carrier);
    const auto [least, most] = std::minmax({size.x, size.y, size.z});
    return most - least > kSame * most || AreSkewed(AxesOf(carrier));
}

Matrix4 WithoutStretch(const Matrix4& carrier, float size) {
    Axes upright = UprightFrom(AxesOf(carrier), 2, 1);
    for (Vector3& axis : upright) axis *= size;
    Matrix4 result = carrier;
    SetAxes(result, upright);
    return result;
}

float SizeByVolume(const Matrix4& carrier) {
    const Axes axes = AxesOf(carrier);
    return std::cbrt(std::abs(Dot(axes[0], Cross(axes[1], axes[2]))));
}

CarrierPlace Upright(const CarrierPlace& carrier, float size) {
    const Matrix4 world = WithoutStretch(carrier.world, size);
    Matrix4 fromCarrier, fromUpright;
    MatrixInvert(carrier.world, fromCarrier);
    MatrixInvert(world, fromUpright);
    const Matrix4 onCarrier = AffineProduct(world, fromCarrier), back = AffineProduct(carrier.world, fromUpright);
    return {world, AffineProduct(AffineProduct(onCarrier, carrier.joints), back)};
}

DialledPlace PlaceUnder(const Matrix4& carrier, const Matrix4& inWorld, const DialAxes& axes, Keeps keeps) {
    const Matrix4 place = OnCarrier(carrier, inWorld, axes);
    DialledPlace dials = {place, MatrixGetScale(place)};
    const Axes before = AxesOf(place);
    if (!AreSkewed(before)) return dials;

    const Matrix4 toWorld = AffineProduct(axes.toMesh, carrier);
    const auto lengthInWorld = [&](const Vector3& axis) { return Length(MatrixTransformDirection(axis, toWorld)); };
    const Vector3 lengths = {lengthInWorld(before[0]), lengthInWorld(before[1]), lengthInWorld(before[2])};
    const Axes after = keeps == Keeps::Sight ? UprightFrom(before, 2, 1) : NearestTurn(before, toWorld, lengths);
    for (int axis = 0; axis < 3; ++axis) dials.size[axis] = lengths[axis] / std::max(lengthInWorld(after[axis]), 1e-6f);
    SetAxes(dials.turn, after);
    return dials;
}

Matrix4 PlaceInWorld(const DialledPlace& dials, const Matrix4& carrier, const DialAxes& axes) {
    Axes turned = AxesOf(dials.turn);
    for (int axis = 0; axis < 3; ++axis) turned[axis] = Normalized(turned[axis]) * dials.size[axis];
    Matrix4 place = dials.turn;
    SetAxes(place, turned);
    return AffineProduct(AffineProduct(AffineProduct(axes.fromMesh, place), axes.toMesh), carrier);
}

bool AreHeld(const Matrix4& carrier, const Matrix4& inWorld, const DialAxes& axes) {
    return !AreSkewed(AxesOf(OnCarrier(carrier, inWorld, axes)));
}

Vector3 AxesThatHold(const Matrix4& carrier, const Matrix4& inWorld) {
    Matrix4 turn;
    Axes axes = AxesOf(turn), stretched = AxesOf(OnCarrier(carrier, inWorld, {}));
    constexpr int kRounds = 10;  // each pair is set upright in its plane, which tips the others a little again
    for (int round = 0; round < kRounds; ++round) {
        for (const auto& [a, b] : {std::pair(0, 1), std::pair(1, 2), std::pair(2, 0)}) {
            const float lean = 2 * Dot(stretched[a], stretched[b]);
            const float longer = Dot(stretched[a], stretched[a]) - Dot(stretched[b], stretched[b]);
            if (lean == 0) continue;
            const float angle = std::atan(lean / longer) / 2;
            for (Axes* each : {&axes, &stretched}) {
                const Vector3 first = (*each)[a], second = (*each)[b];
                (*each)[a] = first * std::cos(angle) + second * std::sin(angle);
                (*each)[b] = second * std::cos(angle) - first * std::sin(angle);
            }
        }
    }
    SetAxes(turn, axes);
    Vector3 degrees;
    MatrixToAnglesDirect(turn, degrees, {0, 1, 2});
    return degrees;
}
