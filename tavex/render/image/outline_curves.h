// Smooth bodies have round outlines in final images: a close-up would show the straight edges between their vertices.
#pragma once

#include "tavex/render/image/image_polygons.h"

// Which edges of a mesh are its outline where it is smooth: behind them it turns away.
class SmoothOutline {
  public:
    explicit SmoothOutline(const ImageMesh& source);
    bool Has(const DisplayEdge& edge) const;

  private:
    bool IsSeam(const DisplayEdge& edge) const;

    const ImageMesh& source;
    std::vector<bool> isHard;  // for each vertex
};

// Appends the corners of a polygon between two others, all on the screen, along an outline that meets their normals at
// a right angle. None where the line is as good. The polygon only grows, so that no gap opens.
void AppendOutlineCurve(const ImageCorner& from, const ImageCorner& to, std::vector<ImageCorner>& corners);
