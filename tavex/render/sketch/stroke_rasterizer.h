// Fills shapes given by their edges: what the outlines of a stroke enclose is painted once, however they overlap.
#pragma once

#include <cstdint>
#include <vector>

#include "tavex/render/sketch/coverage_writer.h"

// For each shape: Begin, AddEdge for every edge in any order, End. Outlines run clockwise.
class TVLStrokeRasterizer {
  public:
    const TVLPixelMap* target = nullptr;
    TVLRect clipBox;  // within the target
    uint32_t color = 0;

    void SetSamples(int32_t count) { samples = count; }  // of a pixel in each direction: 1, 2, 4 or 8
    void SetOpacity(uint32_t newOpacity);                // 0 to 256
    void SetPixelCallback(TVLDabPixelProc callback) { coverage.pixelCallback = callback; }

    void Begin() { edges.clear(); }
    void AddEdge(float x0, float y0, float x1, float y1);
    bool End();  // false: nothing was drawn

  private:
    // In rows and 65536ths of columns of samples.
    struct Edge {
        int64_t x = 0, step = 0;
        int32_t firstRow = 0, endRow = 0;
        int32_t direction = 1;  // 1 down, -1 up
    };

    void AddRowOfSamples();

    int32_t samples = 8;
    uint32_t opacity = 256;
    std::vector<Edge> edges, active;
    TVLCoverageWriter coverage;
};
