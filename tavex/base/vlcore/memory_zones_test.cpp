#include <gtest/gtest.h>

#include "platform/memory.h"
#include "tavex/base/vlcore/PublicAPI/grow_array.h"
#include "tavex/base/vlcore/memory_zones.h"

namespace {

std::vector<size_t> gPurges;
void* gSpare = nullptr;

bool FreeSpare(size_t size) {
    gPurges.push_back(size);
    VLMemFree(VLMemAlloc(5000, false));  // Must not ask again.
    VLMemFree(std::exchange(gSpare, nullptr));
    return true;
}

TEST(MemoryZone, CountsAndKeepsABudget) {
    gPurges.clear();
    ASSERT_TRUE(VLMemOpen(1000, FreeSpare));
    EXPECT_TRUE(VLMemOpen(5, nullptr)) << "the first opener's budget holds";
    gSpare = VLMemAlloc(600, false);
    EXPECT_TRUE(gPurges.empty());
    void* block = VLMemAlloc(500, true);
    EXPECT_EQ(gPurges, std::vector<size_t>{100});
    EXPECT_EQ(VLMemCount(), 500u);

    std::memset(block, 7, 500);
    block = VLMemRealloc(block, 800, true);
    EXPECT_EQ(static_cast<uint8_t*>(block)[499], 7);
    EXPECT_EQ(static_cast<uint8_t*>(block)[799], 0);
    EXPECT_EQ(VLMemCount(), 800u);
    EXPECT_TRUE(VLMemReserve(200));
    EXPECT_FALSE(VLMemReserve(300)) << "nothing left to purge";

    VLMemAdjustCount(-5000);
    EXPECT_EQ(VLMemCount(), 0u);
    VLMemFree(block);
    VLMemFree(nullptr);
    EXPECT_EQ(VLMemRealloc(nullptr, 10, false), nullptr);

    VLMemClose();
    EXPECT_TRUE(VLCurrentZone());
    VLMemClose();
    EXPECT_FALSE(VLCurrentZone());
}

TEST(MemoryZone, SlotsHoldSharedObjects) {
    int shared = 0;
    EXPECT_FALSE(VLAllocSlot(31)) << "without a zone";
    VLMemOpen();
    EXPECT_FALSE(VLSetSlotData(31, &shared));
    EXPECT_TRUE(VLAllocSlot(31));
    EXPECT_FALSE(VLAllocSlot(31));
    EXPECT_TRUE(VLSetSlotData(31, &shared));
    EXPECT_EQ(VLGetSlotData(31), &shared);
    EXPECT_TRUE(VLFreeSlot(31));
    EXPECT_EQ(VLGetSlotData(31), nullptr);
    EXPECT_FALSE(VLAllocSlot(32));
    VLMemClose();
}

TEST(GrowArray, GrowsByItsRule) {
    struct {
        uint32_t step, capacity, count, grown;
    } cases[] = {{32, 0, 1, 32}, {32, 32, 33, 64}, {32, 0, 100, 128}, {0, 3, 13, 24}, {0, 5, 11, 20}, {0, 0, 5, 5}};
    for (auto& c : cases) {
        CGrowArray<int> array;
        ASSERT_TRUE(array.Init(0, c.capacity, c.step, true));
        ASSERT_TRUE(array.SetCount(c.count));
        EXPECT_EQ(array.Capacity(), c.grown) << "step " << c.step << " count " << c.count;
        EXPECT_EQ(array[c.count - 1], 0);
    }
}

TEST(GrowArray, KeepsWhatItHolds) {
    CGrowArray<int> array(2);
    for (int i = 0; i < 100; ++i) array.Append(i ? array[0] + i : 5);
    EXPECT_EQ(array[99], 104);
    host::SetMemoryCeiling(10000);
    EXPECT_FALSE(array.SetCount(5000));
    host::SetMemoryCeiling(0);
    EXPECT_EQ(array.Count(), 100u);

    array.SetCount(3);
    array.Sort([](int a, int b) { return a - b; });
    EXPECT_EQ(std::vector(array.begin(), array.end()), (std::vector{7, 6, 5}));
    array.Sort([](int a, int b) { return b - a; });
    EXPECT_EQ(array[0], 5);
    EXPECT_TRUE(array.SetCapacity(2));
    EXPECT_EQ(array.Count(), 2u);

    int borrowed[4] = {1, 2, 3, 4};
    array.Borrow(borrowed);
    EXPECT_FALSE(array.Append(5));
    EXPECT_TRUE(array.SetCount(2));
    array.Release();
    EXPECT_EQ(array.Items(), nullptr);
    EXPECT_FALSE(array.Init(5, 4, 0, false));
}

}  // namespace
