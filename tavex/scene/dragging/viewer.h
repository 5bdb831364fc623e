// From where a drag is seen. What the pointer holds stays on the line that leads through it.
#pragma once

#include <optional>

#include "tavex/base/math_types.h"

struct Viewer {
    Vector3 sight;               // towards the viewer; without it all directions count alike
    std::optional<Vector3> eye;  // where the lines meet; without it they are parallel

    Vector3 From(const Vector3& place) const;
    // What covers the place, in the plane through another one.
    Vector3 Slide(const Vector3& place, const Vector3& to, const Vector3& normal) const;
};
