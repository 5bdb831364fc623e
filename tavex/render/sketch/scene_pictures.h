// Has a scene draw the pictures that a sketch is made from.
#pragma once

#include <cstdint>

class CSketchRenderer;
class CUniverse;

// What its view shows, in this size and in the view's own style. The edge image is still to be computed.
// False without memory.
bool TakeSketchPictures(CUniverse& scene, int32_t width, int32_t height, CSketchRenderer& sketch);
