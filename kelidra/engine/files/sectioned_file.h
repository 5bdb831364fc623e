// The text format of all the editor's data files: a header, then named sections of lines with comma-separated fields.
// The whole file is held in memory.
//
//     for (file.FindSection("Objects"); !file.EndOfSection(); file.NextLine()) {
//         const std::string key = file.ReadString();
//         ...
//     }
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "kelidra/engine/files/error_log.h"
#include "kelidra/engine/files/file_paths.h"

namespace kelidra {

struct CVector;

// For a field that the user may have given a comma, as the name of a file.
std::string Quoted(std::string text);

struct CDPSection {
    std::string name;
    std::vector<std::string> lines;  // comments included

    bool operator==(const CDPSection&) const = default;
};

class CDPFile {
  public:
    static constexpr size_t kMostSections = 32, kMostLines = 500;
    enum class Mode { Write, Read };

    explicit CDPFile(CErrorLog* log = nullptr) : log(log) {}
    virtual ~CDPFile() = default;

    void Reset();
    void SetMode(Mode newMode);

    // Called again and again while any file is read, so that the start screen keeps moving.
    static void SetReadCallback(std::function<void()> callback);

    bool Read(const std::string& path);
    bool FindSection(std::string_view name);  // letter case counts
    void NextLine();                          // reading: passes over comments; writing: begins a line

    // The next field of the line, without the marks of a quoted one. Mind that the order in which C++ evaluates a
    // call's arguments is open.
    std::string ReadRawString();
    std::string ReadString();  // without blanks at its ends
    int32_t ReadInt();         // the leading digits; 0 without any
    float ReadFloat();         // always finite
    bool ReadVector(CVector& vector);

    bool EndOfLine() const { return endOfLine; }
    bool SectionMissing() const { return sectionMissing; }
    bool EndOfSection() const { return endOfSection; }  // also when it is missing

    bool Create(std::string_view path, std::string_view newType, std::string_view newVersion,
                std::string_view newCreator);
    bool AddSection(std::string_view name);
    bool WriteInt(int32_t value);
    bool WriteString(std::string_view text);
    bool WriteFloat(float value);

    // A new line with these fields: texts, integers and floats.
    template <typename... Fields>
    bool WriteLine(const Fields&... fields) {
        NextLine();
        return (WriteField(fields) && ...);
    }

    // A file that this one names. Write replaces all of them or none.
    void AddCompanion(const std::string& path, std::string bytes);
    void AddCompanion(const CDPFile& file);
    bool HoldsSameAs(const CDPFile& other) const {
        return sections == other.sections && companions == other.companions;
    }

    // To `fileName` unless a path is given. Fails, and leaves an old file whole, also when lines or sections were too
    // many to be kept.
    bool Write(const std::string& path = {}) const;

    std::string fileName = "unnamed";
    std::string type = "unknown", version = "unavailable", creator = "Anonymous";

  private:
    bool WriteField(int32_t value) { return WriteInt(value); }
    bool WriteField(float value) { return WriteFloat(value); }
    bool WriteField(std::string_view text) { return WriteString(text); }

    std::string Text() const;
    size_t ReadHeader(const std::vector<std::string>& lines);
    bool AddLine(std::string text);
    void SkipComments();
    bool IsInMode(Mode wanted) const;
    void Report(ErrorType errorType, const char* text) const;

    CErrorLog* log = nullptr;
    Mode mode = Mode::Write;
    std::vector<CDPSection> sections;
    std::vector<std::pair<std::string, std::string>> companions;  // path and bytes
    bool overflowed = false;

    int section = -1, line = -1;
    size_t column = 0;
    bool endOfLine = true, sectionMissing = true, endOfSection = true;
};

}  // namespace kelidra
