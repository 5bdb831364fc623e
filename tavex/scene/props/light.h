// A light: infinitely far (only its direction counts) or a spot with a cone and a reach. It lights the preview and the
// final image, where it can cast shadows through a depth map.
#pragma once

#include <cstdint>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/scene/actor/actor.h"

class camera;

enum LightType : int32_t { kInfiniteLight, kSpotLight };

struct LightContribution {
    float red = 0, green = 0, blue = 0;
};

class light : public actor {
  public:
    using actor::actor;
    void Reset() override;
    int32_t NotifyOwner(int32_t code, int32_t value = 0) override;

    // A spot light gets its lamp, cone and reach channels, and a place outside of what casts shadows.
    int SetLightType(int type);

    void SetLightOn(bool on) { lightOn = on; }
    bool IsLightOn() const { return lightOn; }

    // Colour as the channels hold it; not raw: with the intensity.
    RGBColor ColorChannels(bool raw);
    void SetColour(const RGBColor& colour, bool keepIntensity);
    void SetIntensityNormalized(float value);
    float Brightness();

    // Where the light comes from, as seen from the scene or from the current camera.
    Vector3 GetDirection(bool cameraRelative);
    void SetDirection(const Vector3& direction, bool cameraRelative);

    // Preview: adds itself to the lights of the current render context.
    void AddToRenderContext();

    // Final image: once before the render, then for each shaded point. The table holds the highlight by the cosine in
    // tableSize + 1 entries. Answers whether the point is lit.
    void PrepareForRender(const Matrix4& space);
    bool Illuminate(const Vector3& normal, const Vector3& point, LightContribution* diffuse,
                    LightContribution* specular, bool skip, const float* specularTable, int tableSize);

    // Shadows. The map is rendered through the depth camera before the image is.
    void SetDoShadow(bool on) { doShadow = on; }
    bool CastsShadow() const { return lightOn && depthMapStrength > 0 && doShadow; }
    void SetDepthMapSize(int size) { depthMapSize = size; }
    void SetDepthCamera(camera* object) { depthCamera = object; }
    void MakeDepthCamera();  // hangs on the light; SetLightType then fits it
    void AllocateDepthMap();
    void FreeDepthMap() { depthMap = {}; }
    void RenderDepthMap();
    // How much of the light reaches a point given in pixels and depth of the map: from 1 - strength to 1. The slopes
    // say by how much its surface comes nearer from one pixel to the next.
    float ShadowFactor(const Vector3& point, float slopeX = 0, float slopeY = 0) const;
    // How far behind what casts it a shadow begins, at a depth of the map.
    float DepthTolerance(float depth) const;

    int Draw(const Matrix4& view) override;
    int DrawGeometry() override;
    void ScreenDepthRange(const Matrix4& view, float* nearest, float* farthest) override;
    void BuildBoxGeometry(float, float, float, float, float, float) override { CopyGeometryAsAlternate(); }
    void ExtendBounds(BoundingBox*) override {}  // lights cast no shadow
    JointPoints ComputeJointPoints() override;

    void Write(SceneWriter& out) override;  // tavex/fileformat
    int WriteRib(std::FILE* file) override;

    // Written by the light's channels.
    float colourRed = 1, colourGreen = 1, colourBlue = 1;
    float intensity = 1;
    float cosFalloffStart = 1, cosFalloffEnd = 0.8660254f;  // cosines of half the inner and the outer cone angle
    float attenStart = 0, attenEnd = 0;                     // distances; no attenuation when the end is 0
    float depthMapStrength = 1;
    static constexpr int32_t kDepthMapSize = 1024;  // smaller ones show steps in large images, larger ones take long
    int32_t depthMapSize = kDepthMapSize;           // pixels of one side

    int32_t lightType = kInfiniteLight;
    bool lightOn = true;
    bool doShadow = false;
    ObjectRef<camera> depthCamera;
    Matrix4 depthMatrix;          // world to pixels of the depth map
    std::vector<float> depthMap;  // rows of depthMapSize; larger is nearer to the light, 0 is empty

  private:
    void BecomeSpot(bool wasInfinite);
    void BecomeInfinite();
    CChannel* ColourChannel(int index);
    void SetLampMaterials();
    float SpotShare(const Vector3& toLight, float distance) const;
    void MeasureDepthMap();
    float ShadowFactorAt(const Vector3& point, const Vector3& normal, const Vector3& inRenderSpace) const;
    bool IsDrawnInView() const;
    bool ShowsDirection() const;

    Matrix4 renderSpace;  // world to the space of the normals
    Matrix4 planesToMap;  // from there: their normals and what they lie away from the origin
    struct {
        float pixel = 1;      // its width, where w is 1
        float deepening = 1;  // the growth of depth and of w with the distance, before the division by w
        float narrowing = 0;
    } mapScale;
    Vector3 renderDirection = {0, 0, 1};
    Vector3 renderPosition;
    LightContribution renderColour;  // 0 to 65535
};
