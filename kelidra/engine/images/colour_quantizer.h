// Reduces a picture to a palette, by Wu's splitting of the colour cube into boxes of least variance.
#pragma once

#include <cstddef>
#include <cstdint>

namespace kelidra {

// From three planes of `count` pixels to `count` indices and at most `colours` (up to 256) entries 0x00RRGGBB. With
// `useKey`, pixels of the key colour do not count and get the index `colours`. False, with nothing written, when no
// pixel counts.
bool QuantizeColors(const uint8_t* red, const uint8_t* green, const uint8_t* blue, size_t count, uint8_t* indices,
                    uint32_t* palette, int colours, bool useKey = false, uint32_t keyColour = 0);

}  // namespace kelidra
