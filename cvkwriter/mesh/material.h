// Colours of a surface. A packed colour holds red in its lowest byte, then green and blue.
#pragma once

#include <cstdint>

namespace kvo {

struct MaterialRecord {
    enum Index { kColour0, kDiffuse, kSpecular, kAmbient, kColours };
    enum Flags : int16_t {
        kHasShininess = 0x10,
        kWideColours = 0x20
    };  // bits 0 to 3: the colour of that index is there

    uint32_t colours[kColours] = {};
    int16_t flags = 0;
    int16_t shininess = 0;  // 0 to 128
    bool Has(Index colour) const { return flags >> colour & 1; }
    bool operator==(const MaterialRecord&) const = default;
};

uint32_t PackColour(const float* rgb);  // components from 0 to 1

}  // namespace kvo
