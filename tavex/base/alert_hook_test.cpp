#include "tavex/base/alert_hook.h"

#include "tavex/base/resource_ids.h"

#include <gtest/gtest.h>

TEST(AlertHook, AlertsGoToTheInstalledHook) {
    struct Hook : AlertHook {
        int32_t ShowAlert(AlertKind kind, int32_t alert, int32_t list, int32_t index) override {
            return int(kind) * 1000000 + alert * 1000 + list * 10 + index;
        }
        int32_t ShowWarningText(const std::string& text) override { return static_cast<int32_t>(text.size()); }
    };
    static Hook hook;
    EXPECT_EQ(CallAlertHook(AlertKind::Question, kYesNoAlert, 3, 4), 0) << "without a hook";
    EXPECT_EQ(SetAlertHook(&hook), nullptr);
    EXPECT_EQ(SetAlertHook(nullptr), &hook) << "null only asks";
    EXPECT_EQ(CallAlertHook(AlertKind::Notice, kYesNoAlert, 3, 4), 2138034);
    EXPECT_EQ(ShowWarningText("Cannot open it."), 15);
}
