#include "tools/mkguide/markdown.h"

namespace mkguide {

namespace {

Text WordsOf(std::string_view line) {
    Text words(1);
    Face face = Face::Plain;
    const auto beginWord = [&](bool followsBlank) {
        if (!words.back().text.empty()) words.emplace_back();
        words.back().face = face;
        words.back().followsBlank |= followsBlank;
    };
    const auto toggle = [&](Face other) {
        face = face == other ? Face::Plain : other;
        beginWord(false);
    };
    for (; !line.empty(); line.remove_prefix(1)) {
        if (line[0] == '`') {
            toggle(Face::Code);
        } else if (face != Face::Code && line.starts_with("**")) {
            toggle(Face::Bold);
            line.remove_prefix(1);
        } else if (face != Face::Code && line[0] == '*') {
            toggle(Face::Italic);
        } else if (line[0] == ' ') {
            beginWord(true);
        } else {
            words.back().text += line[0];
        }
    }
    return words;
}

std::string_view Between(std::string_view line, char open, char close) {
    line.remove_prefix(line.find(open) + 1);
    return line.substr(0, line.find(close));
}

Block BlockOf(std::string_view line) {
    if (line.starts_with("# ")) return {Block::Title, WordsOf(line.substr(2))};
    if (line.starts_with("## ")) return {Block::Heading, WordsOf(line.substr(3))};
    if (line.starts_with("- ")) return {Block::Item, WordsOf(line.substr(2)), WordsOf("•")};
    if (line.substr(1).starts_with(". ")) return {Block::Item, WordsOf(line.substr(3)), WordsOf(line.substr(0, 2))};
    if (line.starts_with("!["))
        return {.kind = Block::Picture, .file = std::string(Between(line.substr(line.find(']')), '(', ')'))};
    if (line.starts_with('|'))
        return {Block::Row, WordsOf(Between(line.substr(1), '|', '|')), WordsOf(Between(line, '|', '|'))};
    return {Block::Paragraph, WordsOf(line)};
}

}  // namespace

std::vector<Block> ReadMarkdown(std::istream& in) {
    std::vector<Block> blocks;
    for (std::string line; std::getline(in, line);) {
        if (line.starts_with("|-"))  // what stands above it names the columns, which need no names on paper
            blocks.pop_back();
        else if (!line.empty())
            blocks.push_back(BlockOf(line));
    }
    return blocks;
}

}  // namespace mkguide
