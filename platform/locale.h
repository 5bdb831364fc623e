// Text of the system: the Windows-1252 character set, letter case, comparison.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/basics.h"

namespace host {

// One letter case table for paths, settings and comparisons: A-Z, the accented capitals, and the four capitals that
// Windows-1252 keeps apart from their small letters.
char LowerCase(char c);
char UpperCase(char c);
std::string LowerCase(std::string_view text);
bool EqualIgnoringCase(std::string_view a, std::string_view b);
int CompareIgnoringCase(std::string_view a, std::string_view b);  // < 0, 0, > 0

// The five codes without a character stand for the control characters of the same number, so that every byte comes
// back. A character that Windows-1252 lacks, or damaged UTF-8, becomes '?'.
std::string Utf8FromWindows(std::string_view text);
std::string WindowsFromUtf8(std::string_view text);

// One element for each character. Bytes that are no UTF-8 become codes that no character has, and come back.
std::u32string UnicodeFromUtf8(std::string_view text);
std::string Utf8FromUnicode(std::u32string_view text);
std::optional<char> WindowsCharacter(char32_t character);

constexpr DWORD LOCALE_USER_DEFAULT = 0x400, NORM_IGNORECASE = 1, NORM_IGNOREWIDTH = 0x20000;
// 1, 2, 3 = less, equal, greater. A length of -1 means up to the terminating zero.
int CompareStringA(DWORD locale, DWORD flags, const char* a, int lengthA, const char* b, int lengthB);

// Month and day names in the user's language: 0 = not given, callers keep their own.
int GetLocaleInfoA(DWORD locale, DWORD item, char* buffer, int size);

// First byte of a two-byte character: never, unless the double-byte mode is on.
bool IsDBCSLeadByte(BYTE c);
void SetDoubleByteText(bool on);
bool IsDoubleByteText();

}  // namespace host
