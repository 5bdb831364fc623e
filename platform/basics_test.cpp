#include "platform/basics.h"

#include <atomic>

#include "platform/clock.h"
#include "platform/locale.h"
#include "platform/memory.h"

namespace host {
namespace {

TEST(Basics, MulDivRoundsHalfAwayFromZero) {
    const struct {
        int a, b, c, result;
    } cases[] = {{7, 1, 2, 4},          {-7, 1, 2, -4}, {7, -1, -2, 4},
                 {1, 1, 3, 0},          {5, 6, 0, -1},  {2000000000, 72, 96, 1500000000},
                 {2000000000, 2, 1, -1}};
    for (const auto& c : cases) EXPECT_EQ(MulDiv(c.a, c.b, c.c), c.result) << c.a << " * " << c.b << " / " << c.c;
}

TEST(Memory, BlocksKeepTheirSizeAndPlace) {
    HLOCAL block = LocalAlloc(LMEM_ZEROINIT, 100);
    ASSERT_TRUE(block);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 16, 0u);
    EXPECT_EQ(LocalReAlloc(block, 0, 0), block);
    EXPECT_EQ(LocalSize(block), 0u);
    EXPECT_EQ(LocalReAlloc(block, 90, LMEM_ZEROINIT), block);
    EXPECT_FALSE(LocalReAlloc(block, 1 << 20, 0)) << "may not move";
    EXPECT_EQ(LocalSize(block), 90u);

    auto* bytes = static_cast<uint8_t*>(LocalReAlloc(block, 1 << 20, LMEM_MOVEABLE | LMEM_ZEROINIT));
    ASSERT_TRUE(bytes);
    EXPECT_TRUE(std::all_of(bytes, bytes + (1 << 20), [](uint8_t byte) { return byte == 0; }));
    LocalFree(bytes);
    EXPECT_FALSE(LocalAlloc(0, SIZE_MAX - 4));
}

TEST(Memory, StaysUnderTheCeilingOfATest) {
    SetMemoryCeiling(1000);
    HLOCAL first = LocalAlloc(0, 600);
    EXPECT_FALSE(LocalAlloc(0, 600));
    MEMORYSTATUS status;
    GlobalMemoryStatus(&status);
    EXPECT_EQ(status.dwAvailPhys, 400u);
    LocalFree(first);
    HLOCAL second = LocalAlloc(0, 1000);
    EXPECT_TRUE(second);
    LocalFree(second);
    SetMemoryCeiling(0);

    GlobalMemoryStatus(&status);
    EXPECT_GT(int32_t(status.dwAvailPhys), 0);
    EXPECT_GE(status.dwTotalPhys, status.dwAvailPhys);
}

TEST(Locale, EveryByteOfAWindowsTextComesBack) {
    std::string all;
    for (int c = 1; c < 256; ++c) all += static_cast<char>(c);
    EXPECT_EQ(WindowsFromUtf8(Utf8FromWindows(all)), all);
    EXPECT_EQ(Utf8FromWindows("\x80"), "\xE2\x82\xAC");
    EXPECT_EQ(WindowsFromUtf8("\xE6\x97\xA5x\xFF\xC3"), "?x??");  // no such character, damaged bytes
    EXPECT_EQ(WindowsFromUtf8("\xF0\x9F\x98\x80."), "?.");
    EXPECT_TRUE(EqualIgnoringCase("\xC4\x8A\x9Fz", "\xE4\x9A\xFFZ"));
    EXPECT_EQ(CompareStringA(LOCALE_USER_DEFAULT, NORM_IGNORECASE, "abc", -1, "ABD", -1), 1);
}

TEST(Clock, RunsByBeingReadInATest) {
    SetTestClock(1000, 946684800);
    EXPECT_EQ(GetTickCount(), 1000u);
    EXPECT_EQ(GetTickCount(), 1001u);
    Sleep(5000);
    EXPECT_EQ(GetTickCount(), 6002u);
    EXPECT_EQ(CurrentTime(), 946684805);
    UseRealClock();

    EXPECT_EQ(TimeFromDos(DosTimeFrom(1234567890)), 1234567890);
    EXPECT_EQ(DosTimeFrom(0), (DosTime{.date = 33, .time = 0}));
}

TEST(Clock, TimersStopWhenTheyAreEnded) {
    std::atomic<int> calls = 0;
    auto count = [](UINT, UINT, uintptr_t user, uintptr_t, uintptr_t) { ++*reinterpret_cast<std::atomic<int>*>(user); };
    const UINT timer = timeSetEvent(1, 1, count, reinterpret_cast<uintptr_t>(&calls), TIME_PERIODIC);
    while (calls < 3) Sleep(1);
    EXPECT_EQ(timeKillEvent(timer), 0u);
    const int last = calls;
    Sleep(10);
    EXPECT_EQ(calls, last);
    EXPECT_EQ(timeKillEvent(timer), 97u);
}

}  // namespace
}  // namespace host
