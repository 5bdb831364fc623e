// Span drawers of polygons whose colours change between the corners, and of textured polygons.
#pragma once

#include <vector>

#include "tavex/render/spans/span_drawer.h"
#include "tavex/render/tex_coord.h"

struct PlaneSolver;

// Smooth shading, or a colour gradient where a ramp table is set. Also keeps the texture of the drawers below.
class TVLTexturedSpanDrawer : public TVLSpanDrawer {
  public:
    void SelectFillers() override;

    // One colour for each point; three indices for each triangle. A polygon of more corners is a fan of triangles.
    void FillTriangles(const Vector3* points, const Vector3* colours, const int* indices, int count);
    void FillPolygon(const Vector3* points, const Vector3* colours, const int* indices, int count);

    // 32-bit words, one for each texel. Null: no texture. The pixels stay the caller's.
    void SetTexture(const TVLPixelMap* map);
    void SetTextureRepeat(float u, float v);
    bool HasTexture() const { return texture.valid; }

    bool perspective = true;
    bool bilinear = false;
    bool clampUV = false;

    TVLPixelMap texture;
    // 32 - log2 of the texture's sides. A side that is no power of two from 2 to 4096 has 32: only its first texel is
    // drawn.
    int32_t uShift = 32, vShift = 32;

  protected:
    // After the colour planes of the same polygon, which anchor them (texture_planes.h).
    void SetTexturePlanes(Planes& planes, const PlaneSolver& plane, const Vector3& a, const Vector3& b,
                          const Vector3& c, TVLTexCoord texA, TVLTexCoord texB, TVLTexCoord texC) const;

  private:
    void RefreshTextureScale();

    float uRepeat = 1, vRepeat = 1;  // of the texture, for each unit of a coordinate
    float uScale = 0, vScale = 0;
};

// The texture lit by the colours of the corners: 0.5 shows it as it is.
class TVLLitTextureSpanDrawer : public TVLTexturedSpanDrawer {
  public:
    void SelectFillers() override;

    void FillTexturedTriangles(const Vector3* points, const Vector3* colours, const TVLTexCoord* texCoords,
                               const int* indices, const int* texIndices, int count);
    // Null texture indices: the point indices serve.
    void FillTexturedFan(const Vector3* points, const Vector3* colours, const TVLTexCoord* texCoords,
                         const int* indices, const int* texIndices, int count);

  protected:
    // The fillers follow the texture; each polygon takes the one it needs.
    void SelectTextureFillers(bool lit);

    SpanFiller affineFiller = FillNone, perspectiveFiller = FillNone;
};

// The texture as it is.
class TVLDecalSpanDrawer : public TVLLitTextureSpanDrawer {
  public:
    void SelectFillers() override;

    void FillDecalPolygon(const Vector3* points, const TVLTexCoord* texCoords, const int* indices,
                          const int* texIndices, int count);
    void FillDecalFan(const Vector3* points, const TVLTexCoord* texCoords, const int* indices, const int* texIndices,
                      int count);

    // A landscape: each texel is a column that rises from its pixel by its height (a byte in a map with the texture's
    // sides) times the depth. Begins one; the map stays the caller's.
    void StartLandscape(const TVLPixelMap* heights);
    // Draws the rows of a band from the nearest, lowest one up; nearer columns hide those behind. Works like a span
    // filler, but the edges come with their x at endRow and leave with that at firstRow.
    int FillHeightSpans(int edgeA, int edgeB, int firstRow, int endRow);

  private:
    template <bool perspective>
    void FillHeightRow(int row, int x, int end);

    TVLPixelMap heightMap;
    std::vector<int32_t> horizon;  // the highest row drawn so far, for each column
};
