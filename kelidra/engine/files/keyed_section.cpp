#include "kelidra/engine/files/keyed_section.h"

#include <algorithm>

#include "platform/locale.h"

namespace kelidra {

bool ReadKeyedSection(CDPFile& file, std::string_view section, std::initializer_list<KeyReader> readers,
                      const OtherKeyReader& other) {
    if (!file.FindSection(section)) return false;
    for (; !file.EndOfSection(); file.NextLine()) {
        const std::string key = file.ReadString();
        const auto reader = std::ranges::find_if(
            readers, [&](const KeyReader& each) { return host::EqualIgnoringCase(each.key, key); });
        if (reader != readers.end()) {
            reader->read();
        } else if (other) {
            other(key);
        }
    }
    return true;
}

KeyReader TextKey(CDPFile& file, std::string_view key, std::string& text) {
    return {key, [&] { text = file.ReadString(); }};
}

KeyReader RawTextKey(CDPFile& file, std::string_view key, std::string& text) {
    return {key, [&] { text = file.ReadRawString(); }};
}

KeyReader FloatKey(CDPFile& file, std::string_view key, float& number) {
    return {key, [&] { number = file.ReadFloat(); }};
}

}  // namespace kelidra
