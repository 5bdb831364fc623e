#include "cvkwriter/stream/groups.h"

#include <algorithm>

#include "cvkwriter/stream/errors.h"

namespace kvo {

namespace {

class RFMplexNonStretch final : public RFMplex {
  public:
    void Add(RFOParContext* context) override { contexts_.push_back(context); }
    RFOParContext* Current() const override { return contexts_[index_]; }
    bool IsEmpty() const override { return contexts_.empty(); }
    void Advance() override {
        if (Current()->BytesLeft())
            ++index_;
        else
            contexts_.erase(contexts_.begin() + index_);
        if (index_ == contexts_.size()) index_ = 0;
    }

  private:
    std::vector<RFOParContext*> contexts_;
    size_t index_ = 0;
};

// Serves who has got the smallest share so far; equal shares in the order of addition.
class RFMplexStretch2 final : public RFMplex {
  public:
    void Add(RFOParContext* context) override { Push({0, entries_.size(), context}); }
    RFOParContext* Current() const override { return entries_.front().context; }
    bool IsEmpty() const override { return entries_.empty(); }
    void Advance() override {
        std::pop_heap(entries_.begin(), entries_.end(), Later);
        Entry entry = entries_.back();
        entries_.pop_back();
        if (!entry.context->BytesLeft()) return;
        entry.share = entry.context->FractionCopied();
        Push(entry);
    }

  private:
    struct Entry {
        float share;
        size_t number;
        RFOParContext* context;
    };
    static bool Later(const Entry& a, const Entry& b) {
        return std::pair(a.share, a.number) > std::pair(b.share, b.number);
    }
    void Push(const Entry& entry) {
        entries_.push_back(entry);
        std::push_heap(entries_.begin(), entries_.end(), Later);
    }

    std::vector<Entry> entries_;  // a heap
};

}  // namespace

std::unique_ptr<RFMplex> RFMplex::Create(RFGpMode mode) {
    if (mode == RFGpMode::Proportional) return std::make_unique<RFMplexStretch2>();
    return std::make_unique<RFMplexNonStretch>();
}

RFOParContext::RFOParContext(BitStream& main, RFOPlug& child, uint64_t lengthPosition) {
    body_.Reset(BitStream::kWrite);
    child.WriteBody(body_);
    PatchBodyLength(main, lengthPosition, body_.Position());
    body_.PutZerosToByte();
    size_ = body_.Position() / 8;
    body_.Reset(BitStream::kRead);
}

void RFOParContext::CopyTo(BitStream& main, size_t bytes) {
    const uint8_t* piece = body_.Provide(bytes);
    std::copy_n(piece, bytes, main.Provide(bytes));
    copied_ += bytes;
}

void RFOGpPlug::WriteBody(BitStream& stream) {
    stream.PutVarUInt(uint32_t(children_.size()));
    stream.PutBits(uint32_t(mode_), 2);
    std::vector<Frame> frames;
    for (RFOPlug* child : children_) frames.push_back(child->BeginFramed(stream));
    if (mode_ != RFGpMode::Sequential) return WriteInterleaved(stream, frames);
    for (size_t i = 0; i < children_.size(); ++i) children_[i]->EndFramed(stream, frames[i]);
}

void RFOGpPlug::WriteInterleaved(BitStream& stream, const std::vector<Frame>& frames) {
    if (chunkBytes_ < 1) throw ErrorX("Unknown", "chunks without a size");
    stream.PutVarUInt(chunkBytes_);
    std::vector<std::unique_ptr<RFOParContext>> contexts;
    const std::unique_ptr<RFMplex> turns = RFMplex::Create(mode_);
    for (size_t i = 0; i < children_.size(); ++i) {
        contexts.push_back(std::make_unique<RFOParContext>(stream, *children_[i], frames[i].lengthPosition));
        turns->Add(contexts.back().get());
    }
    stream.PutZerosToByte();
    for (; !turns->IsEmpty(); turns->Advance()) {
        RFOParContext& context = *turns->Current();
        context.CopyTo(stream, std::min(context.BytesLeft(), size_t(chunkBytes_)));
    }
}

}  // namespace kvo
