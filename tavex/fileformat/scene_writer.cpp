#include "tavex/fileformat/scene_writer.h"

#include "platform/files.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/text_lines_and_paths.h"

void SceneWriter::AddInteger(int64_t value) {
    char digits[24];
    text.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
}

void SceneWriter::AddNumber(double value, int digits) {
    char number[64];
    if (!std::isfinite(value)) value = 0;
    text.append(number, std::to_chars(number, std::end(number), value, std::chars_format::general, digits).ptr);
}

void SceneWriter::AddFixed(double value) {
    char number[400];
    if (!std::isfinite(value)) value = 0;
    text.append(number, std::to_chars(number, std::end(number), value, std::chars_format::fixed, 6).ptr);
}

void SceneWriter::AddName(std::string_view name) {
    const auto isSpecial = [](char c) { return uint8_t(c) <= ' ' || c == '"' || c == '\\'; };
    const bool needsQuotes = !name.empty() && (isSpecial(name.front()) || isSpecial(name.back()));
    const size_t start = text.size() + needsQuotes;
    text.append(needsQuotes ? "\"" : "").append(name);
    for (size_t i = start; i < text.size(); ++i)
        if (text[i] == '\n' || text[i] == '\r') text[i] = ' ';
    text += needsQuotes ? "\"" : "";
}

// Lists above 1000 stand in for three older ones; files name the old numbers.
static int16_t ListInUse(int16_t list) {
    return list == 1029 || list == 1032 || list == 1052 ? int16_t(list + 1000) : list;
}

void SceneWriter::AddListed(std::string_view name, std::initializer_list<int16_t> candidates) {
    const std::string key(name);
    for (const int16_t list : candidates) {
        auto [items, isNew] = lists.try_emplace(list);
        for (int16_t item = 1; isNew; ++item) {
            std::string listed = GetIndexedString(ListInUse(list), item);
            if (listed.empty()) break;
            items->second.emplace(std::move(listed), item);
        }
        if (const auto found = items->second.find(key); found != items->second.end()) {
            (*this)("GetStringRes(", list, ",", found->second, ")");
            return;
        }
    }
    AddName(name);
}

// ---- Saving ----

bool ReplaceTextFile(const std::string& path, std::string_view text) {
    return host::ReplaceWholeFile(path, host::WithDiskLineEnds(text));
}

bool SceneWriter::Save(const std::string& path) const {
    if (ReplaceTextFile(path, text)) return true;
    ShowNotWritten(path);
    return false;
}
