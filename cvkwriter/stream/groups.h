// A group of records, one after the other or cut into pieces that take turns: then somebody who receives the file as a
// stream has the coarse shapes of all meshes before the fine ones of any.
#pragma once

#include <cstddef>
#include <memory>
#include <utility>
#include <vector>

#include "cvkwriter/stream/records.h"

namespace kvo {

enum class RFGpMode { Sequential, RoundRobin, Proportional };

class RFOGpPlug final : public RFOPlug {
  public:
    RFOGpPlug(std::vector<RFOPlug*> children, RFGpMode mode, int chunkBytes = 0)
        : RFOPlug("gp"), children_(std::move(children)), mode_(mode), chunkBytes_(chunkBytes) {}
    void WriteBody(BitStream& stream) override;

  private:
    void WriteInterleaved(BitStream& stream, const std::vector<Frame>& frames);

    std::vector<RFOPlug*> children_;  // not owned
    RFGpMode mode_;
    int chunkBytes_;
};

// How far one child of an interleaved group has come.
class RFParContext {
  public:
    float FractionCopied() const { return float(copied_) / float(size_); }
    size_t BytesLeft() const { return size_ - copied_; }

  protected:
    size_t size_ = 0, copied_ = 0;
};

// With its finished body, of which pieces are taken.
class RFOParContext : public RFParContext {
  public:
    RFOParContext(BitStream& main, RFOPlug& child, uint64_t lengthPosition);
    void CopyTo(BitStream& main, size_t bytes);

  private:
    MemBitStream body_;
};

// Says whose turn it is. A reader finds the same order from the sizes alone.
class RFMplex {
  public:
    static std::unique_ptr<RFMplex> Create(RFGpMode mode);
    virtual ~RFMplex() = default;
    virtual void Add(RFOParContext* context) = 0;
    virtual RFOParContext* Current() const = 0;
    virtual bool IsEmpty() const = 0;
    virtual void Advance() = 0;  // after a piece of the current one: drops it when nothing is left
};

}  // namespace kvo
