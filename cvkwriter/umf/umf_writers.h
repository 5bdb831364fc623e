// Writes the body of a mesh's record: the coarsest mesh, then the vertex splits that refine it, woven with what the
// attribute plugs have to say.
#pragma once

#include <array>

#include "cvkwriter/umf/adaptive_coders.h"
#include "cvkwriter/umf/attribute_plugs.h"

namespace kvo {

// The numbers that tell of a vertex split. Those with a bound lie below it.
enum class SplitNumber {
    ManifoldFlag,
    SplitFlag,
    Flips,
    NewFaces,
    OtherVertices,
    BareVertices,
    ManifoldIndex2,  // bounded, as all that follow
    SplitIndex2,
    SpotIndex,
    PosiFaces,
    FlipIndex,
};

class UMFWriter {
  public:
    struct Options {
        bool exactRing = true, uncompressed = false;
    };
    UMFWriter(DuTriang& mesh, UMFPlugList& plugs, const Options& options);
    // From the mesh as it is to full detail, where it stays.
    void WriteRecord(BitStream& record);

    // For the coding of a split
    UMFMeshContext& Mesh() { return context_; }
    bool ExactRing() const { return options_.exactRing; }
    void Put(SplitNumber kind, int value, int bound = INT_MAX);
    void PutRaw(int value, int count) { PutBounded(stream_, value, count); }
    void PutAttributes(const UMFSplitState& split);

  private:
    void BeginPass();
    void WriteHeader();
    void WriteBaseMesh();
    int SplitsLeft() const;

    Options options_;
    UMFPlugList& plugs_;
    UMFMeshContext context_;
    MemBitStream stream_;  // goes into the record in chunks
    UMFOutput out_;
    std::array<SymbolCoder, 11> coders_;
};

}  // namespace kvo
