#include "tools/rezc/source.h"

#include <charconv>
#include <fstream>
#include <sstream>

#include "macshim/utilities/text_conversion.h"
#include "platform/locale.h"

namespace rezc {

namespace {

// The resource files hold the Macintosh character set.
std::string MacRoman(const std::string& utf8, const Line& line) {
    std::string text;
    for (const char c : host::WindowsFromUtf8(utf8)) {
        const uint8_t mac = MacFromAnsi(uint8_t(c));
        if (AnsiFromMac(mac) != uint8_t(c) || (c == '?' && utf8.find('?') == std::string::npos))
            line.Fail("the character set of resource files lacks a character of \"" + utf8 + "\"");
        text += char(mac);
    }
    return text;
}

void ReadWords(const std::string& source, Line& line) {
    size_t at = 0;
    while (at < source.size()) {
        if (std::isspace(uint8_t(source[at]))) {
            ++at;
            continue;
        }
        if (source.compare(at, 2, "//") == 0) return;
        Word word;
        if (source[at] == '"') {
            word.quoted = true;
            std::string text;
            for (++at; at < source.size() && source[at] != '"'; ++at) {
                if (source[at] != '\\' || at + 1 == source.size()) {
                    text += source[at];
                    continue;
                }
                const char escaped = source[++at];
                text += escaped == 'n' ? '\r' : escaped == 't' ? '\t' : escaped;
            }
            if (at == source.size()) line.Fail("a text without its closing quote");
            ++at;
            word.text = MacRoman(text, line);
        } else {
            while (at < source.size() && !std::isspace(uint8_t(source[at])) && source[at] != '"')
                word.text += source[at++];
        }
        line.words.push_back(std::move(word));
    }
}

void ReadLines(std::istream& in, const std::string& file, int& number, std::vector<Line>& lines, bool inBlock) {
    std::string source;
    while (std::getline(in, source)) {
        Line line;
        line.place = file + ":" + std::to_string(++number);
        ReadWords(source, line);
        if (line.words.empty()) continue;
        if (!line.words[0].quoted && line.words[0].text == "}") {
            if (!inBlock) line.Fail("a } without its block");
            return;
        }
        if (!line.words.back().quoted && line.words.back().text == "{") {
            line.words.pop_back();
            line.hasBlock = true;
            ReadLines(in, file, number, line.block, true);
        }
        lines.push_back(std::move(line));
    }
    if (inBlock) throw SourceError(file + ": a block is not closed");
}

}  // namespace

const std::string& Line::Text(size_t i) const {
    if (i >= words.size() || !words[i].quoted) Fail("a text in quotes is missing");
    return words[i].text;
}

const std::string& Line::Plain(size_t i) const {
    if (i >= words.size() || words[i].quoted) Fail("a word is missing");
    return words[i].text;
}

int Line::Number(size_t i) const {
    int value = 0;
    const std::string& text = Plain(i);
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) Fail("\"" + text + "\" is no number");
    return value;
}

std::pair<int, int> Line::Pair(size_t i, char separator) const {
    const std::string& text = Plain(i);
    int a = 0, b = 0;
    const char* end = text.data() + text.size();
    const auto first = std::from_chars(text.data(), end, a);
    if (first.ec != std::errc() || first.ptr == end || *first.ptr != separator) Fail("two numbers are missing");
    const auto second = std::from_chars(first.ptr + 1, end, b);
    if (second.ec != std::errc() || second.ptr != end) Fail("two numbers are missing");
    return {a, b};
}

size_t Line::Find(std::string_view keyword) const {
    for (size_t i = 0; i < words.size(); ++i)
        if (!words[i].quoted && words[i].text == keyword) return i + 1;
    return 0;
}

int Line::NumberAfter(std::string_view keyword, int otherwise) const {
    const size_t at = Find(keyword);
    return at ? Number(at) : otherwise;
}

std::string Line::TextAfter(std::string_view keyword) const {
    const size_t at = Find(keyword);
    if (!at) return {};
    if (at >= words.size()) Fail("a word is missing behind " + std::string(keyword));
    return words[at].text;
}

std::vector<Line> ReadSource(const std::filesystem::path& file) {
    std::ifstream in(file);
    if (!in) throw SourceError(file.string() + ": cannot be read");
    std::vector<Line> lines;
    int number = 0;
    ReadLines(in, file.filename().string(), number, lines, false);
    return lines;
}

}  // namespace rezc
