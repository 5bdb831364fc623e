#include "cvkwriter/mesh/transform.h"

namespace kvo {

// Sines and arcs are taken in double precision: rounded to floats they are the same on every machine.
XFormRecord XFormRecord::FromAxis(float scale, const Vec3& axis, float radians, const Vec3& translation) {
    const Vec3 v = Normalised(axis) * float(std::sin(radians / 2.0));
    return {scale, v.x, v.y, v.z, float(std::cos(radians / 2.0)), translation};
}

float XFormRecord::Angle() const {
    return float(2 * std::atan2(double(Length({x, y, z})), double(w)));
}

bool XFormRecord::IsIdentity() const {
    return scale == 1 && std::abs(w) >= 1 && translation == Vec3();
}

Vec3 XFormRecord::Place(const Vec3& p) const {
    const Vec3 turned = {
        (2 * (w * w + x * x) - 1) * p.x + 2 * (x * y + w * z) * p.y + 2 * (x * z - w * y) * p.z,
        2 * (x * y - w * z) * p.x + (2 * (w * w + y * y) - 1) * p.y + 2 * (y * z + w * x) * p.z,
        2 * (x * z + w * y) * p.x + 2 * (y * z - w * x) * p.y + (2 * (w * w + z * z) - 1) * p.z,
    };
    return turned * scale + translation;
}

}  // namespace kvo
