#include "tavex/base/time_codes.h"

#include <gtest/gtest.h>

TEST(TimeCodes, TheThreeFormsStayTogether) {
    struct {
        const char* what;
        CTimeCode code;
        int frame;
        double time;
        const char* text;
    } cases[] = {
        {"seconds and frames",
         [] {
             CTimeCode c;
             c.SetFrame(95);
             return c;
         }(),
         95, 95 / 30.0, "03:05"},
        {"minutes",
         [] {
             CTimeCode c;
             c.SetFrame(1830);
             return c;
         }(),
         1830, 61, "01:01:00"},
        {"hours", CTimeCode(1, 0, 0, 0, 30), 108000, 3600, "01:00:00:00"},
        {"nearest frame",
         [] {
             CTimeCode c;
             c.SetSeconds(2.51, 30);
             return c;
         }(),
         75, 2.51, "02:15"},
        {"another rate with a frame",
         [] {
             CTimeCode c;
             c.SetFrameAndRate(1000, 15);
             return c;
         }(),
         1000, 1000 / 15.0, "01:06:10"},
        {"another rate keeps the time",
         [] {
             CTimeCode c;
             c.SetFrame(45);
             c.SetRate(15);
             return c;
         }(),
         23, 1.5, "01:08"},
        {"no rate", CTimeCode(0, 0, 3, 0, 0), 3, 3, "03:00"},
        {"hours that nobody means", CTimeCode(2147483647, 0, 0, 0, 30), 1'000'000'000, 2147483647 * 3600.0,
         "2147483647:00:00:00"},
        {"before the beginning", CTimeCode(-99999, 0, 0, 0, 30), -1'000'000'000, -99999 * 3600.0, "-99999:00:00:00"},
    };
    for (auto& c : cases) {
        EXPECT_EQ(c.code.totalFrames, c.frame) << c.what;
        EXPECT_DOUBLE_EQ(c.code.time, c.time) << c.what;
        EXPECT_EQ(c.code.Format(), c.text) << c.what;
    }
}
