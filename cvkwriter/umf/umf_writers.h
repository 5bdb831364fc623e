// Writes the body of a mesh's record: the coarsest mesh, then the vertex splits that refine it, woven with what the
// attribute plugs have to say.
#pragma once

#include <deque>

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

// What the coding of a split knows of its writer.
class UMFWriter {
  public:
    virtual ~UMFWriter() = default;
    virtual UMFMeshContext& Mesh() = 0;
    virtual bool ExactRing() const = 0;
    virtual void Put(SplitNumber kind, int value, int bound = INT_MAX) = 0;
    virtual void PutRaw(int value, int count) = 0;
    virtual void PutAttributes(const UMFSplitState& split) = 0;
};

class UMFWriterBase : public UMFWriter {
  public:
    // From the mesh as it is to full detail, where it stays.
    virtual void WriteRecord(BitStream& record);

    UMFMeshContext& Mesh() final { return context_; }
    bool ExactRing() const final { return exactRing_; }
    void PutRaw(int value, int count) final { PutBounded(stream_, value, count); }
    void PutAttributes(const UMFSplitState& split) final;

  protected:
    UMFWriterBase(DuTriang& mesh, UMFPlugList& plugs, bool exactRing, bool uncompressed);
    virtual void WriteCoderHeaders() {}
    void BeginPass();
    void WriteBaseMesh();
    void PlugsEnd();
    int SplitsLeft() const;

    UMFMeshContext context_;
    MemBitStream stream_;  // goes into the record in chunks

  private:
    void WriteHeader();

    const bool exactRing_;
    UMFPlugList& plugs_;
    UMFOutput out_;
};

// Goes through the mesh twice: first its coders learn the numbers.
class UMFComprWriter final : public UMFWriterBase {
  public:
    UMFComprWriter(DuTriang& mesh, UMFPlugList& plugs, bool exactRing);
    void WriteRecord(BitStream& record) override;
    void Put(SplitNumber kind, int value, int bound) override { coders_[size_t(kind)].Put(stream_, value, bound); }

  private:
    void WriteCoderHeaders() override;

    std::deque<SymbolCoder> coders_;  // by the kind of number
};

class UMFNoComprWriter final : public UMFWriterBase {
  public:
    UMFNoComprWriter(DuTriang& mesh, UMFPlugList& plugs, bool exactRing)
        : UMFWriterBase(mesh, plugs, exactRing, true) {}
    void Put(SplitNumber kind, int value, int bound) override;
};

}  // namespace kvo
