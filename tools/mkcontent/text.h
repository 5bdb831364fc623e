// Text that the tool writes: the same bytes on every machine and for every language of the user.
#pragma once

#include <cstdio>
#include <string>

template <typename... Arguments>
std::string Format(const char* format, Arguments... arguments) {
    std::string text(size_t(std::snprintf(nullptr, 0, format, arguments...)), '\0');
    std::snprintf(text.data(), text.size() + 1, format, arguments...);
    return text;
}
