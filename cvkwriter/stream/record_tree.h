// The records of one file: the bounds of all meshes, then each mesh with its textures.
//
//   cvk                version
//     gp
//       bsphe, bbox    around everything
//       gp             interleaved
//         umf, txm ... a mesh and the textures that were not written yet, then the next mesh
#pragma once

#include <vector>

#include "cvkwriter/stream/records.h"

namespace kvo {

class DuTrans;

// Leaves out objects without a mesh or without positions. Afterwards the others are at full detail.
void WriteRecordTree(BitStream& stream, const std::vector<DuTrans*>& objects, const WriterOptions& options = {});

}  // namespace kvo
