// Placement of an object: scaled, turned by a quaternion, moved.
#pragma once

#include "cvkwriter/mesh/vectors.h"

namespace kvo {

struct XFormRecord {
    float scale = 1;
    float x = 0, y = 0, z = 0, w = 1;
    Vec3 translation;

    static XFormRecord FromAxis(float scale, const Vec3& axis, float radians, const Vec3& translation);
    float Angle() const;  // radians, around x, y, z
    bool IsIdentity() const;
    Vec3 Place(const Vec3& p) const;
};

// What has a placement.
struct VirtXFormOwner {
    XFormRecord transform;
};

}  // namespace kvo
