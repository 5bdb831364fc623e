// Text that serves the Toolbox (length byte in front) and the standard library (zero at the end) alike, and its
// splitting into fields.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class CDualString {
  public:
    CDualString() = default;
    explicit CDualString(size_t capacity) { text.reserve(capacity + 2); }
    CDualString(const char* characters) { Assign(characters); }
    virtual ~CDualString() = default;
    CDualString(const CDualString&) = default;
    CDualString& operator=(const CDualString&) = default;

    CDualString& Assign(const char* characters);

    // For a block from the clipboard: a zero at its end is counted as a character, a missing one is added. False for
    // null.
    bool SetBytes(const void* bytes, int32_t count);

    void Append(const CDualString& other) { Append(other.View()); }
    void Append(const char* characters) {
        if (characters) Append(std::string_view(characters));
    }

    // The two texts one behind the other.
    static CDualString Concat(const CDualString& first, const CDualString& second);

    int32_t Length() const { return static_cast<int32_t>(text.size()) - 1; }
    std::string_view View() const { return std::string_view(text).substr(1); }
    const char* CString() const { return text.c_str() + 1; }

    // The first 255 characters, behind their length byte.
    const uint8_t* PString() const { return reinterpret_cast<const uint8_t*>(text.data()); }

    // The last character for an index behind the end, the length byte of an empty text.
    char* CharAt(int32_t index);

  private:
    void Append(std::string_view characters);

    std::string text{'\0'};  // The length byte, then the characters.
};

// Reads fields that stand between delimiters, one after the other. Several delimiters behind a field count as one.
class CStringScanner : public CDualString {
  public:
    using CDualString::CDualString;

    // 0 starts again from the beginning.
    void SetPosition(int32_t index);

    // False at the end of the text. Of a longer field only the first 254 characters come.
    bool NextToken(std::string& token, const char* delimiters);

    // Also false when the next field does not start with a number.
    bool NextFloat(float& value, const char* delimiters);
    bool NextInt(int32_t& value, const char* delimiters);

  private:
    int32_t position = 0;
};
