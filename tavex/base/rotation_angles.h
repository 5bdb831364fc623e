// Between a rotation matrix and the three angles of a body part's dials.
#pragma once

#include "tavex/base/math_types.h"

// The matrix that angles in degrees about x, y and z make, which turn in the given order.
Matrix4 RotationOf(const Vector3& degrees, const AxisOrder& order);

// The way back: RotationOf with these angles makes the matrix again. Of all the answers this is the one nearest to the
// reference, the dials' present values, also beyond full turns. An order that is none changes nothing.
void MatrixToAngles(const Matrix4& matrix, Vector3& degrees, const AxisOrder& order, const Vector3& reference);

// The same without a reference: all angles within half a turn.
void MatrixToAnglesDirect(const Matrix4& matrix, Vector3& degrees, const AxisOrder& order);
