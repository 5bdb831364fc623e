// Polygons of the two drawers that show a texture.
#include "tavex/base/fast_loops.h"
#include "tavex/render/spans/modulation_tables.h"
#include "tavex/render/spans/texture_planes.h"
#include "tavex/render/spans/texture_sampling.h"
#include "tavex/render/spans/textured_fillers.h"
#include "tavex/render/spans/triangle_filling.h"

void TVLLitTextureSpanDrawer::SelectTextureFillers(bool lit) {
    TextureFillerKey key{lit, target.depth, texture.depth, clampUV, bilinear};
    affineFiller = ChooseModeFiller(*this, TextureFillers(key));
    key.perspective = true;
    perspectiveFiller = ChooseModeFiller(*this, TextureFillers(key));
}

void TVLLitTextureSpanDrawer::SelectFillers() {
    if (HasTexture()) return SelectTextureFillers(true);
    TVLTexturedSpanDrawer::SelectFillers();
    affineFiller = perspectiveFiller = filler;
}

FAST_LOOP void TVLLitTextureSpanDrawer::FillTexturedTriangles(const Vector3* points, const Vector3* colours,
                                                              const TVLTexCoord* texCoords, const int* indices,
                                                              const int* texIndices, int count) {
    struct {
        void SetPlanes(Planes& planes, const PlaneSolver& plane, int i) const {
            const int *corners = &indices[i], *tex = &texIndices[i];
            const Vector3 &a = points[corners[0]], &b = points[corners[1]], &c = points[corners[2]];
            const auto value = [&](int corner) {
                return ColourAndDepth(colours[corners[corner]], points[corners[corner]].z, drawer.target.depth);
            };
            SetColourPlanes(planes, drawer, plane, a, b, c, value(0), value(1), value(2));
            drawer.SetTexturePlanes(planes, plane, a, b, c, texCoords[tex[0]], texCoords[tex[1]], texCoords[tex[2]]);
        }
        SpanFiller FillerOf(const Planes& planes) const {
            return planes.inPerspective ? drawer.perspectiveFiller : drawer.affineFiller;
        }
        bool IsPlain(const Planes& planes) const { return isPlain && !planes.inPerspective; }
        UInt4 Colours(const Planes& planes, const std::array<UInt4, 3>& light, UInt4 way, int row) const {
            const UInt4 start = planes.texOrigin + uint32_t(row - planes.originY) * planes.texStepY;
            return LitTexels(sampler.FourTexelsAt({start[0] + way * planes.uStepX, start[1] + way * planes.vStepX}),
                             light);
        }

        const TVLLitTextureSpanDrawer& drawer;
        const Vector3 *points, *colours;
        const TVLTexCoord* texCoords;
        const int *indices, *texIndices;
        bool isPlain;
        TextureSampler<Sampling::Wrap> sampler;
    } const kind{*this,
                 points,
                 colours,
                 texCoords,
                 indices,
                 texIndices,
                 affineFiller == TextureFillers({true, 32, 32}).zOpaque,
                 TextureSampler<Sampling::Wrap>(*this)};
    FillList(kind, points, indices, count);
}

void TVLLitTextureSpanDrawer::FillTexturedFan(const Vector3* points, const Vector3* colours,
                                              const TVLTexCoord* texCoords, const int* indices, const int* texIndices,
                                              int count) {
    for (int k = 2; k < count; ++k) {
        const auto corners = FanTriangle(indices, k), tex = FanTriangle(texIndices ? texIndices : indices, k);
        FillTexturedTriangles(points, colours, texCoords, corners.data(), tex.data(), 3);
    }
}

void TVLDecalSpanDrawer::SelectFillers() {
    if (HasTexture())
        SelectTextureFillers(false);
    else
        affineFiller = perspectiveFiller = FillNone;
}

void TVLDecalSpanDrawer::FillDecalPolygon(const Vector3* points, const TVLTexCoord* texCoords, const int* indices,
                                          const int* texIndices, int count) {
    const int* tex = texIndices ? texIndices : indices;
    const Vector3 &a = points[indices[0]], &b = points[indices[1]], &c = points[indices[2]];
    SetDepthPlane(*this, *this, points, indices, 3);
    SetTexturePlanes(*this, SolverOf(a, b, c), a, b, c, texCoords[tex[0]], texCoords[tex[1]], texCoords[tex[2]]);
    FillByEdges(points, indices, count, inPerspective ? perspectiveFiller : affineFiller);
}

void TVLDecalSpanDrawer::FillDecalFan(const Vector3* points, const TVLTexCoord* texCoords, const int* indices,
                                      const int* texIndices, int count) {
    for (int k = 2; k < count; ++k) {
        const auto corners = FanTriangle(indices, k), tex = FanTriangle(texIndices ? texIndices : indices, k);
        FillDecalPolygon(points, texCoords, corners.data(), tex.data(), 3);
    }
}
