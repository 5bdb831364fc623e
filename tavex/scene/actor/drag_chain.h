// What a pointer does with the end of a body part.
#pragma once

#include "tavex/base/math_types.h"

class actor;

// Brings the end to a place in the world, or as near as its limb reaches. The way is what the pointer has moved since
// the last call.
void DragEndTo(actor& part, const Vector3& place, const Vector3& way);
