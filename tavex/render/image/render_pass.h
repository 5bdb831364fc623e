// Makes the rows of a final image, on all processors.
#pragma once

#include "tavex/base/vlcore/PublicAPI/pixel_map.h"
#include "tavex/render/image/fragment_shading.h"

struct ImageFrame {
    int left = 0, top = 0;  // of the image, in the pixels that the meshes are projected to
    int width = 0, height = 0;
    bool antialiasing = false;
    Vector3 background;                     // 0 to 1
    const TVLPixelMap* backdrop = nullptr;  // a picture in place of the colour, as large as the image
    bool isOpaque = false;                  // what stands behind the scene belongs to the image
};

// False when the user cancelled it or the receiver has no room.
bool MakeImage(std::span<const ImageMesh> meshes, ShadingSetup setup, const ImageFrame& frame, ImageReceiver& receiver);

// Fills the depth map of a light, which has room for it.
void MakeDepthMap(std::span<const ImageMesh> meshes, ShadingSetup setup, light& source);
