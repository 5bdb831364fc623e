// The polygons of a final image: all meshes in one form, cut off behind the eye and brought to the screen.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "tavex/render/image/image_renderer.h"
#include "tavex/render/tex_coord.h"

struct ImageCorner {
    double x = 0, y = 0, z = 0;  // in pixels; larger z is nearer
    float w = 1;                 // until it is on the screen, then 1 / w
    Vector3 normal, position;
    TVLTexCoord tex;
    TextureBasis basis;
};

// A material with what is computed once for an image.
struct ImageMaterial {
    explicit ImageMaterial(const MaterialRecord& record);

    static constexpr int kSteps = 1023;
    const MaterialRecord* record;
    std::vector<float> highlight;  // by the cosine between reflection and eye, kSteps + 1 entries
};

struct ImagePolygon {
    std::span<const ImageCorner> corners;
    const ImageMaterial* material = nullptr;
    bool hasTexture = false, hasBasis = false, isFloor = false;
    float top = 0, bottom = 0;
};

struct ImagePolygons {
    // Their places count from the upper left corner of the image.
    ImagePolygons(std::span<const ImageMesh> meshes, int left, int top);

    std::vector<ImagePolygon> polygons;  // in the order of the meshes and their elements
    std::vector<std::vector<ImageCorner>> corners;
    std::vector<std::unique_ptr<ImageMaterial>> materials;
};

// The part of a polygon in front of the eye, where w is negative. Corners without perspective have a w of 1.
void ClipPolygon(std::vector<ImageCorner>& corners);
