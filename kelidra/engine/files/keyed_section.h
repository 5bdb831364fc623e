// Reads a section whose lines begin with a key, by a table:
//
//     ReadKeyedSection(file, "GUI-Font", {{"color", [&] { ... file.ReadInt() ... }}, ...});
#pragma once

#include <functional>
#include <initializer_list>
#include <string>

#include "kelidra/engine/files/sectioned_file.h"

namespace kelidra {

struct KeyReader {
    std::string_view key;        // in any case
    std::function<void()> read;  // takes the rest of the line
};
using OtherKeyReader = std::function<void(const std::string& key)>;

// False when the section is missing. Lines with other keys go to `other`, or are passed over.
bool ReadKeyedSection(CDPFile& file, std::string_view section, std::initializer_list<KeyReader> readers,
                      const OtherKeyReader& other = {});

// For the key that takes one field as it is.
KeyReader TextKey(CDPFile& file, std::string_view key, std::string& text);     // without blanks at its ends
KeyReader RawTextKey(CDPFile& file, std::string_view key, std::string& text);  // with them
KeyReader FloatKey(CDPFile& file, std::string_view key, float& number);

}  // namespace kelidra
