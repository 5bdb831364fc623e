#include "tavex/base/vlcore/PublicAPI/geometry.h"

#include <gtest/gtest.h>

TEST(CoreRectangles, AreClippedInPairs) {
    const TVLRect sourceBounds = {0, 0, 100, 100}, destBounds = {0, 0, 200, 200};
    struct {
        const char* what;
        TVLRect source, dest, clippedSource, clippedDest;
        bool left;
    } cases[] = {
        {"inside", {0, 0, 10, 10}, {5, 5, 15, 15}, {0, 0, 10, 10}, {5, 5, 15, 15}, true},
        {"source half outside, twice as large",
         {-10, 0, 10, 20},
         {0, 0, 40, 40},
         {0, 0, 10, 20},
         {20, 0, 40, 40},
         true},
        {"destination cut", {0, 0, 10, 10}, {190, 195, 210, 215}, {0, 0, 5, 3}, {190, 195, 200, 200}, true},
        {"nothing left", {100, 0, 110, 10}, {0, 0, 10, 10}, {}, {}, false},
        {"empty", {0, 0, 0, 10}, {0, 0, 10, 10}, {}, {}, false},
    };
    for (auto& c : cases) {
        EXPECT_EQ(VLClipRectPair(sourceBounds, destBounds, c.source, c.dest), c.left) << c.what;
        if (!c.left) continue;
        EXPECT_EQ(c.source, c.clippedSource) << c.what;
        EXPECT_EQ(c.dest, c.clippedDest) << c.what;
    }
}

TEST(CoreRectangles, AreCutOutOfEachOther) {
    const TVLRect whole = {0, 0, 10, 10};
    TVLRect parts[4];
    EXPECT_EQ(VLRectSubtract(whole, whole, parts), 0);
    EXPECT_EQ(VLRectSubtract(whole, {20, 20, 30, 30}, parts), 1);
    EXPECT_EQ(parts[0], whole);
    ASSERT_EQ(VLRectSubtract(whole, {2, 3, 5, 6}, parts), 4);
    int area = 0;
    for (const TVLRect& part : parts) area += part.Width() * part.Height();
    EXPECT_EQ(area, 100 - 9);
}
