// From a rotation matrix back to the three angles of a body part's dials.
#pragma once

#include "tavex/base/math_types.h"

// The angles in degrees about the axes order[0], order[1] and order[2], in that order: MatrixFromAngles with them makes
// the matrix again. Of all the answers this is the one nearest to the reference, the dials' present values by axis
// (x, y, z), also beyond full turns. An order that is none changes nothing.
void MatrixToAngles(const Matrix4& matrix, Vector3& degrees, const AxisOrder& order, const Vector3& reference);

// The same without a reference: all angles within half a turn.
void MatrixToAnglesDirect(const Matrix4& matrix, Vector3& degrees, const AxisOrder& order);
