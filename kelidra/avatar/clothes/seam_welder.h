// Joins members that come from different meshes into one, so that they share the vertices at their seams.
#pragma once

#include <span>

#include "kelidra/engine/mesh/mesh.h"

namespace kelidra {

struct MemberSource {
    const CMesh* mesh = nullptr;  // absolute
    int member = 0;
};

// An absolute mesh with the members of `base`, each with the vertices and faces of its source. A vertex on a seam
// belongs to the first member that has it, or to the parent of two siblings that have it.
MeshPtr WeldMembers(const CMesh& base, std::span<const MemberSource> sources);

}  // namespace kelidra
