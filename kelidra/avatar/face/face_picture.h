// From the file of a photo to the picture that is painted on the avatar's face.
#pragma once

#include "kelidra/avatar/face/face_grid.h"
#include "kelidra/engine/images/planar_image.h"

namespace kelidra {

inline constexpr int kPhotoSide = 256;

// Scaled to fit a black square of kPhotoSide, and opaque. Nothing for a file that cannot be read.
std::optional<CImage> LoadPhoto(const std::string& path);

// Each triangle of the grid, cut out of the photo and pasted at its place on the texture.
CImage WarpPhoto(const CImage& photo, const CFaceGrid& grid);

}  // namespace kelidra
