#include "kelidra/engine/files/sectioned_file.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>

#include "kelidra/engine/math/vector_math.h"
#include "platform/files.h"

namespace kelidra {
namespace {

constexpr std::string_view kBlanks = " \t";

std::function<void()> gReadCallback;

void CallReadCallback() {
    if (gReadCallback) gReadCallback();
}

std::string_view WithoutLeadingBlanks(std::string_view text) {
    return text.substr(std::min(text.find_first_not_of(kBlanks), text.size()));
}

// Only CR ends a line; LF counts for nothing. Empty lines are left out.
std::vector<std::string> SplitLines(std::string text) {
    std::erase(text, '\n');
    std::vector<std::string> lines;
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find('\r', start), text.size());
        const std::string_view line = WithoutLeadingBlanks(std::string_view(text).substr(start, end - start));
        if (!line.empty()) lines.emplace_back(line);
        start = end + 1;
    }
    return lines;
}

std::string_view WithoutBlanks(std::string_view text) {
    text = WithoutLeadingBlanks(text);
    return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

// The field that starts there, and where it ends.
std::pair<std::string_view, size_t> FieldAt(std::string_view text, size_t start) {
    const auto commaFrom = [&](size_t place) { return std::min(text.find(',', place), text.size()); };
    const size_t first = commaFrom(start);
    for (size_t end = first; end <= text.size(); end = end < text.size() ? commaFrom(end + 1) : text.npos) {
        const std::string_view field = WithoutBlanks(text.substr(start, end - start));
        if (!field.starts_with('"')) break;
        if (field.size() > 1 && field.ends_with('"')) return {field.substr(1, field.size() - 2), end};
    }
    return {text.substr(start, first - start), first};
}

}  // namespace

std::string Quoted(std::string text) {
    return text.find(',') == text.npos ? text : '"' + text + '"';
}

void CDPFile::Reset() {
    *this = CDPFile(log);
}

void CDPFile::SetMode(Mode newMode) {
    mode = newMode;
    section = line = -1;
    endOfLine = sectionMissing = endOfSection = false;
}

void CDPFile::SetReadCallback(std::function<void()> callback) {
    gReadCallback = std::move(callback);
}

bool CDPFile::Read(const std::string& path) {
    const std::string source = path;  // it may be our own file name
    Reset();
    fileName = source;
    SetMode(Mode::Write);

    std::optional<std::string> bytes = host::ReadWholeFile(source);
    if (!bytes) {
        Report(ErrorType::Note, "NoOpen");
        return false;
    }
    CallReadCallback();

    std::vector<std::string> lines = SplitLines(std::move(*bytes));
    if (lines.empty() || lines[0] != "[TYPE]") {
        Report(ErrorType::Note, "CDPFile::Error No [TYPE]");
        host::SetLastError(host::ERROR_BAD_FORMAT);
        return false;
    }
    for (size_t i = ReadHeader(lines); i < lines.size(); ++i) {
        if (lines[i][0] == '[') {
            CallReadCallback();
            AddSection(std::string_view(lines[i]).substr(1, lines[i].size() - 2));
        } else if (section >= 0) {
            AddLine(std::move(lines[i]));
        }
    }
    SetMode(Mode::Read);
    return true;
}

// The number of lines that the header takes.
size_t CDPFile::ReadHeader(const std::vector<std::string>& lines) {
    size_t next = 0;
    const auto valueUnder = [&](std::string_view heading, const char* otherwise) -> std::string {
        if (next >= lines.size() || lines[next] != heading) return otherwise;
        next += 2;
        return next <= lines.size() ? lines[next - 1] : "";
    };
    type = valueUnder("[TYPE]", "");
    version = valueUnder("[VERSION]", "unknown");
    CallReadCallback();
    creator = valueUnder("[CREATOR]", "anonymous");
    return next;
}

bool CDPFile::FindSection(std::string_view name) {
    const auto found = std::ranges::find(sections, name, &CDPSection::name);
    const bool missing = found == sections.end();
    endOfLine = sectionMissing = endOfSection = missing;
    section = missing ? -1 : static_cast<int>(found - sections.begin());
    line = missing ? -1 : 0;
    column = 0;
    if (!missing) SkipComments();
    return !missing;
}

void CDPFile::NextLine() {
    column = 0;
    if (section < 0) {
        endOfSection = true;
    } else if (mode == Mode::Write) {
        AddLine({});
    } else {
        endOfLine = false;
        ++line;
        SkipComments();
    }
}

void CDPFile::SkipComments() {
    const std::vector<std::string>& lines = sections[section].lines;
    while (line < std::ssize(lines) && lines[line].starts_with(';')) ++line;
    if (line >= std::ssize(lines)) endOfSection = true;
}

std::string CDPFile::ReadRawString() {
    if (!IsInMode(Mode::Read)) return {};
    if (section < 0 || line < 0 || line >= std::ssize(sections[section].lines)) {
        endOfLine = endOfSection = true;
        return {};
    }
    const std::string& text = sections[section].lines[line];
    const size_t start = std::min(column, text.size());
    const auto [field, end] = FieldAt(text, start);
    column = end + 1;
    if (end == text.size()) endOfLine = true;
    return std::string(field);
}

std::string CDPFile::ReadString() {
    return std::string(WithoutBlanks(ReadRawString()));
}

int32_t CDPFile::ReadInt() {
    const long long value = std::strtoll(ReadRawString().c_str(), nullptr, 10);
    return static_cast<int32_t>(std::clamp<long long>(value, INT32_MIN, INT32_MAX));
}

float CDPFile::ReadFloat() {
    const std::string field = ReadString();
    float value = 0;
    std::from_chars(field.data() + field.starts_with('+'), field.data() + field.size(), value);
    return std::isfinite(value) ? value : 0;
}

bool CDPFile::ReadVector(CVector& vector) {
    if (!IsInMode(Mode::Read)) return false;
    vector.x = ReadFloat();
    vector.y = ReadFloat();
    vector.z = ReadFloat();
    return true;
}

bool CDPFile::Create(std::string_view path, std::string_view newType, std::string_view newVersion,
                     std::string_view newCreator) {
    fileName = path;
    type = newType;
    version = newVersion;
    creator = newCreator;
    SetMode(Mode::Write);
    return true;
}

bool CDPFile::AddSection(std::string_view name) {
    if (!IsInMode(Mode::Write)) return false;
    if (sections.size() == kMostSections) {
        if (!std::exchange(overflowed, true)) Report(ErrorType::Stop, "Too Much Section");
        return false;
    }
    section = static_cast<int>(sections.size());
    sections.push_back({std::string(name)});
    line = -1;
    column = 0;
    return true;
}

bool CDPFile::AddLine(std::string text) {
    std::vector<std::string>& lines = sections[section].lines;
    if (lines.size() == kMostLines) {
        // One box for a file, not one for each line.
        if (!std::exchange(overflowed, true)) Report(ErrorType::Stop, "Too Much Lines");
        line = -1;
        return false;
    }
    line = static_cast<int>(lines.size());
    lines.push_back(std::move(text));
    return true;
}

bool CDPFile::WriteInt(int32_t value) {
    return WriteString(std::to_string(value));
}

bool CDPFile::WriteString(std::string_view text) {
    if (!IsInMode(Mode::Write)) return false;
    if (section < 0 || line < 0 || line >= std::ssize(sections[section].lines)) {
        Report(ErrorType::Note, "NoFreeLine");
        return false;
    }
    std::string& fields = sections[section].lines[line];
    if (!fields.empty()) fields += ',';
    fields += text;
    return true;
}

bool CDPFile::WriteFloat(float value) {
    constexpr int kDecimals = 6;
    char digits[64];
    const auto written = std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, kDecimals);
    return WriteString({digits, written.ptr});
}

void CDPFile::AddCompanion(const std::string& path, std::string bytes) {
    companions.emplace_back(path, std::move(bytes));
}

void CDPFile::AddCompanion(const CDPFile& file) {
    overflowed |= file.overflowed;
    AddCompanion(file.fileName, file.Text());
}

bool CDPFile::Write(const std::string& path) const {
    host::SetLastError(0);  // what does not fit is no fault of the disk
    if (overflowed) return false;
    host::FileReplacement files;
    for (const auto& [companion, bytes] : companions) {
        host::CreateDirectoryA(GetFileFolder(companion).c_str(), nullptr);  // it may be gone since the start
        if (!files.Write(companion, bytes)) return false;                   // the last error tells why
    }
    return files.Write(path.empty() ? fileName : path, Text()) && files.Commit();
}

std::string CDPFile::Text() const {
    std::string text;
    const auto put = [&](std::string_view content) { text.append(content).append("\r\n"); };
    for (std::string_view content :
         std::initializer_list<std::string_view>{"[TYPE]", type, "[VERSION]", version, "[CREATOR]", creator}) {
        put(content);
    }
    for (const CDPSection& each : sections) {
        put("[" + each.name + "]");
        std::ranges::for_each(each.lines, put);
    }
    return text;
}

bool CDPFile::IsInMode(Mode wanted) const {
    if (mode != wanted) Report(ErrorType::Note, mode == Mode::Read ? "ReadMode" : "WriteMode");
    return mode == wanted;
}

void CDPFile::Report(ErrorType errorType, const char* text) const {
    if (!log) return;
    if (errorType == ErrorType::Note) {
        log->Report(errorType, "%s", text);
    } else {
        log->Report(errorType, "%s\n%s", text, fileName.c_str());
    }
}

}  // namespace kelidra
