// The records of one file: the bounds of all meshes, then each mesh with its textures.
//
//   cvk                version
//     gp
//       bsphe, bbox    around everything
//       gp             interleaved
//         umf, txm ... a mesh and the textures that were not written yet, then the next mesh
#pragma once

#include <memory>
#include <vector>

#include "cvkwriter/umf/umf_record.h"

namespace kvo {

// Writes one file.
class RFOHistFile final : public RFOUMFPlugHost {
  public:
    static WriterOptions DefaultOptions() { return {}; }
    explicit RFOHistFile(BitStream& stream, const WriterOptions& options = DefaultOptions())
        : RFOUMFPlugHost(options), stream_(stream) {}

    // Leaves out objects without a mesh or without positions. Afterwards the others are at full detail.
    void Write(std::vector<DuTrans*> meshes);

  private:
    using List = std::vector<RFOPlug*>;
    template <typename Record, typename... Arguments>
    RFOPlug* Make(Arguments&&... arguments);
    RFOPlug* MakeUMFRecord(DuTrans& mesh);
    void AddTextureRecords(List& list, const DuTrans& mesh);
    List MakeMeshRecords(const std::vector<DuTrans*>& meshes);

    BitStream& stream_;
    std::vector<std::unique_ptr<RFOPlug>> records_;
    int textureCount_ = 0;
};

}  // namespace kvo
