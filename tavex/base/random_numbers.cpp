#include "tavex/base/random_numbers.h"

#include <array>
#include <chrono>

namespace {

constexpr int kTableSize = 817;
constexpr double kLargest = 32767;

uint32_t gState = 1;
thread_local int32_t gTablePosition = -1;

const double* Table() {
    static const std::array<double, kTableSize> table = [] {
        std::array<double, kTableSize> values;
        for (double& value : values) value = NextRandom() / kLargest;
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
    gState = gState * 214013 + 2531011;
    return gState >> 16 & 32767;
}

double RandomRange(double low, double high) {
    return low + NextRandom() / kLargest * (high - low);
}

double RandomFromTable(double low, double high) {
    return RandomTableWalk().Next(low, high);
}

RandomTableWalk::RandomTableWalk()
    : place(gTablePosition), position(gTablePosition), values(Table()), size(kTableSize) {}
