// The tokens of the text form. Each scanner takes one off the text, with the blanks and comments behind it, or fails.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "plugins/fmt3dmf/mf3d/memory.h"

void MF3DSkipSpace(std::string_view& text);
bool MF3DScan(std::string_view& text, char wanted);  // false: something else is there
void MF3DScanOpenParen(std::string_view& text);
void MF3DSkipParenthesized(std::string_view& text);      // from behind a "(" up to its ")", which stays
std::string_view MF3DSkipLabel(std::string_view& text);  // its name; empty when there is none
std::string_view MF3DScanTypeName(std::string_view& text);
std::string_view MF3DScanKeyword(std::string_view& text);
std::optional<int64_t> MF3DScanInteger(std::string_view& text, bool anyBase = false);  // any base: also 0x1F and 017
float MF3DScanReal(std::string_view& text);
void MF3DScanHex(std::string_view& text, uint64_t count, MF3DArray<uint8_t>& bytes);
MF3DString MF3DScanString(std::string_view& text);
MF3DString MF3DScanLocationName(std::string_view& text);

// Control characters, and the letters that stand for them behind a backslash.
constexpr std::string_view kEscapedCharacters = "\a\b\t\n\v\f\r", kEscapeLetters = "abtnvfr";

std::string LabelKey(std::string_view label);  // the same for all spellings

// Where things stand in a text whose parentheses have been found to match.
struct MF3DTextIndex {
    std::map<std::string, uint64_t> labels;  // by their keys
    std::vector<uint64_t> tablesOfContents;
};
MF3DTextIndex MF3DPreScan(std::string_view text);
