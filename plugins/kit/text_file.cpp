#include "plugins/kit/text_file.h"

#include <algorithm>
#include <memory>

#include "macshim/files/paths_and_volumes.h"
#include "macshim/toolboxui/toolboxui.h"
#include "macshim/utilities/text_conversion.h"
#include "macshim/utilities/toolbox.h"
#include "platform/files.h"
#include "platform/streams.h"
#include "plugins/kit/dialog_support.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/plugin_entry.h"
#include "plugins/kit/suite_acquisition.h"

std::optional<std::string> ReadTextFile(const std::string& path) {
    std::optional<std::string> text = host::ReadWholeFile(path);
    if (text && text->starts_with("\xEF\xBB\xBF")) text->erase(0, 3);
    return text;
}

bool WriteTextFile(const std::string& path, std::string_view text) {
    return host::ReplaceWholeFile(path, host::WithDiskLineEnds(text));
}

bool WriteBinaryFile(const std::string& path, std::string_view bytes) {
    return host::ReplaceWholeFile(path, bytes);
}

std::string TextOfList(int16_t list, int16_t item) {
    Str255 text;
    GetIndString(text, list, item);
    std::transform(text + 1, text + 1 + text[0], text + 1, AnsiFromMac);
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

static int32_t TellWithReason(int16_t textItem, std::string_view name, const std::string& reason) {
    gSuite3D->ShowImportMessage((ListText(textItem, name) + (reason.empty() ? "" : " " + reason)).c_str());
    return kPlugInCancelled;
}

int32_t TellNotRead(int16_t textItem, std::string_view name) {
    return TellWithReason(textItem, name, host::WhyNotRead(host::GetLastError()));
}

int32_t TellNotWritten(int16_t textItem, std::string_view name) {
    return TellWithReason(textItem, name, host::WhyNotWritten(host::GetLastError()));
}

static Boolean AnswerByKey(DialogPtr, EventRecord* event, int16_t* button) {
    constexpr char kReturn = 13, kEnter = 3, kEscape = 27;
    const char key = char(event->message);
    if (event->what != keyDown || (key != kReturn && key != kEnter && key != kEscape)) return false;
    *button = key == kEscape ? 0 : 1;
    return true;
}

int16_t ShowAlert(int16_t id, std::initializer_list<std::string_view> texts) {
    Str255 parameters[4] = {};
    for (size_t i = 0; i < std::min(texts.size(), std::size(parameters)); ++i) {
        uint8_t* text = parameters[i];
        CopyName(texts.begin()[i], text);
        std::transform(text + 1, text + 1 + text[0], text + 1, MacFromAnsi);
    }
    ParamText(parameters[0], parameters[1], parameters[2], parameters[3]);
    CentreAlert(id);
    return StopAlert(id, AnswerByKey);
}
