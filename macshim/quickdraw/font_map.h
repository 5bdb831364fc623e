// The text file that ties Macintosh font names and numbers to faces of the host. A line for each font:
//     geneva(3):Arial(Swiss)
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "macshim/toolbox_types.h"

struct FontMapEntry {
    int16_t number = -1;  // -1: the file gives none
    std::string macName;
    std::vector<std::string> faces;  // tried in order
    uint8_t family = 0;
    bool operator==(const FontMapEntry&) const = default;
};

std::vector<FontMapEntry> ParseFontMap(std::string_view text);  // up to the first line that makes no sense
std::string WriteFontMap(const std::vector<FontMapEntry>& entries);
const std::vector<FontMapEntry>& DefaultFontMap();
