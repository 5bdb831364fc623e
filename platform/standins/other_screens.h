// Screens with fewer colours than the real one.
#pragma once

namespace host {

// From now on programs find a screen of 4, 8 (with a palette), 16, 24 or 32 bits. What they draw still lands in a
// picture of 32 bits. Screens of 16 bits have 5 for red and blue and 5 or 6 for green.
void SetScreenDepth(int bits, int greenBits = 5);

}  // namespace host
