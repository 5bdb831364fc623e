#include <bit>
#include <random>

#include "macshim/session.h"
#include "macshim/testing/pascal_string.h"
#include "macshim/toolboxui/toolboxui.h"
#include "macshim/utilities/system.h"
#include "macshim/utilities/text_conversion.h"
#include "macshim/utilities/trap_patches.h"
#include "platform/clock.h"

namespace {

class TextConversion : public ::testing::Test {
  protected:
    GrafPort* port = reinterpret_cast<GrafPort*>(this);  // text is translated only when there is one
    TextConversion() { std::swap(*toolboxGlobals.thePort, port); }
    ~TextConversion() override { std::swap(*toolboxGlobals.thePort, port); }

    static std::string ToAnsi(std::string_view mac, int options) {
        std::string ansi(4 * mac.size(), 0);
        ansi.resize(MSH_MacToAnsiBuf(mac.data(), ansi.data(), static_cast<int16_t>(mac.size()), options));
        return ansi;
    }
};

TEST_F(TextConversion, TranslatesAndExpands) {
    EXPECT_EQ(ToAnsi("A\xAA\xC9\xD2", 0), "A(tm)...\"");
    EXPECT_EQ(ToAnsi("A\xAA\xC9\xD2", kNoExpansion), "A\x99\x85\x93");
    EXPECT_EQ(ToAnsi("\x8E\r\n", kDropLineEnds), "\xE9");
    SetCharTranslation(0);
    EXPECT_EQ(ToAnsi("\x8E", 0), "\x8E");
    SetCharTranslation(1);

    char mac[4] = {};
    EXPECT_EQ(MSH_AnsiToMacBuf("\xE9\0x", mac, 3), 1);
    EXPECT_STREQ(mac, "\x8E");
    for (int c = 0; c < 256; ++c) EXPECT_EQ(AnsiFromMac(MacFromAnsi(static_cast<uint8_t>(c))), c);
    *toolboxGlobals.thePort = nullptr;
    EXPECT_EQ(ToAnsi("\x8E", 0), "\x8E");
}

TEST_F(TextConversion, StaysWithinItsBuffersOnAnyText) {
    std::mt19937 random(2);
    for (int round = 0; round < 3000; ++round) {
        std::string text(random() % 300, 0);
        for (char& c : text) c = static_cast<char>(random());
        const auto length = static_cast<int16_t>(text.size());
        const std::string ansi = ToAnsi(text, static_cast<int>(random() % 16));
        ASSERT_LE(ansi.size(), 4 * text.size());
        const std::unique_ptr<char[]> copy(new char[text.size()]);
        ASSERT_LE(MSH_AnsiToMacBuf(text.data(), copy.get(), length), length);

        const std::unique_ptr<uint8_t[]> pascal(new uint8_t[256]), joined(new uint8_t[256]);
        MSH_CopyCtoP(text.c_str(), pascal.get());
        PLstrcpy(joined.get(), pascal.get());
        PLstrcat(joined.get(), pascal.get());
        ASSERT_EQ(joined[0], std::min(2 * pascal[0], 255));
        ASSERT_EQ(PLpos(pascal.get(), joined.get()), 1);
    }
}

TEST(LengthStrings, CompareSearchAndConvertInPlace) {
    const struct {
        const char *a, *b;
        int count, order;
    } cases[] = {
        {"ab", "abc", 255, -1}, {"ab", "abc", 2, 0}, {"ab", "abc", 10, -1}, {"b", "abc", 255, 1}, {"", "", 3, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(PLstrncmp(PString(c.a), PString(c.b), static_cast<int16_t>(c.count)), c.order) << c.a << " " << c.b;

    PString text("abcb");
    EXPECT_EQ(PLstrrchr(text, 'b'), text + 4);
    EXPECT_EQ(PLstrchr(text, 'x'), nullptr);
    EXPECT_EQ(PLpos(PString("cb"), text), 3);
    EXPECT_EQ(PLstrspn(text, PString("ab")), 2);
    EXPECT_EQ(PLstrpbrk(text, PString("xc")), text + 3);
    EXPECT_STREQ(MSH_CopyPtoC(text, text), "abcb");
    MSH_CopyCtoP(text, text);
    EXPECT_EQ(text.View(), "abcb");
    MSH_CopyCtoP(std::string(300, 'x').c_str(), text);
    EXPECT_EQ(text[0], 255);
}

int16_t Own(int16_t x) {
    return static_cast<int16_t>(x + 1);
}
int16_t Patched(int16_t x) {
    return static_cast<int16_t>(x + 10);
}
ReplaceableCall replaceable(0xA9FF, Own);

TEST(TrapPatches, ReplaceACallUntilItsOwnProcedureComesBack) {
    const intptr_t own = NGetTrapAddress(0xA9FF, 0);
    EXPECT_EQ(replaceable(1), 2);
    SetTrapAddress(reinterpret_cast<ProcPtr>(Patched), 0xA9FF);
    EXPECT_EQ(replaceable(1), 11);
    SetTrapAddress(reinterpret_cast<ProcPtr>(own), 0xA9FF);
    EXPECT_EQ(replaceable(1), 2);
    EXPECT_EQ(NGetTrapAddress(0xA1AD, 0), 0xA1AD);
    EXPECT_EQ(NGetTrapAddress(0x009F, 0), -1);
}

TEST(TrapPatches, CoverTheCallsThatProgramsReplace) {
    for (uint16_t trap : {0xA80B, 0xA850, 0xA851, 0xA860, 0xA878, 0xA8A3, 0xA913, 0xA915, 0xA916,
                          0xA91F, 0xA922, 0xA923, 0xA924, 0xA927, 0xA928, 0xA92D, 0xA937, 0xA938,
                          0xA970, 0xA971, 0xA972, 0xA973, 0xA974, 0xA977, 0xA991, 0xA9B4, 0xAA45})
        EXPECT_NE(NGetTrapAddress(trap, 0), -1) << std::hex << trap;

    static int calls = 0;
    const auto own = reinterpret_cast<ProcPtr>(GetToolboxTrapAddress(0xA9B4));
    SetTrapAddress([] { ++calls; }, 0xA9B4);
    SystemTask();
    SetTrapAddress(own, 0xA9B4);
    SystemTask();
    EXPECT_EQ(calls, 1);
}

TEST(System, KnowsTheTimeAndItself) {
    setenv("TZ", "XXX-1", 1);
    tzset();
    host::SetTestClock(0, 1000000000);
    uint32_t seconds;
    GetDateTime(&seconds);
    EXPECT_EQ(seconds, 1000000000u + 2082848400u);
    DateTimeRec time;
    GetTime(&time);
    EXPECT_EQ(time.year, 2001);
    EXPECT_EQ(time.hour, 2);
    EXPECT_EQ(time.dayOfWeek, 1);

    const uint32_t start = TickCount();
    uint32_t end;
    Delay(10, &end);
    EXPECT_GE(end - start, 10u);
    host::UseRealClock();
    unsetenv("TZ");
    tzset();

    int32_t answer;
    EXPECT_EQ(Gestalt('sysv', &answer), noErr);
    EXPECT_EQ(answer, 0x605);
    EXPECT_EQ(Gestalt('qtim', &answer), gestaltUndefSelectorErr);
    EXPECT_TRUE(EqualString(PString("Abc"), PString("aBC"), 0, 0));
    EXPECT_FALSE(EqualString(PString("\x8E"), PString("\x83"), 0, 0));
}

}  // namespace
