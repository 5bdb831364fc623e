#include "tools/rezc/command_names.h"

#include <fstream>

namespace rezc {

namespace {

bool IsCommandName(std::string_view word) {
    return word.size() > 3 && word.starts_with("cmd") && std::isupper(uint8_t(word[3]));
}

}  // namespace

void CommandNames::ReadHeader(const std::filesystem::path& header) {
    std::ifstream in(header);
    if (!in) throw SourceError(header.string() + ": cannot be read");
    for (std::string word, equals, number; in >> word;) {
        if (!IsCommandName(word) || !(in >> equals) || equals != "=" || !(in >> number)) continue;
        numbers[word] = number.substr(0, number.find_first_of(",;"));
    }
}

void CommandNames::Resolve(Line& line) const {
    for (Word& word : line.words) {
        if (word.quoted || !IsCommandName(word.text)) continue;
        const auto found = numbers.find(word.text);
        if (found == numbers.end()) line.Fail("there is no command " + word.text);
        word.text = found->second;
    }
    for (Line& inner : line.block) Resolve(inner);
}

}  // namespace rezc
