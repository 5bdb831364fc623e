#include "tavex/base/random_numbers.h"

#include <array>
#include <chrono>

namespace {

constexpr int kTableSize = 817;
constexpr double kLargest = 32767;

uint32_t gState = 1;
thread_local int32_t gTablePosition = -1;

int32_t Next(uint32_t& state) {
    state = state * 214013 + 2531011;
    return state >> 16 & 32767;
}

// The same for every run, whatever has drawn numbers before.
const double* Table() {
    static const std::array<double, kTableSize> table = [] {
        std::array<double, kTableSize> values;
        uint32_t state = 1;
        for (double& value : values) value = Next(state) / kLargest;
        return values;
    }();
    return table.data();
}

}  // namespace

void SeedRandom(uint32_t seed) {
    gState = seed;
    SeedRandomTable(seed);
}

void SeedRandomTable(uint32_t seed) {
    gTablePosition = seed % (kTableSize - 1);
}

void SeedRandomFromClock() {
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    SeedRandom(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
}

int32_t NextRandom() {
    return Next(gState);
}

double RandomRange(double low, double high) {
    return low + NextRandom() / kLargest * (high - low);
}

double RandomFromTable(double low, double high) {
    return RandomTableWalk().Next(low, high);
}

RandomTableWalk::RandomTableWalk()
    : place(gTablePosition), position(gTablePosition), values(Table()), size(kTableSize) {}
