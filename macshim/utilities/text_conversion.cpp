#include "macshim/utilities/text_conversion.h"

#include "macshim/toolbox_globals.h"
#include "platform/locale.h"

TextConversionState textConversion;

namespace {

// For Macintosh characters from 0x80 up. Those that Windows lacks take the places of characters the Macintosh lacks.
constexpr uint8_t kAnsiFromMac[128] = {
    0xC4, 0xC5, 0xC7, 0xC9, 0xD1, 0xD6, 0xDC, 0xE1, 0xE0, 0xE2, 0xE4, 0xE3, 0xE5, 0xE7, 0xE9, 0xE8, 0xEA, 0xEB, 0xED,
    0xEC, 0xEE, 0xEF, 0xF1, 0xF3, 0xF2, 0xF4, 0xF6, 0xF5, 0xFA, 0xF9, 0xFB, 0xFC, 0x86, 0xB0, 0xA2, 0xA3, 0xA7, 0x95,
    0xB6, 0xDF, 0xAE, 0xA9, 0x99, 0xB4, 0xA8, 0x80, 0xC6, 0xD8, 0x81, 0xB1, 0x8D, 0x8E, 0xA5, 0xB5, 0x8F, 0x90, 0xDE,
    0xFE, 0x9D, 0xAA, 0xBA, 0xA6, 0xE6, 0xF8, 0xBF, 0xA1, 0xAC, 0xB2, 0x83, 0xB3, 0xFD, 0xAB, 0xBB, 0x85, 0xA0, 0xC0,
    0xC3, 0xD5, 0x8C, 0x9C, 0x96, 0x97, 0x93, 0x94, 0x91, 0x92, 0xF7, 0xBE, 0xFF, 0x9F, 0xBD, 0xA4, 0x8B, 0x9B, 0x8A,
    0x9A, 0x87, 0xB7, 0x82, 0x84, 0x89, 0xC2, 0xCA, 0xC1, 0xCB, 0xC8, 0xCD, 0xCE, 0xCF, 0xCC, 0xD3, 0xD4, 0xAD, 0xD2,
    0xDA, 0xDB, 0xD9, 0xD0, 0x88, 0x98, 0xAF, 0xBC, 0xDD, 0xD7, 0xB8, 0x9E, 0xF0, 0xB9,
};

constexpr auto kMacFromAnsi = [] {
    std::array<uint8_t, 128> table = {};
    for (int i = 0; i < 128; ++i) table[kAnsiFromMac[i] - 0x80] = static_cast<uint8_t>(0x80 + i);
    return table;
}();

bool translating = true;

constexpr std::string_view Expansion(uint8_t macCharacter) {
    switch (macCharacter) {
        case 0xAA: return "(tm)";
        case 0xC9: return "...";
        case 0xD2:
        case 0xD3: return "\"";
        default: return {};
    }
}

std::string_view ViewOf(ConstStringPtr string) {
    return {reinterpret_cast<const char*>(string + 1), string[0]};
}

StringPtr AddressIn(ConstStringPtr string, size_t position) {
    return position == std::string_view::npos ? nullptr : const_cast<StringPtr>(string + 1 + position);
}

int16_t Order(std::string_view a, std::string_view b) {
    const size_t common = std::min(a.size(), b.size());
    for (size_t i = 0; i < common; ++i)
        if (a[i] != b[i]) return static_cast<int16_t>(static_cast<uint8_t>(a[i]) - static_cast<uint8_t>(b[i]));
    return static_cast<int16_t>((a.size() > b.size()) - (a.size() < b.size()));
}

std::string_view First(ConstStringPtr string, int16_t count) {
    return ViewOf(string).substr(0, static_cast<size_t>(std::max<int16_t>(count, 0)));
}

}  // namespace

uint8_t AnsiFromMac(uint8_t character) {
    return character < 0x80 ? character : kAnsiFromMac[character - 0x80];
}
uint8_t MacFromAnsi(uint8_t character) {
    return character < 0x80 ? character : kMacFromAnsi[character - 0x80];
}

int32_t SetCharTranslation(int32_t on) {
    translating = on;
    return on;
}

int16_t MSH_MacToAnsiBuf(const void* source, void* destination, int16_t length, int options) {
    if (length <= 0) return 0;
    const auto* from = static_cast<const uint8_t*>(source);
    const auto* end = from + length;
    auto* to = static_cast<uint8_t*>(destination);
    if (!*toolboxGlobals.thePort) {
        memmove(to, from, length);
        return length;
    }

    const bool doubleByte = (options & kDoubleByteText) || host::IsDoubleByteText();
    auto write = [&](uint8_t character) {
        *to++ = textConversion.masked ? '*' : character;
        if ((options & kMeasureText) && textConversion.measure) textConversion.measure(to[-1]);
    };
    textConversion.spaces = 0;
    while (from < end) {
        const uint8_t character = *from++;
        if (doubleByte && from < end && host::IsDBCSLeadByte(character)) {
            *to++ = character;
            *to++ = *from++;
            continue;
        }
        if ((options & kDropLineEnds) && (character == '\r' || character == '\n')) continue;
        if (character == ' ') ++textConversion.spaces;
        const std::string_view expanded = options & kNoExpansion ? "" : Expansion(character);
        for (char plain : expanded) write(plain);
        if (expanded.empty()) write(translating && !doubleByte ? AnsiFromMac(character) : character);
    }
    return static_cast<int16_t>(to - static_cast<uint8_t*>(destination));
}

int16_t MSH_AnsiToMacBuf(const void* source, void* destination, int16_t count) {
    const auto* from = static_cast<const uint8_t*>(source);
    auto* to = static_cast<uint8_t*>(destination);
    int16_t written = 0;
    for (; written < count && from[written]; ++written)
        to[written] = translating ? MacFromAnsi(from[written]) : from[written];
    return written;
}

int16_t MSH_CopyPtoP(const void* source, void* destination) {
    const uint8_t length = *static_cast<const uint8_t*>(source);
    memmove(destination, source, length + 1);
    return length;
}

char* MSH_CopyPtoC(const void* source, void* destination) {
    const auto* from = static_cast<const uint8_t*>(source);
    auto* to = static_cast<char*>(destination);
    const uint8_t length = from[0];
    memmove(to, from + 1, length);
    to[length] = 0;
    return to;
}

StringPtr MSH_CopyCtoP(const void* source, void* destination) {
    auto* to = static_cast<StringPtr>(destination);
    const size_t length = strnlen(static_cast<const char*>(source), 255);
    memmove(to + 1, source, length);
    to[0] = static_cast<uint8_t>(length);
    return to;
}

int16_t PLstrlen(ConstStringPtr string) {
    return string[0];
}
int16_t PLstrcmp(ConstStringPtr a, ConstStringPtr b) {
    return Order(ViewOf(a), ViewOf(b));
}
int16_t PLstrncmp(ConstStringPtr a, ConstStringPtr b, int16_t count) {
    return Order(First(a, count), First(b, count));
}

StringPtr PLstrcpy(StringPtr destination, ConstStringPtr source) {
    return PLstrncpy(destination, source, 255);
}

StringPtr PLstrncpy(StringPtr destination, ConstStringPtr source, int16_t count) {
    const std::string_view text = First(source, count);
    memmove(destination + 1, text.data(), text.size());
    destination[0] = static_cast<uint8_t>(text.size());
    return destination;
}

StringPtr PLstrcat(StringPtr destination, ConstStringPtr source) {
    return PLstrncat(destination, source, 255);
}

StringPtr PLstrncat(StringPtr destination, ConstStringPtr source, int16_t count) {
    const std::string_view text = First(source, count).substr(0, 255u - destination[0]);
    memmove(destination + 1 + destination[0], text.data(), text.size());
    destination[0] = static_cast<uint8_t>(destination[0] + text.size());
    return destination;
}

StringPtr PLstrchr(ConstStringPtr string, int16_t character) {
    return AddressIn(string, ViewOf(string).find(static_cast<char>(character)));
}
StringPtr PLstrrchr(ConstStringPtr string, int16_t character) {
    return AddressIn(string, ViewOf(string).rfind(static_cast<char>(character)));
}
StringPtr PLstrpbrk(ConstStringPtr string, ConstStringPtr set) {
    return AddressIn(string, ViewOf(string).find_first_of(ViewOf(set)));
}
StringPtr PLstrstr(ConstStringPtr string, ConstStringPtr pattern) {
    return AddressIn(string, ViewOf(string).find(ViewOf(pattern)));
}
int16_t PLstrspn(ConstStringPtr string, ConstStringPtr set) {
    return static_cast<int16_t>(std::min(ViewOf(string).find_first_not_of(ViewOf(set)), size_t{string[0]}));
}
int16_t PLpos(ConstStringPtr pattern, ConstStringPtr string) {
    return static_cast<int16_t>(ViewOf(string).find(ViewOf(pattern)) + 1);
}
