#include "kelidra/engine/images/colour_quantizer.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

namespace kelidra {
namespace {

constexpr int kLevels = 32, kSide = kLevels + 1;  // plane 0 of each axis stays empty
constexpr std::array<int, 3> kStrides = {kSide * kSide, kSide, 1};
constexpr int kCells = kSide * kSide * kSide;

using Colour = std::array<int, 3>;  // red, green, blue

int CellOf(const Colour& colour) {
    int cell = 0;
    for (int axis = 0; axis < 3; ++axis) cell += ((colour[axis] >> 3) + 1) * kStrides[axis];
    return cell;
}

// What is known of a set of pixels.
struct Moments {
    int64_t weight = 0;
    std::array<int64_t, 3> sums = {};
    int64_t squares = 0;

    void Add(const Moments& other, int sign = 1) {
        weight += sign * other.weight;
        for (int axis = 0; axis < 3; ++axis) sums[axis] += sign * other.sums[axis];
        squares += sign * other.squares;
    }
    double SquaredSumPerPixel() const {
        const double r = sums[0], g = sums[1], b = sums[2];
        return (r * r + g * g + b * b) / weight;
    }
};

// The cells above `low` up to and with `high`.
struct Box {
    Colour low = {0, 0, 0}, high = {kLevels, kLevels, kLevels};
    double variance = 0;
};

class Histogram {
  public:
    void Count(const Colour& c) {
        cells[CellOf(c)].Add({1, {c[0], c[1], c[2]}, c[0] * c[0] + c[1] * c[1] + c[2] * c[2]});
    }

    // From now on each cell holds the sum of all that lie no higher on any axis.
    void Accumulate() {
        for (const int stride : kStrides) {
            for (int cell = 0; cell < kCells; ++cell) {
                if (cell / stride % kSide > 0) cells[cell].Add(cells[cell - stride]);
            }
        }
    }

    Moments Of(const Box& box) const {
        Moments sum;
        for (int corner = 0; corner < 8; ++corner) {
            int cell = 0, sign = 1;
            for (int axis = 0; axis < 3; ++axis) {
                const bool low = corner >> axis & 1;
                cell += (low ? box.low : box.high)[axis] * kStrides[axis];
                if (low) sign = -sign;
            }
            sum.Add(cells[cell], sign);
        }
        return sum;
    }

  private:
    std::vector<Moments> cells = std::vector<Moments>(kCells);
};

// A single cell cannot be cut and counts as even.
Box WithVariance(const Histogram& histogram, Box box) {
    int volume = 1;
    for (int axis = 0; axis < 3; ++axis) volume *= box.high[axis] - box.low[axis];
    const Moments moments = histogram.Of(box);
    box.variance = volume > 1 ? moments.squares - moments.SquaredSumPerPixel() : 0;
    return box;
}

// The lower and the upper part that leave the least variance; nothing when all pixels lie in one cell.
std::optional<std::pair<Box, Box>> BestCut(const Histogram& histogram, const Box& box) {
    std::optional<std::pair<Box, Box>> best;
    double bestScore = 0;
    for (int axis = 0; axis < 3; ++axis) {
        for (int plane = box.low[axis] + 1; plane < box.high[axis]; ++plane) {
            Box lower = box, upper = box;
            lower.high[axis] = upper.low[axis] = plane;
            const Moments below = histogram.Of(lower), above = histogram.Of(upper);
            if (below.weight == 0 || above.weight == 0) continue;
            const double score = below.SquaredSumPerPixel() + above.SquaredSumPerPixel();
            if (score <= bestScore) continue;
            bestScore = score;
            best = {lower, upper};
        }
    }
    return best;
}

std::vector<Box> Partition(const Histogram& histogram, int colours) {
    std::vector<Box> boxes = {WithVariance(histogram, {})};
    while (std::ssize(boxes) < colours) {
        Box& widest = *std::ranges::max_element(boxes, {}, &Box::variance);
        if (widest.variance <= 0) break;
        if (const auto cut = BestCut(histogram, widest)) {
            widest = WithVariance(histogram, cut->first);
            boxes.push_back(WithVariance(histogram, cut->second));
        } else {
            widest.variance = 0;
        }
    }
    return boxes;
}

void Tag(std::vector<uint8_t>& tags, const Box& box, uint8_t tag) {
    for (int r = box.low[0] + 1; r <= box.high[0]; ++r) {
        for (int g = box.low[1] + 1; g <= box.high[1]; ++g) {
            std::fill_n(&tags[r * kStrides[0] + g * kStrides[1] + box.low[2] + 1], box.high[2] - box.low[2], tag);
        }
    }
}

uint32_t Packed(int64_t red, int64_t green, int64_t blue) {
    return static_cast<uint32_t>(red << 16 | green << 8 | blue);
}

}  // namespace

bool QuantizeColors(const uint8_t* red, const uint8_t* green, const uint8_t* blue, size_t count, uint8_t* indices,
                    uint32_t* palette, int colours, bool useKey, uint32_t keyColour) {
    const auto isKey = [&](size_t i) { return useKey && Packed(red[i], green[i], blue[i]) == keyColour; };
    Histogram histogram;
    for (size_t i = 0; i < count; ++i) {
        if (!isKey(i)) histogram.Count({red[i], green[i], blue[i]});
    }
    histogram.Accumulate();
    if (colours < 1 || colours > 256 || histogram.Of({}).weight == 0) return false;

    std::vector<uint8_t> tags(kCells);
    for (int index = 0; const Box& box : Partition(histogram, colours)) {
        const auto [weight, sums, squares] = histogram.Of(box);
        palette[index] = Packed(sums[0] / weight, sums[1] / weight, sums[2] / weight);
        Tag(tags, box, index++);
    }
    for (size_t i = 0; i < count; ++i) indices[i] = isKey(i) ? colours : tags[CellOf({red[i], green[i], blue[i]})];
    return true;
}

}  // namespace kelidra
