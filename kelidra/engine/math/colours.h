// Colours as floats and as bytes.
#pragma once

#include <array>
#include <cstdint>

#include "kelidra/engine/math/vector_math.h"

namespace kelidra {

// Elements 1 to 3 are red, green and blue in 0..1, or hue (degrees), saturation and value. Within each third of the
// circle the hue is the ratio of the two stronger channels.
struct CColor : CVector4 {
    void FromHsv(float hue, float saturation, float value);
    void ToHsv(float red, float green, float blue);  // a grey keeps the hue that is there
};

struct CColor32 {
    std::array<uint8_t, 4> bytes{};

    bool operator==(const CColor32&) const = default;
    void AddSaturated(const CColor32& other);
    void SubSaturated(const CColor32& other);
};

}  // namespace kelidra
