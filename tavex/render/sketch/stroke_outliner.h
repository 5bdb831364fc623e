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

    void AddSegment(Point from, Point to) { AddTaperedSegment(from, to, halfWidth, halfWidth); }
    void AddTaperedSegment(Point from, Point to, float halfWidthFrom, float halfWidthTo);
    void AddJoin(Point before, Point corner, Point after);
    void StartCap(Point start, Point towards) { EndCap(towards, start); }
    void EndCap(Point from, Point end);
    void AddDisc(Point centre);

  private:
    void AddOutline(std::span<const Point> corners);
    void EmitEdge(Point from, Point to) { rasterizer.AddEdge(from.x, from.y, to.x, to.y); }

    TVLStrokeRasterizer& rasterizer;
};

// Where the line through a and b crosses that through c and d. False for parallel ones.
bool VLIntersectLines(TVLStrokeOutliner::Point a, TVLStrokeOutliner::Point b, TVLStrokeOutliner::Point c,
                      TVLStrokeOutliner::Point d, TVLStrokeOutliner::Point* crossing);
bool VLIsBetween(float value, float a, float b);  // in any order, both included
