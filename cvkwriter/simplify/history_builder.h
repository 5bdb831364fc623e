// Builds a progressive mesh object from a simplified mesh.
#pragma once

#include "cvkwriter/simplify/quadric_simplifier.h"

namespace kvo {

class DuTrans;

// Fills an empty object with the mesh at full detail, its history, and all that the source has beside its geometry.
void BuildUmfHistory(const SimplifiedMesh& simplified, DuTrans& source, bool keepNormals, DuTrans& object);

}  // namespace kvo
