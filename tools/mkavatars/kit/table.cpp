#include "tools/mkavatars/kit/table.h"

#include <algorithm>
#include <charconv>
#include <fstream>
#include <iomanip>
#include <sstream>
#include <stdexcept>

const std::string& Statement::Word(size_t index) const {
    if (index >= words.size()) Fail("the line ends too early");
    return words[index];
}

double Statement::Number(size_t index) const {
    const std::string& word = Word(index);
    double number = 0;
    if (std::from_chars(word.data(), word.data() + word.size(), number).ptr != word.data() + word.size())
        Fail(word + " is no number");
    return number;
}

std::vector<double> Statement::NumbersFrom(size_t index) const {
    std::vector<double> numbers;
    for (; index < words.size(); ++index) numbers.push_back(Number(index));
    return numbers;
}

size_t Statement::Find(std::string_view option) const {
    return size_t(std::find(words.begin() + 1, words.end(), option) - words.begin());
}

std::string Statement::WordOf(std::string_view option, const std::string& otherwise) const {
    return Has(option) ? Word(Find(option) + 1) : otherwise;
}

double Statement::NumberOf(std::string_view option, double otherwise) const {
    return Has(option) ? Number(Find(option) + 1) : otherwise;
}

void Statement::Fail(const std::string& problem) const {
    throw std::runtime_error(place + ": " + problem);
}

std::vector<Statement> ReadTable(const std::filesystem::path& path) {
    std::vector<Statement> statements;
    std::istringstream text(ReadWhole(path));
    int number = 0;
    for (std::string line; std::getline(text, line);) {
        Statement statement = {path.string() + ":" + std::to_string(++number)};
        std::istringstream fields(line);
        if ((fields >> std::ws).peek() == '<') {
            if (statements.empty()) statement.Fail("a drawing of nothing");
            statements.back().drawing += line + "\n";
            continue;
        }
        for (std::string word; (fields >> std::ws).peek() != '#' && fields >> std::quoted(word);)
            statement.words.push_back(word);
        if (!statement.words.empty()) statements.push_back(std::move(statement));
    }
    return statements;
}

std::string ReadWhole(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) throw std::runtime_error("cannot read " + path.string());
    return (std::ostringstream() << file.rdbuf()).str();
}
