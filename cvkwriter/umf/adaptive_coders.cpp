#include "cvkwriter/umf/adaptive_coders.h"

#include <algorithm>

namespace kvo {

namespace {

// How often each symbol came, and how often all from a symbol on.
class AdaptiveModel {
  public:
    explicit AdaptiveModel(int size) : counts_(size, 1), from_(size + 1) {
        for (int i = 0; i <= size; ++i) from_[i] = size - i;
    }
    int Size() const { return int(counts_.size()); }
    int From(int symbol) const { return from_[symbol]; }

    void Update(int symbol) {
        const int more = (from_[0] >> kShift) + 1;
        counts_[symbol] += more;
        for (int i = symbol; i >= 0; --i) from_[i] += more;
        if (from_[0] > kMostTotal) Rescale();
    }

    static constexpr int kMostTotal = 0x3FFF;

  private:
    static constexpr int kShift = 7;

    void Rescale() {
        for (int i = Size() - 1; i >= 0; --i) {
            counts_[i] = std::max((counts_[i] + 64) >> kShift, 1);
            from_[i] = from_[i + 1] + counts_[i];
        }
    }
    std::vector<int> counts_, from_;
};

// The range of 16-bit numbers that stands for all symbols so far.
class ArithEncoder {
  public:
    explicit ArithEncoder(BitStream& code) : code_(code) {}

    // The result is by how many bits the range moved on.
    int Encode(const AdaptiveModel& model, int symbol, int bound) {
        const int excluded = model.From(std::min(bound, model.Size()));
        const int64_t range = width_ + 1, total = model.From(0) - excluded;
        width_ = uint32_t((model.From(symbol) - model.From(symbol + 1)) * range / total - 1);
        low_ += uint32_t((model.From(symbol + 1) - excluded) * range / total);

        for (int bits = 0;; ++bits) {
            if (low_ >= 0x8000) {
                Emit(true);
                low_ -= 0x8000;
            } else if (low_ + width_ <= 0x7FFF) {
                Emit(false);
            } else if (low_ >= 0x4000 && low_ + width_ <= 0xBFFF) {
                ++pending_;
                low_ -= 0x4000;
            } else {
                return bits;
            }
            low_ *= 2;
            width_ = width_ * 2 + 1;
        }
    }
    void Finish() {
        ++pending_;
        Emit(low_ >= 0x4000);
    }

  private:
    void Emit(bool bit) {
        code_.PutBit(bit);
        for (; pending_ > 0; --pending_) code_.PutBit(!bit);
    }
    BitStream& code_;
    uint32_t low_ = 0, width_ = 0xFFFF;  // width: the highest number less the lowest
    int pending_ = 0;                    // bits that will be the opposite of the next one
};

void PutSigned(BitStream& stream, int value) {
    stream.PutBit(value < 0);
    stream.PutVarUInt(uint32_t(std::abs(value)));
}

template <typename Step>
void Halve(int value, int low, int high, Step step) {
    while (int64_t(high) - low > 1) {
        const int middle = int((int64_t(low) + high) >> 1);
        const bool upper = value >= middle;
        step(upper);
        (upper ? low : high) = middle;
    }
}

}  // namespace

void PutBounded(BitStream& stream, int value, int low, int high) {
    Halve(value, low, high, [&](bool upper) { stream.PutBit(upper); });
}

int BoundedBits(int value, int low, int high) {
    int bits = 0;
    Halve(value, low, high, [&](bool) { ++bits; });
    return bits;
}

void SymbolCoder::Put(BitStream& stream, int value, int bound) {
    if (next_)
        CopyBits(stream, items_.at((*next_)++).bits);
    else if (bound = std::max(bound, 1); value < bound)
        items_.push_back({value, bound});
    else
        throw ErrorX("Unknown", "number beyond its bound");
}

void SymbolCoder::CopyBits(BitStream& stream, size_t count) {
    for (count = std::min(count, size_t(code_.BitsLeft())); count > 0; --count) stream.PutBit(code_.GetBit());
}

void SymbolCoder::WriteHeader(BitStream& stream) {
    const auto [least, most] = std::ranges::minmax_element(items_, {}, &Item::value);
    const int min = range_.min.value_or(items_.empty() ? 0 : least->value);
    const int end = range_.end.value_or(items_.empty() ? 2 : most->value + 1);
    if (end - min > AdaptiveModel::kMostTotal) throw TooManyNumbersX();

    AdaptiveModel model(end - min);
    code_.Reset(BitStream::kWrite);
    ArithEncoder encoder(code_);
    for (Item& item : items_) {
        item.bits = encoder.Encode(model, item.value - min, item.bound);
        if (range_.adaptive) model.Update(item.value - min);
    }
    encoder.Finish();

    if (!range_.min) PutSigned(stream, min);
    if (!range_.end) stream.PutVarUInt(uint32_t(end - min));
    stream.PutVarUInt(uint32_t(code_.Position()));
    code_.Reset(BitStream::kRead);
    next_ = 0;
    CopyBits(stream, 16);  // a reader begins with a full word
}

void RangeTreeCoder::Put(BitStream& stream, int value) {
    if (!coding_) return values_.push_back(value);
    int low = low_, high = high_;
    for (int node = root_; high - low > 1 && node >= 0;) {
        const bool right = value >= nodes_[node].rightLow;
        stream.PutBit(right);
        (right ? low : high) = right ? nodes_[node].rightLow : nodes_[node].leftHigh;
        node = right ? nodes_[node].right : nodes_[node].left;
    }
    PutBounded(stream, value, low, high);
}

void RangeTreeCoder::WriteHeader(BitStream& stream) {
    coding_ = true;
    if (!values_.empty()) {
        std::ranges::sort(values_);
        low_ = values_.front(), high_ = values_.back() + 1;
        root_ = Build(&values_.front(), &values_.back(), high_).root;
    }
    PutSigned(stream, low_);
    stream.PutVarUInt(uint32_t(high_ - low_));
    WriteTree(stream, root_, low_, high_);
}

// The values from first to last, sorted; high is the last one + 1.
RangeTreeCoder::Tree RangeTreeCoder::Build(const int* first, const int* last, int high) {
    const int64_t count = last - first + 1;
    if (high - *first <= 2) return {-1, high - *first == 1 ? 0 : count};

    // Parts the values near the middle, but never equal ones.
    const int *up = first + (count + 1) / 2, *down = first + count / 2;
    const int below = up[-1], above = *down;
    const int* split = nullptr;
    while (!split) {
        if (*up != below)
            split = up;
        else if (up < last)
            ++up;
        if (split) break;
        if (down[-1] != above)
            split = down;
        else if (down > first + 1)
            --down;
    }

    int64_t plain = 1;
    for (const int* value = first; value <= last; ++value) plain += BoundedBits(*value, *first, high);

    const int node = int(nodes_.size()), leftHigh = split[-1] + 1, rightLow = *split;
    nodes_.push_back({leftHigh, rightLow});
    const Tree right = Build(split, last, high), left = Build(first, split - 1, leftHigh);
    const int64_t bits = BoundedBits(leftHigh, *first, high) + BoundedBits(rightLow, leftHigh, high) + right.bits +
                         left.bits + count + 1;
    if (plain <= bits) {
        nodes_.resize(node);
        return {-1, plain};
    }
    nodes_[node].left = left.root, nodes_[node].right = right.root;
    return {node, bits};
}

void RangeTreeCoder::WriteTree(BitStream& stream, int node, int low, int high) const {
    while (high - low > 2) {
        stream.PutBit(node >= 0);
        if (node < 0) return;
        const Node& n = nodes_[node];
        PutBounded(stream, n.leftHigh, low, high);
        PutBounded(stream, n.rightLow, n.leftHigh, high);
        WriteTree(stream, n.left, low, n.leftHigh);
        low = n.rightLow, node = n.right;
    }
}

}  // namespace kvo
