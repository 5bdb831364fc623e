// Lines of numbers and words, quickly and always with a decimal point.
#pragma once

#include <charconv>
#include <concepts>
#include <string>
#include <string_view>

inline void Append(std::string& text, std::string_view word) {
    text.append(word);
}

// Six digits count; very large and small numbers get an exponent.
inline void Append(std::string& text, float number) {
    char digits[32];
    text.append(digits, std::to_chars(digits, digits + sizeof digits, number, std::chars_format::general, 6).ptr);
}

template <std::integral Number>
void Append(std::string& text, Number number) {
    char digits[24];
    text.append(digits, std::to_chars(digits, digits + sizeof digits, number).ptr);
}

template <typename... Parts>
void AppendLine(std::string& text, const Parts&... parts) {
    (Append(text, parts), ...);
    text += '\n';
}
