// Polygons that wait to be filled on all processors at once: each processor takes bands of rows, and in a band the
// polygons come in the order in which they were handed in. So every pixel goes through the same steps as if the
// polygons had been drawn one by one.
#pragma once

#include <vector>

#include "tavex/render/spans/textured_span_drawer.h"

class TVLWaitingPolygons {
  public:
    // Between the two, polygons may wait. For few processors they never do: next to nothing is won.
    void Open(int mostProcessors);
    void Close();

    // Fills all that wait.
    void Fill() {
        if (count > 0) FillAll();
    }

    // To be called when the settings of a drawer have changed: what waits keeps those that it came with.
    void ForgetSettings() { std::fill(std::begin(settingsOf), std::end(settingsOf), -1); }

    // The arrays that a polygon's indices lead into. Without texture indices the others serve.
    struct Source {
        const Vector3* points = nullptr;
        const Vector3* colours = nullptr;
        const TVLTexCoord* texCoords = nullptr;
        const int* texIndices = nullptr;
    };

    // Each answers whether the polygon is taken care of; else the drawer has to draw it.
    bool TakeFlat(const TVLSpanDrawer& drawer, const Source& source, const int* indices, int corners, uint32_t pixel) {
        return isOpen && Take(kFlat, drawer, nullptr, source, indices, corners, pixel);
    }
    bool TakeSmooth(const TVLTexturedSpanDrawer& drawer, const Source& source, const int* indices, int corners) {
        return isOpen && Take(kSmooth, drawer, &drawer, source, indices, corners, 0);
    }
    bool TakeTextured(const TVLTexturedSpanDrawer& drawer, const Source& source, const int* indices, int corners) {
        return isOpen && Take(kTextured, drawer, &drawer, source, indices, corners, 0);
    }

  private:
    enum Kind { kFlat, kSmooth, kTextured };
    struct Settings : SpanSettings, TextureSettings {
        Kind kind = kFlat;
    };
    struct Rows {
        int32_t first = 0, end = 0;
    };
    struct Polygon {
        int32_t settings = 0, firstIndex = 0, corners = 0;
        uint32_t pixel = 0;  // of a flat one
    };

    bool Take(Kind kind, const SpanSettings& spans, const TextureSettings* texture, const Source& source,
              const int* vertices, int corners, uint32_t pixel);
    int32_t Keep(const Source& source, int vertex, int texIndex);
    void FillAll();
    void FillBand(int top, int end) const;
    void TakeBack();

    bool isOpen = false;
    int processors = 1;
    int count = 0, indexCount = 0, cornerCount = 0, lastRow = 0;
    int32_t settingsOf[3] = {-1, -1, -1};  // of the next polygon of each kind
    std::vector<Settings> settings;
    std::vector<Rows> rows, groups;  // of each polygon, and of some that follow each other
    std::vector<Polygon> polygons;
    std::vector<int32_t> indices;

    // Corners. Neighbours share them: what one processor writes for others to read is what takes time here.
    std::vector<Vector3> points, colours;
    std::vector<TVLTexCoord> texCoords;
    std::vector<int32_t> lastCorners;  // by the vertices that they were made of
};
