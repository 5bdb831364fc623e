#include "macshim/utilities/mac_characters.h"

#include <string_view>

namespace {

enum Accent : uint8_t { kPlain, kAcute, kGrave, kCircumflex, kDiaeresis, kTilde, kRing };

struct LetterPair {
    uint8_t capital, small;
    char base;  // 0 = the capital itself
    Accent accent;
};
constexpr LetterPair kAccentedLetters[] = {
    {0xE7, 0x87, 'A', kAcute},      {0xCB, 0x88, 'A', kGrave},      {0xE5, 0x89, 'A', kCircumflex},
    {0x80, 0x8A, 'A', kDiaeresis},  {0xCC, 0x8B, 'A', kTilde},      {0x81, 0x8C, 'A', kRing},
    {0x82, 0x8D, 'C', kAcute},      {0x83, 0x8E, 'E', kAcute},      {0xE9, 0x8F, 'E', kGrave},
    {0xE6, 0x90, 'E', kCircumflex}, {0xE8, 0x91, 'E', kDiaeresis},  {0xEA, 0x92, 'I', kAcute},
    {0xED, 0x93, 'I', kGrave},      {0xEB, 0x94, 'I', kCircumflex}, {0xEC, 0x95, 'I', kDiaeresis},
    {0x84, 0x96, 'N', kTilde},      {0xEE, 0x97, 'O', kAcute},      {0xF1, 0x98, 'O', kGrave},
    {0xEF, 0x99, 'O', kCircumflex}, {0x85, 0x9A, 'O', kDiaeresis},  {0xCD, 0x9B, 'O', kTilde},
    {0xF2, 0x9C, 'U', kAcute},      {0xF4, 0x9D, 'U', kGrave},      {0xF3, 0x9E, 'U', kCircumflex},
    {0x86, 0x9F, 'U', kDiaeresis},  {0xD9, 0xD8, 'Y', kDiaeresis},  {0xAE, 0xBE, 0, kPlain},
    {0xAF, 0xBF, 0, kPlain},        {0xCE, 0xCF, 0, kPlain},
};

constexpr std::string_view kBlanks("\0\t\r ", 4),
    kLettersWithoutCase = "\xA7\xDE\xDF\xF5", kPunctuationMarks = "!\"'(),-./:;?[]{}\xC7\xC8\xC9\xD1\xD2\xD3\xD4\xD5";

constexpr std::array<MacCharacter, 256> MakeTable() {
    std::array<MacCharacter, 256> table;
    for (int c = 0; c < 256; ++c) {
        const auto code = static_cast<uint8_t>(c);
        table[c] = {code, code, code, 0, kOtherSymbol};
        if (c >= '0' && c <= '9') table[c].characterClass = kDigit;
    }
    auto classify = [&](std::string_view characters, uint8_t characterClass) {
        for (char c : characters) table[static_cast<uint8_t>(c)].characterClass = characterClass;
    };
    classify(kBlanks, kBlank);
    classify(kPunctuationMarks, kPunctuation);
    classify(kLettersWithoutCase, kExtendedLetter);
    auto pair = [&](const LetterPair& letter, uint8_t capitalClass, uint8_t smallClass) {
        const auto base = letter.base ? static_cast<uint8_t>(letter.base) : letter.capital;
        table[letter.capital] = {letter.capital, letter.small, base, letter.accent, capitalClass};
        table[letter.small] = {letter.capital, letter.small, base, static_cast<uint8_t>(letter.accent + 10),
                               smallClass};
    };
    for (uint8_t c = 'A'; c <= 'Z'; ++c)
        pair({c, static_cast<uint8_t>(c + 32), 0, kPlain}, kCapitalLetter | kSmallLetter, kSmallLetter);
    for (const LetterPair& letter : kAccentedLetters) pair(letter, kCapitalLetter | kExtendedLetter, kExtendedLetter);
    return table;
}

}  // namespace

constinit const std::array<MacCharacter, 256> MacCharTable = MakeTable();
