// Turns floats of a known range into whole numbers of so many bits.
#pragma once

#include <algorithm>
#include <bit>
#include <cfloat>
#include <cstdint>

namespace kvo {

class Quantiser {
  public:
    Quantiser() = default;
    Quantiser(float min, float max, int bits)
        : min(min),
          max(max),
          bits(bits),
          most_((int64_t(1) << bits) - 1),
          scale_(float(most_ / (max - min + FLT_MIN))) {}
    int operator()(float value) const {
        const double place = (double(value) - min) * scale_ + 0.5;
        return place >= most_ ? int(most_) : place >= 1 ? int(place) : 0;
    }
    // Bits of the whole part. Their number goes into the file as 5 bits.
    static int BitsFor(double value) {
        return !(value >= 1) ? 0 : std::bit_width(uint32_t(std::min(value, 2147483647.0)));
    }

    float min = 0, max = 0;
    int bits = 0;

  private:
    int64_t most_ = 0;
    float scale_ = 0;
};

}  // namespace kvo
