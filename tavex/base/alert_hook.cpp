#include "tavex/base/alert_hook.h"

#include <utility>

static AlertHook* gAlertHook = nullptr;

AlertHook* SetAlertHook(AlertHook* hook) {
    return hook ? std::exchange(gAlertHook, hook) : gAlertHook;
}

int32_t CallAlertHook(int32_t kind, int32_t alertId, int32_t stringListId, int32_t stringIndex) {
    return gAlertHook ? gAlertHook->ShowAlert(kind, alertId, stringListId, stringIndex) : 0;
}

int32_t ShowWarningText(const std::string& text) {
    return gAlertHook ? gAlertHook->ShowWarningText(text) : 0;
}
