// The display modes of a render context.
#pragma once

#include "tavex/base/math_types.h"

class TVLRenderContext;

enum DisplayModes {
    kModeSmooth = 0,          // vertex colours, lit and interpolated
    kModeRamp = 1,            // lit through a colour ramp
    kModeCartoon = 2,         // a few tones
    kModeFlat = 3,            // one colour for each face
    kModeTexture = 4,         // the texture as it is
    kModeSmoothMap = 5,       // as 0
    kModeLitTexture = 6,      // the texture, lit by the vertex colours
    kModeWire = 7,            // edges as lines
    kModeDots = 8,            // vertices as dots
    kModePick = 9,            // draws nothing, records what lies in the clip rectangle
    kModeEnvMap = 10,         // lit by the environment map
    kModeEnvMapTexture = 11,  // the texture, lit by the environment map
    kModeCount = 12,
};

// Draws primitives of the mesh that its context transformed last, cut off at the near plane. Indices are vertices of
// that mesh; for points and lines null means all in order. A null colour means the default colour of the mode.
class TVLPrimitiveDrawer {
  public:
    explicit TVLPrimitiveDrawer(TVLRenderContext& context) : context(context) {}
    virtual ~TVLPrimitiveDrawer() = default;
    TVLPrimitiveDrawer(const TVLPrimitiveDrawer&) = delete;
    TVLPrimitiveDrawer& operator=(const TVLPrimitiveDrawer&) = delete;

    // A convex polygon. False when it turns its back to the viewer.
    virtual bool DrawPolygon(const int* indices, int count, const Vector3* rgb) = 0;

    virtual void DrawTriangles(const int* indices, int count, const Vector3* rgb);
    void DrawQuads(const int* indices, int count, const Vector3* rgb);
    void DrawTriangleStrip(const int* indices, int count, const Vector3* rgb);
    void DrawTriangleFan(const int* indices, int count, const Vector3* rgb);
    void DrawQuadStrip(const int* indices, int count, const Vector3* rgb);

    void DrawPoints(const int* indices, int count, const Vector3* rgb);
    // Connected: one line through all points; else each two make a line.
    void DrawLines(const int* indices, int count, const Vector3* rgb, bool connected);

    // Normals for the flat mode: those of a list about to be drawn, or that of a single polygon.
    const Vector3* faceNormals = nullptr;
    const Vector3* faceNormalCursor = nullptr;

  protected:
    TVLRenderContext& context;

  private:
    class ListCursors;
};
