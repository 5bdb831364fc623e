// The program's one source of random numbers. The same seed gives the same sequence on every machine.
#pragma once

#include <cstdint>

void SeedRandom(uint32_t seed);
void SeedRandomFromClock();

// 0 to 32767.
int32_t NextRandom();

// Between the two, both included.
double RandomRange(double low, double high);

// The same from a table that is filled once. A seed chooses where in it the values start, so that a pattern repeats
// exactly whatever else has drawn numbers since. Each thread has its own place in the table.
double RandomFromTable(double low, double high);
void SeedRandomTable(uint32_t seed);

// The same values for loops that need many of them. No other may be drawn while one of these lives.
class RandomTableWalk {
  public:
    RandomTableWalk();
    ~RandomTableWalk() { place = position; }
    RandomTableWalk(const RandomTableWalk&) = delete;

    double Next(double low, double high) {
        if (++position >= size) position = 0;
        return low + values[position] * (high - low);
    }

  private:
    int32_t &place, position;
    const double* const values;
    const int32_t size;
};
