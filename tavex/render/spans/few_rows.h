// Finds the pixels of triangles that have only a few, in a few rows, as most of a fine mesh do.
#pragma once

#include <bit>

#include "tavex/base/four_numbers.h"
#include "tavex/base/math_types.h"
#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

// Four triangles of a list, three indices for each. Where fewer are left, the last one stands for the others.
class FourTriangles {
  public:
    FourTriangles(const int* list, int left) : indices(list) {
        if (left >= 4) return;
        for (int i = 0; i < 12; ++i) copies[i] = list[std::min(i, 3 * (left - 1) + i % 3)];
        indices = copies;
    }
    FourTriangles(const FourTriangles&) = delete;

    const int* indices;

  private:
    int copies[12];
};

// The places on the screen of one corner of four triangles: of the first, if the indices begin with the first.
struct FourCorners {
    FourCorners(const Vector3* points, const int* indices) {
        const auto place = [&](int triangle) {
            return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(&points[indices[3 * triangle]].x));
        };
        const Float4 first = Float4(_mm_unpacklo_epi64(place(0), place(1))),
                     last = Float4(_mm_unpacklo_epi64(place(2), place(3)));
        x = _mm_shuffle_ps(first, last, _MM_SHUFFLE(2, 0, 2, 0));
        y = _mm_shuffle_ps(first, last, _MM_SHUFFLE(3, 1, 3, 1));
    }
    Float4 x, y;
};

inline Mask4 IsClockwise(const FourCorners& a, const FourCorners& b, const FourCorners& c) {
    return (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x) > 0;
}

// Not outside of the clip rectangle, nor in one row or one column between the centres of the pixels.
inline Mask4 MayHavePixels(const TVLRect& clip, const FourCorners& a, const FourCorners& b, const FourCorners& c) {
    const auto crosses = [](Float4 a, Float4 b, Float4 c, int first, int end, float error) {
        const Float4 from = Max(Min(Min(a, b), c) - error, Each(float(first))),
                     to = Min(Max(Max(a, b), c) + error, Each(float(end)));
        return Mask4(RoundToFixed(from)) < Mask4(RoundToFixed(to));
    };
    // Rows are exact, columns are found with small errors.
    return crosses(a.x, b.x, c.x, clip.left, clip.right, 1 / 1024.0f) &
           crosses(a.y, b.y, c.y, clip.top, clip.bottom, 0);
}

// The rows of four triangles that have pixels, and from which column to which. In single precision.
class FewRows {
  public:
    void Find(const TVLRect& clip, const Vector3* points, const int* indices) {
        FourCorners top(points, indices), middle(points, indices + 1), bottom(points, indices + 2);
        const auto sort = [](FourCorners& upper, FourCorners& lower) {
            const FourCorners a = upper, b = lower;
            const Mask4 isWrong = a.y > b.y;
            upper.x = isWrong ? b.x : a.x;
            lower.x = isWrong ? a.x : b.x;
            upper.y = Min(b.y, a.y);
            lower.y = Max(b.y, a.y);
        };
        sort(top, middle);
        sort(middle, bottom);
        sort(top, middle);

        const auto rowOf = [&clip](Float4 y) {
            return Mask4(RoundToFixed(Min(Max(y, Each(float(clip.top))), Each(float(clip.bottom)))));
        };
        const Mask4 first = rowOf(top.y), middleRow = rowOf(middle.y), end = rowOf(bottom.y);
        Mask4 isUnclear = (end - first > kMost) | (Max(Max(Abs(top.x), Abs(middle.x)), Abs(bottom.x)) > kFarthest);
        Mask4 rows = {};

        const auto slope = [](const FourCorners& from, const FourCorners& to) {
            return (to.x - from.x) / (to.y - from.y);
        };
        const Float4 longSlope = slope(top, bottom), upperSlope = slope(top, middle),
                     lowerSlope = slope(middle, bottom);
        for (int i = 0; i < kMost; ++i) {
            const Mask4 row = first + i, isInside = row < end, isUpper = row < middleRow;
            if (!_mm_movemask_ps(Float4(isInside))) break;
            const Float4 centre = Float4(_mm_cvtepi32_ps(__m128i(row))) + 0.5f;
            const Float4 side = top.x + (centre - top.y) * longSlope,
                         other = isUpper ? top.x + (centre - top.y) * upperSlope
                                         : middle.x + (centre - middle.y) * lowerSlope;
            const auto column = [&](Float4 place, int32_t* columns) {
                const Float4 held = Min(Max(place, Each(float(clip.left))), Each(float(clip.right)));
                const __m128i nearest = _mm_cvtps_epi32(held);
                _mm_store_si128(reinterpret_cast<__m128i*>(columns), nearest);
                isUnclear |= isInside & (Abs(held - Float4(_mm_cvtepi32_ps(nearest))) > 0.5f - kLargestError);
                return Mask4(nearest);
            };
            const Mask4 from = column(Min(side, other), columnsFrom[i]), to = column(Max(side, other), columnsTo[i]);
            rows |= isInside & (from < to) & 1 << i;
        }
        _mm_store_si128(reinterpret_cast<__m128i*>(firstRow), __m128i(first));
        const __m128i shorts = _mm_packs_epi32(__m128i(rows), __m128i(rows));
        covered = uint32_t(_mm_cvtsi128_si32(_mm_packus_epi16(shorts, shorts)));
        unclear = _mm_movemask_ps(Float4(isUnclear));
    }

    // Not where a triangle is large, or has an edge so close to the centre of a pixel that this cannot tell its side.
    bool IsClear(int triangle) const { return !(unclear >> triangle & 1); }

    // Calls draw(triangle, row, first column, end column), one triangle after the other.
    template <typename Draw>
    void ForRows(Draw&& draw) const {
        ForRows(covered, draw);
    }
    template <typename Draw>
    void ForRowsOf(int triangle, Draw&& draw) const {
        ForRows(covered & 255u << 8 * triangle, draw);
    }

  private:
    template <typename Draw>
    void ForRows(uint32_t left, Draw&& draw) const {
        for (; left; left &= left - 1) {
            const int bit = std::countr_zero(left), triangle = bit / kMost, i = bit % kMost;
            draw(triangle, firstRow[triangle] + i, columnsFrom[i][triangle], columnsTo[i][triangle]);
        }
    }

    static constexpr int kMost = 8;
    static constexpr float kFarthest = 2048, kLargestError = 1 / 1024.0f;

    alignas(16) int32_t columnsFrom[kMost][4], columnsTo[kMost][4];
    alignas(16) int32_t firstRow[4];
    uint32_t covered = 0;  // a byte for each triangle, with a bit for each row that has pixels
    int unclear = 0;       // a bit for each triangle
};
