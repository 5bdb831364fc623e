// The display modes of a render context. Each mode draws through a pair of drawers: one for meshes that lie wholly in
// front of the near plane, and one that clips.
#pragma once

#include "tavex/base/math_types.h"

class TVLRenderContext;

enum DisplayModes {
    kModeSmooth = 0,          // vertex colours, lit and interpolated
    kModeRamp = 1,            // lit through a colour ramp
    kModeCartoon = 2,         // a few tones
    kModeFlat = 3,            // one colour for each face
    kModeTexture = 4,         // the texture unlit
    kModeSmoothMap = 5,       // as 0
    kModeLitTexture = 6,      // the texture, lit by the vertex colours
    kModeWire = 7,            // edges as lines
    kModeDots = 8,            // vertices as dots
    kModePick = 9,            // draws nothing, records what lies in the clip rectangle
    kModeEnvMap = 10,         // lit by the environment map
    kModeEnvMapTexture = 11,  // the texture, lit by the environment map
};

// Draws the primitives of the mesh that its context transformed last. Indices are vertices of that mesh; a null index
// list of points and lines means the vertices in order. A null colour means the default colour of the mode.
class TVLPrimitiveDrawer {
  public:
    explicit TVLPrimitiveDrawer(TVLRenderContext& context) : context(context) {}
    virtual ~TVLPrimitiveDrawer() = default;
    TVLPrimitiveDrawer(const TVLPrimitiveDrawer&) = delete;
    TVLPrimitiveDrawer& operator=(const TVLPrimitiveDrawer&) = delete;

    // A convex polygon. False when it turns its back to the viewer.
    virtual bool DrawPolygon(const int* indices, int count, const Vector3* rgb) = 0;

    void DrawTriangles(const int* indices, int count, const Vector3* rgb);
    void DrawQuads(const int* indices, int count, const Vector3* rgb);
    void DrawTriangleStrip(const int* indices, int count, const Vector3* rgb);
    void DrawTriangleFan(const int* indices, int count, const Vector3* rgb);
    void DrawQuadStrip(const int* indices, int count, const Vector3* rgb);

    virtual void DrawPoints(const int* indices, int count, const Vector3* rgb) = 0;
    // Connected: one line through all points; else each two make a line.
    virtual void DrawLines(const int* indices, int count, const Vector3* rgb, bool connected) = 0;

    // Normals of the faces about to be drawn, for the flat modes: of a whole list, or of the next polygon.
    const Vector3* faceNormals = nullptr;
    const Vector3* faceNormalCursor = nullptr;

  protected:
    TVLRenderContext& context;
};
