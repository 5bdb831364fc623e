// Clothes that come off the body.
#pragma once

#include "tools/mkcontent/body_mesh.h"

// The faces of one material, laid flat.
BodyMesh TakeOff(const BodyMesh& dressed, const std::string& material);

// Gives them new places on the texture: the front as one piece on the left half of a picture, the back on the right.
void LayFlat(BodyMesh& mesh, const std::string& material);
