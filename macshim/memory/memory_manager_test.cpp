#include "macshim/memory/memory_manager.h"

#include <random>

#include "macshim/memory/memory_limits.h"
#include "macshim/memory/sub_allocator.h"
#include "macshim/session.h"
#include "platform/memory.h"
#include "platform/sound.h"

namespace {

Handle HandleWith(std::string_view text) {
    Handle handle = nullptr;
    EXPECT_EQ(PtrToHand(text.data(), &handle, static_cast<Size>(text.size())), noErr);
    return handle;
}
std::string TextOf(Handle handle) {
    return {*handle, static_cast<size_t>(GetHandleSize(handle))};
}

// Everything holds for both kinds of small blocks.
class Memory : public ::testing::TestWithParam<uint32_t> {
  protected:
    Memory() { session.flags = GetParam(); }
    ~Memory() override {
        host::SetMemoryCeiling(0);
        MSH_SetMemoryLimits(0, 0, 0, 0);
        SetGrowZone(nullptr);
        MemoryShutdown();
        EXPECT_EQ(memoryAccount.bytesInUse, 0);
        session.flags = 0;
    }
};
INSTANTIATE_TEST_SUITE_P(, Memory, ::testing::Values(0, kFlagSubAllocator | kFlagDebug),
                         [](const auto& info) { return info.param ? "SubAllocated" : "Plain"; });

TEST_P(Memory, HandlesGrowShrinkAndKeepTheirBytes) {
    const Handle handle = HandleWith("0123456789");
    for (Size size : {100, 5000, 200000, 4096, 4095, 20, 3}) {
        ASSERT_TRUE(SetHandleSize(handle, size));
        EXPECT_EQ(TextOf(handle).substr(0, 10), std::string("0123456789").substr(0, size)) << size;
        EXPECT_EQ(reinterpret_cast<uintptr_t>(*handle) % 8, 0u);
    }
    ASSERT_TRUE(SetHandleSize(handle, 6000));
    EXPECT_EQ(TextOf(handle).substr(3), std::string(5997, '\0'));
    EXPECT_EQ(RecoverHandle(*handle), handle);
    EXPECT_TRUE(IsHandle(handle));
    EXPECT_FALSE(IsHandle(*handle));
    DisposeHandle(handle);
    EXPECT_FALSE(IsHandle(handle));
    DisposeHandle(handle);  // a second time does no harm
}

TEST_P(Memory, EmptyHandlesAndTheirStates) {
    const Handle sized = NewHandle(0), empty = NewEmptyHandle();
    EXPECT_TRUE(*sized);
    EXPECT_FALSE(*empty);
    for (Handle handle : {sized, empty}) {
        EXPECT_EQ(GetHandleSize(handle), 0);
        EXPECT_EQ(HGetState(handle), 0);
        BlockMove("x", *handle, 1);  // there is no room for it
        EXPECT_TRUE(SetHandleSize(handle, 8));
        EXPECT_EQ(HGetState(handle), kHandleLocked);
        HPurge(handle);
        HSetState(handle, 0);
        EXPECT_EQ(HGetState(handle), kHandleLocked);
    }
    const struct {
        const char* what;
        OSErr error, expected;
    } cases[] = {
        {"negative size", (NewHandle(-1), MemError()), memFullErr},
        {"size of null", (GetHandleSize(nullptr), MemError()), nilHandleErr},
        {"resizing null", (SetHandleSize(nullptr, 1), MemError()), nilHandleErr},
        {"resizing to less than nothing", (SetHandleSize(sized, -1), MemError()), memFullErr},
    };
    for (const auto& c : cases) EXPECT_EQ(c.error, c.expected) << c.what;
}

TEST_P(Memory, CopiesAndAppends) {
    Handle a = HandleWith("abc"), copy = a;
    EXPECT_EQ(HandToHand(&copy), noErr);
    EXPECT_NE(copy, a);
    EXPECT_EQ(HandAndHand(a, copy), noErr);
    EXPECT_EQ(HandAndHand(copy, copy), noErr);
    EXPECT_EQ(PtrAndHand("!", copy, 1), noErr);
    EXPECT_EQ(TextOf(copy), "abcabcabcabc!");
    EXPECT_EQ(PtrToXHand("xy", copy, 2), noErr);
    EXPECT_EQ(TextOf(copy), "xy");
    Handle none = nullptr;
    EXPECT_EQ(HandToHand(&none), nilHandleErr);

    char text[] = "0123456789";
    BlockMove(text, text + 2, 6);
    EXPECT_STREQ(text, "0101234589");
}

TEST_P(Memory, PointersStayWhereTheyAre) {
    const Ptr pointer = NewPtr(100);
    EXPECT_EQ(GetPtrSize(pointer), 100);
    EXPECT_TRUE(SetPtrSize(pointer, 50));
    memset(pointer, 7, 50);
    const Ptr neighbour = NewPtr(100);
    EXPECT_FALSE(SetPtrSize(pointer, 1 << 20));
    EXPECT_EQ(MemError(), memFullErr);
    EXPECT_EQ(GetPtrSize(pointer), 50);
    EXPECT_EQ(std::string(pointer, 50), std::string(50, 7));
    DisposePtr(pointer);
    DisposePtr(neighbour);
}

TEST_P(Memory, PurgesThenAsksBeforeItFails) {
    host::SetMemoryCeiling(1200000);
    const Handle purgeable = NewHandle(500000), kept = NewHandle(500000);
    HPurge(purgeable);
    ASSERT_TRUE(NewHandle(100000));
    EXPECT_TRUE(*purgeable) << "there was room without it";
    ASSERT_TRUE(NewHandle(500000));
    EXPECT_FALSE(*purgeable);
    EXPECT_EQ(GetHandleSize(purgeable), 0);
    EXPECT_TRUE(*kept);
    EXPECT_FALSE(NewHandle(300000));
    EXPECT_EQ(MemError(), memFullErr);

    static Handle reserve;
    reserve = kept;
    SetGrowZone([](Size needed) {
        EmptyHandle(reserve);
        return needed;
    });
    EXPECT_TRUE(NewHandle(300000));
}

TEST_P(Memory, DoesNotPurgeWhatItIsCopying) {
    Handle source = HandleWith(std::string(10000, 'x'));
    HPurge(source);
    host::SetMemoryCeiling(5000);
    Handle copy = source;
    EXPECT_EQ(HandToHand(&copy), memFullErr);
    EXPECT_FALSE(SetHandleSize(source, 20000));
    EXPECT_EQ(TextOf(source), std::string(10000, 'x'));
}

TEST_P(Memory, KeepsToTheLimitOfTheApplication) {
    const Handle used = NewHandle(990000), purgeable = NewHandle(5000);
    HPurge(purgeable);
    MSH_SetMemoryLimits(1, 1000000, 0, 0);
    EXPECT_NEAR(FreeMem(), 5000, 5000);
    EXPECT_FALSE(NewHandle(20000));
    EXPECT_EQ(MemError(), memFullErr);
    EXPECT_FALSE(*purgeable);
    EmptyHandle(used);
    EXPECT_TRUE(NewHandle(20000));
    MSH_SetMemoryLimits(0, 0, 0, 0);
    EXPECT_TRUE(NewHandle(2000000));
}

TEST(MemoryQuestions, HaveSensibleAnswersOnALargeMachine) {
    Size total = 0, contiguous = 0, figures[4];
    PurgeSpace(&total, &contiguous);
    MSH_ComputeMemorySize(&figures[0], &figures[1], &figures[2], &figures[3], nullptr);
    EXPECT_GT(total, 1 << 20);
    EXPECT_EQ(contiguous, 65536);
    for (Size figure : figures) EXPECT_GT(figure, 0);
    EXPECT_EQ(CompactMem(4000000), 4000000);
    EXPECT_EQ(MaxMem(nullptr), 0x7F000000);
    EXPECT_EQ(MSH_GetFreeSystemResources(0), 100);
}

TEST(SubAllocator, SurvivesRandomUseAndRefusesDamagedBlocks) {
    session.flags = kFlagDebug;
    std::mt19937 random(1);
    std::vector<std::pair<uint8_t*, Size>> blocks;
    for (int step = 0; step < 20000; ++step) {
        const auto size = static_cast<Size>(random() % (random() % 8 ? 200 : 4096));
        const uint8_t mark = static_cast<uint8_t>(step);
        if (blocks.size() < 50 || random() % 2) {
            auto* block = static_cast<uint8_t*>(SubBlockAlloc(size));
            ASSERT_TRUE(std::all_of(block, block + size, [](uint8_t byte) { return byte == 0; }));
            memset(block, mark, size);
            blocks.push_back({block, size});
            continue;
        }
        auto& [block, old] = blocks[random() % blocks.size()];
        ASSERT_TRUE(std::all_of(block, block + old, [&](uint8_t byte) { return byte == block[0]; }));
        if (random() % 2) {
            const uint8_t first = old ? block[0] : 0;
            block = static_cast<uint8_t*>(SubBlockRealloc(block, size));
            ASSERT_TRUE(std::all_of(block, block + std::min(old, size), [&](uint8_t byte) { return byte == first; }));
            memset(block, mark, size);
            old = size;
        } else {
            SubBlockFree(block);
            block = blocks.back().first, old = blocks.back().second;
            blocks.pop_back();
        }
    }
    EXPECT_TRUE(ValidateHeaps(true));

    uint8_t* damaged = blocks[0].first;
    damaged[-1] ^= 1;
    const int beeps = host::CountBeeps();
    EXPECT_FALSE(ValidateHeaps(true));
    EXPECT_GT(host::CountBeeps(), beeps);
    SubBlockFree(damaged);
    EXPECT_FALSE(SubBlockRealloc(damaged, 10));
    damaged[-1] ^= 1;
    EXPECT_TRUE(ValidateHeaps(true));
    ReleaseAllSegments();
    session.flags = 0;
}

}  // namespace
