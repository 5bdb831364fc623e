#include "tavex/base/alert_hook.h"

#include <gtest/gtest.h>

TEST(AlertHook, AlertsGoToTheInstalledHook) {
    struct Hook : AlertHook {
        int32_t ShowAlert(int32_t kind, int32_t alert, int32_t list, int32_t index) override {
            return kind * 1000000 + alert * 1000 + list * 10 + index;
        }
        int32_t ShowWarningText(const std::string& text) override { return static_cast<int32_t>(text.size()); }
    };
    static Hook hook;
    EXPECT_EQ(CallAlertHook(0, 138, 3, 4), 0) << "without a hook";
    EXPECT_EQ(SetAlertHook(&hook), nullptr);
    EXPECT_EQ(SetAlertHook(nullptr), &hook) << "null only asks";
    EXPECT_EQ(CallAlertHook(2, 138, 3, 4), 2138034);
    EXPECT_EQ(ShowWarningText("Cannot open it."), 15);
}
