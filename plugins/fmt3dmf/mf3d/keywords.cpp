#include "plugins/fmt3dmf/mf3d/keywords.h"

#include <algorithm>

#include "plugins/fmt3dmf/mf3d/errors.h"

std::string_view MF3DKeywordForValue(MF3DKeywords table, uint32_t value) {
    const auto found = std::ranges::find(table, value, &MF3DKeyword::value);
    Require(found != table.end(), kMF3DNoSuchKeyword);
    return found->word;
}

uint32_t MF3DValueForKeyword(MF3DKeywords table, std::string_view word) {
    const auto found = std::ranges::find_if(table, [&](const auto& row) { return !MF3DNamesDiffer(row.word, word); });
    Require(found != table.end(), kMF3DNoSuchKeyword);
    return found->value;
}

bool MF3DNamesDiffer(std::string_view a, std::string_view b) {
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; };
    return !std::ranges::equal(a, b, {}, lower, lower);
}
