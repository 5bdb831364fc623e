// Triangles into planes of bytes, row by row. Only those are drawn whose corners run counter-clockwise as seen. The row
// of the lowest corner is left out; both ends of a row are drawn.
#pragma once

#include <span>

#include "kelidra/engine/images/planar_image.h"

namespace kelidra {

struct CTriVertex {
    float x = 0, y = 0;  // in the target's pixels
    float u = 0, v = 0;  // in the source's
};

void RotateTopVertexFirst(CTriVertex& a, CTriVertex& b, CTriVertex& c);  // the winding stays

// What lies outside the target is not drawn; beyond the source its edge is taken.
void FillTriangle(std::span<uint8_t> plane, int pitch, uint8_t value, CTriVertex a, CTriVertex b, CTriVertex c);
void TextureTriangle(CImage& target, const CImage& source, CTriVertex a, CTriVertex b, CTriVertex c);

}  // namespace kelidra
