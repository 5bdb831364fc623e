// Raster operations: any of the 256 truth tables of brush, source and destination, bit by bit.
#pragma once

#include <array>
#include <cstdint>

namespace host {

// A truth table as an exclusive-or of products, worked out once: result = A xor (B and destination), where A and B
// come from brush and source. No branch is left in the loop over pixels.
class RasterOperation {
  public:
    explicit constexpr RasterOperation(uint8_t truthTable) {
        std::array<uint8_t, 8> term{};
        for (int i = 0; i < 8; ++i) term[i] = truthTable >> i & 1;
        for (int bit = 1; bit < 8; bit *= 2) {
            for (int i = 0; i < 8; ++i) {
                if (i & bit) term[i] ^= term[i ^ bit];
            }
        }
        for (int i = 0; i < 8; ++i) terms[i] = term[i] ? ~0u : 0;
    }

    // The result where the destination is all 0 bits, and what changes where it has 1 bits.
    constexpr uint32_t Fixed(uint32_t brush, uint32_t source) const {
        return terms[0] ^ (terms[2] & source) ^ (terms[4] & brush) ^ (terms[6] & source & brush);
    }
    constexpr uint32_t Changing(uint32_t brush, uint32_t source) const {
        return terms[1] ^ (terms[3] & source) ^ (terms[5] & brush) ^ (terms[7] & source & brush);
    }
    constexpr uint32_t operator()(uint32_t brush, uint32_t source, uint32_t destination) const {
        return Fixed(brush, source) ^ (Changing(brush, source) & destination);
    }

    constexpr bool UsesDestination() const { return terms[1] | terms[3] | terms[5] | terms[7]; }
    constexpr bool UsesSource() const { return terms[2] | terms[3] | terms[6] | terms[7]; }
    constexpr bool UsesBrush() const { return terms[4] | terms[5] | terms[6] | terms[7]; }

  private:
    uint32_t terms[8] = {};
};

inline constexpr uint8_t kCopySource = 0xCC, kCopyBrush = 0xF0;

// The table of a ternary operation's code, and that of a binary one (pen or brush against destination).
constexpr uint8_t TruthTable(uint32_t ternaryCode) {
    return uint8_t(ternaryCode >> 16);
}
constexpr uint8_t TruthTableOfBinary(int code) {
    // Binary codes count from 1; bit 2P + D of the code less one is the result.
    const int table = (code - 1) & 15;
    return uint8_t((table & 3) * 0x05 | (table >> 2) * 0x50);
}

// Rows of pixels. A null row is not asked for by the operation, or is the one colour given.
void CombineRow(const RasterOperation& operation, uint32_t* destination, int count, const uint32_t* source,
                const uint32_t* brush, uint32_t brushColour = 0);

}  // namespace host
