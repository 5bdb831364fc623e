// Screens with fewer colours than the real one.
#pragma once

namespace host {

// From now on programs find a screen of 4, 8 (with a palette), 16, 24 or 32 bits. What they draw still lands in a
// picture of 32 bits.
void SetScreenDepth(int bits);

}  // namespace host
