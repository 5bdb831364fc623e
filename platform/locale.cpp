#include "platform/locale.h"

namespace host {

namespace {

// What Windows-1252 has between 0x80 and 0x9F; 0 where it has nothing.
constexpr uint16_t kUpperControls[32] = {
    0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0,      0x017D, 0,      0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178,
};

struct CaseTables {
    std::array<char, 256> lower, upper;
    constexpr CaseTables() : lower(), upper() {
        for (int c = 0; c < 256; ++c) lower[c] = upper[c] = static_cast<char>(c);
        auto pair = [&](int capital, int small) {
            lower[capital] = static_cast<char>(small);
            upper[small] = static_cast<char>(capital);
        };
        for (int c = 'A'; c <= 'Z'; ++c) pair(c, c + 32);
        for (int c = 0xC0; c <= 0xDE; ++c)
            if (c != 0xD7) pair(c, c + 32);
        pair(0x8A, 0x9A);
        pair(0x8C, 0x9C);
        pair(0x8E, 0x9E);
        pair(0x9F, 0xFF);
    }
};
constexpr CaseTables kCase;

constexpr char32_t kFirstStrayByte = 0x200000;  // beyond all that four bytes of UTF-8 can say

bool doubleByteText = false;

void AppendUtf8(std::string& out, uint32_t character) {
    if (character < 0x80) {
        out += static_cast<char>(character);
    } else if (character < 0x800) {
        out += static_cast<char>(0xC0 | character >> 6);
        out += static_cast<char>(0x80 | (character & 0x3F));
    } else {
        if (character < 0x10000) {
            out += static_cast<char>(0xE0 | character >> 12);
        } else {
            out += static_cast<char>(0xF0 | character >> 18);
            out += static_cast<char>(0x80 | (character >> 12 & 0x3F));
        }
        out += static_cast<char>(0x80 | (character >> 6 & 0x3F));
        out += static_cast<char>(0x80 | (character & 0x3F));
    }
}

// Takes one character from the front of the text; -1 and one byte taken when the bytes are no UTF-8.
int32_t TakeUtf8(std::string_view& text) {
    const auto first = static_cast<uint8_t>(text[0]);
    const size_t length = first < 0x80   ? 1
                          : first < 0xC2 ? 0
                          : first < 0xE0 ? 2
                          : first < 0xF0 ? 3
                          : first < 0xF5 ? 4
                                         : 0;
    int32_t character = length < 2 ? first : first & (0x7F >> length);
    bool sound = length > 0 && length <= text.size();
    for (size_t i = 1; sound && i < length; ++i) {
        sound = (text[i] & 0xC0) == 0x80;
        character = character << 6 | (text[i] & 0x3F);
    }
    if ((length == 3 && character < 0x800) || (length == 4 && character < 0x10000)) sound = false;
    text.remove_prefix(sound ? length : 1);
    return sound ? character : -1;
}

char WindowsCode(int32_t character) {
    if ((character >= 0 && character < 0x80) || (character >= 0xA0 && character < 0x100))
        return static_cast<char>(character);
    if (character < 0) return '?';
    if (character < 0xA0) return kUpperControls[character - 0x80] ? '?' : static_cast<char>(character);
    const auto* found = std::find(std::begin(kUpperControls), std::end(kUpperControls), character);
    return found == std::end(kUpperControls) ? '?' : static_cast<char>(0x80 + (found - kUpperControls));
}

bool IsAscii(std::string_view text) {
    return std::none_of(text.begin(), text.end(), [](char c) { return c & 0x80; });
}

}  // namespace

char LowerCase(char c) {
    return kCase.lower[static_cast<uint8_t>(c)];
}
char UpperCase(char c) {
    return kCase.upper[static_cast<uint8_t>(c)];
}

std::string LowerCase(std::string_view text) {
    std::string lower(text);
    for (char& c : lower) c = LowerCase(c);
    return lower;
}

int CompareIgnoringCase(std::string_view a, std::string_view b) {
    const size_t common = std::min(a.size(), b.size());
    for (size_t i = 0; i < common; ++i) {
        const int difference = static_cast<uint8_t>(LowerCase(a[i])) - static_cast<uint8_t>(LowerCase(b[i]));
        if (difference) return difference;
    }
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

bool EqualIgnoringCase(std::string_view a, std::string_view b) {
    return a.size() == b.size() && CompareIgnoringCase(a, b) == 0;
}

std::string Utf8FromWindows(std::string_view text) {
    if (IsAscii(text)) return std::string(text);
    std::string out;
    out.reserve(text.size() + text.size() / 2);
    for (char c : text) {
        const auto code = static_cast<uint8_t>(c);
        const uint16_t named = code >= 0x80 && code < 0xA0 ? kUpperControls[code - 0x80] : 0;
        AppendUtf8(out, named ? named : code);
    }
    return out;
}

std::string WindowsFromUtf8(std::string_view text) {
    if (IsAscii(text)) return std::string(text);
    std::string out;
    out.reserve(text.size());
    while (!text.empty()) out += WindowsCode(TakeUtf8(text));
    return out;
}

std::u32string UnicodeFromUtf8(std::string_view text) {
    std::u32string out;
    while (!text.empty()) {
        const auto first = static_cast<uint8_t>(text[0]);
        const int32_t character = TakeUtf8(text);
        out += character < 0 ? kFirstStrayByte + first : char32_t(character);
    }
    return out;
}

std::string Utf8FromUnicode(std::u32string_view text) {
    std::string out;
    for (const char32_t character : text) {
        if (character >= kFirstStrayByte)
            out += static_cast<char>(character - kFirstStrayByte);
        else
            AppendUtf8(out, character);
    }
    return out;
}

std::optional<char> WindowsCharacter(char32_t character) {
    const char code = WindowsCode(int32_t(character));
    return code != '?' || character == '?' ? std::optional(code) : std::nullopt;
}

int CompareStringA(DWORD, DWORD flags, const char* a, int lengthA, const char* b, int lengthB) {
    if (!a || !b) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return 0;
    }
    const std::string_view first = lengthA < 0 ? std::string_view(a) : std::string_view(a, lengthA);
    const std::string_view second = lengthB < 0 ? std::string_view(b) : std::string_view(b, lengthB);
    const int order = flags & NORM_IGNORECASE ? CompareIgnoringCase(first, second) : first.compare(second);
    return order < 0 ? 1 : order == 0 ? 2 : 3;
}

int GetLocaleInfoA(DWORD, DWORD, char*, int) {
    return 0;
}

bool IsDBCSLeadByte(BYTE c) {
    return doubleByteText && ((c >= 0x81 && c <= 0x9F) || (c >= 0xE0 && c <= 0xFC));
}
bool IsDoubleByteText() {
    return doubleByteText;
}
void SetDoubleByteText(bool on) {
    doubleByteText = on;
}

}  // namespace host
