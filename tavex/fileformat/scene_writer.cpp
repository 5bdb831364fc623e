#include "tavex/fileformat/scene_writer.h"

#include "platform/files.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/internal_names.h"

void SceneWriter::AddInteger(int64_t value) {
    char digits[24];
    text.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
}

void SceneWriter::AddNumber(double value, int digits) {
    char number[64];
    if (!std::isfinite(value) || value == 0) value = 0;  // never -0
    text.append(number, std::to_chars(number, std::end(number), value, std::chars_format::general, digits).ptr);
}

void SceneWriter::AddFixed(double value) {
    char number[400];
    constexpr double kHalfDigit = 0.5e-6;
    if (!std::isfinite(value) || std::abs(value) <= kHalfDigit) value = 0;  // never -0
    text.append(number, std::to_chars(number, std::end(number), value, std::chars_format::fixed, 6).ptr);
}

void SceneWriter::AddName(const Name& written) {
    const std::string_view name = written.text;
    const auto isSpecial = [](char c) { return uint8_t(c) <= ' ' || c == '"' || c == '\\'; };
    const bool needsQuotes = written.inQuotes || (!name.empty() && (isSpecial(name.front()) || isSpecial(name.back())));
    const size_t start = text.size() + needsQuotes;
    text.append(needsQuotes ? "\"" : "").append(name);
    for (size_t i = start; i < text.size(); ++i)
        if (text[i] == '\n' || text[i] == '\r') text[i] = ' ';
    text += needsQuotes ? "\"" : "";
}

void SceneWriter::AddListed(std::string_view name, std::initializer_list<int16_t> candidates) {
    Try([&] {
        for (const int16_t list : candidates) {
            const int item = lists.FindListString(name, list);
            if (item < 0) continue;
            (*this)("GetStringRes(", list, ",", item, ")");
            return;
        }
        AddName({name});
    });
}

void SceneWriter::AddShownName(std::string_view name, std::initializer_list<int16_t> candidates) {
    Try([&] {
        const std::string internal = InternalPathFromDisplay(name);
        const bool isOthers = DisplayPathFromInternal(internal) != name;  // a prop called "GROUND" is not the ground
        isOthers ? AddName({name, true}) : AddListed(internal, candidates);
    });
}

// ---- Saving ----

bool ReplaceTextFile(const std::string& path, std::string_view text) {
    return host::ReplaceWholeFile(path, host::WithDiskLineEnds(text));
}

bool SceneWriter::SaveWith(host::FileReplacement& files, const std::string& path) const {
    try {
        if (!gSceneWriteError) return files.Write(path, host::WithDiskLineEnds(text));
    } catch (const std::bad_alloc&) {
    }
    host::SetLastError(host::ERROR_NOT_ENOUGH_MEMORY);  // nothing else can cut the text short
    return false;
}

bool SceneWriter::Save(const std::string& path) const {
    bool isSaved = false;
    {
        host::FileReplacement file;
        isSaved = SaveWith(file, path) && file.Commit();
    }
    if (!isSaved) ShowNotWritten(path);
    return isSaved;
}
