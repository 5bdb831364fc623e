// What each character of the Macintosh set is: its case pair, its plain letter, its accent, its class.
#pragma once

#include <array>
#include <cstdint>

struct MacCharacter {
    uint8_t upper = 0, lower = 0;  // with the accent
    uint8_t base = 0;              // plain capital letter; other characters are their own
    uint8_t accent = 0;            // rank: plain capitals 0, then the accented ones; small letters 10 more
    uint8_t characterClass = 0;
};

constexpr uint8_t kBlank = 1, kOtherSymbol = 2, kPunctuation = 4, kDigit = 16, kSmallLetter = 32, kExtendedLetter = 64,
                  kCapitalLetter = 128;

extern const std::array<MacCharacter, 256> MacCharTable;
