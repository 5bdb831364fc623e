#include "tavex/base/arrays.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/memory.h"

using testing::ElementsAre;

namespace {

std::vector<int> Elements(const int* array) {
    return {array, array + ArrayCount(array)};
}

std::vector<int> gReports;

// Every test starts and ends with memory.
class Arrays : public testing::Test {
  protected:
    void SetUp() override {
        gReports.clear();
        SetMemoryFailureHandler([](MemoryFailure code) {
            gReports.push_back(code * 10 + gMemoryFailed);
            return 0;
        });
    }
    void TearDown() override {
        host::SetMemoryCeiling(0);
        gMemoryFailed = false;
        SetMemoryFailureHandler(nullptr);
        FreeMemoryReserve();
    }
};

TEST_F(Arrays, GrowInSteps) {
    const int more[] = {6, 7, 8};
    int* array = NewArrayOf<int>(5, 2);
    std::fill_n(array, 5, 1);
    ArraySetGrowStep(array, 10);
    array = ArrayAppend(array, more, 3);
    EXPECT_THAT(Elements(array), ElementsAre(1, 1, 1, 1, 1, 6, 7, 8));
    EXPECT_EQ(ArraySpare(array), 10);
    EXPECT_EQ(ArrayGetGrowStep(array), 10);

    const int* before = array;
    array = ArraySetCount(array, 6);
    EXPECT_EQ(ArraySpare(array), 12);
    array = ArrayClear(array);
    array = ArrayAppend(array, more, 3);
    EXPECT_EQ(array, before) << "the memory stays";
    EXPECT_THAT(Elements(array), ElementsAre(6, 7, 8));

    int* copy = ArrayCopy(array, NewArrayOfZeroed<int>(1));
    EXPECT_THAT(Elements(copy), ElementsAre(6, 7, 8));
    FreeArray(copy);
    FreeArray(array);
    FreeArray(nullptr);
    EXPECT_EQ(ArrayClear<int>(nullptr), nullptr);
}

TEST_F(Arrays, AreNeverLostWhenMemoryRunsOut) {
    const int element = 4;
    int16_t error = 0;
    int* array = NewArrayOf<int>(3);
    std::fill_n(array, 3, 7);

    host::SetMemoryCeiling(1000000);
    EXPECT_EQ(ArraySetCount(array, 10000000), array);
    EXPECT_TRUE(gMemoryFailed);
    EXPECT_THAT(gReports, ElementsAre(10)) << "reported once, before the flag is set";

    host::SetMemoryCeiling(0);
    EXPECT_EQ(ArrayAppend(array, &element, 1, &error), array);
    EXPECT_EQ(error, 1);
    EXPECT_EQ(ArraySetCount(array, 4), array);
    EXPECT_EQ(NewArrayOf<int>(1), nullptr);
    EXPECT_EQ(ArrayAppend<int>(nullptr, &element, 1, &error), nullptr);
    EXPECT_FALSE(MemoryAvailable(1));
    EXPECT_TRUE(MemoryAvailable(0));
    EXPECT_THAT(gReports, ElementsAre(10, 1, 1, 1, 1, 1)) << "refused until the flag is cleared";
    EXPECT_THAT(Elements(array), ElementsAre(7, 7, 7));

    gMemoryFailed = false;
    EXPECT_TRUE(MemoryAvailable(1000));
    array = ArrayAppend(array, &element, 1, &error);
    EXPECT_EQ(error, 0);
    EXPECT_THAT(Elements(array), ElementsAre(7, 7, 7, 4));
    FreeArray(array);
}

TEST_F(Arrays, SizesThatCannotBeAreRefused) {
    struct Large {
        char bytes[1 << 20];
    };
    host::SetMemoryCeiling(size_t{1} << 40);
    for (auto [count, spare] : {std::pair{-1, 0}, {0, -1}, {INT32_MAX, INT32_MAX}}) {
        gMemoryFailed = false;
        EXPECT_EQ(NewArrayOf<Large>(count, spare), nullptr) << count << " " << spare;
        EXPECT_TRUE(gMemoryFailed);
    }
}

}  // namespace
