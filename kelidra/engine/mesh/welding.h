// Merges the vertices of an absolute mesh that lie at the same place.
#pragma once

#include "kelidra/engine/mesh/mesh.h"

namespace kelidra {

enum class Welding {
    EachPart,          // parts keep their own vertices
    FirstPartOwns,     // a shared vertex belongs to the first part that has it
    SiblingsToParent,  // likewise, but one that siblings share goes to their parent
};

void WeldVertices(CMesh& mesh, Welding how);

}  // namespace kelidra
