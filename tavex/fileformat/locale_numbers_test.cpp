#include "tavex/fileformat/locale_numbers.h"

#include <gtest/gtest.h>

TEST(LocaleNumbers, UseTheSignOfTheUser) {
    struct {
        float value;
        int16_t code;
        const char* text;
    } cases[] = {{3.14159f, 3, "3,142"},     {3.14159f, 0, "3"},         {3.14159f, 6, " 3,142"},
                 {3.14159f, 9, "    3,142"}, {3.14159f, -1, "3,141590"}, {-0.4f, 0, "-0"}};
    SetDecimalSign(',');
    for (auto& c : cases) EXPECT_EQ(FormatLocalNumber(c.value, c.code), c.text);
    EXPECT_DOUBLE_EQ(ParseLocalNumber("2,5"), 2.5);
    EXPECT_DOUBLE_EQ(ParseLocalNumber("2.5"), 2.5);
    EXPECT_DOUBLE_EQ(ParseLocalNumber("1.234,5"), 1.234);
    SetDecimalSign('.');
    EXPECT_DOUBLE_EQ(ParseLocalNumber("2,5"), 2);
    for (const char* text : {"none", "nan", ""}) EXPECT_EQ(ParseLocalNumber(text), 0) << text;
    for (const char* text : {"inf", "1e300", "99999999999"}) EXPECT_EQ(ParseLocalNumber(text), 1e9) << text;
}
