#include "kelidra/engine/images/triangle_fill.h"

#include <algorithm>
#include <cmath>

#include "kelidra/engine/math/angle_tables.h"

namespace kelidra {
namespace {

int RowOf(const CTriVertex& vertex) {
    return TruncateToInt(vertex.y);
}

// One side of a triangle on its way down: from the top to a second corner, and on to the third if that lies lower.
class Side {
  public:
    Side(const CTriVertex& top, const CTriVertex& second, const CTriVertex& third) : second(second), third(third) {
        const bool flatTop = RowOf(second) == RowOf(top);
        const CTriVertex& start = flatTop ? second : top;
        x = start.x + 0.5f;
        u = start.u;
        v = start.v;
        Aim(start, flatTop ? third : second);
    }

    void StepTo(int row) {
        x += dx;
        u += du;
        v += dv;
        if (row == RowOf(second)) Aim(second, third);
    }

    float x = 0, u = 0, v = 0;

  private:
    void Aim(const CTriVertex& from, const CTriVertex& to) {
        const float rows = std::max(std::trunc(to.y) - std::trunc(from.y), 1.0f);
        dx = (std::trunc(to.x) - std::trunc(from.x)) / rows;
        du = (to.u - from.u) / rows;
        dv = (to.v - from.v) / rows;
    }

    CTriVertex second, third;
    float dx = 0, du = 0, dv = 0;
};

// Calls `drawSpan(row, first, last, left, right)` with the columns that lie in a target of this size.
template <typename SpanDrawer>
void WalkRows(int width, int height, CTriVertex a, CTriVertex b, CTriVertex c, SpanDrawer drawSpan) {
    RotateTopVertexFirst(a, b, c);
    Side left(a, b, c), right(a, c, b);
    const int endRow = std::min(std::max(RowOf(b), RowOf(c)), height);
    for (int row = RowOf(a); row < endRow;) {
        const int first = std::max(TruncateToInt(left.x), 0), last = std::min(TruncateToInt(right.x), width - 1);
        if (row >= 0 && first <= last) drawSpan(row, first, last, left, right);
        left.StepTo(++row);
        right.StepTo(row);
    }
}

}  // namespace

void RotateTopVertexFirst(CTriVertex& a, CTriVertex& b, CTriVertex& c) {
    if (a.y < b.y && a.y <= c.y) return;
    const bool thirdIsTop = a.y < b.y || c.y <= b.y;
    std::tie(a, b, c) = thirdIsTop ? std::tuple(c, a, b) : std::tuple(b, c, a);
}

void FillTriangle(std::span<uint8_t> plane, int pitch, uint8_t value, CTriVertex a, CTriVertex b, CTriVertex c) {
    const int height = static_cast<int>(plane.size()) / pitch;
    WalkRows(pitch, height, a, b, c, [&](int row, int first, int last, const Side&, const Side&) {
        std::fill_n(&plane[row * pitch + first], last - first + 1, value);
    });
}

void TextureTriangle(CImage& target, const CImage& source, CTriVertex a, CTriVertex b, CTriVertex c) {
    if (source.IsEmpty()) return;
    const auto pixel = [](float place, int size) { return std::clamp(TruncateToInt(place), 0, size - 1); };
    const int width = target.Width();
    WalkRows(width, target.Height(), a, b, c, [&](int row, int first, int last, const Side& left, const Side& right) {
        const float steps = std::max(std::trunc(right.x) - std::trunc(left.x), 1.0f),
                    skipped = first - std::trunc(left.x);
        const float du = (right.u - left.u) / steps, dv = (right.v - left.v) / steps;
        float u = left.u + skipped * du, v = left.v + skipped * dv;
        for (int x = first; x <= last; ++x, u += du, v += dv) {
            const int from = pixel(v, source.Height()) * source.Width() + pixel(u, source.Width());
            for (int plane = 0; plane < CImage::kPlanes; ++plane)
                target.Plane(plane)[row * width + x] = source.Plane(plane)[from];
        }
    });
}

}  // namespace kelidra
