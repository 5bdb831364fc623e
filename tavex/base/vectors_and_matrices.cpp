#include "tavex/base/vectors_and_matrices.h"

#include <algorithm>

#include "tavex/base/fast_loops.h"
#include "tavex/base/four_numbers.h"
#include "tavex/base/rotation_angles.h"

namespace {

void RotationAbout(const Vector3d& axis, double angle, Matrix4& out) {
    const auto [x, y, z] = axis;
    const double c = std::cos(angle), s = std::sin(angle), k = 1 - c;
    const double turn[3][3] = {{x * x * k + c, x * y * k + z * s, x * z * k - y * s},
                               {x * y * k - z * s, y * y * k + c, y * z * k + x * s},
                               {x * z * k + y * s, y * z * k - x * s, z * z * k + c}};
    out = {};
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) out[4 * row + column] = static_cast<float>(turn[row][column]);
    }
}

// Some direction across a unit vector.
Vector3d Across(const Vector3d& v) {
    const Vector3d across = Cross(v, Cross(Vector3d{v.y, v.z, v.x}, v));
    return Normalized(Dot(across, across) > 1e-3 ? across : Cross(v, Vector3d{1, -1, 0}));
}

void RotationFromTo(const Vector3& from, const Vector3& to, double fraction, Matrix4& out) {
    const Vector3d a = Normalized(ToDouble(from)), b = Normalized(ToDouble(to));
    Vector3d axis = Cross(a, b);
    double sine = std::sqrt(Dot(axis, axis)), cosine = Dot(a, b);
    if (cosine < 0 && sine < 1e-3) {
        // Almost any axis would do: one that the last digits of the directions don't change.
        axis = Across(Normalized(a - b));
        const double along = Dot(a, axis);
        sine = Dot(axis, Cross(a, b)), cosine -= along * along;
        const double angle = std::atan2(sine, cosine);
        RotationAbout(axis, (angle < 0 ? angle + 2 * kPi : angle) * fraction, out);
    } else if (sine > 1e-12) {
        RotationAbout(axis * (1 / sine), std::atan2(sine, cosine) * fraction, out);
    } else {
        out = {};
    }
}

bool IsAffine(const Matrix4& m) {
    return m[3] == 0 && m[7] == 0 && m[11] == 0 && m[15] == 1;
}

float TransformedW(const Vector3& p, const Matrix4& m) {
    return p.x * m[3] + p.y * m[7] + p.z * m[11] + m[15];
}

// 1 / w, or 1 in the plane of the eye.
float Factor(const Vector3& p, const Matrix4& m) {
    const float w = TransformedW(p, m);
    return 1 / (w != 0 ? w : 1);
}

Vector3 TransformedXYZ(const Vector3& p, const Matrix4& m) {
    return {p.x * m[0] + p.y * m[4] + p.z * m[8] + m[12], p.x * m[1] + p.y * m[5] + p.z * m[9] + m[13],
            p.x * m[2] + p.y * m[6] + p.z * m[10] + m[14]};
}

// The same for a single point: x, y, z and w at once.
Float4 Transformed(const Vector3& p, const Matrix4& m) {
    const auto row = [&m](int number) -> Float4 { return _mm_loadu_ps(&m.m[4 * number]); };
    return p.x * row(0) + p.y * row(1) + p.z * row(2) + row(3);
}

Vector3 FirstThree(Float4 numbers) {
    return {numbers[0], numbers[1], numbers[2]};
}

// In portions, so that a whole portion is read before its place is written: source and out may be the same. Either
// divides by w or stores it, or does neither.
FAST_LOOP void TransformAll(const Vector3* source, Vector3* out, float* w, int32_t count, const Matrix4& matrix,
                            bool divides) {
    constexpr int kPortion = 64;
    const Matrix4 m = matrix;
    Vector3 portion[kPortion];
    for (int32_t first = 0; first < count; first += kPortion) {
        const int n = std::min(count - first, kPortion);
        if (w) {
            for (int i = 0; i < n; ++i) w[first + i] = TransformedW(source[first + i], m);
        }
        if (divides) {
            for (int i = 0; i < n; ++i)
                portion[i] = TransformedXYZ(source[first + i], m) * Factor(source[first + i], m);
        } else {
            for (int i = 0; i < n; ++i) portion[i] = TransformedXYZ(source[first + i], m);
        }
        std::copy_n(portion, n, out + first);
    }
}

}  // namespace

bool LineIntersect2D(const Vector3& a, const Vector3& b, const Vector3& c, const Vector3& d, float& x, float& y) {
    const double ex = double(b.x) - a.x, ey = double(b.y) - a.y, fx = double(d.x) - c.x, fy = double(d.y) - c.y;
    const double determinant = fx * ey - fy * ex;
    if (std::abs(determinant) < 0.0001) return false;
    const double s = (fx * (double(c.y) - a.y) - fy * (double(c.x) - a.x)) / determinant;
    x = static_cast<float>(a.x + s * ex);
    y = static_cast<float>(a.y + s * ey);
    return true;
}

bool RaySphereIntersect(const Vector3& p0, const Vector3& p1, const Vector3& centre, float radius, Vector3& point) {
    const Vector3 ray = Normalized(p1 - p0), toCentre = Normalized(centre - p0);
    const double along = Dot(toCentre, ray);
    const double discriminant = double(radius) * radius - (double(Dot(toCentre, toCentre)) - along * along);
    if (discriminant < 0) return false;
    point = p0 + ray * static_cast<float>(along - std::sqrt(discriminant));
    return true;
}

void MatrixIdentity(Matrix4& out) {
    out = {};
}

void MatrixCopy(const Matrix4& source, Matrix4& out) {
    out = source;
}

void MatrixScale(float sx, float sy, float sz, Matrix4& out) {
    out = {};
    out[0] = sx, out[5] = sy, out[10] = sz;
}

void MatrixTranslation(float tx, float ty, float tz, Matrix4& out) {
    out = {};
    out[12] = tx, out[13] = ty, out[14] = tz;
}

void MatrixTranslateBy(const Matrix4& source, float tx, float ty, float tz, Matrix4& out) {
    out = source;
    out[12] += tx, out[13] += ty, out[14] += tz;
}

void MatrixRotation(int axis, double angle, Matrix4& out) {
    const int number = axis >= 'x' ? axis - 'x' : axis;
    if (number < 0 || number > 2) return;
    RotationAbout({number == 0 ? 1.0 : 0, number == 1 ? 1.0 : 0, number == 2 ? 1.0 : 0}, angle, out);
}

void MatrixRotationAboutAxis(const Vector3& axis, double degrees, Matrix4& out) {
    if (std::abs(degrees) < 0.00001) {
        out = {};
    } else {
        RotationAbout(ToDouble(axis), DegreesToRadians(degrees), out);
    }
}

void MatrixRotationAboutLine(const Vector3& p, const Vector3& q, double angle, Matrix4& out) {
    RotationAbout(Normalized(ToDouble(q - p)), angle, out);
}

void MatrixRotationBetween(const Vector3& from, const Vector3& to, Matrix4& out) {
    RotationFromTo(from, to, 1, out);
}

void MatrixRotationTowards(const Vector3& from, const Vector3& to, Matrix4& out, double fraction) {
    const auto isShort = [](const Vector3& v) {
        return std::max({std::abs(v.x), std::abs(v.y), std::abs(v.z)}) < 0.001f;
    };
    if (isShort(from) || isShort(to)) {
        out = {};
    } else {
        RotationFromTo(from, to, fraction, out);
    }
}

void MatrixFromAngles(double angleX, double angleY, double angleZ, const AxisOrder& order, Matrix4& out) {
    const double angles[] = {angleX, angleY, angleZ};
    Matrix4 product, turn;
    for (const int32_t axis : order) {
        if (axis < 0 || axis > 2) continue;
        MatrixRotation(axis, angles[axis], turn);
        MatrixMultiplyAffine(product, turn, product);
    }
    out = product;
}

bool MatrixCameraProjection(double width, double aspect, double distance, Matrix4& out) {
    if (!(width > 0)) return false;
    const float d = static_cast<float>(-2 / width);
    out = {.m = {}};
    out[10] = 1;
    if (distance != 0) {
        out[0] = d, out[5] = static_cast<float>(d * aspect);
        out[11] = static_cast<float>(1 / distance), out[14] = -1;
    } else {
        out[0] = -d, out[5] = static_cast<float>(-d * aspect);
        out[15] = 1;
    }
    return true;
}

void MatrixViewport(double left, double right, double bottom, double top, double aspect, Matrix4& out) {
    const double f = (right - left) / 2;
    out = {};
    out[0] = static_cast<float>(f), out[5] = static_cast<float>(-f / aspect);
    out[12] = static_cast<float>((left + right) / 2), out[13] = static_cast<float>((bottom + top) / 2);
}

void MatrixTrackballRotation(const Vector3& first, const Vector3& second, float width, float height, Matrix4& out,
                             const Vector3* centre) {
    const auto mirrored = [width](const Vector3& p) { return Vector3{width - p.x, p.y, 0}; };
    Vector3 middle = {width / 2, height / 2, 0};
    float radius = width;
    if (centre) {
        middle = mirrored(*centre);
        radius = std::max(width / 4, width * (1 - std::abs(middle.x - width / 2) / (width / 2)));
    }

    const Vector3 eye = {middle.x, middle.y, radius / 2};
    Vector3 from, to;
    out = {};
    if (!RaySphereIntersect(mirrored(first), eye, middle, 1.5f * radius, from)) return;
    if (!RaySphereIntersect(mirrored(second), eye, middle, 1.5f * radius, to)) return;
    RotationFromTo(from - middle, to - middle, 1, out);
}

void MatrixMultiply(const Matrix4& a, const Matrix4& b, Matrix4& out) {
    Matrix4 product;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            double sum = 0;
            for (int k = 0; k < 4; ++k) sum += double(a[4 * row + k]) * b[4 * k + column];
            product[4 * row + column] = static_cast<float>(sum);
        }
    }
    out = product;
}

void MatrixMultiplyAffine(const Matrix4& a, const Matrix4& b, Matrix4& out) {
    Matrix4 product;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 3; ++column) {
            double sum = row == 3 ? b[12 + column] : 0;
            for (int k = 0; k < 3; ++k) sum += double(a[4 * row + k]) * b[4 * k + column];
            product[4 * row + column] = static_cast<float>(sum);
        }
    }
    out = product;
}

// Gauss-Jordan elimination with the largest pivot of each column. From the last column: the fourth row of an affine
// matrix then goes into no other one, and the inverse is affine to the last bit.
bool MatrixInvert(const Matrix4& source, Matrix4& out) {
    double rows[4][8] = {};
    for (int row = 0; row < 4; ++row) {
        std::copy_n(&source.m[4 * row], 4, rows[row]);
        rows[row][4 + row] = 1;
    }
    for (int column = 3; column >= 0; --column) {
        int pivot = column;
        for (int row = 0; row < column; ++row) {
            if (std::abs(rows[row][column]) > std::abs(rows[pivot][column])) pivot = row;
        }
        if (rows[pivot][column] == 0) return false;
        std::swap(rows[pivot], rows[column]);

        const double factor = 1 / rows[column][column];
        for (double& value : rows[column]) value *= factor;
        for (int row = 0; row < 4; ++row) {
            const double multiple = rows[row][column];
            if (row == column || multiple == 0) continue;
            for (int k = 0; k < 8; ++k) rows[row][k] -= multiple * rows[column][k];
        }
    }

    Matrix4 inverse;
    for (int i = 0; i < 16; ++i) {
        inverse[i] = static_cast<float>(rows[i / 4][4 + i % 4]);
        if (!std::isfinite(inverse[i])) return false;
    }
    out = inverse;
    return true;
}

Vector3 MatrixTransformPoint(const Vector3& point, const Matrix4& matrix) {
    const Float4 transformed = Transformed(point, matrix);
    const float w = transformed[3];
    return FirstThree(transformed) * (1 / (w != 0 ? w : 1));
}

void MatrixTransformPoints(const Vector3* source, Vector3* out, int32_t count, const Matrix4& matrix) {
    TransformAll(source, out, nullptr, count, matrix, !IsAffine(matrix));
}

void MatrixTransformPointsW(const Vector3* source, Vector3* out, float* w, int32_t count, const Matrix4& matrix) {
    if (count == 1) {  // the loop over many would take ten times as long
        const Float4 transformed = Transformed(*source, matrix);
        *w = transformed[3];
        *out = FirstThree(transformed);
        return;
    }
    TransformAll(source, out, w, count, matrix, false);
}

Vector3 MatrixTransformDirection(const Vector3& d, const Matrix4& m) {
    return {d.x * m[0] + d.y * m[4] + d.z * m[8], d.x * m[1] + d.y * m[5] + d.z * m[9],
            d.x * m[2] + d.y * m[6] + d.z * m[10]};
}

Vector3 MatrixGetScale(const Matrix4& m) {
    return {Length(Vector3{m[0], m[1], m[2]}), Length(Vector3{m[4], m[5], m[6]}), Length(Vector3{m[8], m[9], m[10]})};
}

void MatrixDecompose(const Matrix4& matrix, Vector3& scale, Vector3& degrees, Vector3& translation) {
    scale = MatrixGetScale(matrix);
    translation = matrix.Translation();
    Matrix4 rotation = matrix;
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) rotation[4 * row + column] *= scale[row] ? 1 / scale[row] : 0;
    }
    MatrixToAnglesDirect(rotation, degrees, {0, 1, 2});
}
