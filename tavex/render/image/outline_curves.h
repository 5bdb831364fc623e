// Smooth bodies have round outlines in final images: a close-up would show the straight edges between their vertices.
#pragma once

#include "tavex/render/image/image_polygons.h"

// Which edges of a mesh are its outline where it is smooth: behind them it turns away.
class SmoothOutline {
  public:
    explicit SmoothOutline(const ImageMesh& source);
    bool Has(const DisplayEdge& edge) const;
    // Large faces count for more here than for the light: long rods stay straight up to their ends.
    Vector3 NormalAt(int vertex) const { return Normalized(normals[vertex]); }

  private:
    bool IsSeam(const DisplayEdge& edge) const;

    const ImageMesh& source;
    std::vector<bool> isHard;  // for each vertex
    std::vector<Vector3> normals;
};

// Appends the corners of a polygon between two others, all on the screen, along an outline that meets their normals at
// a right angle. None where the line is as good. The polygon only grows, so that no gap opens.
void AppendOutlineCurve(const ImageCorner& from, const Vector3& fromNormal, const ImageCorner& to,
                        const Vector3& toNormal, std::vector<ImageCorner>& corners);
