#include "plugins/kit/tokenizer.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr size_t kLongestWord = 62;

enum CharClass : uint8_t { kBlank, kLetter, kDigit, kOther };

struct Tables {
    CharClass classes[256] = {};
    double PowersOfTen[37] = {};
};

constexpr Tables InitTokenizer() {
    Tables tables;
    for (int c = '!'; c <= '~'; ++c) tables.classes[c] = c >= '0' && c <= '9' ? kDigit : kOther;
    for (int c = 'A'; c <= 'Z'; ++c) tables.classes[c] = tables.classes[c - 'A' + 'a'] = kLetter;
    tables.classes['_'] = kLetter;
    tables.classes['\0'] = tables.classes['\r'] = kOther;
    for (double power = 1; double& entry : tables.PowersOfTen) entry = power, power *= 10;
    return tables;
}
constexpr Tables kTables = InitTokenizer();

bool IsDigit(char c) {
    return kTables.classes[uint8_t(c)] == kDigit;
}
bool IsLetter(char c) {
    return kTables.classes[uint8_t(c)] == kLetter;
}
bool IsBlank(char c) {
    return kTables.classes[uint8_t(c)] == kBlank;
}

long double PowerOfTen(long double exponent) {
    return exponent < std::size(kTables.PowersOfTen) ? kTables.PowersOfTen[int(exponent)] : std::pow(10.0L, exponent);
}

int HexDigit(char c) {
    if (IsDigit(c)) return c - '0';
    const char letter = char(c | 0x20);
    return letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : 16;
}

// Digits of a number system; more than fit in 32 bits wrap round.
uint32_t ReadDigits(const char*& cursor, int base) {
    uint32_t value = 0;
    for (; HexDigit(*cursor) < base; ++cursor) value = value * uint32_t(base) + uint32_t(HexDigit(*cursor));
    return value;
}

}  // namespace

const char* SkipBlanks(const char*& cursor) {
    while (IsBlank(*cursor)) ++cursor;
    return cursor;
}

bool ReadNonBlank(const char*& cursor, std::string& text) {
    const char* start = cursor;
    while (*cursor && !IsBlank(*cursor)) ++cursor;
    if (cursor == start) return false;
    text.assign(start, cursor);
    return true;
}

bool ReadWord(const char*& cursor, std::string& word, bool upperCase) {
    if (!IsLetter(*cursor)) return false;
    const char* start = cursor;
    while (IsLetter(*cursor) || IsDigit(*cursor)) ++cursor;
    word.assign(start, std::min<size_t>(size_t(cursor - start), kLongestWord));
    if (upperCase)
        for (char& c : word)
            if (c >= 'a' && c <= 'z') c = char(c - 'a' + 'A');
    return true;
}

bool ReadQuoted(const char*& cursor, std::string& text) {
    if (*cursor != '"') return false;
    const char* end = cursor + 1 + strcspn(cursor + 1, "\"\r");
    if (*end != '"') return false;
    text.assign(cursor + 1, end);
    cursor = end + 1;
    return true;
}

bool ParseNumber(const char*& cursor, int32_t* number) {
    const char* place = cursor + (*cursor == '-');
    if (!IsDigit(*place)) return false;
    int base = 10;
    if (place[0] == '0' && (place[1] | 0x20) == 'x') {
        base = 16;
        place += 2;
    } else if (place[0] == '0' && IsDigit(place[1])) {
        base = 8;
    }
    const uint32_t value = ReadDigits(place, base);
    *number = int32_t(*cursor == '-' ? 0 - value : value);
    cursor = place;
    return true;
}

bool ReadShort(const char*& cursor, int16_t* number) {
    const char* place = cursor + (*cursor == '-');
    if (!IsDigit(*place)) return false;
    const uint32_t value = ReadDigits(place, 10);
    *number = int16_t(*cursor == '-' ? 0 - value : value);
    cursor = place;
    return true;
}

bool ReadDouble(const char*& cursor, double* number) {
    const int read = StringToDouble(cursor, int(strlen(cursor)), number);
    cursor += read;
    return read > 0;
}

int StringToDouble(const char* text, int count, double* number) {
    const char* place = text;
    const char* const end = text + count;
    const auto at = [&](auto test) { return place < end && test(*place); };
    const auto skip = [&](const char* wanted) { return at([&](char c) { return c && strchr(wanted, c); }) && ++place; };
    const auto digits = [&](long double& value) {
        const char* start = place;
        for (; at(IsDigit); ++place) value = value * 10 + (*place - '0');
        return int(place - start);
    };

    while (at([](char c) { return c != '\0' && (uint8_t(c) <= ' ' || uint8_t(c) >= 0x80); })) ++place;
    const bool isNegative = at([](char c) { return c == '-'; });
    skip("+-");
    long double value = 0, fraction = 0, exponent = 0;
    digits(value);
    if (skip(".")) {
        const int places = digits(fraction);
        value += fraction / PowerOfTen(places);
    }
    if (skip("eE")) {
        const bool isSmall = at([](char c) { return c == '-'; });
        skip("+-");
        digits(exponent);
        if (value != 0) value = isSmall ? value / PowerOfTen(exponent) : value * PowerOfTen(exponent);
    }
    *number = double(isNegative ? -value : value);
    return int(place - text);
}

bool ReadHexByte(const char*& cursor, uint8_t* byte) {
    const auto value = [](char c) {
        const char letter = char(c | 0x20);
        return IsDigit(c) ? c - '0' : letter >= 'a' && letter <= 'z' ? letter - 'a' + 10 : -1;
    };
    const int high = value(cursor[0]), low = high < 0 ? -1 : value(cursor[1]);
    if (low < 0) return false;
    *byte = uint8_t(high << 4 | low);
    cursor += 2;
    return true;
}

void SkipCountedBlanks(const char*& cursor, int& count) {
    for (; count > 0 && *cursor && (uint8_t(*cursor) <= ' ' || uint8_t(*cursor) >= 0x80); --count) ++cursor;
}

int ReadCountedInt(const char*& cursor, int& count) {
    double number = 0;
    ReadCountedSigned(cursor, count, &number);
    return int(std::min(std::max(double(INT32_MIN), number), double(INT32_MAX)));
}

int ReadCountedDigits(const char*& cursor, int& count, double* number) {
    const char* start = cursor;
    for (*number = 0; count > 0 && IsDigit(*cursor); --count) *number = *number * 10 + (*cursor++ - '0');
    return int(cursor - start);
}

bool ReadCountedSigned(const char*& cursor, int& count, double* number) {
    const bool isNegative = count > 0 && *cursor == '-';
    if (isNegative || (count > 0 && *cursor == '+')) ++cursor, --count;
    ReadCountedDigits(cursor, count, number);
    if (isNegative) *number = -*number;
    return isNegative;
}

int FindByte(const char* text, int count, char byte) {
    return int(std::find(text, text + count, byte) - text);
}

int SkipByte(const char* text, int count, char byte) {
    return int(std::find_if(text, text + count, [byte](char c) { return c != byte; }) - text);
}
