// Span drawer of the pick mode: draws nothing, records the polygons that reach the clip rectangle.
#pragma once

#include <vector>

#include "tavex/render/pick_hit.h"
#include "tavex/render/spans/span_drawer.h"

class TVLPickSpanDrawer : public TVLSpanDrawer {
  public:
    void SelectFillers() override;
    void FillFlatPolygon(const Vector3* points, const int* indices, int count, uint32_t pixel) override;

    // What the next hits are recorded with.
    intptr_t pickId = 0, pickTag = 0;
    std::vector<TVLHit> hitList;
};
