// Colours by light: from black to a colour, and on towards white.
#pragma once

#include <cstdint>

struct TVLColorRamp {
    explicit TVLColorRamp(uint32_t color);  // 0x00RRGGBB

    uint32_t key;
    uint32_t colors[512];
    uint16_t colors16[512];  // the same for 16-bit targets
};
