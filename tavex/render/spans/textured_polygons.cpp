// Polygons of the two drawers that show a texture.
#include "tavex/render/spans/polygon_setup.h"
#include "tavex/render/spans/texture_sampling.h"
#include "tavex/render/spans/textured_fillers.h"
#include "tavex/render/spans/textured_span_drawer.h"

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

void TVLLitTextureSpanDrawer::FillTexturedPolygon(const Vector3* points, const Vector3* colours,
                                                  const TVLTexCoord* texCoords, const int* indices,
                                                  const int* texIndices, int count) {
    if (!FindPixels(points, indices, count)) return;

    const int* tex = texIndices ? texIndices : indices;
    const Vector3 &a = points[indices[0]], &b = points[indices[1]], &c = points[indices[2]];
    const auto value = [&](int corner) {
        return ColourAndDepth(colours[indices[corner]], points[indices[corner]].z, target.depth);
    };
    SetColourPlanes(*this, PlaneSolver(a, b, c), a, b, c, value(0), value(1), value(2));
    SetTexturePlanes(a, b, c, texCoords[tex[0]], texCoords[tex[1]], texCoords[tex[2]]);
    static const SpanFiller plainFiller = TextureFillers({true, 32, 32}).zOpaque;
    if (fewRows && !inPerspective && affineFiller == plainFiller) {
        const TextureSampler<Sampling::Wrap> sampler(*this);
        return FillFewRows([&](UInt4 light, int x, int row) {
            const uint32_t dx = x - originX, dy = row - originY;
            return LitTexel(sampler.TexelAt(uOrigin + dx * uStepX + dy * uStepY, vOrigin + dx * vStepX + dy * vStepY),
                            light);
        });
    }
    FillFound(inPerspective ? perspectiveFiller : affineFiller);
}

void TVLLitTextureSpanDrawer::FillTexturedFan(const Vector3* points, const Vector3* colours,
                                              const TVLTexCoord* texCoords, const int* indices, const int* texIndices,
                                              int count) {
    for (int k = 2; k < count; ++k) {
        const auto corners = FanTriangle(indices, k), tex = FanTriangle(texIndices ? texIndices : indices, k);
        FillTexturedPolygon(points, colours, texCoords, corners.data(), tex.data(), 3);
    }
}

void TVLLitTextureSpanDrawer::FillTexturedTriangles(const Vector3* points, const Vector3* colours,
                                                    const TVLTexCoord* texCoords, const int* indices,
                                                    const int* texIndices, int count) {
    for (int i = 0; i < count; i += 3) {
        FillTexturedPolygon(points, colours, texCoords, &indices[i], &texIndices[i], 3);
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
    if (!FindPixels(points, indices, count)) return;

    const int* tex = texIndices ? texIndices : indices;
    SetDepthPlane(*this, points, indices, 3);
    SetTexturePlanes(points[indices[0]], points[indices[1]], points[indices[2]], texCoords[tex[0]], texCoords[tex[1]],
                     texCoords[tex[2]]);
    FillFound(inPerspective ? perspectiveFiller : affineFiller);
}

void TVLDecalSpanDrawer::FillDecalFan(const Vector3* points, const TVLTexCoord* texCoords, const int* indices,
                                      const int* texIndices, int count) {
    for (int k = 2; k < count; ++k) {
        const auto corners = FanTriangle(indices, k), tex = FanTriangle(texIndices ? texIndices : indices, k);
        FillDecalPolygon(points, texCoords, corners.data(), tex.data(), 3);
    }
}
