// What makes numbers small in the file. Coders work in two passes over the same numbers: the first pass collects them,
// then the header goes into the file, and in the second pass each number puts its own bits between all others.
#pragma once

#include <climits>
#include <cstdint>
#include <optional>
#include <vector>

#include "cvkwriter/stream/bit_stream.h"
#include "cvkwriter/stream/errors.h"

namespace kvo {

// A number from low up to, without, high: the range is halved until one number is left.
void PutBounded(BitStream& stream, int value, int low, int high);
inline void PutBounded(BitStream& stream, int value, int count) {
    PutBounded(stream, value, 0, count);
}
int BoundedBits(int value, int low, int high);  // what PutBounded takes

// A coder cannot learn so many different numbers: they have to be written as they are.
class TooManyNumbersX : public ErrorX {
  public:
    TooManyNumbersX() : ErrorX("Unknown", "too many different numbers") {}
};

struct SymbolRange {
    std::optional<int> min = {}, end = {};  // what is not known goes into the header
    bool adaptive = true;
};

// Arithmetic coding that learns how often each number comes. A number may have a bound of its own, which it lies below.
class SymbolCoder {
  public:
    explicit SymbolCoder(const SymbolRange& range = {}) : range_(range) {}
    void Put(BitStream& stream, int value, int bound = INT_MAX);
    void WriteHeader(BitStream& stream);

  private:
    void CopyBits(BitStream& stream, size_t count);

    struct Item {
        int value, bound;
        int bits = 0;  // a reader asks for so many while it decodes the number
    };
    SymbolRange range_;
    std::vector<Item> items_;
    std::optional<size_t> next_;  // in the second pass
    MemBitStream code_;
};

// For numbers that lie in a few clusters: a tree of ranges leaves out the gaps between them.
class RangeTreeCoder {
  public:
    void Put(BitStream& stream, int value);
    void WriteHeader(BitStream& stream);

  private:
    struct Node {
        int leftHigh, rightLow;  // between them lies the gap
        int left = -1, right = -1;
    };
    struct Tree {
        int root;  // -1: plain halving is cheaper
        int64_t bits;
    };
    Tree Build(const int* first, const int* last, int high);
    void WriteTree(BitStream& stream, int node, int low, int high) const;

    std::vector<int> values_;
    std::vector<Node> nodes_;
    int low_ = 0, high_ = 1, root_ = -1;
    bool coding_ = false;
};

}  // namespace kvo
