#include "tavex/base/alert_hook.h"

#include "macshim/files/paths_and_volumes.h"
#include "platform/files.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"

#include <utility>

static AlertHook* gAlertHook = nullptr;

AlertHook* SetAlertHook(AlertHook* hook) {
    return hook ? std::exchange(gAlertHook, hook) : gAlertHook;
}

int32_t CallAlertHook(AlertKind kind, int32_t alertId, int32_t stringListId, int32_t stringIndex) {
    return gAlertHook ? gAlertHook->ShowAlert(kind, alertId, stringListId, stringIndex) : 0;
}

void ShowMessage(int32_t item) {
    CallAlertHook(AlertKind::Notice, kMessageAlert, kMessageTexts, item);
}

int32_t ShowWarningText(const std::string& text) {
    return gAlertHook ? gAlertHook->ShowWarningText(text) : 0;
}

void ShowWarningList(std::string text, std::span<const std::string> lines) {
    constexpr size_t kMostShown = 8;
    if (lines.empty()) return;
    for (const std::string& line : lines.first(std::min(lines.size(), kMostShown))) text += "\n" + line;
    if (lines.size() > kMostShown) text += " (and " + std::to_string(lines.size() - kMostShown) + " more)";
    ShowWarningText(text);
}

void ShowNotWritten(const std::string& path) {
    const std::string why = host::WhyNotWritten(host::GetLastError());
    ShowWarningText("\"" + std::string(NameIn(path)) + "\" could not be written. " + why);
}

std::string NotOpenedText(const std::string& path, const std::string& why) {
    const std::string reason = why.empty() ? host::WhyNotRead(host::GetLastError()) : why;
    return "\"" + std::string(NameIn(path)) + "\" cannot be opened. " + reason;
}

void ShowNotOpened(const std::string& path, const std::string& why) {
    ShowWarningText(NotOpenedText(path, why));
}

std::string WithName(std::string text, std::string_view name) {
    const size_t place = text.find("%s");
    if (place != std::string::npos) return text.replace(place, 2, name);
    if (!name.empty()) text.append(text.empty() ? "" : " ").append(name);
    return text;
}

std::string MessageText(int16_t item, std::string_view name) {
    return WithName(GetIndexedString(kMessageTexts, item), name);
}
