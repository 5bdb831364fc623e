// Chance that is the same at every run.
#pragma once

#include <cstdint>

#include "tools/mkcontent/vectors.h"

// From -1 to 1.
inline double Chance(int x, int y = 0, int z = 0) {
    uint32_t bits = uint32_t(x) * 0x9E3779B1u ^ uint32_t(y) * 0x85EBCA77u ^ uint32_t(z) * 0xC2B2AE3Du;
    bits = (bits ^ bits >> 15) * 0x2C1B3C6Du;
    bits = (bits ^ bits >> 12) * 0x297A2D39u;
    return double(bits ^ bits >> 15) / 0x7FFFFFFF - 1;
}

// The same, changing smoothly between whole numbers.
inline double Noise(const Vec& p) {
    const int x = int(std::floor(p.x)), y = int(std::floor(p.y)), z = int(std::floor(p.z));
    const auto line = [&](int j, int k) { return Mix(Chance(x, j, k), Chance(x + 1, j, k), Smooth(x, x + 1, p.x)); };
    const auto plane = [&](int k) { return Mix(line(y, k), line(y + 1, k), Smooth(y, y + 1, p.y)); };
    return Mix(plane(z), plane(z + 1), Smooth(z, z + 1, p.z));
}

// Hides the steps of the editor's 16-bit textures.
inline Vec Dithered(const Vec& colour, int x, int y) {
    constexpr int kOrder[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
    return colour + Vec{8, 4, 8} * ((kOrder[y & 3][x & 3] - 7.5) / 16 / 255);
}
