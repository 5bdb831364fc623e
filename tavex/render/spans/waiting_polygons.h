// Polygons that wait to be filled on all processors at once: each processor takes bands of rows, and in a band the
// polygons come in the order in which they were handed in. So every pixel goes through the same steps as if the
// polygons had been drawn one by one.
#pragma once

#include <vector>

#include "tavex/render/spans/textured_span_drawer.h"

class TVLWaitingPolygons {
  public:
    // Between the two, polygons may wait. For one or two processors they never do: it would take longer.
    void Open(int mostProcessors);
    void Close();

    // Fills all that wait.
    void Fill() {
        if (count > 0) FillAll();
    }

    // To be called when the settings of a drawer have changed: what waits keeps those that it came with.
    void ForgetSettings() { std::fill(std::begin(settingsOf), std::end(settingsOf), -1); }

    // Each answers whether the polygon is taken care of; else the drawer has to draw it.
    bool TakeFlat(const TVLSpanDrawer& drawer, const Vector3* points, const int* indices, int corners, uint32_t pixel);
    bool TakeSmooth(const TVLTexturedSpanDrawer& drawer, const Vector3* points, const Vector3* colours,
                    const int* indices, int corners);
    bool TakeTextured(const TVLTexturedSpanDrawer& drawer, const Vector3* points, const Vector3* colours,
                      const TVLTexCoord* texCoords, const int* indices, const int* texIndices, int corners);

  private:
    enum Kind { kFlat, kSmooth, kTextured };
    struct Settings : SpanSettings, TextureSettings {
        Kind kind = kFlat;
    };
    struct Rows {
        int32_t first, end;
    };
    struct Polygon {
        int32_t settings, firstCorner, corners;
        uint32_t pixel;  // of a flat one
    };

    // Null when the polygon covers no row. Its colours and texture coordinates are still to be set.
    Polygon* Add(Kind kind, const SpanSettings& spans, const TextureSettings* texture, const Vector3* from,
                 const int* indices, int corners);
    void FillAll();
    void FillBand(int top, int end) const;

    bool isOpen = false;
    int processors = 1;
    int count = 0, cornerCount = 0, lastRow = 0;
    int64_t pixelCount = 0;                // about
    int32_t settingsOf[3] = {-1, -1, -1};  // of the next polygon of each kind
    std::vector<Settings> settings;
    std::vector<Rows> rows, groups;  // of each polygon, and of some that follow each other
    std::vector<Polygon> polygons;
    // Of the corners.
    std::vector<Vector3> points, colours;
    std::vector<TVLTexCoord> texCoords;
};
