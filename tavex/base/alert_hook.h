// Lets code below the interface show an alert. The application installs the hook; without one alerts are dropped.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

enum class AlertKind { Question, Caution, Notice };

class AlertHook {
  public:
    virtual ~AlertHook() = default;

    // The alert's message is the item of that index in the string list, or the alert's own when the list is 0. Answers
    // the item that the user chose; to a question, 1 means consent.
    virtual int32_t ShowAlert(AlertKind kind, int32_t alertId, int32_t stringListId, int32_t stringIndex) = 0;

    // A text in a box with a warning sign.
    virtual int32_t ShowWarningText(const std::string& text) = 0;
};

// Answers the hook installed before. Null only asks: the installed one stays.
AlertHook* SetAlertHook(AlertHook* hook);

// 0 without a hook.
int32_t CallAlertHook(AlertKind kind, int32_t alertId, int32_t stringListId = 0, int32_t stringIndex = 0);
void ShowMessage(int32_t item);  // of kMessageTexts, as a notice
int32_t ShowWarningText(const std::string& text);
void ShowWarningList(std::string text, std::span<const std::string> lines);  // one message for all; none without a line
// Right after the failure: the host's last error tells why, unless the caller knows better.
void ShowNotWritten(const std::string& path);
void ShowNotOpened(const std::string& path, const std::string& why = {});
std::string NotOpenedText(const std::string& path, const std::string& why = {});

// A text with a name in the place of its "%s", or behind it; an item of kMessageTexts with one.
std::string WithName(std::string text, std::string_view name);
std::string MessageText(int16_t item, std::string_view name = {});
