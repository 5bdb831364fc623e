#include "macshim/decimal_arithmetic.h"

#include <cmath>

#include "macshim/testing/pascal_string.h"

namespace {

std::string_view DigitsOf(const decimal& number) {
    return TextOf(number.sig);
}

TEST(DecimalArithmetic, ReadsNumbers) {
    const struct {
        const char *text, *digits;
        int exponent, prefix, end;
    } cases[] = {
        {"0.00125", "125", -5, 2, 8},  {"1200", "12", 2, 2, 5},
        {"-", "0", 0, 0, 2},           {"000", "0", 0, 1, 4},
        {" +1.5e3x", "15", 2, 2, 8},   {"7e", "7", 0, 2, 2},
        {"1e99999", "1", 32767, 2, 8}, {"123456789012345678901234.5", "1234567890123456789", 5, 2, 27},
    };
    for (const auto& c : cases) {
        decimal number;
        int16_t index = 1, prefix;
        Str2Dec(PString(c.text), &index, &number, &prefix);
        EXPECT_EQ(DigitsOf(number), c.digits) << c.text;
        EXPECT_EQ(number.exp, c.exponent) << c.text;
        EXPECT_EQ(prefix, c.prefix) << c.text;
        EXPECT_EQ(index, c.end) << c.text;
    }
    EXPECT_EQ(Str2Num(PString("-0.1")), -0.1);
}

TEST(DecimalArithmetic, WritesNumbers) {
    const decform fixed = {FIXEDDECIMAL, 2}, floating = {FLOATDECIMAL, 3}, whole = {FIXEDDECIMAL, 0};
    const struct {
        const decform* form;
        const char* digits;
        int exponent;
        const char* text;
    } decimals[] = {
        {nullptr, "5", 25, "5e+25"},    {nullptr, "5", -1, "0.5"},    {nullptr, "12", 2, "1200"},
        {nullptr, "1250", -3, "1.25"},  {&fixed, "125", -1, "12.50"}, {&fixed, "99995", -4, "10.00"},
        {&floating, "5", 1, "5.00e+1"}, {&whole, "5", -1, "1"},       {nullptr, "0", -2, "0"},
        {&fixed, "0", -2, "0.00"},
    };
    for (const auto& c : decimals) {
        decimal number = {.exp = static_cast<int16_t>(c.exponent)};
        CopyName(c.digits, number.sig);
        char text[64];
        dec2str(c.form, &number, text);
        EXPECT_STREQ(text, c.text);
    }
    const struct {
        const decform* form;
        double value;
        const char* text;
    } numbers[] = {{&fixed, 3.14159, "3.14"}, {&fixed, -0.5, "-0.50"}, {&fixed, 1e-15, "0.00"},
                   {&fixed, 1e19, "?"},       {&fixed, -2e15, "?"},    {&floating, 1234, "1.23e+3"},
                   {&whole, 1234.5, "1234"}};
    for (const auto& c : numbers) {
        Str255 text;
        num2str(c.form, c.value, text);
        EXPECT_EQ(TextOf(text), c.text) << c.value;
    }
    EXPECT_EQ(ParseShortDecimal("-1234"), -1234);
    for (const char* wrong : {"", "-", "12a", "12345"}) EXPECT_EQ(ParseShortDecimal(wrong), kNoShortDecimal) << wrong;
}

TEST(DecimalArithmetic, IsCleanAtSpecialPoints) {
    EXPECT_EQ(MSH_Sin(M_PI), 0);
    EXPECT_EQ(MSH_Cos(M_PI / 2), 0);
    EXPECT_EQ(MSH_Cos(100 * M_PI), 1);
    EXPECT_EQ(MSH_Tan(M_PI / 2), INFINITY);
    EXPECT_TRUE(std::isnan(Log2(0)));
    EXPECT_EQ(annuity(0, 12), 12);
    EXPECT_NEAR(compound(0.1, 2), 1.21, 1e-12);

    const struct {
        int16_t direction;
        double up, down;
    } cases[] = {{TONEAREST, 2, -1}, {UPWARD, 2, -1}, {DOWNWARD, 1, -2}, {TOWARDZERO, 1, -1}};
    for (const auto& c : cases) {
        SetRound(c.direction);
        EXPECT_EQ(Rint(1.6), c.up);
        EXPECT_EQ(Rint(-1.4), c.down);
    }
    SetRound(TONEAREST);
    SetRound(4);
    EXPECT_EQ(GetRound(), TONEAREST);
    EXPECT_EQ(fpclassifyd(5e-324), FP_DENORMAL_CLASS);
    EXPECT_EQ(fpclassifyf(NAN), FP_QNAN);
}

}  // namespace
