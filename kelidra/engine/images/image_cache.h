// CImage::LoadFile keeps the 32 images that were used last, under their names without regard to case.
#pragma once

#include <string>

#include "kelidra/engine/images/planar_image.h"

namespace kelidra {

// The next load of this name reads the file again. CImage's own writers see to that themselves.
void UncacheImage(const std::string& name);

}  // namespace kelidra
