#include "plugins/kit/text_file.h"

#include <memory>

#include "macshim/utilities/toolbox.h"
#include "platform/files.h"
#include "platform/streams.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/plugin_entry.h"
#include "plugins/kit/suite_acquisition.h"

std::optional<std::string> ReadTextFile(const std::string& path) {
    const std::unique_ptr<FILE, decltype(&fclose)> file(host::OpenStream(path.c_str(), "rb"), &fclose);
    if (!file) return std::nullopt;
    std::string text;
    if (!fseek(file.get(), 0, SEEK_END)) text.resize(size_t(std::max(ftell(file.get()), 0l)));
    rewind(file.get());
    text.resize(fread(text.data(), 1, text.size(), file.get()));
    return text;
}

namespace {

bool WriteWholeFile(const std::string& path, std::string_view text, const char* mode) {
    char fresh[host::MAX_PATH] = {};
    if (!host::GetTempFileNameA(std::string(PathFolder(path)).c_str(), "out", 0, fresh)) return false;
    FILE* file = host::OpenStream(fresh, mode);
    bool isWritten = file && fwrite(text.data(), 1, text.size(), file) == text.size();
    if (file) isWritten = fclose(file) == 0 && isWritten;
    if (isWritten && host::ReplaceFile(fresh, path.c_str())) return true;
    host::DeleteFileA(fresh);
    return false;
}

}  // namespace

bool WriteTextFile(const std::string& path, std::string_view text) {
    return WriteWholeFile(path, text, "w");
}

bool WriteBinaryFile(const std::string& path, std::string_view bytes) {
    return WriteWholeFile(path, bytes, "wb");
}

std::string_view TakeLine(std::string_view& text) {
    const size_t end = text.find_first_of("\r\n");
    const std::string_view line = text.substr(0, end);
    if (end == text.npos) {
        text = {};
        return line;
    }
    const bool isPair =
        end + 1 < text.size() && text[end + 1] != text[end] && (text[end + 1] == '\r' || text[end + 1] == '\n');
    text.remove_prefix(end + 1 + isPair);
    return line;
}

std::string TextOfList(int16_t list, int16_t item) {
    Str255 text;
    GetIndString(text, list, item);
    return {reinterpret_cast<const char*>(text + 1), text[0]};
}

std::string ListText(int16_t textItem, std::string_view name) {
    std::string text = TextOfList(kFileFormat.textList, textItem);
    if (const size_t place = text.find("%s"); place != text.npos) text.replace(place, 2, name);
    return text;
}

int32_t TellUser(int16_t textItem, std::string_view name) {
    gSuite3D->ShowImportMessage(ListText(textItem, name).c_str());
    return kPlugInCancelled;
}
