// Writes a vertex split so that a reader who has only the mesh before it can repeat it.
#pragma once

namespace kvo {

class UMFWriter;

// Applies the next split of the mesh's history and tells on the way which vertex is split, which corners of its fan go
// to the new vertex, where the new faces belong and which edges are flipped.
void EncodeHistoryStep(UMFWriter& writer);

}  // namespace kvo
