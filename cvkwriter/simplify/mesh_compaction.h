// Gives a mesh object a clean triangle mesh: built from index triples, or renumbered without gaps.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace kvo {

class DuTrans;
class DuTriang;

// Fills an empty mesh. Faces are linked across their edges, the faces of each piece are turned one way, every fan is
// closed. Triples that repeat an index or name none below positionCount make no face; the index of a face is the number
// of its triple.
void BuildTriangleMesh(const std::vector<std::array<int32_t, 3>>& triangles, DuTriang& mesh, int positionCount);

// Numbers faces and vertices from 0 without gaps, drops vertices that no face uses, and their array entries.
void CompactDuTrans(DuTrans& object);

}  // namespace kvo
