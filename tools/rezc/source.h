// The readable sources of resources: lines of words, numbers and texts in quotes; a line that ends in { opens a block.
#pragma once

#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

namespace rezc {

struct SourceError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct Word {
    std::string text;  // Macintosh Roman when it stood in quotes
    bool quoted = false;
};

struct Line {
    std::vector<Word> words;
    std::vector<Line> block;
    bool hasBlock = false;
    std::string place;  // file:line

    [[noreturn]] void Fail(const std::string& problem) const { throw SourceError(place + ": " + problem); }

    size_t Count() const { return words.size(); }
    const std::string& Text(size_t i) const;   // a text in quotes
    const std::string& Plain(size_t i) const;  // a word without
    int Number(size_t i) const;
    std::pair<int, int> Pair(size_t i, char separator) const;  // 120x80, 12,30

    // What follows a keyword, or nothing: cmd 100.
    bool Has(std::string_view keyword) const { return Find(keyword) != 0; }
    int NumberAfter(std::string_view keyword, int otherwise) const;
    std::string TextAfter(std::string_view keyword) const;  // quoted or not; empty without
    size_t Find(std::string_view keyword) const;            // the place behind it, 0 when absent
};

std::vector<Line> ReadSource(const std::filesystem::path& file);

}  // namespace rezc
