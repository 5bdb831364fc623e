// The renderer of the views. A context transforms, lights and draws one mesh after the other into the pixels and the
// depth buffer of its target.
//
// A frame:  AttachTarget, SyncTarget; CreateZBuffer when ZView is null; NextFrameDepth; SetClipRect; ClearRect.
// A mesh:   the arrays; SetShadeMode, the material colours, SetDisplayMode; TransformLights, SetEyeFromMatrix;
//           TransformMesh; SetTexture and PrepareTextureCoords; then its polygons through ActiveDrawerForMode.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "platform/gdi.h"
#include "tavex/base/math_types.h"
#include "tavex/base/vlcore/PublicAPI/pixel_map.h"
#include "tavex/render/context/display_mode_drawers.h"
#include "tavex/render/context/lights.h"
#include "tavex/render/pick_hit.h"
#include "tavex/render/tex_coord.h"

class TVLImage;
class TVLLineRenderer;
class TVLWindowSurfaces;
struct TVLColorRamp;

// A mesh as the caller handed it in and as the context transformed it. Can be kept and drawn again later.
struct TVLRenderState {
    static constexpr int kSpare = 64;  // room for what clipping adds to each array

    // The caller's arrays, which have to stay alive. Strides count floats.
    const float* vertices = nullptr;
    const float* normals = nullptr;
    const float* texCoords = nullptr;
    const Vector3* colors = nullptr;
    int vertexCount = 0, normalCount = 0, texCoordCount = 0, colorCount = 0;
    int vertexStride = 3, normalStride = 3, texCoordStride = 3;
    float textureRepeatU = 1, textureRepeatV = 1;

    std::vector<Vector3> eyePoints;     // x and y before the division, and the distance
    std::vector<Vector3> screenPoints;  // x and y in pixels, and the reciprocal distance
    std::vector<Vector3> shadedColors;
    std::vector<float> intensities;
    std::vector<uint32_t> shadeMarks;  // a vertex is shaded when its mark is the current one
    std::vector<TVLTexCoord> texCoords2D;
    std::vector<TVLTexCoord> envCoords;  // of each normal

    Vector3 eyeDirection;
    Vector3 viewCentre;
    bool clipNear = false;  // some vertex lies before the near plane
    bool orthographic = false;
    int displayMode = kModeSmooth;
};

class TVLRenderContext {
  public:
    // Lights the corners of a polygon into shadedColors, or into intensities. Null vertices: all in order; null colour:
    // the default colour.
    using ColorCallback = void (*)(TVLRenderContext& context, const int* vertices, int count, const Vector3* color);
    using IntensityCallback = void (*)(TVLRenderContext& context, const int* vertices, int count);

    TVLRenderContext();  // without target, with one light
    ~TVLRenderContext();
    TVLRenderContext(const TVLRenderContext&) = delete;
    TVLRenderContext& operator=(const TVLRenderContext&) = delete;

    // --- Target: somebody's pixels, or a window image of its own (targets.cpp) ---
    bool AttachTarget(const TVLPixelMap* map);  // SyncTarget makes it known to the drawers
    void SyncTarget();
    const TVLPixelMap* Target() const { return &target; }
    bool CreateWindowTarget(int width, int height, int depth, host::HWND window, bool useDirectDraw);
    void FreeTarget();
    TVLImage* WindowImage() const { return windowImage.get(); }
    bool HasDirectDraw() const;
    bool UsesDrawDib() const;
    bool SetDrawDib(bool on);
    void SetTargetOrigin(int x, int y);
    bool PresentToDC(host::HDC dc);
    bool PresentToWindow(host::HWND window, bool centre);
    bool Lock();
    void Unlock();
    host::HDC GetDC();
    void ReleaseDC();

    void SetClipRect(int left, int top, int right, int bottom);
    void SetClip(const TVLRect* rect);  // null: the whole target
    const TVLRect& ClipRect() const { return clipRect; }

    void SetBackgroundColor(const Vector3& color);
    void ClearRect(const TVLRect* rect);
    void Clear(const TVLRect* rect);  // NextFrameDepth and ClearRect

    // --- Depth buffer. It is cleared only every eighth frame: each frame's depths lie above those of the last ---
    bool CreateZBuffer();
    void FreeZBuffer();
    bool SetZView(const TVLPixelMap* view);  // null: none
    bool AttachZView(const TVLPixelMap* view);
    const TVLPixelMap* ZView() const { return zBase ? &zView : nullptr; }
    void NextFrameDepth();
    void SetZEnabled(bool on);
    bool ZEnabled() const { return zEnabled; }

    // --- The mesh: its arrays and the way to the screen (vertices.cpp) ---
    void SetVertexArray(const float* points, int stride, int count);
    void SetNormalArray(const float* normals, int stride, int count);
    void SetColorArray(const Vector3* colors, int count);  // null: one colour for each polygon
    void SetTextureArray(const float* texCoords, int stride, int count);
    void SetTextureRepeat(float u, float v);

    // Row vectors. A matrix whose fourth column is (0, 0, 0, x) has no perspective; then depth is its third column.
    bool TransformMesh(const float matrix[16], const Vector3& scale, const Vector3& offset);
    // The same with a frame: three axes and an origin, whose third column is the depth. It is in perspective when the
    // mesh before was.
    bool TransformMeshAffine(const float frame[12], const Vector3& scale, const Vector3& offset);
    bool PrepareTextureCoords();
    bool ComputeEnvCoords(const float frame[12]);
    bool ComputeEnvCoordsFromMatrix(const float matrix[16]);
    void ResetIntensities() { ++shadeMark; }          // shade all vertices again
    uint32_t ShadeMark() const { return shadeMark; }  // another one whenever a mesh is drawn anew

    void SetDepthScale(float scale);  // the near plane lies at this distance; at least 1/64
    float DepthScale() const { return depthScale; }
    float NearDistance() const { return kNearDistance; }
    void SetViewScale(const Vector3& scale) { viewScale = scale; }
    void SetViewOffset(const Vector3& offset) { viewOffset = offset; }

    bool IsOrthographic() const { return mesh.orthographic; }
    bool ClipNear() const { return mesh.clipNear; }
    const Vector3* EyePoints() const { return mesh.eyePoints.data(); }
    const Vector3* ScreenPoints() const { return mesh.screenPoints.data(); }
    Vector3 Project(const Vector3& eyePoint) const;

    void SaveState(std::unique_ptr<TVLRenderState>& slot);
    void RestoreState(TVLRenderState& state);  // takes the arrays back out of it

    // --- Light and material (vertex_lighting.cpp) ---
    void TransformLights(const float matrix[16]);
    void TransformLightsToFrame(const float frame[12]);
    void SetEyeFromMatrix(const float matrix[16], bool negate);
    void SetEyeFromFrame(const float frame[12], bool negate);
    // 0, 1: each vertex once; 2: colours as they are; 4: not at all; any other: always anew.
    void SetShadeMode(int mode);
    void SetAmbientLight(const Vector3& color);
    void SetMaterialColor(const Vector3& color);  // what the ambient light falls on
    void SetEmissiveColor(const Vector3& color);
    void SetSpecularColor(const Vector3& color);
    const Vector3& EmissiveColor() const { return emissiveColor; }
    Vector3 ShadeColor(int vertex, const Vector3& normal, const Vector3& color) const;
    // The same for four vertices at once.
    std::array<Vector3, 4> ShadeFour(const std::array<int, 4>& vertices, const std::array<Vector3, 4>& normals,
                                     const std::array<Vector3, 4>& colors) const;
    // The same for flat triangles, three corners for each: as they look at their first corner.
    void ShadeFaces(std::span<const int> corners, const Vector3* normals, const Vector3& color, Vector3* shaded) const;
    float VertexIntensity(const Vector3& normal) const;
    // For the callbacks: first the colour of the polygon, then for each of its vertices whether it has to be shaded in
    // this colour. It then counts as shaded.
    void ShadeIn(const Vector3& color) {
        if (color != markedColor) ResetIntensities();
        markedColor = color;
    }
    bool NeedsShading(int vertex) { return std::exchange(mesh.shadeMarks[vertex], shadeMark) != shadeMark; }

    std::vector<TVLLight> lights;
    float specularExponent = 10, specularStrength = 1;
    bool twoSidedLighting = false;
    Vector3 defaultColor{0.5f, 0.5f, 0.5f};
    ColorCallback colorCallback = nullptr;
    IntensityCallback intensityCallback = nullptr;

    // Colours fade to the fog colour with the distance. An even fog begins at fogNear and is complete behind
    // 1 / fogScale more. A haze begins at fogCurve, thickens ever more slowly, and takes the components of a colour one
    // after the other: those with the largest gain (up to 1) first.
    enum FogMode : int32_t { kHaze = 1, kEvenFog = 2 };
    bool depthCue = false;
    int32_t fogMode = kEvenFog;
    Vector3 fogColor;
    float fogNear = 0.25f, fogScale = 1 / 63.0f;
    float fogCurve = 2;
    Vector3 fogGain{0, 0.5f, 255 / 256.0f};
    // A colour as it looks at the distance of a vertex.
    Vector3 Fogged(int vertex, const Vector3& color) const { return Fogged(vertex, color, fogColor); }

    // --- Textures, colour ramps and the environment map (textures_and_ramps.cpp) ---
    enum TextureKind { kSurfaceTexture = 0, kEnvironmentMap = 2 };
    void SetTexture(const TVLPixelMap* map, TextureKind kind = kSurfaceTexture);
    const TVLPixelMap* Texture() const { return texture; }
    bool MakeEnvironmentMap();  // a picture of a ball under lightSet
    void SetPerspectiveTextures(bool on);
    void SetClampTextures(bool on);
    void SetBilinearTextures(bool on);
    const TVLColorRamp* FindColorRamp(const Vector3& color);
    TVLLightSet lightSet;

    // --- Drawing ---
    void SetDisplayMode(int mode);
    int DisplayMode() const { return mesh.displayMode; }
    // What draws the polygons, lines and points of the mesh. -1: in the current mode.
    TVLPrimitiveDrawer* ActiveDrawerForMode(int mode = -1);
    TVLLineRenderer* LineRenderer();

    void SetOpacity(float opacity);
    float Opacity() const { return opacity; }
    void SetSpanOptions(int options);  // bits of SpanOptions
    int SpanOptions() const { return spanOptions; }
    void SetSmoothLines(bool on);
    bool SmoothLines() const { return smoothLines; }
    void SetBackfaceCulling(bool on);
    void SetCarriesLines(bool on);  // polygons make room for lines that are drawn on them
    // Shadows only darken what is there: by this share at least, and once where they overlap. Nothing: no shadow.
    void SetDarkening(std::optional<float> least);
    // True: a polygon faces the viewer when its corners run clockwise on the screen.
    void ResyncDrawers(bool frontFacing);

    // Indices for each corner of the polygons about to be drawn; null: the vertex indices serve.
    const int* cornerTexCoordIndices = nullptr;
    const int* cornerNormalIndices = nullptr;

    // --- Picking: display mode 9 in a small clip rectangle (picking.cpp) ---
    void SetLineParams(intptr_t id, intptr_t tag);  // what the next hits are recorded with
    void ClearHitList();
    int HitCount() const;
    // With sort the farthest comes first.
    std::span<const TVLHit> SortHits(bool sort);

    // What the files of this folder draw with.
    struct Drawers;
    std::unique_ptr<Drawers> drawers;
    TVLRenderState mesh;
    bool frontFacing = true, cullingOff = false;

  private:
    static constexpr float kNearDistance = 1;
    static constexpr int32_t kDepthRange = 1 << 27;  // of one frame

    void SelectFillers();
    void UpdateAmbientTerm();
    void SetAxisLengths(const Vector3& length);
    Vector3 Fogged(int vertex, const Vector3& color, const Vector3& fog) const;

    TVLPixelMap target, zView;
    int32_t* zBase = nullptr;  // the top row of the depth buffer
    std::vector<int32_t> zBlock;
    int32_t depthOffset = 0;  // added to all depths of this frame
    bool zEnabled = true, smoothLines = true;
    TVLRect clipRect;
    Vector3 backgroundColor{0.3f, 0.3f, 0.3f};

    bool ReplaceSurfaces();
    std::unique_ptr<TVLImage> windowImage, envImage;
    std::unique_ptr<TVLWindowSurfaces> surfaces;
    TVLPoint targetOrigin;  // in the window
    int lockCount = 0, dcCount = 0;
    host::HDC targetDC = nullptr;

    Vector3 viewScale{1, 1, 1}, viewOffset;
    float depthScale = 0.125f;

    Vector3 ambientTerm, ambientLight{0.1f, 0.1f, 0.1f}, materialColor{1, 1, 1}, emissiveColor;
    Vector3 specularColor{0.8f, 0.8f, 0.8f};
    uint32_t shadeMark = 1;
    Vector3 markedColor;
    Vector3 axisLengthInverse{1, 1, 1};  // of the mesh's space, where its axes differ in length
    bool nonUniformScale = false;

    TVLPixelMap textureMap;
    const TVLPixelMap* texture = nullptr;
    Vector3 textureColor;  // its mean
    std::unordered_map<uint32_t, std::unique_ptr<TVLColorRamp>> rampCache;
    const TVLColorRamp* lastRamp = nullptr;

    float opacity = 1;
    int spanOptions = 14;
};

// The context that everything in the scene draws through; set while an image buffer is drawn into.
extern TVLRenderContext* gCurrentRenderContext;
