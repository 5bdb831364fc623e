// Span drawer of polygons with one intensity at each corner, which is looked up in a colour ramp.
#pragma once

#include "tavex/render/spans/span_drawer.h"

class TVLRampSpanDrawer : public TVLSpanDrawer {
  public:
    void SelectFillers() override;

    // Intensities run from 0 to 1.
    void FillTriangles(const Vector3* points, const float* intensities, const int* indices, int count);
    void FillPolygon(const Vector3* points, const float* intensities, const int* indices, int count);

    // 512 colours, for 32-bit and for 16-bit targets. They stay the caller's.
    const uint32_t* ramp32 = nullptr;
    const uint16_t* ramp16 = nullptr;
};
