// Draws paths of lines and curves in the manner of a pen: thick ones as filled outlines, others as smooth thin lines.
#pragma once

#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/render/lines/line_renderer.h"
#include "tavex/render/sketch/stroke_outliner.h"

// Bind a target, set what the strokes look like, then for each path: BeginStroke, MoveTo and what follows, EndStroke.
class TVLStrokeContext {
  public:
    using Point = TVLStrokeOutliner::Point;
    using Join = TVLStrokeOutliner::Join;
    using Cap = TVLStrokeOutliner::Cap;

    TVLStrokeContext();

    // The pixels have to stay where they are. 16-bit ones make their layout that of the whole program.
    void SetTarget(const TVLPixelMap& map);
    const TVLPixelMap& Target() const { return target; }
    void SetClipRect(const TVLRect& rect);

    // Components of 0 to 1. Cleared pixels have no alpha. No rectangle: the whole target.
    void SetPaperColor(const Vector3& rgb) { paperColor = rgb; }
    void ClearRect(const TVLRect* rect = nullptr);

    void SetColor(uint32_t argb);
    void SetOpacity(uint32_t newOpacity);                    // 0 to 256
    void SetRadius(float newRadius) { radius = newRadius; }  // half the thickness
    void SetQuality(int32_t samples);                        // of a pixel in each direction: 0 = hard edges, 2, 4 or 8
    void SetCoverageCallback(TVLDabPixelProc callback);      // (colour, old pixel) to new pixel, wherever a stroke runs

    Join joinStyle = Join::Round;
    Cap capStyle = Cap::Round;

    void BeginStroke();
    void MoveTo(float x, float y);
    void LineTo(float x, float y);
    void CurveTo(Point control1, Point control2, Point end);
    void ClosePath();
    void EndStroke();

  private:
    void DrawSubpath(bool isClosed);
    void DrawThin(bool isClosed);
    void Outline(bool isClosed);
    static void PaintPixel(int x, int y, uint8_t coverage, void* context);

    TVLPixelMap target;
    TVLRect clipBox;
    Vector3 paperColor = {0.3f, 0.3f, 0.3f};
    uint32_t color = 0;
    uint32_t opacity = 256;
    float radius = 6;
    TVLDabPixelProc coverageCallback = nullptr;

    std::vector<Point> points;  // of the current subpath, no two equal ones in a row
    TVLStrokeRasterizer rasterizer;
    TVLStrokeOutliner outliner{rasterizer};
    TVLLineRenderer lines;
};
