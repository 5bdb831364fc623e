#include "tavex/ui/support/number_fields.h"

#include <gtest/gtest.h>

#include "tavex/fileformat/locale_numbers.h"

TEST(NumberFields, TellNumbersFromOtherTexts) {
    struct {
        const char* text;
        bool isNumber;
    } cases[] = {{"640", true}, {" 8.889 ", true}, {"-3.5", true},  {".5", true},     {"", true},    {"-", false},
                 {".", false},  {"1.2.3", false},  {"12px", false}, {"1 000", false}, {"1-2", false}};
    for (const auto& c : cases) EXPECT_EQ(IsNumberText(c.text), c.isNumber) << '"' << c.text << '"';
    EXPECT_FALSE(IsNumberText("3,5")) << "would read as 3";
    SetDecimalSign(',');
    EXPECT_TRUE(IsNumberText("3,5"));
    SetDecimalSign('.');
}
