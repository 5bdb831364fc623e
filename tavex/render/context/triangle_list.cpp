#include "tavex/render/context/triangle_list.h"

#include "tavex/base/fast_loops.h"
#include "tavex/render/context/render_context.h"
#include "tavex/render/spans/few_rows.h"

void TriangleList::Start(bool withTexCorners, bool withNormals) {
    count = 0;
    hasTexCorners = withTexCorners;
    hasNormals = withNormals;
}

void TriangleList::MakeRoom(size_t more) {
    const size_t size = count + more + 1;
    const auto grow = [size](auto& list) {
        if (list.size() < size) list.resize(size);
    };
    grow(corners);
    if (hasTexCorners) grow(texCorners);
    if (hasNormals) grow(normals);
}

FAST_LOOP void TriangleList::TakeSeen(const TVLRenderContext& context, const TriangleList& all, size_t first,
                                      size_t end) {
    Start(all.hasTexCorners, all.hasNormals);
    MakeRoom(end - first);
    places.resize(corners.size());

    const Vector3 *points = context.ScreenPoints(), *sides = context.EyePoints();
    const Mask4 facing = Mask4{} - int(context.frontFacing), takesAll = Mask4{} - int(context.cullingOff);
    const TVLRect clip = context.ClipRect();
    for (size_t i = first; i < end; i += 4) {
        const int left = int(std::min<size_t>(4, end - i));
        int seen = (1 << left) - 1;
        if (!context.ClipNear()) {  // what reaches behind the viewer has no places on the screen
            const FourTriangles four(all.corners[i].data(), left);
            const auto corner = [&](const Vector3* points, int k) { return FourCorners(points, four.indices + k); };
            const FourCorners a = corner(points, 0), b = corner(points, 1), c = corner(points, 2);
            const Mask4 isClockwise = context.IsOrthographic()
                                          ? IsClockwise(corner(sides, 0), corner(sides, 1), corner(sides, 2))
                                          : IsClockwise(a, b, c);
            const Mask4 isSeen = ((isClockwise == facing) | takesAll) & MayHavePixels(clip, a, b, c);
            seen &= _mm_movemask_ps(Float4(isSeen));
        }
        // Without branches, as nobody can foretell which are seen.
        for (int k = 0; k < 4; ++k) {
            places[count] = int(i) + k;
            count += seen >> k & 1;
        }
    }
    for (size_t i = 0; i < count; ++i) {
        corners[i] = all.corners[places[i]];
        if (hasTexCorners) texCorners[i] = all.texCorners[places[i]];
        if (hasNormals) normals[i] = all.normals[places[i]];
    }
}
