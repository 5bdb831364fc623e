#include "tavex/scene/geometry/bump_slopes.h"

#include <gtest/gtest.h>

#include "tavex/base/vlcore/PublicAPI/image.h"

namespace {

constexpr uint32_t kLevel = 0x7F7F00;

struct Picture : TVLImage {
    Picture(const std::vector<int>& greys, int width)
        : TVLImage(width, int(greys.size()) / width, 32, true, VLImageMemory::Plain) {
        for (int i = 0; i < int(greys.size()); ++i)
            *PixelMap().At<uint32_t>(i % width, i / width) = 0xFF000000 | uint32_t(greys[i]) * 0x10101;
    }
    uint32_t At(int x, int y) const { return *PixelMap().At<uint32_t>(x, y); }
};

}  // namespace

TEST(BumpSlopes, HeightsBecomeSlopes) {
    const Picture grey({90, 90, 90, 90, 90, 90}, 3);
    EXPECT_FALSE(HoldsSlopes(grey.PixelMap()));
    EXPECT_TRUE(HeightsToSlopes(grey.PixelMap()));
    EXPECT_TRUE(HoldsSlopes(grey.PixelMap()));
    for (int i = 0; i < 6; ++i) EXPECT_EQ(grey.At(i % 3, i / 3), kLevel);

    // Higher to the right and upwards: red and green above the middle.
    const Picture hill({100, 140, 180, 0, 40, 80, 0, 40, 80}, 3);
    HeightsToSlopes(hill.PixelMap());
    EXPECT_EQ(hill.At(0, 0), uint32_t(127 + 20) << 16 | uint32_t(127 + 50) << 8);
    EXPECT_EQ(hill.At(2, 0), hill.At(1, 0)) << "the last column repeats the one before";
    EXPECT_EQ(hill.At(1, 2), hill.At(1, 1)) << "and so does the last row";

    const Picture black({0, 0, 0, 0}, 2);
    EXPECT_FALSE(HoldsSlopes(black.PixelMap())) << "level ground, no steep slopes";
    EXPECT_FALSE(HeightsToSlopes(black.PixelMap(), [](float done) { return done < 0.5f; })) << "stopped";
}
