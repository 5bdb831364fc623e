// The other side of the adaptive coders.
#pragma once

#include <algorithm>
#include <climits>
#include <optional>
#include <vector>

#include "cvkwriter/stream/bit_stream.h"

namespace kvo {

inline int GetBounded(BitStream& stream, int low, int high) {
    while (high - low > 1) {
        const int middle = (low + high) >> 1;
        (stream.GetBit() ? low : high) = middle;
    }
    return low;
}

inline int GetSigned(BitStream& stream) {
    const bool negative = stream.GetBit();
    const int value = int(stream.GetVarUInt());
    return negative ? -value : value;
}

class SymbolReader {
  public:
    explicit SymbolReader(std::optional<int> min = {}, std::optional<int> end = {}, bool adaptive = true)
        : min_(min), end_(end), adaptive_(adaptive) {}

    void ReadHeader(BitStream& stream) {
        if (!min_) min_ = GetSigned(stream);
        counts_.assign(end_ ? *end_ - *min_ : stream.GetVarUInt(), 1);
        bitsLeft_ = int(stream.GetVarUInt());
        for (int i = 0; i < 16; ++i) Shift(stream);
    }
    int Next(BitStream& stream, int bound = INT_MAX) {
        const int size = int(counts_.size());
        bound = std::clamp(bound, 1, size);
        int total = 0;
        for (int i = 0; i < bound; ++i) total += counts_[i];
        const int range = width_ + 1;
        const int wanted = int(((int64_t(code_) - low_ + 1) * total - 1) / range);
        int symbol = bound - 1, after = 0;  // `after` counts the symbols behind it
        while (after + counts_[symbol] <= wanted) after += counts_[symbol--];

        width_ = int(int64_t(counts_[symbol]) * range / total) - 1;
        low_ += int(int64_t(after) * range / total);
        for (;;) {
            const int high = low_ + width_;
            const int taken = low_ >= 0x8000                     ? 0x8000
                              : high <= 0x7FFF                   ? 0
                              : low_ >= 0x4000 && high <= 0xBFFF ? 0x4000
                                                                 : -1;
            if (taken < 0) break;
            low_ = (low_ - taken) * 2, width_ = width_ * 2 + 1, code_ -= taken;
            Shift(stream);
        }
        if (adaptive_) Learn(symbol);
        return symbol + *min_;
    }

  private:
    void Shift(BitStream& stream) { code_ = code_ * 2 + (bitsLeft_-- > 0 ? stream.GetBit() : 0); }
    void Learn(int symbol) {
        int total = 0;
        for (const int count : counts_) total += count;
        const int more = total / 128 + 1;
        counts_[symbol] += more;
        if (total + more > 16383)
            for (int& count : counts_) count = std::max((count + 64) / 128, 1);
    }
    std::optional<int> min_, end_;
    bool adaptive_;
    std::vector<int> counts_;
    int bitsLeft_ = 0, low_ = 0, width_ = 0xFFFF, code_ = 0;
};

class RangeTreeReader {
  public:
    void ReadHeader(BitStream& stream) {
        low_ = GetSigned(stream);
        high_ = low_ + int(stream.GetVarUInt());
        root_ = ReadTree(stream, low_, high_);
    }
    int Next(BitStream& stream) {
        int low = low_, high = high_;
        for (int node = root_; high - low > 1 && node >= 0;) {
            const Node n = nodes_[node];
            const bool right = stream.GetBit();
            (right ? low : high) = right ? n.rightLow : n.leftHigh;
            node = right ? n.right : n.left;
        }
        return GetBounded(stream, low, high);
    }
    bool HasTree() const { return root_ >= 0; }

  private:
    struct Node {
        int leftHigh, rightLow, left, right;
    };
    int ReadTree(BitStream& stream, int low, int high) {
        if (high - low <= 2 || !stream.GetBit()) return -1;
        const int leftHigh = GetBounded(stream, low, high), rightLow = GetBounded(stream, leftHigh, high);
        const int left = ReadTree(stream, low, leftHigh), right = ReadTree(stream, rightLow, high);
        nodes_.push_back({leftHigh, rightLow, left, right});
        return int(nodes_.size()) - 1;
    }
    std::vector<Node> nodes_;
    int low_ = 0, high_ = 1, root_ = -1;
};

}  // namespace kvo
