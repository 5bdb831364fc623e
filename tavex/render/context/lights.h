// The lights of a render context, and the ball that shows a set of lights.
#pragma once

#include <cstdint>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

// One light of the preview.
struct TVLLight {
    enum Kind : int32_t { kDistant = 1, kPoint = 2, kSpot = 3 };
    enum Attenuation : int32_t { kByDistance, kByDistanceSquared, kNotAttenuated, kBetweenRanges };

    // Cosines of the angles where the cone's light ends and where it begins to fall off.
    void SetCone(float outer, float inner);
    void SetRange(float nearest, float farthest);

    Kind kind = kDistant;
    Vector3 direction{1, 1, -1};  // towards the light
    Vector3 color{0.9f, 0.9f, 0.9f};
    Vector3 specular{0.7f, 0.7f, 0.7f};
    Vector3 position;
    float coneOuter = 0.5f, coneInner = 0.8f, coneScale = 1 / 0.3f;
    float rangeNear = 1, rangeFar = 2, rangeScale = 1;
    Attenuation attenuation = kByDistance;
    bool off = false;

    // In the space of the mesh that is drawn; set by the context.
    Vector3 directionEye, positionEye;
};

// One light of the ball.
class TVLSphereLight {
  public:
    void SetColor(int red, int green, int blue);  // 0 to 255
    // x and y are a point on the disc of the ball seen from the front; z says only front or back.
    void SetDirection(const Vector3& d);
    void SetHighlight(float sharpness, float strength);

    uint32_t packedColor = 0;  // 0x00RRGGBB
    Vector3 direction, unitDirection;
    int32_t colorLevels[3] = {};
    int32_t fixedDirection[3] = {};  // unitDirection x 1024
    int32_t highlight[257] = {};     // by how directly the light is reflected to the eye
};

// The direction of the point of a hemisphere above (x, y) of its disc.
Vector3 MapDiscToHemisphere(const Vector3& d);

// Draws a lit ball: the picture of the lighting for the environment-map modes, and the light control of the interface.
class TVLLightSet {
  public:
    TVLLightSet();  // five dim coloured lights with bright highlights

    TVLRect BoundsAt(int x, int y) const;
    // Into 32-bit pixels, with a smooth rim.
    void RenderSphere(const TVLPixelMap& target, int centreX, int centreY) const;

    int32_t diameter = 0;  // in pixels
    std::vector<TVLSphereLight> sphereLights;
};
