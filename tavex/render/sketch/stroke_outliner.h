// Turns the path of a thick stroke into the outlines of its pieces: segments, ends and corners.
#pragma once

#include <span>

#include "tavex/render/sketch/stroke_rasterizer.h"

// Each piece is an outline of its own, clockwise, so that the rasterizer fills all of them together once.
class TVLStrokeOutliner {
  public:
    enum class Join { Round, Miter, Bevel };
    enum class Cap { Round, Square, Butt };
    struct Point {
        float x = 0, y = 0;
        bool operator==(const Point&) const = default;
    };

    explicit TVLStrokeOutliner(TVLStrokeRasterizer& rasterizer) : rasterizer(rasterizer) {}

    float halfWidth = 1;
    Join joinStyle = Join::Bevel;
    Cap capStyle = Cap::Butt;

    void AddSegment(Point from, Point to);
    void AddJoin(Point before, Point corner, Point after);
    void AddCap(Point inner, Point end);  // beyond the end of the segment between them
    void AddDisc(Point centre);

  private:
    void AddOutline(std::span<const Point> corners);

    TVLStrokeRasterizer& rasterizer;
};
