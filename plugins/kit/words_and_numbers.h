// Words and numbers of a line, for formats with blanks between them and decimal numbers. (For those with marks between
// them, and numbers of several systems, see tokenizer.h.)
#pragma once

#include <charconv>
#include <cmath>
#include <optional>
#include <string_view>

// The line goes on behind the word. Empty: none was left.
inline std::string_view TakeWord(std::string_view& line) {
    constexpr std::string_view kBlanks = " \t\v\f";
    line.remove_prefix(std::min(line.find_first_not_of(kBlanks), line.size()));
    const std::string_view word = line.substr(0, line.find_first_of(kBlanks));
    line.remove_prefix(word.size());
    return word;
}

// What the word begins with, whatever stands behind it. Infinite and missing numbers are none.
template <typename Number>
std::optional<Number> NumberIn(std::string_view word) {
    if (word.starts_with('+')) word.remove_prefix(1);
    Number number = 0;
    const auto read = std::from_chars(word.data(), word.data() + word.size(), number);
    if (read.ec != std::errc() || !std::isfinite(double(number))) return std::nullopt;
    return number;
}
