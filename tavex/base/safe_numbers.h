// The gate for numbers from files, fields and calculations that may have run away, and the limits behind it.
#pragma once

#include <cstdint>

constexpr float kLargestFileNumber = 1e9f;
constexpr float kLargestValue = 2e6f;             // of a channel, and in the matrix of an actor
constexpr int32_t kLongestAnimation = 1'000'000;  // frames; nine hours
constexpr int32_t kFastestRate = 10'000;          // frames a second
constexpr int32_t kLargestImageSide = 8192;       // of final images and movies

// Within the limit on both sides of 0. What is no number becomes 0.
template <typename Number>
constexpr Number Bounded(Number value, Number limit) {
    return value > limit ? limit : value >= -limit ? value : value < 0 ? -limit : 0;
}

// Towards 0, as a cast does, but defined for every value. There is room to add or subtract two results.
template <typename Number>
constexpr int32_t ToInt(Number value) {
    return int32_t(Bounded(value, Number(1e9)));
}
