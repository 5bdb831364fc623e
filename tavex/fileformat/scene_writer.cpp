#include "tavex/fileformat/scene_writer.h"

#include <fstream>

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

namespace {

bool WriteWhole(const std::string& path, std::string_view bytes) {
    const auto file = host::CreateFileA(path.c_str(), host::GENERIC_WRITE, 0, nullptr, host::CREATE_ALWAYS, 0);
    if (file == host::INVALID_HANDLE_VALUE) return false;
    bool whole = true;
    constexpr size_t kPiece = size_t(1) << 30;
    for (size_t at = 0; whole && at < bytes.size(); at += kPiece) {
        const std::string_view piece = bytes.substr(at, kPiece);
        uint32_t written = 0;
        whole = host::WriteFile(file, piece.data(), uint32_t(piece.size()), &written) && written == piece.size();
    }
    return host::CloseHandle(file) && whole;
}

std::string ReadWhole(const std::string& path) {
    std::ifstream file(host::HostPath(path), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::string WithDiskLineEnds(std::string_view text) {
    std::string result;
    result.reserve(text.size() + size_t(std::ranges::count(text, '\n')));
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find('\n', at), text.size());
        const bool hasReturn = end > at && text[end - 1] == '\r';
        result += text.substr(at, end - at);
        if (end < text.size()) result += hasReturn ? "\n" : "\r\n";
        at = end + 1;
    }
    return result;
}

}  // namespace

bool ReplaceTextFile(const std::string& path, std::string_view text) {
    const std::string fullPath = host::FullPath(path);
    const std::string folder = fullPath.substr(0, fullPath.find_last_of('\\') + 1);
    const uint32_t attributes = host::GetFileAttributesA(fullPath.c_str());
    const bool isProtected = attributes != host::INVALID_FILE_ATTRIBUTES &&
                             attributes & (host::FILE_ATTRIBUTE_READONLY | host::FILE_ATTRIBUTE_DIRECTORY);
    char fresh[host::MAX_PATH];
    if (isProtected || !host::GetTempFileNameA(folder.c_str(), "tvx", 0, fresh)) return false;
    if (WriteWhole(fresh, WithDiskLineEnds(text)) && host::ReplaceFile(fresh, fullPath.c_str())) return true;
    host::DeleteFileA(fresh);
    return false;
}

bool SceneWriter::Save(const std::string& path, bool appended) const {
    if (ReplaceTextFile(path, appended ? ReadWhole(path) + text : text)) return true;
    constexpr int kNotWritten = 156;
    CallAlertHook(2, kNotWritten, 0, 0);
    return false;
}
