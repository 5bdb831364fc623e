#include "tavex/base/random_numbers.h"

#include <array>
#include <chrono>

namespace {

constexpr int kTableSize = 817;
constexpr double kLargest = 32767;

uint32_t gState = 1;
thread_local int32_t gTablePosition = -1;

std::array<double, kTableSize> FillTable() {
    std::array<double, kTableSize> table;
    for (double& value : table) value = NextRandom() / kLargest;
    return table;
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
    gState = gState * 214013 + 2531011;
    return gState >> 16 & 32767;
}

double RandomRange(double low, double high) {
    return low + NextRandom() / kLargest * (high - low);
}

double RandomFromTable(double low, double high) {
    static const std::array<double, kTableSize> table = FillTable();
    if (++gTablePosition >= kTableSize) gTablePosition = 0;
    return low + table[gTablePosition] * (high - low);
}
