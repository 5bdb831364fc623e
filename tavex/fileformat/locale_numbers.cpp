#include "tavex/fileformat/locale_numbers.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "macshim/toolbox.h"
#include "tavex/base/safe_numbers.h"

namespace {

char SignOfSettings() {
    Handle record = GetIntlResource(0);
    return record && **record ? **record : '.';
}

char& UsedSign() {
    static char sign = SignOfSettings();
    return sign;
}

}  // namespace

char DecimalSign() {
    return UsedSign();
}

void SetDecimalSign(char sign) {
    UsedSign() = sign;
}

double ParseLocalNumber(std::string_view text) {
    std::string plain(text);
    std::replace(plain.begin(), plain.end(), DecimalSign(), '.');
    return Bounded(std::strtod(plain.c_str(), nullptr), double(kLargestFileNumber));
}

std::string FormatLocalNumber(float value, int16_t code) {
    const bool wide = code == 6 || code == 9;
    char text[64];
    std::snprintf(text, sizeof text, "%*.*f", wide ? code : 0, wide ? 3 : code >= 0 && code <= 5 ? code : 6, value);
    std::string shown = text;
    if (const size_t point = shown.find('.'); point != std::string::npos) shown[point] = DecimalSign();
    return shown;
}
