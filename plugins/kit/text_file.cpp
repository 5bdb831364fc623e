#include "plugins/kit/text_file.h"

#include <memory>

#include "macshim/utilities/toolbox.h"
#include "platform/files.h"
#include "platform/streams.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/plugin_entry.h"
#include "plugins/kit/suite_acquisition.h"

std::optional<std::string> ReadTextFile(const std::string& path) {
    return host::ReadWholeFile(path);
}

bool WriteTextFile(const std::string& path, std::string_view text) {
    return host::ReplaceWholeFile(path, host::WithDiskLineEnds(text));
}

bool WriteBinaryFile(const std::string& path, std::string_view bytes) {
    return host::ReplaceWholeFile(path, bytes);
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
