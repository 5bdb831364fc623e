#include "plugins/kit/text_bytes.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cstring>

#include "macshim/utilities/toolbox.h"

namespace {

void Shift(char* text, int16_t count, char first, int by) {
    for (int i = 0; i < count; ++i)
        if (text[i] >= first && text[i] < first + 26) text[i] = char(text[i] + by);
}

}  // namespace

char* PToCInPlace(uint8_t* text) {
    const uint8_t length = text[0];
    memmove(text, text + 1, length);
    text[length] = 0;
    return reinterpret_cast<char*>(text);
}

uint8_t* CToPInPlace(char* text) {
    const size_t length = std::min<size_t>(strlen(text), 255);
    memmove(text + 1, text, length);
    text[0] = char(length);
    return reinterpret_cast<uint8_t*>(text);
}

void CopyPString(const uint8_t* source, uint8_t* destination) {
    memmove(destination, source, size_t(source[0]) + 1);
}

uint8_t* CopyPStr(uint8_t* destination, const uint8_t* source) {
    CopyPString(source, destination);
    return destination;
}

char* CStrCopyEnd(char* destination, const char* source) {
    return stpcpy(destination, source);
}

char* CopyOverC(char* destination, const char* source) {
    while (*destination && *source) *destination++ = *source++;
    *destination++ = 0;
    return destination;
}

int16_t ParseDecimal16(const char* text) {
    const bool isNegative = *text == '-';
    uint16_t value = 0;
    for (; *text; ++text)
        if (*text >= '0' && *text <= '9') value = uint16_t(value * 10 + (*text - '0'));
    return int16_t(isNegative ? -value : value);
}

char* FormatDecimal16(char* destination, int16_t value) {
    char* end = std::to_chars(destination, destination + 6, value).ptr;
    *end = 0;
    return end;
}

int CharIndex(const char* text, char wanted) {
    return int(strchrnul(text, wanted) - text);
}

void UpperCaseBytes(char* text, int16_t count) {
    Shift(text, count, 'a', 'A' - 'a');
}

void LowerCaseBytes(char* text, int16_t count) {
    Shift(text, count, 'A', 'a' - 'A');
}

void BlockCopy(void* destination, const void* source, int32_t count) {
    if (count > 0) memmove(destination, source, size_t(count));
}

void BlockCopy16(void* destination, const void* source, uint16_t count) {
    BlockCopy(destination, source, count);
}

bool BlockEqual(const void* first, const void* second, int16_t count) {
    return count <= 0 || memcmp(first, second, size_t(count)) == 0;
}

void BlockFill(void* destination, int32_t count, uint8_t byte) {
    if (count > 0) memset(destination, byte, size_t(count));
}

void BlockFill16(void* destination, uint16_t count, uint8_t byte) {
    BlockFill(destination, count, byte);
}

int16_t FindSetBit(const void* bits, int16_t end, int16_t start) {
    for (; start < end; ++start)
        if (BitTst(bits, start)) return start;
    return end;
}

uint16_t Rotate16(uint16_t value, int count) {
    return std::rotl(value, count & 15);
}
