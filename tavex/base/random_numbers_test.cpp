#include "tavex/base/random_numbers.h"

#include <gtest/gtest.h>

TEST(RandomNumbers, TheSequenceIsKnown) {
    SeedRandom(1);
    EXPECT_EQ(NextRandom(), 41);
    EXPECT_EQ(NextRandom(), 18467);
    EXPECT_EQ(NextRandom(), 6334);

    SeedRandom(1);
    EXPECT_DOUBLE_EQ(RandomRange(0, 32767), 41);
    EXPECT_DOUBLE_EQ(RandomRange(5, 5), 5);
}

TEST(RandomNumbers, ASeedChoosesThePlaceInTheTable) {
    const auto entryAfter = [](uint32_t seed, int steps = 1) {
        SeedRandom(seed);
        while (--steps > 0) RandomFromTable(0, 1);
        return RandomFromTable(0, 1);
    };
    EXPECT_EQ(entryAfter(0, 1), entryAfter(816, 1));
    EXPECT_EQ(entryAfter(0, 5), entryAfter(4, 1));
    EXPECT_EQ(entryAfter(815, 3), entryAfter(0, 1)) << "behind the last entry comes the first";
    EXPECT_NE(entryAfter(0), entryAfter(1));
    EXPECT_DOUBLE_EQ(entryAfter(0), 18467 / 32767.0) << "whatever was drawn before it was filled";
}
