// Mesh cache files ("QKO"): the picture of a finished mesh in the memory of a 32-bit program, and its materials.
#pragma once

#include "kelidra/engine/mesh/mesh.h"

namespace kelidra {

// Null, with nothing entered in the material table, when the file is missing or damaged.
MeshPtr ReadMeshCache(const std::string& path);

}  // namespace kelidra
