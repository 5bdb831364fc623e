// The tool's sources: one statement a line, of words, numbers and "texts"; # starts a comment. Lines that begin with <
// are SVG and belong to the statement before them.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

// What is asked for and is not there throws std::runtime_error with the file and the line.
struct Statement {
    std::string place;
    std::vector<std::string> words;
    std::string drawing;

    bool Is(std::string_view keyword) const { return words[0] == keyword; }
    const std::string& Word(size_t index) const;
    double Number(size_t index) const;
    std::vector<double> NumbersFrom(size_t index) const;

    // Options are words that may stand anywhere after the keyword, with their values behind them.
    bool Has(std::string_view option) const { return Find(option) < words.size(); }
    size_t Find(std::string_view option) const;
    std::string WordOf(std::string_view option, const std::string& otherwise = "") const;
    double NumberOf(std::string_view option, double otherwise) const;

    [[noreturn]] void Fail(const std::string& problem) const;
};

std::vector<Statement> ReadTable(const std::filesystem::path& path);
std::string ReadWhole(const std::filesystem::path& path);
