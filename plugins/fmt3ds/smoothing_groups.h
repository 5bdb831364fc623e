// Which triangles of a mesh are shaded smoothly across their common edges.
#pragma once

#include "plugins/fmt3ds/corner_welding.h"

// Across each edge of a triangle (corners 0-1, 1-2, 2-0) the other triangle, or -1. An edge joins two triangles at
// most: more of them stay apart.
using TriangleLinks = std::array<int32_t, 3>;
std::vector<TriangleLinks> BuildTriangleLinks(const WeldedMesh& mesh);

// Triangles that hang together smoothly get one number, in the order of their first triangle. After 31 comes 0 again.
void AssignSmoothingGroups(WeldedMesh& mesh);
