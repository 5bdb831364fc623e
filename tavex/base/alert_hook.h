// Lets code below the interface show an alert. The application installs the hook; without one alerts are dropped.
#pragma once

#include <cstdint>
#include <string>

class AlertHook {
  public:
    virtual ~AlertHook() = default;

    // Kind 1 is a caution, 2 a notice, 0 a question whose answer 1 means consent. The alert's message is the item of
    // that index in the string list, or the alert's own when the list is 0. Answers the item that the user chose.
    virtual int32_t ShowAlert(int32_t kind, int32_t alertId, int32_t stringListId, int32_t stringIndex) = 0;

    // A text in a box with a warning sign.
    virtual int32_t ShowWarningText(const std::string& text) = 0;
};

// Answers the hook installed before. Null only asks: the installed one stays.
AlertHook* SetAlertHook(AlertHook* hook);

// 0 without a hook.
int32_t CallAlertHook(int32_t kind, int32_t alertId, int32_t stringListId, int32_t stringIndex);
int32_t ShowWarningText(const std::string& text);
