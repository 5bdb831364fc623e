// Light falling on a surface, looked up instead of multiplied. Light below one half darkens a colour towards black,
// light above it adds towards white, so that one value serves for shading and highlights.
#pragma once

#include <array>
#include <cstdint>

// For 32-bit pixels: by the five upper bits of the surface colour and 8 bits of light.
constexpr auto gModulate32 = [] {
    std::array<std::array<uint8_t, 256>, 32> table{};
    for (int colour = 0; colour < 32; ++colour) {
        for (int light = 0; light < 256; ++light) {
            const int value = light < 128 ? (colour * light) >> 4 : 8 * colour + 2 * (light - 128);
            table[colour][light] = uint8_t(value < 255 ? value : 255);
        }
    }
    return table;
}();

// For 16-bit pixels: 6 bits of light, results of five bits.
constexpr auto gModulate16 = [] {
    std::array<std::array<uint8_t, 64>, 32> table{};
    for (int colour = 0; colour < 32; ++colour) {
        for (int light = 0; light < 64; ++light) {
            const int value = light < 32 ? (colour * light) >> 5 : colour + light - 32;
            table[colour][light] = uint8_t(value < 31 ? value : 31);
        }
    }
    return table;
}();
