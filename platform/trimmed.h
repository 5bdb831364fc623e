// Text without what surrounds it.
#pragma once

#include <string_view>

namespace host {

constexpr std::string_view Trimmed(std::string_view text, std::string_view blanks = " \t\r\n\v\f") {
    const size_t first = text.find_first_not_of(blanks);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(blanks) + 1 - first);
}

}  // namespace host
