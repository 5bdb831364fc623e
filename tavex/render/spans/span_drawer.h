// Draws convex polygons row by row: sets up their edges and gradients, then hands each band between two edges to the
// span filler that was chosen for the target, the depth buffer, the options and the opacity.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "tavex/base/four_numbers.h"
#include "tavex/base/math_types.h"
#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

class FewRows;
class TVLSpanDrawer;

// Fills the rows from firstRow up to endRow between two edges of the drawer and returns the row it reached.
using SpanFiller = int (*)(TVLSpanDrawer& drawer, int edgeA, int edgeB, int firstRow, int endRow);

// Draws nothing.
int FillNone(TVLSpanDrawer& drawer, int edgeA, int edgeB, int firstRow, int endRow);

// What a drawer writes, as bits of its options.
enum SpanOptions : int32_t {
    kSpanColor = 0x2,
    kSpanZTest = 0x4,  // only pixels nearer than the stored depth; larger depths are nearer
    kSpanZWrite = 0x8,
    kSpanStipple = 0x10,  // translucency as a screen door instead of a blend
    kSpanDefault = kSpanColor | kSpanZTest | kSpanZWrite,
};

constexpr int32_t kOpaque = 256;

// Red, green, blue and depth of a polygon (or what its display mode keeps in their place), changing evenly over it:
// the value at the centre of pixel (x, row) is origin + (x - originX) * stepX + (row - originY) * stepY.
// Colours and texture coordinates have 25 fraction bits, depths 27.
struct ColourPlanes {
    union {
        UInt4 origin = {};
        struct {
            uint32_t rOrigin, gOrigin, bOrigin, zOrigin;
        };
    };
    union {
        UInt4 stepX = {};
        struct {
            uint32_t rStepX, gStepX, bStepX, zStepX;
        };
    };
    union {
        UInt4 stepY = {};
        struct {
            uint32_t rStepY, gStepY, bStepY, zStepY;
        };
    };
    int32_t originX = 0, originY = 0;
};

// Texture coordinates of a polygon, anchored like its colours.
struct TexturePlanes {
    union {
        UInt4 texOrigin = {};
        struct {
            uint32_t uOrigin, vOrigin;
        };
    };
    union {
        UInt4 texStepX = {};
        struct {
            uint32_t uStepX, vStepX;
        };
    };
    union {
        UInt4 texStepY = {};
        struct {
            uint32_t uStepY, vStepY;
        };
    };

    // For perspective: the coordinates multiplied by the depth, and the depth.
    bool inPerspective = false;
    struct Place {
        float u = 0, v = 0, z = 0;
    } placeOrigin, placeStepX, placeStepY;
};

struct Planes : ColourPlanes, TexturePlanes {};

// The corners of the triangle that ends at corner k of a polygon cut into a fan.
inline std::array<int, 3> FanTriangle(const int* indices, int k) {
    return {indices[0], indices[k - 1], indices[k]};
}

// The common part of all drawers, and the drawer of polygons with one flat colour.
class TVLSpanDrawer : public Planes {
  public:
    static constexpr int kMaxEdges = 64;
    static constexpr int kEdgeBits = 24;

    TVLSpanDrawer() = default;
    virtual ~TVLSpanDrawer() = default;
    TVLSpanDrawer(const TVLSpanDrawer&) = delete;
    TVLSpanDrawer& operator=(const TVLSpanDrawer&) = delete;

    // Chooses the filler. To be called after every change of target, depth buffer, options, opacity or texture.
    virtual void SelectFillers();

    void SetTarget(const TVLPixelMap* map);
    void SetClip(int left, int top, int right, int bottom);
    void SetClipRect(const TVLRect* rect);  // null: the whole target
    TVLRect* GetClipRect(TVLRect* rect) const;

    // Points are x and y in pixels and the depth; `pixel` is a pixel of the target. All polygons have to be convex.
    virtual void FillFlatPolygon(const Vector3* points, const int* indices, int count, uint32_t pixel);
    // Three indices for each triangle. One pixel for each, or a single one for all.
    void FillFlatTriangles(const Vector3* points, const int* indices, int count, std::span<const uint32_t> pixels);

    SpanFiller filler = FillNone;

    // Right and bottom do not belong to the rectangle.
    int32_t clipLeft = 0, clipTop = 0, clipRight = 0, clipBottom = 0;
    TVLPixelMap target;
    int32_t* zBuffer = nullptr;           // one depth for each pixel of the target, the top row first
    const uint32_t* rampTable = nullptr;  // 512 colours of a gradient fill
    int32_t options = kSpanDefault;
    int32_t opacity = kOpaque;
    // Shadows only darken: by so much at least, of kOpaque, and once where they overlap. Negative: no shadow.
    int32_t darkening = -1;
    bool carriesLines = false;  // stands back from lines that are drawn at its depth
    uint32_t zBias = 0;         // added to every depth
    uint32_t colour = 0;        // the kind of a gradient fill

    // The polygon's edges that cross rows of the clip rectangle, in the polygon's order. x has kEdgeBits fraction bits,
    // so that tall edges end where they should, and belongs to the centre of the edge's current row; fillers advance
    // it.
    int64_t edgeX[kMaxEdges];
    int64_t edgeStep[kMaxEdges];
    int32_t edgeFirstRow[kMaxEdges];
    int32_t edgeEndRow[kMaxEdges];
    int32_t topEdge = 0;

  protected:
    // Three indices for each triangle (triangle_filling.h).
    template <typename Kind>
    void FillList(const Kind& kind, const Vector3* points, const int* indices, int count);

    // A polygon whose planes are set.
    void FillByEdges(const Vector3* points, const int* indices, int count, SpanFiller fill) {
        if (const int edges = SetEdges(points, indices, count)) WalkEdges(edges, fill);
    }
    // Fills the edge arrays. Returns the number of edges, 0 when the polygon touches no pixel of the clip rectangle.
    int SetEdges(const Vector3* points, const int* indices, int count);
    // Pairs the left and the right chain of edges from the top down.
    void WalkEdges(int edgeCount, SpanFiller fill);

  private:
    // One of the four whose rows were found.
    void FillTriangle(const Vector3* points, const int* indices, const Planes& planes, SpanFiller fill,
                      const FewRows& rows, int triangle);
    template <typename Kind>
    void FillFewPixels(const Kind& kind, const Planes& planes, int row, int x, int end) const;
    template <int most>
    int SetEdgesOf(const Vector3* points, const int* indices, int count);
};
