// The triangles of a mesh that the viewer sees, as lists for TVLPrimitiveDrawer::DrawTriangles.
#pragma once

#include "tavex/render/context/render_context.h"
#include "tavex/render/spans/polygon_setup.h"

class SeenTriangles {
  public:
    // Begins a list for the mesh that the context transformed last. Where a mesh reaches behind the viewer, its points
    // have no places on the screen and all are taken.
    void Start(const TVLRenderContext& context) {
        const TVLRect& clip = context.ClipRect();
        points = context.ScreenPoints();
        sides = context.IsOrthographic() ? context.EyePoints() : points;
        first = Float4{float(clip.left), float(clip.top)};
        end = Float4{float(clip.right), float(clip.bottom)};
        // Rows are exact. Columns are found later, with small errors.
        margin = context.ClipNear() ? Float4{INFINITY, INFINITY} : Float4{1 / 1024.0f, 0};
        refused = context.cullingOff || context.ClipNear() ? -1 : !context.frontFacing;
        count = 0;
    }

    // Adds those of a polygon, with its texture corners unless these are null. Without branches, as nobody can foretell
    // which are seen: in a fine mesh less than half.
    void Add(const int* polygon, const int* texPolygon, int polygonCount) {
        if (corners.size() < size_t(count) + 3 * polygonCount) {
            corners.resize(2 * corners.size() + 3 * polygonCount);
            texCorners.resize(corners.size());
        }
        int found = count;
        for (int k = 2; k < polygonCount; ++k) {
            const auto put = [=](const int* from, std::vector<int>& to) {
                to[found] = from[0], to[found + 1] = from[k - 1], to[found + 2] = from[k];
            };
            put(polygon, corners);
            if (texPolygon) put(texPolygon, texCorners);
            found += 3 * IsSeen(polygon[0], polygon[k - 1], polygon[k]);
        }
        count = found;
    }

    std::vector<int> corners, texCorners;
    int count = 0;  // of the corners in the lists

  private:
    static Float4 PlaceOf(const Vector3& point) {
        return Float4(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(&point.x)));
    }

    int IsSeen(int a, int b, int c) const {
        const Float4 ab = PlaceOf(sides[b]) - PlaceOf(sides[a]), bc = PlaceOf(sides[c]) - PlaceOf(sides[b]);
        const int isClockwise = ab[0] * bc[1] - ab[1] * bc[0] > 0;

        // Small triangles often lie between the centres of the pixels, in one row or one column.
        const Float4 pa = PlaceOf(points[a]), pb = PlaceOf(points[b]), pc = PlaceOf(points[c]);
        const Float4 from = Max(Min(Min(pa, pb), pc) - margin, first), to = Min(Max(Max(pa, pb), pc) + margin, end);
        const __m128i hasCentre = _mm_cmplt_epi32(_mm_cvtps_epi32(from), _mm_cvtps_epi32(to));
        return int(isClockwise != refused) & int((_mm_movemask_ps(Float4(hasCentre)) & 3) == 3);
    }

    const Vector3 *points = nullptr, *sides = nullptr;
    Float4 first = {}, end = {}, margin = {};  // x and y of the clip rectangle's corners, and of the largest error
    int refused = 0;
};
