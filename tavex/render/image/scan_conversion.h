// Finds the surfaces behind each sample of a final image, the nearest first.
#pragma once

#include "tavex/render/image/image_polygons.h"

// The polygons that touch each row of the image.
class PolygonRows {
  public:
    PolygonRows(const ImagePolygons& polygons, int height);
    std::span<const int> At(int row) const {
        return {indices.data() + starts[row], size_t(starts[row + 1] - starts[row])};
    }

  private:
    std::vector<int> starts, indices;
};

// A place on the edge of a polygon: between which corners, and how much of the second. The share counts on the surface,
// not on the screen, where what is far away takes less room.
struct EdgePoint {
    const ImageCorner *from = nullptr, *to = nullptr;
    float share = 0;
    double x = 0, z = 0;
    float inverseW = 1;
};

// What a polygon covers of one row of samples.
struct ImageSpan {
    const ImagePolygon* polygon = nullptr;
    EdgePoint left, right;
};

// A surface at one sample.
struct Fragment {
    const ImageSpan* span = nullptr;
    float share = 0;  // of the right end of the span, on the surface
    double z = 0;
};

class SampleRow {
  public:
    // y is the place of the samples.
    void Begin(const ImagePolygons& polygons, std::span<const int> touching, double y);

    // Asked from left to right. The fragments stay until the next call.
    std::span<const Fragment> FragmentsAt(double x);

    // The first place at or behind x where so many surfaces may lie one behind the other; infinite when there is none.
    double NextSurface(double x, size_t atLeast = 1) const;

  private:
    std::vector<ImageSpan> spans;  // by their left ends
    size_t next = 0;               // the first that has not begun
    std::vector<const ImageSpan*> active;
    std::vector<Fragment> fragments;
    std::vector<EdgePoint> crossings;
};
