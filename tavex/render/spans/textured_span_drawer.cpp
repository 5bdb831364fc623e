#include "tavex/render/spans/textured_span_drawer.h"

#include "tavex/base/fast_loops.h"
#include "tavex/render/spans/gouraud_fillers.h"
#include "tavex/render/spans/textured_fillers.h"
#include "tavex/render/spans/triangle_filling.h"

void TVLTexturedSpanDrawer::SelectFillers() {
    filler = rampTable ? GradientFiller(colour) : ChooseModeFiller(*this, GouraudFillers(target.depth));
}

FAST_LOOP void TVLTexturedSpanDrawer::FillTriangles(const Vector3* points, const Vector3* colours, const int* indices,
                                                    int count) {
    struct {
        Float4 ValueAt(int corner) const {
            const Vector3& colour = colours[corner];
            const float depth = points[corner].z;
            return drawer.rampTable ? Float4{colour.x, colour.y, colour.z, depth}
                                    : ColourAndDepth(colour, depth, drawer.target.depth);
        }
        void SetPlanes(Planes& planes, const PlaneSolver& plane, int i) const {
            const int a = indices[i], b = indices[i + 1], c = indices[i + 2];
            SetColourPlanes(planes, drawer, plane, points[a], points[b], points[c], ValueAt(a), ValueAt(b), ValueAt(c));
        }
        SpanFiller FillerOf(const Planes&) const { return drawer.filler; }
        bool IsPlain(const Planes&) const { return isPlain; }
        UInt4 Colours(const Planes&, const std::array<UInt4, 3>& light, UInt4, int) const {
            return light[0] >> 17 << 16 | light[1] >> 17 << 8 | light[2] >> 17;
        }

        const TVLTexturedSpanDrawer& drawer;
        const Vector3 *points, *colours;
        const int* indices;
        bool isPlain;
    } const kind{*this, points, colours, indices, filler == GouraudFillers(32).zOpaque};
    FillList(kind, points, indices, count);
}

void TVLTexturedSpanDrawer::FillPolygon(const Vector3* points, const Vector3* colours, const int* indices, int count) {
    for (int k = 2; k < count; ++k) FillTriangles(points, colours, FanTriangle(indices, k).data(), 3);
}

void TVLTexturedSpanDrawer::SetTexture(const TVLPixelMap* map) {
    texture = map ? *map : TVLPixelMap{};
    RefreshTextureScale();
}

void TVLTexturedSpanDrawer::SetTextureRepeat(float u, float v) {
    uRepeat = u;
    vRepeat = v;
    RefreshTextureScale();
}

void TVLTexturedSpanDrawer::RefreshTextureScale() {
    const auto shift = [](int size) {
        return size >= 2 && size <= 4096 && (size & (size - 1)) == 0 ? 32 - __builtin_ctz(size) : 32;
    };
    uShift = shift(texture.width);
    vShift = shift(texture.height);
    uScale = uShift < 32 ? uRepeat : 0;
    vScale = vShift < 32 ? vRepeat : 0;
}
