// Text without what surrounds it, line by line or in one line.
#pragma once

#include <string>
#include <string_view>

namespace host {

constexpr std::string_view Trimmed(std::string_view text, std::string_view blanks = " \t\r\n\v\f") {
    const size_t first = text.find_first_not_of(blanks);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(blanks) + 1 - first);
}

// Several lines in a field for one: a blank stands between them.
inline std::string InOneLine(std::string_view text) {
    std::string line;
    for (const char c : Trimmed(text, "\r\n")) {
        const bool ends = c == '\r' || c == '\n';
        if (!ends || line.back() != ' ') line += ends ? ' ' : c;
    }
    return line;
}

// Takes the next line off a text; it may end with LF, CR or both.
constexpr std::string_view TakeLine(std::string_view& text) {
    const size_t end = text.find_first_of("\r\n");
    const std::string_view line = text.substr(0, end);
    if (end == text.npos) {
        text = {};
        return line;
    }
    const bool isPair =
        end + 1 < text.size() && text[end + 1] != text[end] && (text[end + 1] == '\r' || text[end + 1] == '\n');
    text.remove_prefix(end + 1 + isPair);
    return line;
}

}  // namespace host
