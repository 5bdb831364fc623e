#include "plugins/kit/vector_math.h"

namespace {

Vector3 Rows(const Vector3& v, const M4& m, float translation) {
    const auto row = [&](int i) { return m[i] * v.x + m[i + 1] * v.y + m[i + 2] * v.z + m[i + 3] * translation; };
    const float w = m[12] * v.x + m[13] * v.y + m[14] * v.z + m[15];
    return Vector3{row(0), row(4), row(8)} * (w != 0 ? 1 / w : 1);
}

M4 Around(const Vector3& point, const M4& turn) {
    return M4Multiply(M4Translate(point), M4Multiply(turn, M4Translate(-point)));
}

}  // namespace

Vector3 V3TransformPoint(const Vector3& point, const M4& matrix) {
    return Rows(point, matrix, 1);
}

Vector3 V3TransformVector(const Vector3& direction, const M4& matrix) {
    return Rows(direction, matrix, 0);
}

M4 M4Multiply(const M4& a, const M4& b) {
    M4 product;
    for (int row = 0; row < 16; row += 4)
        for (int column = 0; column < 4; ++column) {
            float sum = 0;
            for (int i = 0; i < 4; ++i) sum += a[row + i] * b[4 * i + column];
            product.m[row + column] = sum;
        }
    return product;
}

M4 M4Scale(const Vector3& factors) {
    return {{factors.x, 0, 0, 0, 0, factors.y, 0, 0, 0, 0, factors.z, 0, 0, 0, 0, 1}};
}

M4 M4Translate(const Vector3& way) {
    return {{1, 0, 0, way.x, 0, 1, 0, way.y, 0, 0, 1, way.z, 0, 0, 0, 1}};
}

M4 M4Quaternion(float w, float x, float y, float z) {
    const float length = w * w + x * x + y * y + z * z;
    const float s = length > 0 ? 2 / length : 0;
    return {{1 - s * (y * y + z * z), s * (x * y - w * z), s * (x * z + w * y), 0,  //
             s * (x * y + w * z), 1 - s * (x * x + z * z), s * (y * z - w * x), 0,  //
             s * (x * z - w * y), s * (y * z + w * x), 1 - s * (x * x + y * y), 0,  //
             0, 0, 0, 1}};
}

M4 M4Rotate(int axis, float radians) {
    Vector3 about;
    about[axis] = 1;
    return M4RotateAboutAxis({}, about, radians);
}

M4 M4RotateAboutPoint(int axis, float radians, const Vector3& point) {
    return Around(point, M4Rotate(axis, radians));
}

M4 M4RotateAboutAxis(const Vector3& origin, const Vector3& axis, float radians) {
    const Vector3 about = Normalized(axis) * std::sin(radians / 2);
    return Around(origin, M4Quaternion(std::cos(radians / 2), about.x, about.y, about.z));
}

M4 M4CameraPlacement(const Vector3& location, const Vector3& pointOfInterest, const Vector3& up) {
    const Vector3 u = Normalized(up), d = Normalized(location - pointOfInterest), r = Cross(u, d);
    return {{r.x, u.x, d.x, -location.x, r.y, u.y, d.y, -location.y, r.z, u.z, d.z, -location.z, 0, 0, 0, 1}};
}
