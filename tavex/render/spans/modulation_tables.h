// Light falling on a surface, looked up instead of multiplied. Light below one half darkens a colour towards black,
// light above it adds towards white, so that one value serves for shading and highlights.
#pragma once

#include <array>
#include <cstdint>

#include "tavex/base/four_numbers.h"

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

// What gModulate32 holds, computed for eight channels at once, each in 16 bits. Of its two slopes the upper one counts.
inline UInt4 Modulate(UInt4 colours, UInt4 lights) {
    using Short8 = int16_t __attribute__((vector_size(16)));
    const __m128i signedLights = _mm_srai_epi16(_mm_slli_epi16(reinterpret_cast<__m128i>(lights), 1), 1);
    const Short8 colour = reinterpret_cast<Short8>(colours),
                 light = reinterpret_cast<Short8>(
                     _mm_min_epi16(_mm_max_epi16(signedLights, _mm_setzero_si128()), _mm_set1_epi16(255)));
    const Short8 dark = (colour * light) >> 4, bright = 8 * colour + 2 * light - 256;
    const __m128i value = _mm_max_epi16(reinterpret_cast<__m128i>(dark), reinterpret_cast<__m128i>(bright));
    return reinterpret_cast<UInt4>(_mm_min_epi16(value, _mm_set1_epi16(255)));
}

// Four texels in the light of their places: red, green and blue with 25 fraction bits.
inline UInt4 LitTexels(UInt4 texels, const std::array<UInt4, 3>& light) {
    const UInt4 redAndBlue = Modulate(texels >> 3 & 0x1F001F, light[0] >> 17 << 16 | light[2] >> 17);
    return redAndBlue | Modulate(texels >> 11 & 31, light[1] >> 17) << 8;
}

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
