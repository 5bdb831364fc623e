// The way of lists of triangles, most of which cover a few pixels.
#pragma once

#include "tavex/render/spans/few_rows.h"
#include "tavex/render/spans/polygon_setup.h"
#include "tavex/render/spans/span_rows.h"

// Kind tells what is drawn:
//     void SetPlanes(Planes& planes, const PlaneSolver& plane, int i) const         of the triangle at index i
//     SpanFiller FillerOf(const Planes& planes) const
// Small triangles need no span filler where they are simply drawn over what is farther away:
//     bool IsPlain(const Planes& planes) const
//     UInt4 Colours(const Planes& planes, const std::array<UInt4, 3>& light, UInt4 way, int row) const
// gives the colours of four pixels for their red, green and blue and their distances from the column of the planes.
//     UInt4 Over(UInt4 old, UInt4 colours) const
// may change them by what is there.
template <typename Kind>
void TVLSpanDrawer::FillList(const Kind& kind, const Vector3* points, const int* indices, int count) {
    const TVLRect clip = {clipLeft, clipTop, clipRight, clipBottom};
    FewRows rows;
    Planes planes[4];
    const auto fillFew = [&](int i, int row, int x, int end) {
        if constexpr (requires { kind.IsPlain(planes[i]); }) FillFewPixels(kind, planes[i], row, x, end);
    };
    for (int first = 0; first < count; first += 12) {
        const int left = std::min(4, (count - first) / 3);
        const FourTriangles four(&indices[first], left);
        // All four are set up before the first is filled: these long chains of calculations run side by side as long as
        // no branch comes between them that nobody can foretell.
        rows.Find(clip, points, four.indices);
        const PlaneSolvers solvers(points, four.indices);
        int few = 0;  // a bit for each triangle that needs no span filler
        for (int i = 0; i < 4; ++i) {
            kind.SetPlanes(planes[i], solvers.At(i), first + 3 * std::min(i, left - 1));
            if constexpr (requires { kind.IsPlain(planes[i]); })
                few |= int(rows.IsClear(i) & kind.IsPlain(planes[i]) & (target.width >= 4)) << i;
        }
        if (few == 15 && left == 4) {
            rows.ForRows(fillFew);
            continue;
        }
        for (int i = 0; i < left; ++i) {
            if (few >> i & 1)
                rows.ForRowsOf(i, fillFew);
            else
                FillTriangle(points, &indices[first + 3 * i], planes[i], kind.FillerOf(planes[i]), rows, i);
        }
    }
}

// Four pixels at once, as many rows have no more.
template <typename Kind>
void TVLSpanDrawer::FillFewPixels(const Kind& kind, const Planes& planes, int row, int x, int end) const {
    int32_t* depths = zBuffer + ptrdiff_t(row) * target.width;
    uint32_t* pixels = reinterpret_cast<uint32_t*>(target.Row(row));
    const UInt4 start = planes.origin + UInt4{0, 0, 0, zBias} + uint32_t(row - planes.originY) * planes.stepY;
    for (int next = x; next < end; next += 4) {
        const int from = std::min(next, target.width - 4);  // never beyond the row
        // Places that are not to be drawn look at the first or last one that is.
        const Mask4 place = from + Mask4(kFour), first = Mask4{} + x, last = Mask4{} + (end - 1);
        const Mask4 upToLast = place < last ? place : last, column = upToLast > first ? upToLast : first;
        const UInt4 way = UInt4(column - planes.originX);
        const auto along = [&](int i) { return start[i] + way * planes.stepX[i]; };

        const Mask4 depth = Mask4(along(3)), old = LoadFour<Mask4>(&depths[from]);
        const Mask4 isDrawn = (old < depth) & (column == place);
        StoreFourAt(&depths[from], isDrawn ? depth : old);
        const UInt4 there = LoadFour<UInt4>(&pixels[from]);
        UInt4 colours = kind.Colours(planes, {along(0), along(1), along(2)}, way, row);
        if constexpr (requires { kind.Over(there, colours); }) colours = kind.Over(there, colours);
        StoreFourAt(&pixels[from], isDrawn ? colours : there);
    }
}
