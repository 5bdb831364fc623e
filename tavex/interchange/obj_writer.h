// Writes a mesh as Wavefront OBJ, with its groups, materials and texture coordinates.
#pragma once

#include <string>

#include "tavex/scene/geometry/mesh.h"

std::string WriteObjText(const GeomMesh& mesh);
std::string InOneWord(std::string name);  // as it names materials: readers take one word
