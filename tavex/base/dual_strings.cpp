#include "tavex/base/dual_strings.h"

#include <algorithm>
#include <cstdio>

constexpr size_t kLongestToken = 254;

void CDualString::Append(std::string_view characters) {
    text.append(characters);
    text[0] = static_cast<char>(std::min(Length(), 255));
}

CDualString& CDualString::Assign(const char* characters) {
    const std::string copy(characters);
    text.resize(1);
    Append(copy);
    return *this;
}

bool CDualString::SetBytes(const void* bytes, int32_t count) {
    if (!bytes || count < 1) return false;
    std::string copy(static_cast<const char*>(bytes), count);
    if (copy.back() != '\0') copy.push_back('\0');
    text.resize(1);
    Append(copy);
    return true;
}

CDualString CDualString::Concat(const CDualString& first, const CDualString& second) {
    CDualString both(first);
    both.Append(second);
    return both;
}

char* CDualString::CharAt(int32_t index) {
    return &text[std::min(index, Length() - 1) + 1];
}

void CStringScanner::SetPosition(int32_t index) {
    position = std::clamp(index, 0, Length());
}

bool CStringScanner::NextToken(std::string& token, const char* delimiters) {
    const std::string_view rest(CString() + position);
    if (rest.empty()) return false;

    const size_t end = std::min(rest.find_first_of(delimiters), rest.size());
    token = rest.substr(0, std::min(end, kLongestToken));
    position += std::min(rest.find_first_not_of(delimiters, end), rest.size());
    return true;
}

bool CStringScanner::NextFloat(float& value, const char* delimiters) {
    std::string token;
    return NextToken(token, delimiters) && std::sscanf(token.c_str(), "%f", &value) == 1;
}

bool CStringScanner::NextInt(int32_t& value, const char* delimiters) {
    std::string token;
    return NextToken(token, delimiters) && std::sscanf(token.c_str(), "%d", &value) == 1;
}
