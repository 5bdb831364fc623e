// A quick picture in place of the final image while the user drags something: polygons from the farthest to the
// nearest.
#pragma once

#include <span>

#include "tavex/render/image/image_renderer.h"

void DrawDepthTree(std::span<const ImageMesh> meshes, const CUniverse& scene);
