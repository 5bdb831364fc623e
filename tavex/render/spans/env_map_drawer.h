// Span drawer of polygons lit by the environment map.
#pragma once

#include "tavex/render/spans/textured_span_drawer.h"

class TVLEnvMapSpanDrawer : public TVLTexturedSpanDrawer {
  public:
    void SelectFillers() override;

    // The colour of the surface where no texture is drawn.
    void SetColor(const Vector3& rgb);

    // Each corner has a position on the environment map. Null index lists: the point indices serve.
    void FillEnvPolygon(const Vector3* points, const TVLTexCoord* envCoords, const int* indices, const int* envIndices);
    void FillEnvFan(const Vector3* points, const TVLTexCoord* envCoords, const int* indices, const int* envIndices,
                    int count);
    // The same with a texture in place of the colour.
    void FillEnvTexturedPolygon(const Vector3* points, const TVLTexCoord* envCoords, const TVLTexCoord* texCoords,
                                const int* indices, const int* envIndices, const int* texIndices);
    void FillEnvTexturedFan(const Vector3* points, const TVLTexCoord* envCoords, const TVLTexCoord* texCoords,
                            const int* indices, const int* envIndices, const int* texIndices, int count);

    TVLPixelMap envView;             // 256 x 256 pixels of 32 bits, repeated in both directions
    uint8_t tint[3] = {31, 16, 25};  // red, green, blue, 0 to 31

  private:
    void SetEnvPlanes(const Vector3* points, const TVLTexCoord* envCoords, const int* indices, const int* envIndices);

    SpanFiller affineFiller = FillNone, perspectiveFiller = FillNone;
};
