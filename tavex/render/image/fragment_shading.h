// The colour of a sample of a final image: its surfaces from front to back, lit, textured and see-through.
#pragma once

#include "tavex/render/image/scan_conversion.h"

class light;

// What all samples of an image have in common. Normals stand in the space of the camera (x right, y up, z towards the
// viewer), positions in the world.
struct ShadingSetup {
    void SetDepths(float newNearest, float farthest) {
        nearest = newNearest;
        depthRange = newNearest - farthest < 0.00001f ? 1 : newNearest - farthest;
    }

    std::vector<light*> lights;  // prepared for the space of the camera
    Matrix4 toCamera, toWorld;
    Vector3 eye;  // in the space of the camera
    bool useTexture = true, useBump = true;
    bool depthCue = false;
    float nearest = 0, depthRange = 1;
};

// Colours run from 0 to 1. Coverage says how much of the background is hidden, substance how much would be without fog.
struct SampleColour {
    Vector3 colour;
    float coverage = 0, substance = 0;
};

SampleColour ShadeSample(const ShadingSetup& setup, std::span<const Fragment> fragments);

// What a light's depth map keeps of a sample: the middle between the surface that stops the light and the next one.
// Where nothing lies behind the surface nothing can be in its shadow.
float OccluderDepth(const ShadingSetup& setup, const light& source, std::span<const Fragment> fragments);
