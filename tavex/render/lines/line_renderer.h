// Draws lines and dots into 16- and 32-bit pixels: with or without a depth buffer, anti-aliased, translucent or dashed.
// In pick mode nothing is drawn, and each line or dot that touches the clip rectangle is reported instead.
#pragma once

#include <cstdint>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/base/vlcore/PublicAPI/pixel_map.h"
#include "tavex/render/tex_coord.h"

// Positions are x and y in pixels of the target and the depth (the reciprocal of the distance: larger is nearer).
// The owner sets the plain fields before it draws.
class TVLLineRenderer {
  public:
    using PixelCallback = void (*)(int x, int y, uint8_t coverage, void* data);
    using PickCallback = void (*)(intptr_t pickId, int32_t depth, void* owner);

    TVLLineRenderer() { BuildRamp(); }
    TVLLineRenderer(const TVLLineRenderer&) = delete;
    TVLLineRenderer& operator=(const TVLLineRenderer&) = delete;

    // Anti-aliased lines are hidden by what is nearer, but only others leave their depth in the depth buffer.
    void SetSmooth(bool on) { smooth = on; }
    void SetOpacity(uint32_t newOpacity);       // 0 to 256, 256 opaque
    void SetTexture(const TVLPixelMap* image);  // for shaded lines; sides that are no powers of two: no texture

    // In `color`.
    void DrawLine(const Vector3& p0, const Vector3& p1);
    // The colour changes from one end to the other. With a texture the attributes are texture coordinates.
    void DrawShadedLine(const Vector3& p0, const Vector3& attribute0, const Vector3& p1, const Vector3& attribute1);
    // In `color`, whatever the depth buffer holds.
    void DrawSmoothLine(float x0, float y0, float x1, float y1);

    // The lines of shadows that are drawn from now on fall on a new picture.
    void ForgetShadows() { shaded.clear(); }

    // The same with elements of arrays.
    void DrawLineAt(const Vector3* points, int i, int j) { DrawLine(points[i], points[j]); }
    void DrawShadedLineAt(const Vector3* points, const Vector3* colors, int i, int j) {
        DrawShadedLine(points[i], colors[i], points[j], colors[j]);
    }
    void DrawTexturedLineAt(const Vector3* points, const TVLTexCoord* texCoords, int i, int j) {
        const int ends[] = {i, j};
        DrawTexturedEdge(points, texCoords, ends, ends);
    }
    void DrawTexturedEdge(const Vector3* points, const TVLTexCoord* texCoords, const int pointEnds[2],
                          const int texCoordEnds[2]);

    // A marker of 13 pixels, left out near the border of the clip rectangle.
    void DrawDot(const Vector3& p);
    void DrawDotAt(const Vector3* points, int index) { DrawDot(points[index]); }
    void DrawDot2D(float x, float y);  // whatever the depth buffer holds

    uint32_t color = 0;     // 0x00RRGGBB
    int darkening = -1;     // of 256: lines of one colour are shadows, which darken at least so much; -1 = they are not
    uint32_t dashMask = 0;  // steps whose number has one of these bits are left out; 0 = solid
    float thickness = 1;    // in pixels, of smooth lines; a step of a dashed one is as long

    TVLRect clipRect;
    const TVLPixelMap* target = nullptr;
    int32_t* zBuffer = nullptr;
    int32_t zOffset = 0;  // added to every depth

    // Takes the pixels in place of the target where there is no depth buffer.
    PixelCallback pixelCallback = nullptr;
    void* pixelCallbackData = nullptr;

    bool pickMode = false;
    intptr_t pickId = 0;
    PickCallback pickCallback = nullptr;
    void* pickOwner = nullptr;

  protected:
    // Red, green and blue (0 to 31) on which the texels fall as light; null: texels as they are.
    const uint8_t* textureTint = nullptr;

  private:
    struct End {
        Vector3 position, attribute;
    };

    template <typename ColorAt>
    void Draw(End from, End to, ColorAt&& colorAt);
    template <typename Pixel, typename ColorAt>
    void DrawSteps(const End& from, const End& to, ColorAt&& colorAt);
    void BuildRamp();
    int32_t FixedDepth(float depth) const;

    bool smooth = true;
    uint32_t opacity = 256;
    uint8_t ramp8[257];  // weight of a coverage of 0 to 256 at the current opacity
    const TVLPixelMap* texture = nullptr;
    std::vector<uint32_t> shaded;  // for each pixel of the target what the lines of shadows fall on
};
