// How the surface of a named part of a mesh looks. Actors and figures keep chains of these records, one for each
// material name of their meshes; every mesh material (GeomMaterial) points to the record that holds its settings.
#pragma once

#include <cstdint>

enum MaterialFlag : uint32_t {
    kKsIgnoreTexture = 1,
    kReflectThruLights = 2,
    kReflectThruKd = 4,
};

struct MaterialRecord {
    char name[32] = {};
    float KdColor[4] = {1, 1, 1, 1};
    float KsColor[4] = {1, 1, 1, 1};
    float TextureColor[4] = {1, 1, 1, 1};
    float KaColor[4] = {0, 0, 0, 1};
    float ReflectionColor[4] = {1, 1, 1, 1};
    float NsExponent = 30;
    float bumpStrength = 1;
    float reflectionStrength = 1;
    float tMin = 0;
    float tMax = 0;
    float tExpo = 0.6f;

    // Places in the lists of the image-map registry, from 1. Place 1 stands for "no image".
    int32_t textureIndex = 1;
    int32_t reflectionIndex = 1;
    int32_t transparencyIndex = 1;
    int32_t bumpIndex = 1;

    uint32_t flags = kReflectThruLights;
    MaterialRecord* next = nullptr;  // the next record of the chain, owned by whoever owns the chain
};

// Copies everything but the chain link.
void CopyMaterial(MaterialRecord* destination, const MaterialRecord& source);
