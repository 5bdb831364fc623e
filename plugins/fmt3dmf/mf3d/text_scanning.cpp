#include "plugins/fmt3dmf/mf3d/text_scanning.h"

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <cmath>

#include "plugins/fmt3dmf/mf3d/keywords.h"
#include "plugins/kit/text_bytes.h"

namespace {

constexpr size_t kLongestWord = 1023;

bool IsSpace(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}

bool IsAlphanumeric(char c) {
    return (c >= '0' && c <= '9') || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z');
}

int MF3DHexDigit(char c) {  // -1: it is none
    if (c >= '0' && c <= '9') return c - '0';
    return (c | 0x20) >= 'a' && (c | 0x20) <= 'f' ? (c | 0x20) - 'a' + 10 : -1;
}

template <typename Test>
std::string_view TakeWhile(std::string_view& text, Test test) {
    const std::string_view taken(text.begin(), std::ranges::find_if_not(text, test));
    text.remove_prefix(taken.size());
    return taken;
}

char TakeCharacter(std::string_view& text) {
    Require(!text.empty(), kMF3DMalformed);
    const char c = text[0];
    text.remove_prefix(1);
    return c;
}

bool TakePrefix(std::string_view& text, std::string_view prefix) {
    if (!text.starts_with(prefix)) return false;
    text.remove_prefix(prefix.size());
    return true;
}

void SkipComment(std::string_view& text) {
    TakeWhile(text, [](char c) { return c != '\n' && c != '\r'; });
}

std::string_view TakeWord(std::string_view& text) {
    const auto word = TakeWhile(text, [](char c) { return !IsSpace(c) && c != '(' && c != ')' && c != ':'; });
    Require(word.size() <= kLongestWord, kMF3DNotFound);
    return word;
}

}  // namespace

void MF3DSkipSpace(std::string_view& text) {
    for (TakeWhile(text, IsSpace); text.starts_with('#'); TakeWhile(text, IsSpace)) SkipComment(text);
}

bool MF3DScan(std::string_view& text, char wanted) {
    if (!text.starts_with(wanted)) return false;
    text.remove_prefix(1);
    MF3DSkipSpace(text);
    return true;
}

void MF3DScanOpenParen(std::string_view& text) {
    Require(MF3DScan(text, '('), kMF3DNotFound);
}

void MF3DSkipParenthesized(std::string_view& text) {
    for (size_t depth = 0; depth || !text.starts_with(')');) {
        switch (TakeCharacter(text)) {
            case '(': ++depth; break;
            case ')': --depth; break;
            case '#': SkipComment(text); break;
            case '"':
                for (char c; (c = TakeCharacter(text)) != '"';)
                    if (c == '\\') TakeCharacter(text);
        }
    }
}

std::string_view MF3DSkipLabel(std::string_view& text) {
    std::string_view rest = text;
    const std::string_view word = TakeWord(rest);
    if (!MF3DScan(rest, ':')) return {};
    text = rest;
    return word;
}

std::string_view MF3DScanTypeName(std::string_view& text) {
    const std::string_view word = TakeWord(text);
    Require(!text.starts_with(':'), kMF3DSecondLabel);
    Require(!word.empty(), kMF3DMalformed);
    MF3DSkipSpace(text);
    return word;
}

std::string_view MF3DScanKeyword(std::string_view& text) {
    const std::string_view word = TakeWhile(text, IsAlphanumeric);
    Require(!word.empty(), kMF3DMalformed);
    MF3DSkipSpace(text);
    return word;
}

std::optional<int64_t> MF3DScanInteger(std::string_view& text, bool anyBase) {
    std::string_view rest = text;
    const bool isNegative = TakePrefix(rest, "-");
    if (!isNegative) TakePrefix(rest, "+");
    int base = 10;
    if (anyBase && rest.starts_with('0')) base = TakePrefix(rest, "0x") || TakePrefix(rest, "0X") ? 16 : 8;
    uint32_t value = 0;
    const auto [end, error] = std::from_chars(rest.begin(), rest.end(), value, base);
    if (error != std::errc()) return std::nullopt;
    MF3DSkipSpace(text = {end, rest.end()});
    return isNegative ? -int64_t(value) : int64_t(value);
}

float MF3DScanReal(std::string_view& text) {
    TakePrefix(text, "+");
    double value = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), value);
    Require(error == std::errc() && std::abs(value) <= FLT_MAX, kMF3DMalformed);
    MF3DSkipSpace(text = {end, text.end()});
    return float(value);
}

void MF3DScanHex(std::string_view& text, uint64_t count, MF3DArray<uint8_t>& bytes) {
    const auto isAtDigit = [&] { return !text.empty() && MF3DHexDigit(text[0]) >= 0; };
    while (bytes.size() < count) {
        Require(TakePrefix(text, "0x") && isAtDigit(), kMF3DMalformed);
        while (bytes.size() < count && isAtDigit()) {
            const int high = MF3DHexDigit(TakeCharacter(text));
            Require(isAtDigit(), kMF3DOddHexDigits);
            bytes.push_back(uint8_t(high << 4 | MF3DHexDigit(TakeCharacter(text))));
        }
        MF3DSkipSpace(text);
    }
}

MF3DString MF3DScanString(std::string_view& text) {
    Require(TakePrefix(text, "\""), kMF3DNoOpeningQuote);
    MF3DString string;
    for (char c; (c = TakeCharacter(text)) != '"'; string += c) {
        if (c != '\\') continue;
        c = TakeCharacter(text);
        if (const size_t escape = kEscapeLetters.find(c); escape != text.npos) c = kEscapedCharacters[escape];
    }
    MF3DSkipSpace(text);
    return string;
}

MF3DString MF3DScanLocationName(std::string_view& text) {
    MF3DString name;
    while (!MF3DScan(text, '>')) {
        Require(!text.starts_with(')') && name.size() < kLongestWord, kMF3DMalformed);
        name += TakeCharacter(text);
        MF3DSkipSpace(text);
    }
    return name;
}

std::string LabelKey(std::string_view label) {
    std::string key(label);
    LowerCaseBytes(key.data(), int16_t(key.size()));
    return key;
}

MF3DTextIndex MF3DPreScan(std::string_view text) {
    MF3DTextIndex index;
    const size_t length = text.size();
    MF3DSkipSpace(text);
    Require(!text.empty(), kMF3DNoObjects);
    size_t openContainers = 0;
    while (!text.empty()) {
        if (MF3DScan(text, ')')) {
            Require(openContainers-- > 0, kMF3DMalformed);
            continue;
        }
        const uint64_t position = length - text.size();
        if (const std::string_view label = MF3DSkipLabel(text); !label.empty())
            index.labels.emplace(LabelKey(label), position);
        const std::string_view name = MF3DScanTypeName(text);
        MF3DScanOpenParen(text);
        if (!MF3DNamesDiffer(name, "Container")) {
            ++openContainers;
            continue;
        }
        if (!MF3DNamesDiffer(name, "TableOfContents")) index.tablesOfContents.push_back(position);
        MF3DSkipParenthesized(text);
        MF3DScan(text, ')');
    }
    Require(!openContainers, kMF3DMalformed);
    return index;
}
