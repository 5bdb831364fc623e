// Draws paths of lines and curves in the manner of a pen: thick ones as filled outlines, others as smooth thin lines.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/base/vlcore/PublicAPI/matrix_4x3.h"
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
    void SetSecondColor(uint32_t argb) { secondColor = argb; }  // kept for the caller: no stroke has it
    uint32_t SecondColor() const { return secondColor; }
    void SetOpacity(uint32_t newOpacity);                    // 0 to 256
    void SetRadius(float newRadius) { radius = newRadius; }  // half the thickness
    void SetQuality(int32_t samples);                        // of a pixel in each direction: 0 = hard edges, 2, 4 or 8
    void SetCoverageCallback(TVLDabPixelProc callback);      // (colour, old pixel) to new pixel, wherever a stroke runs

    Join joinStyle = Join::Round;
    Cap capStyle = Cap::Round;

    // What happens to the points of a path before it is drawn.
    struct Projection {
        Point scale = {1, 1}, offset;
    };
    TVLMatrix pointTransform;
    std::optional<Projection> projection;  // divides by z, which is 1 before the transform
    bool snaps = false;                    // level pieces go to the middles of pixels
    bool alwaysOutline = false;            // also what is thinner than a pixel

    // Of a point. All points of a curve have its kind: the controls, then its end.
    enum Kind : uint8_t { kMove = 1, kLine = 2, kQuadratic = 4, kCubic = 8, kClose = 16 };

    void BeginStroke();
    void MoveTo(float x, float y) { AppendPoint({x, y}, kMove); }
    void LineTo(float x, float y) { AppendPoint({x, y}, kLine); }
    void CurveTo(Point control1, Point control2, Point end);
    void ClosePath();
    std::vector<float> pointRadii;  // of this path, in place of the one radius; the last serves the points after it
    void EndStroke() { StrokePath(); }
    // Of these points in place of the collected ones. Without kinds they are one line.
    void EndStroke(std::span<const Point> given, std::span<const uint8_t> kinds = {});

  private:
    struct PathPoint {
        Point place;
        uint8_t kind = kLine;
    };
    struct Vertex {
        Point place;
        float radius = 0;
    };

    void AppendPoint(Point place, uint8_t kind) { path.push_back({place, kind}); }
    void PreparePoints();
    void StrokePath();
    void AddVertex(const Vertex& vertex);
    void EmitCubic(Point control1, Point control2, const Vertex& end);
    void DrawSubpath(bool isClosed, bool isThin);
    void StrokeHairline(bool isClosed);
    void Outline(bool isClosed);
    static void StrokeCoveragePixel(int x, int y, uint8_t coverage, void* context);

    TVLPixelMap target;
    TVLRect clipBox;
    Vector3 paperColor = {0.3f, 0.3f, 0.3f};
    uint32_t color = 0, secondColor = 0;
    uint32_t opacity = 256;
    float radius = 6;
    TVLDabPixelProc coverageCallback = nullptr;

    std::vector<PathPoint> path;
    std::vector<Vertex> vertices;  // of the current subpath, no two equal ones in a row
    TVLStrokeRasterizer rasterizer;
    TVLStrokeOutliner outliner{rasterizer};
    TVLLineRenderer lines;
};
