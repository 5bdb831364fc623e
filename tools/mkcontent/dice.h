// Chance and noise that are the same on every machine.
#pragma once

#include <cstdint>

#include "tools/mkcontent/vectors.h"

class Dice {
  public:
    double operator()(double low, double high) {
        state = state * 6364136223846793005u + 1442695040888963407u;
        return low + (high - low) * double(state >> 40) / double(1 << 24);
    }

  private:
    uint64_t state = 20;
};

// Smooth, between -1 and 1.
inline double Mottle(const Vec& p) {
    const auto corner = [](int x, int y, int z) {
        uint32_t h = uint32_t(x) * 0x8DA6B343u ^ uint32_t(y) * 0xD8163841u ^ uint32_t(z) * 0xCB1AB31Fu;
        h = (h ^ h >> 13) * 0x5BD1E995u;
        return double((h ^ h >> 15) & 0xFFFF) / 32767.5 - 1;
    };
    const int x = int(std::floor(p.x)), y = int(std::floor(p.y)), z = int(std::floor(p.z));
    const Vec t = {Smooth(0, 1, p.x - x), Smooth(0, 1, p.y - y), Smooth(0, 1, p.z - z)};
    double sum = 0;
    for (int i = 0; i < 8; ++i) {
        const int a = i & 1, b = i >> 1 & 1, c = i >> 2;
        sum += corner(x + a, y + b, z + c) * (a ? t.x : 1 - t.x) * (b ? t.y : 1 - t.y) * (c ? t.z : 1 - t.z);
    }
    return sum;
}
