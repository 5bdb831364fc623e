#include "tavex/base/all_processors.h"

#include <gtest/gtest.h>

#include <numeric>
#include <stdexcept>
#include <thread>

TEST(AllProcessors, DoEachPieceOnceHoweverTheyAreCalled) {
    const auto sumOf = [](int count) {
        std::vector<int> done(count);
        ForEachAtOnce(count, [&](int i) { ++done[i]; });
        return std::accumulate(done.begin(), done.end(), 0) == count && std::ranges::count(done, 1) == count;
    };
    for (int round = 0; round < 2000; ++round) ASSERT_TRUE(sumOf(round % 50)) << "round " << round;

    std::atomic<int> complete = 0;
    ForEachAtOnce(16, [&](int) { complete += sumOf(100); });
    EXPECT_EQ(complete, 16) << "work within work";
    {
        std::vector<std::jthread> callers;
        for (int i = 0; i < 4; ++i) callers.emplace_back([&] { complete += sumOf(10000); });
    }
    EXPECT_EQ(complete, 20) << "several callers";
}

TEST(AllProcessors, AFailureComesOutAndTheNextWorkIsDone) {
    const auto fail = [](int i) {
        if (i == 30) throw std::runtime_error("thirty");
    };
    EXPECT_THROW(ForEachAtOnce(100, fail), std::runtime_error);
    std::atomic<int> sum = 0;
    ForEachAtOnce(100, [&](int i) { sum += i; });
    EXPECT_EQ(sum, 4950);
}
