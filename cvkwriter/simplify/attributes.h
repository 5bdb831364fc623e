// What a progressive mesh has beside its geometry: materials, textures, normals, placement.
#pragma once

#include <vector>

#include "cvkwriter/simplify/indexed_mesh.h"

namespace kvo {

class DuTrans;
class MaterialGroupSet;

// Gives the object, whose faces have the indices of the mesh's, the attributes of the mesh and of the source. Corner
// rotations[f] of the mesh's face f became corner 0.
void CopyProgressiveAttributes(const IMESH& mesh, const std::vector<int>& rotations, DuTrans& source, DuTrans& object);

// The groups come from the source when it has a texture or groups, otherwise from the mesh's materials.
void LoadMaterialTextures(MaterialGroupSet& set, const IMESH& mesh, DuTrans& source);

}  // namespace kvo
