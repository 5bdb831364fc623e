#include "tavex/render/spans/filler_selection.h"

#include "tavex/render/spans/span_rows.h"

int FillNone(TVLSpanDrawer&, int, int, int, int endRow) {
    return endRow;
}

template <bool test>
static int FillDepth(TVLSpanDrawer& drawer, int edgeA, int edgeB, int firstRow, int endRow) {
    SpanDepth depth(drawer);
    return FillRows(drawer, edgeA, edgeB, firstRow, endRow, [&depth](int row, int x, int end) {
        depth.StartSpan(row, x);
        for (; x < end; ++x, depth.Step()) {
            if (!test || depth.IsNearer(x)) depth.Store(x);
        }
    });
}

int FillZ_ZWrite(TVLSpanDrawer& drawer, int edgeA, int edgeB, int firstRow, int endRow) {
    return FillDepth<false>(drawer, edgeA, edgeB, firstRow, endRow);
}

int FillZ_Z(TVLSpanDrawer& drawer, int edgeA, int edgeB, int firstRow, int endRow) {
    return FillDepth<true>(drawer, edgeA, edgeB, firstRow, endRow);
}

SpanFiller ChooseModeFiller(const TVLSpanDrawer& drawer, const FillerSet& set) {
    constexpr int32_t kDepthBits = kSpanZTest | kSpanZWrite;
    const int32_t options = drawer.zBuffer ? drawer.options : drawer.options & ~kDepthBits;
    const int32_t written = options & ~kSpanStipple;
    const bool translucent = drawer.opacity < kOpaque && (options & kSpanColor);
    if (drawer.darkening >= 0 && written == (kSpanColor | kDepthBits)) return set.zDarken;

    if (written == kSpanColor) return !translucent ? set.opaque : options & kSpanStipple ? set.stipple : set.blend;
    if (written == (kSpanColor | kDepthBits)) {
        return !translucent ? set.zOpaque : options & kSpanStipple ? set.zStipple : set.zBlend;
    }
    if (set.opaque == FillNone) return FillNone;
    return written == kSpanZWrite ? FillZ_ZWrite : written == kDepthBits ? FillZ_Z : FillNone;
}

std::string FillerName(const FillerSet& set, SpanFiller filler) {
    if (filler == FillNone) return "FillNone";
    if (filler == FillZ_ZWrite) return "FillZ_ZWrite";
    if (filler == FillZ_Z) return "FillZ_Z";

    const std::string name = set.name, withDepth = std::string(name).insert(name.find('_') + 1, "Z");
    if (filler == set.opaque) return name;
    if (filler == set.zOpaque) return withDepth;
    if (filler == set.blend) return name + "Blend";
    if (filler == set.zBlend) return withDepth + "Blend";
    if (filler == set.stipple) return name + "Stipple";
    if (filler == set.zStipple) return withDepth + "Stipple";
    return filler == set.zDarken ? withDepth + "Darken" : "";
}
