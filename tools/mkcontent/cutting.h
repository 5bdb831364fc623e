// Where clothes lie on their texture.
#pragma once

#include "tools/mkcontent/body_mesh.h"

// Lays the faces of some materials flat without stretching them, as a tailor cuts cloth: the front as one piece on the
// left half of a picture, the back on the right, sleeves or shoes below them.
void LayFlat(BodyMesh& mesh, const std::vector<std::string>& materials);
