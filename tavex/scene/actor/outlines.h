// The outline of a mesh as it is seen, for the sketch renderer: where faces that look towards the eye meet faces that
// look away, and its free borders.
#pragma once

#include <cstdint>
#include <vector>

#include "tavex/base/math_types.h"

struct GeomDisplayMesh;
struct GeomMesh;
class TVLEdgeTable;

// Seams to other meshes (see actor::CountSeamEdges) are no outlines.
bool IsOutlineEdge(const TVLEdgeTable& table, int edge, const uint8_t* faceAway);

// Appends polylines in pixels, from the projected positions and w of the display mesh. What lies behind the eye is cut
// off. Given its mesh, the elements that are lines themselves are left out.
void CollectOutlinePolylines(const GeomDisplayMesh& display, std::vector<std::vector<Vector3>>& polylines,
                             const GeomMesh* withoutLines = nullptr);
