#include "macshim/utilities/toolbox.h"

#include <cmath>

#include "macshim/memory/memory_manager.h"
#include "macshim/testing/pascal_string.h"
#include "macshim/utilities/international.h"
#include "platform/clock.h"
#include "platform/testing/temporary_folder.h"

namespace {

TEST(ToolboxUtilities, CompareMacintoshText) {
    const struct {
        const char *a, *b;
        Boolean caseSensitive, diacSensitive;
        int order;
    } cases[] = {
        {"Apple", "apple", 1, 0, -1},        {"Apple", "apple", 0, 1, 0},         {"Apple", "apple", 2, 0, 0},
        {"r\x8Esum\x8E", "resume", 0, 0, 0}, {"r\x8Esum\x8E", "resume", 0, 1, 1}, {"ab", "abc", 1, 1, -1},
        {"a\x8A", "Ab", 1, 1, -1},
    };
    for (const auto& c : cases)
        EXPECT_EQ(RelString(PString(c.a), PString(c.b), c.caseSensitive, c.diacSensitive), c.order)
            << c.a << " " << c.b;

    PString text("r\x8Esum\x8E");
    UpperString(text, 1);
    EXPECT_EQ(text.View(), "R\x83SUM\x83");
    UpperString(text, 0);
    EXPECT_EQ(text.View(), "RESUME");
    EXPECT_EQ(IUEqualString(PString("R\x8Esum\x8E"), PString("resume")), 0);
    EXPECT_EQ(IUCompString(PString("R\x8Esum\x8E"), PString("resume")), -1);
}

TEST(ToolboxUtilities, PackedBytesComeBack) {
    std::string bytes(200, 'a');
    for (int i = 0; i < 150; ++i) bytes += static_cast<char>(i);
    bytes += "xxyyyz";
    char packed[600];
    std::string back(bytes.size(), 0);
    Ptr from = bytes.data(), to = packed;
    PackBits(&from, &to, 200);
    EXPECT_EQ(std::string(packed, to),
              "\x82"
              "a\xB8"
              "a");
    from = bytes.data() + 71, to = packed;
    PackBits(&from, &to, 130);
    EXPECT_EQ(std::string(packed, to), std::string("\x82\x61\xFF\x61\0\0", 6)) << "a run stays by itself to its end";
    from = bytes.data(), to = packed;
    PackBits(&from, &to, static_cast<int16_t>(bytes.size()));
    EXPECT_EQ(from, bytes.data() + bytes.size());
    from = packed, to = back.data();
    UnpackBits(&from, &to, static_cast<int16_t>(back.size()));
    EXPECT_EQ(back, bytes);
}

TEST(ToolboxUtilities, FixedPointNumbersRoundAndSaturate) {
    const struct {
        const char* what;
        int64_t value, expected;
    } cases[] = {
        {"1.5 * 1.5", FixMul(0x18000, 0x18000), 0x24000},
        {"1 / 0", FixDiv(1, 0), 0x7FFFFFFF},
        {"ratio", FixRatio(1, 3), 0x5555},
        {"round -1.25", FixRound(-0x14000), -1},
        {"round -1.5", FixRound(-0x18000), -2},
        {"to long 1.5", Fix2Long(0x18000), 2},
        {"too large", X2Fix(1e9), 0x7FFFFFFF},
        {"lowest", FixDiv(INT32_MIN, 1), -0x7FFFFFFF},
        {"root", FracSqrt(0x40000000), 0x40000000},
        {"ratio of lowest", FixRatio(-32768, -1), 0x7FFFFFFF},
    };
    for (const auto& c : cases) EXPECT_EQ(c.value, c.expected) << c.what;
    for (double angle = -7; angle < 7; angle += 0.13) {
        EXPECT_NEAR(Frac2X(FracSin(X2Fix(angle))), std::sin(angle), 3e-5) << angle;
        EXPECT_NEAR(Frac2X(FracCos(X2Fix(angle))), std::cos(angle), 3e-5) << angle;
        EXPECT_NEAR(Fix2X(FixATan2(X2Fix(std::cos(angle)), X2Fix(std::sin(angle)))),
                    std::atan2(std::sin(angle), std::cos(angle)), 1e-4);
    }
    const uint8_t bits[] = {0x80, 0};
    EXPECT_TRUE(BitTst(bits, 0));
    EXPECT_FALSE(BitTst(bits, 1));
    EXPECT_EQ(BitShift(-8, -1), -4);
}

TEST(ToolboxUtilities, MungerSearchesAndReplaces) {
    const struct {
        const char *what, *text;
        int offset;
        const char* target;
        int targetLength;
        const char* replacement;
        int replacementLength, result;
        const char* left;
    } cases[] = {
        {"insert", "abcd", 2, nullptr, 0, "XY", 2, 4, "abXYcd"},
        {"delete", "abcd", 1, nullptr, 2, nullptr, 0, 1, "ad"},
        {"search", "abcd", 0, "cd", 2, nullptr, 0, 2, "abcd"},
        {"nothing found", "abcd", 3, "cd", 2, "x", 1, -1, "abcd"},
        {"replace longer", "abcd", 0, "bc", 2, "123", 3, 4, "a123d"},
        {"replace shorter", "abcd", 0, "bc", 2, "1", 1, 2, "a1d"},
        {"replace to the end", "abcd", 1, nullptr, -1, "x", 1, 2, "ax"},
        {"delete past the end", "abcd", 2, nullptr, 9, nullptr, 0, 2, "ab"},
    };
    for (const auto& c : cases) {
        Handle handle;
        PtrToHand(c.text, &handle, static_cast<Size>(strlen(c.text)));
        EXPECT_EQ(Munger(handle, c.offset, c.target, c.targetLength, c.replacement, c.replacementLength), c.result)
            << c.what;
        EXPECT_EQ(std::string(*handle, GetHandleSize(handle)), c.left) << c.what;
        DisposeHandle(handle);
    }
}

TEST(International, WritesDatesTimesAndNumbers) {
    const DateTimeRec date = {.year = 2003, .month = 1, .day = 2, .hour = 13, .minute = 5, .second = 9};
    uint32_t seconds;
    DateToSeconds(&date, &seconds);
    PString text("");
    const std::string_view dates[] = {"1/2/03", "Thursday, January 2, 2003", "Thu, Jan 2, 2003"};
    for (int8_t form = 0; form < 3; ++form) {
        IUDateString(seconds, form, text);
        EXPECT_EQ(text.View(), dates[form]);
    }
    IUTimeString(seconds, 1, text);
    EXPECT_EQ(text.View(), "1:05:09  PM");

    DateTimeRec first;
    SecondsToDate(0, &first);
    EXPECT_EQ(first.year * 10000 + first.month * 100 + first.day, 19040101);
    EXPECT_EQ(first.dayOfWeek, 6);
    first.year = 2041;
    DateToSeconds(&first, &seconds);
    EXPECT_EQ(seconds, 0u);
    for (int64_t moment :
         {int64_t{-86400000000}, int64_t{-1}, int64_t{0}, int64_t{3000000000}, int64_t{900000000000}}) {
        LongDateRec record;
        int64_t back;
        LongSecondsToDate(&moment, &record);
        LongDateToSeconds(&record, &back);
        EXPECT_EQ(back, moment);
    }

    int32_t number;
    for (const auto& [digits, expected] :
         {std::pair("-1-2", -12), {"12a3", 123}, {"", 0}, {"-2147483648", INT32_MIN}}) {
        StringToNum(PString(digits), &number);
        EXPECT_EQ(number, expected);
    }
    NumToString(INT32_MIN, text);
    EXPECT_EQ(text.View(), "-2147483648");
}

TEST(International, PutsLongDatesTogetherFromTheirRecord) {
    const DateTimeRec date = {.year = 2003, .month = 1, .day = 2, .hour = 13, .minute = 5};
    const struct {
        const char *picture, *text;
    } cases[] = {{"dddd, MMMM d, yyyy", "Thursday, January 2, 2003"},
                 {"d MMMM yyyy", "2 January 2003"},
                 {"MMMM yyyy", "January 2003"},
                 {"dddd, d' de 'MMMM yyyy", "Thursday, 2 de January 2003"}};
    const host::TemporaryFolder folder;
    setenv("TAVEX_SETTINGS", folder.Host().c_str(), 1);
    uint32_t seconds;
    DateToSeconds(&date, &seconds);
    const int64_t moment = seconds;
    for (const auto& c : cases) {
        folder.Write("WIN.INI", std::string("[intl]\nsLongDate=") + c.picture + "\n");
        InitInternational();
        const Handle record = GetIntlResource(1);
        PString text("");
        IULDateString(&moment, longDate, text, record);
        EXPECT_EQ(text.View(), c.text);
        DisposeHandle(record);
    }
    PString time("");
    IULTimeString(&moment, false, time, GetIntlResource(0));
    EXPECT_EQ(time.View(), "1:05  PM");
    unsetenv("TAVEX_SETTINGS");
    InitInternational();
}

TEST(International, ReadsDatesAndTimes) {
    host::SetTestClock(0, 1000000000);  // September 2001
    const struct {
        const char* text;
        int status, date;
    } dates[] = {
        {"1/2/03", kRead, 20030102},    {" 1-2-1999 x", kRead | kOtherSeparator | kLeftOver, 19990102},
        {"3/4", kRead, 20010304},       {"Thu, January 2, 2003", kRead, 20030102},
        {"2 jan 99", kRead, 19990102},  {"February 29, 2001", kInvalidDate, 0},
        {"13/1/2000", kInvalidDate, 0}, {"hello", kNoDateFound, 0},
        {"", kNoDateFound, 0},
    };
    for (const auto& c : dates) {
        LongDateRec date;
        int32_t used;
        EXPECT_EQ(StringToDate(c.text, static_cast<int32_t>(strlen(c.text)), nullptr, &used, &date), c.status)
            << c.text;
        if (c.date) {
            EXPECT_EQ(date.year * 10000 + date.month * 100 + date.day, c.date) << c.text;
        }
    }
    host::UseRealClock();
    const struct {
        const char* text;
        int status, time;
    } times[] = {{"1:05:09 PM", kRead, 130509},
                 {"12:00 AM", kRead, 0},
                 {"24:00", kRead, 0},
                 {"25:00", kInvalidDate, 0},
                 {"9", kNoDateFound, 0}};
    for (const auto& c : times) {
        LongDateRec time;
        int32_t used;
        EXPECT_EQ(StringToTime(c.text, static_cast<int32_t>(strlen(c.text)), nullptr, &used, &time), c.status)
            << c.text;
        EXPECT_EQ(time.hour * 10000 + time.minute * 100 + time.second, c.time) << c.text;
    }
}

TEST(International, FindsWords) {
    const void* const anyTable = "";
    const void* const wideTable = reinterpret_cast<const void*>(intptr_t{-1});
    const char text[] = "It's  a well-known 3.5 thing.";
    const struct {
        int offset;
        Boolean leading;
        const void* table;
        std::string_view word;
    } cases[] = {
        {1, 1, nullptr, "It's"},   {3, 1, nullptr, "It's"}, {4, 1, nullptr, " "},        {10, 1, nullptr, "well-known"},
        {20, 1, nullptr, "3.5"},   {28, 1, nullptr, "."},   {0, 0, nullptr, ""},         {29, 1, nullptr, ""},
        {10, 1, anyTable, "well"}, {4, 1, anyTable, "  "},  {10, 1, wideTable, "well-"}, {1, 1, wideTable, "It's"},
    };
    for (const auto& c : cases) {
        int16_t offsets[2];
        FindWord(text, sizeof text - 1, static_cast<int16_t>(c.offset), c.leading, c.table, offsets);
        EXPECT_EQ(std::string_view(text + offsets[0], offsets[1] - offsets[0]), c.word) << c.offset;
    }
    EXPECT_EQ(CharType("\x8E", 0), 0x0007);
    EXPECT_EQ(CharType("\x83", 0), 0x4007);
}

}  // namespace
