#include "tavex/fileformat/keyword_reader.h"

#include <charconv>
#include <limits>

#include "macshim/resources/resource_manager.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/trimmed.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/display_names.h"
#include "tavex/fileformat/internal_names.h"

namespace {

constexpr int kDeepestInclude = 16, kMostIncludes = 1000;
constexpr size_t kMostNotes = 100;

constexpr int16_t kNoBlockMessage = 39;

bool IsWhite(char c) {
    return uint8_t(c) <= ' ';
}

bool IsLineEnd(char c) {
    return c == '\n' || c == '\r';
}

// "GetStringRes(1024,7)" stands for an item of the program's string lists.
std::string ResolveStringRes(std::string_view value) {
    constexpr std::string_view kReference = "GetStringRes";
    if (!value.starts_with(kReference)) return std::string(value);

    int numbers[2] = {};
    const char *at = value.data() + kReference.size(), *end = value.data() + value.size();
    for (int& number : numbers) {
        while (at < end && (IsWhite(*at) || *at == '(' || *at == ',')) ++at;
        const auto [next, error] = std::from_chars(at, end, number);
        if (error != std::errc()) return std::string(value);
        at = next;
    }
    const auto list = int16_t(numbers[0]), item = int16_t(numbers[1]);
    if (GetResource('STR#', ResourceOfList(list))) return GetListString(list, item);
    const std::string& builtIn = DisplayText(ResourceOfList(list), item);
    return builtIn.empty() ? std::string(value) : builtIn;
}

}  // namespace

// ---- Files ----

bool SceneReader::OpenSceneFile(std::string_view path) {
    const std::string fullPath = ProgramFilePath(path);
    std::optional<std::string> text = host::ReadWholeFile(fullPath);
    const bool opened = text.has_value();
    gCurrentResFile.name = path;
    if (opened) {
        OpenText(std::move(*text), fullPath);
    } else {
        Warn(NotOpenedText(fullPath));
    }
    return opened;
}

void SceneReader::OpenText(std::string text, std::string name) {
    Source& source = sources.emplace_back();
    source.text = std::move(text);
    source.name = std::move(name);
    source.number = ++sourceCount;
    if (source.text.starts_with("\xEF\xBB\xBF")) source.at = 3;
    // No other system ends its lines with CR alone.
    source.isFromMac = source.text.find('\r') != source.text.npos && source.text.find('\n') == source.text.npos;
    if (source.isFromMac) source.text = FromMacLetters(std::move(source.text));
}

void SceneReader::Include() {
    const std::string path = DisplayPathFromInternal(ReadValueLine());
    const std::string fullPath = ProgramFilePath(path);
    const auto isOpen = [&](const Source& source) { return StrEqualNoCase(source.name, fullPath); };
    if (std::ranges::any_of(sources, isOpen)) return Warn(fullPath + " includes itself.");
    if (int(sources.size()) > kDeepestInclude || sourceCount > kMostIncludes)
        return Warn("Too many files include each other. " + fullPath + " is left out.");

    ResourceFileRef before = gCurrentResFile;
    if (!OpenSceneFile(path)) {
        gCurrentResFile = std::move(before);
        return;
    }
    sources.back().resourceFile = std::move(before);
    if (EnterBlock()) return;
    gCurrentResFile = std::move(sources.back().resourceFile);
    sources.pop_back();
}

// ---- Words and lines ----

void SceneReader::SkipWhite() {
    Source& source = sources.back();
    while (source.at < source.text.size() && IsWhite(source.text[source.at])) ++source.at;
}

std::string_view SceneReader::Word() {
    SkipWhite();
    Source& source = sources.back();
    const size_t start = source.at;
    while (source.at < source.text.size() && !IsWhite(source.text[source.at])) ++source.at;
    return {source.text.data() + start, source.at - start};
}

std::string_view SceneReader::RestOfLine(bool joinsLines) {
    Source& source = sources.back();
    const std::string& text = source.text;
    const auto take = [&] {
        const size_t start = source.at;
        while (source.at < text.size() && !IsLineEnd(text[source.at])) ++source.at;
        const std::string_view line(text.data() + start, source.at - start);
        // Two different characters are one line end.
        if (source.at < text.size()) ++source.at;
        if (source.at > 0 && source.at < text.size() && IsLineEnd(text[source.at]) && IsLineEnd(text[source.at - 1]) &&
            text[source.at] != text[source.at - 1])
            ++source.at;
        return line;
    };
    std::string_view line = take();
    if (joinsLines && line.ends_with('\\') && source.at < text.size()) {
        joinedLine.assign(line);
        while (joinedLine.ends_with('\\') && source.at < text.size()) {
            joinedLine.back() = ' ';
            joinedLine += take();
        }
        line = joinedLine;
    }
    return host::Trimmed(line);
}

static std::string ValueIn(std::string_view line) {
    if (line == "\"") return {};
    if (line.size() >= 2 && line.front() == '"' && line.back() == '"') line = line.substr(1, line.size() - 2);
    return ResolveStringRes(line);
}

std::string SceneReader::ReadValueLine() {
    return ValueIn(RestOfLine());
}

std::string SceneReader::ReadShownName() {
    const std::string_view line = RestOfLine();
    return line.size() >= 2 && line.starts_with('"') ? ValueIn(line) : DisplayPathFromInternal(ValueIn(line));
}

std::string SceneReader::ReadFilePath() {
    const std::string asWritten = ReadValueLine(), older = FromMacLetters(asWritten);
    const auto isThere = [](const std::string& path) {
        const std::string file = ProgramFilePath(path);
        return host::FileExists(file.c_str()) || host::FileExists(SetPathExtension(file, "rsr").c_str());
    };
    return asWritten == older || isThere(asWritten) || !isThere(older) ? asWritten : older;
}

// Older versions wrote 1e-005 for what is 1e-05 here, and figures are full of such numbers.
static bool IsOfOlderVersion(std::string_view text) {
    const auto isDigit = [&](size_t at) { return at < text.size() && isdigit(uint8_t(text[at])); };
    for (size_t at = text.find("e-0"); at != text.npos; at = text.find("e-0", at + 1))
        if (isDigit(at - 1) && isDigit(at + 3) && isDigit(at + 4)) return true;
    return false;
}

std::string SceneReader::ReadFigureName() {
    const std::string_view line = RestOfLine();
    const auto hasLetters = [&](int first, int last) {
        return std::ranges::any_of(line, [=](char c) { return uint8_t(c) >= first && uint8_t(c) <= last; });
    };
    // Accented letters begin at 0x80 there, and at 0xC0 here.
    const Source& source = sources.back();
    const bool isInMacLetters = !source.isFromMac && !line.starts_with('"') && hasLetters(0x80, 0x9F) &&
                                !hasLetters(0xC0, 0xFF) && IsOfOlderVersion(source.text);
    return isInMacLetters ? FromMacLetters(ValueIn(line)) : ValueIn(line);
}

// ---- Numbers ----

bool SceneReader::ReadNumber(double& value) {
    SkipWhite();
    Source& source = sources.back();
    const char *start = source.text.data() + source.at, *end = source.text.data() + source.text.size();
    if (start < end && *start == '+') ++start;
    double number = 0;
    const auto [next, error] = std::from_chars(start, end, number);
    if (error == std::errc::result_out_of_range) {
        // Too small for a number is 0, too large the largest.
        const std::string_view digits(start, next - start);
        const bool isSmall = digits.find("e-") != digits.npos || digits.find("E-") != digits.npos;
        number = isSmall ? 0 : std::copysign(std::numeric_limits<double>::max(), *start == '-' ? -1.0 : 1.0);
    } else if (error != std::errc() || !std::isfinite(number)) {
        return false;
    }
    value = number;
    source.at = size_t(next - source.text.data());
    return true;
}

bool SceneReader::ReadNumber(float& value) {
    double number = 0;
    if (!ReadNumber(number)) return false;
    value = float(Bounded(number, double(kLargestFileNumber)));
    return true;
}

bool SceneReader::ReadNumber(int32_t& value) {
    double number = 0;
    if (!ReadNumber(number)) return false;
    value = ToInt(number);
    return true;
}

bool SceneReader::ReadNumber(bool& value) {
    int32_t number = 0;
    if (!ReadNumber(number)) return false;
    value = number != 0;
    return true;
}

// ---- Blocks ----

bool SceneReader::StartsWithBlock() {
    const size_t before = sources.back().at;
    const bool starts = Word() == "{";
    sources.back().at = before;
    return starts;
}

bool SceneReader::EnterBlock() {
    if (StartsWithBlock()) {
        Word();
        ++sources.back().depth;
        return true;
    }
    Warn(MessageText(kNoBlockMessage) + "\n" + sources.back().name + ", line " + std::to_string(Line()));
    return false;
}

std::string_view SceneReader::WordBehindComments() {
    std::string_view word = Word();
    while (word.starts_with('#') || (word.starts_with('/') && word.size() > 1)) {
        RestOfLine(false);
        word = Word();
    }
    return word;
}

std::string_view SceneReader::NextKeyword() {
    while (!gMemoryFailed) {
        const std::string_view word = WordBehindComments();
        Source& source = sources.back();
        if (word.empty() && source.depth > 0) {
            Note("the file ends inside a block");
            isCutShort = sources.size() == 1;
        }
        if (word.empty() || word == "}") {
            --source.depth;
            const bool endsInclude = source.depth <= 0 && sources.size() > 1;
            if (!endsInclude) return {};
            gCurrentResFile = std::move(source.resourceFile);
            sources.pop_back();
        } else if (word == "{") {
            PassRestOfBlock();
        } else if (word == "readScript") {
            Include();
        } else {
            return word;
        }
    }
    return {};
}

void SceneReader::PassOver(std::string_view unknownKeyword) {
    if (const int line = Line(); line != notedLine) {
        Note("\"" + std::string(unknownKeyword.substr(0, 40)) + "\" is not known here");
        notedLine = line;
    }
}

namespace {

// A name may hold a lone brace, which opens and closes nothing.
bool IsInName(std::string_view text, size_t at) {
    const size_t lineStart = at == 0 ? 0 : text.find_last_of("\r\n", at - 1) + 1;
    const std::string_view before = host::Trimmed(text.substr(lineStart, at - lineStart));
    constexpr std::string_view kNamed[] = {"name",     "usemtl", "g",           "actor",   "prop",
                                           "material", "parent", "smartparent", "placedOn"};
    return std::ranges::count(kNamed, before.substr(0, before.find_first_of(" \t"))) > 0;
}

}  // namespace

void SceneReader::PassRestOfBlock() {
    for (int depth = 1; depth > 0;) {
        const std::string_view word = Word();
        if (word.empty()) return;
        const Source& source = sources.back();
        if ((word != "{" && word != "}") || IsInName(source.text, source.at - 1)) continue;
        depth += word == "{" ? 1 : -1;
    }
}

void SceneReader::SkipBlock() {
    SkippedBlock();
}

std::string_view SceneReader::SkippedBlock() {
    for (;;) {
        Source& source = sources.back();
        const size_t before = source.at;
        const std::string_view word = Word();
        if (word == "{") {
            PassRestOfBlock();
            return std::string_view(source.text).substr(before, source.at - before);
        }
        if (word.empty() || word == "}") {
            source.at = before;  // there is no block, and this ends the one around
            return {};
        }
    }
}

void SceneReader::ReadAhead(std::string_view keyword, const std::function<void()>& read) {
    const size_t before = sources.back().at;
    std::string_view word = Word() == "{" ? Word() : "";
    for (; !word.empty() && word != keyword && word != "{" && word != "}"; word = Word()) RestOfLine();
    if (word == keyword) read();
    sources.back().at = before;
}

std::string_view SceneReader::BlockText(int* firstLine) {
    if (!EnterBlock()) return {};
    Source& source = sources.back();
    --source.depth;
    *firstLine = Line();
    const std::string_view text = source.text;
    const size_t start = source.at;
    size_t end = start;
    do {
        end = std::min(text.find('}', end + 1), text.size());
    } while (end < text.size() &&
             (!IsWhite(text[end - 1]) || (end + 1 < text.size() && !IsWhite(text[end + 1])) || IsInName(text, end)));
    source.at = std::min(end + 1, text.size());
    return text.substr(start, end - start);
}

// ---- Telling the user ----

int SceneReader::Line() {
    Source& source = sources.back();
    // Of CR LF the second one counts.
    for (; source.countedAt < source.at; ++source.countedAt) {
        const char c = source.text[source.countedAt];
        const bool isPair =
            c == '\r' && source.countedAt + 1 < source.text.size() && source.text[source.countedAt + 1] == '\n';
        source.line += IsLineEnd(c) && !isPair;
    }
    return source.line;
}

static void AddOnce(std::vector<std::string>& notes, std::string note) {
    if (notes.size() < kMostNotes && std::ranges::find(notes, note) == notes.end()) notes.push_back(std::move(note));
}

void SceneReader::Note(std::string_view what) {
    AddOnce(notes, sources.back().name + ", line " + std::to_string(Line()) + ": " + std::string(what));
}

void SceneReader::NoteMissing(int16_t message, std::string_view path) {
    AddOnce(notes, MessageText(message, path));
}

void SceneReader::Warn(const std::string& text) {
    if (std::ranges::find(warnings, text) != warnings.end() || warnings.size() >= kMostNotes) return;
    warnings.push_back(text);
    ShowWarningText(text);
}
