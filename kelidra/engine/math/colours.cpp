#include "kelidra/engine/math/colours.h"

namespace kelidra {
namespace {

constexpr float kThird = 120;  // degrees from red to green, from green to blue, from blue to red

}  // namespace

void CColor::FromHsv(float hue, float saturation, float value) {
    const int third = std::clamp(TruncateToInt(hue / kThird), 0, 2);
    const float gone = hue - third * kThird, left = kThird - gone;
    const float least = value * (1 - saturation), range = value - least;
    elements[1 + third] = gone < left ? value : least + range * left / gone;
    elements[1 + (third + 1) % 3] = gone < left ? least + range * gone / left : value;
    elements[1 + (third + 2) % 3] = least;
}

void CColor::ToHsv(float red, float green, float blue) {
    const auto [least, most] = std::minmax({red, green, blue});
    elements[2] = most == least ? 0 : (most - least) / most;
    elements[3] = most;
    if (most == least) return;

    if (blue == least)
        elements[1] = kThird * (green - least) / (green + red - 2 * least);
    else if (red != least)
        elements[1] = kThird * ((red - least) / (blue + red - 2 * least) + 2);
    else
        elements[1] = kThird * ((blue - least) / (green + blue - 2 * least) + 1);
}

void CColor32::AddSaturated(const CColor32& other) {
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = std::min(bytes[i] + other.bytes[i], 255);
}

void CColor32::SubSaturated(const CColor32& other) {
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = std::max(bytes[i] - other.bytes[i], 0);
}

}  // namespace kelidra
