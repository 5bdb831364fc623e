#include "tavex/base/vlcore/PublicAPI/image_scaling.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace {

struct Picture {
    Picture(int width, int height) : pixels(size_t(width) * height) {
        map = TVLPixelMap({.base = pixels.data(), .rowBytes = width * 4, .width = width, .height = height});
    }
    uint32_t& At(int x, int y) { return pixels[size_t(y) * map.width + x]; }

    std::vector<uint32_t> pixels;
    TVLPixelMap map;
};

}  // namespace

// Black and white stripes of one pixel, in either direction: smaller they are grey, without a pattern of their own;
// larger they run into each other.
TEST(ImageScaling, IsSmoothInBothDirections) {
    for (const bool areRows : {false, true}) {
        Picture stripes(300, 300), small(111, 70), large(900, 900);
        for (int y = 0; y < 300; ++y)
            for (int x = 0; x < 300; ++x) stripes.At(x, y) = (areRows ? y : x) % 2 ? 0xFFFFFFFF : 0xFF000000;
        ASSERT_TRUE(VLScaleImage(stripes.map, small.map));
        for (int y = 2; y < 68; ++y)
            for (int x = 2; x < 109; ++x) ASSERT_NEAR(small.At(x, y) & 255, 128, 24) << x << " " << y;

        ASSERT_TRUE(VLScaleImage(stripes.map, large.map));
        for (int i = 3; i < 890; ++i) {
            const uint32_t here = areRows ? large.At(450, i) : large.At(i, 450),
                           next = areRows ? large.At(450, i + 1) : large.At(i + 1, 450);
            ASSERT_LE(std::abs(int(here & 255) - int(next & 255)), 90) << i;
        }
    }
}

TEST(ImageScaling, KeepsColoursUpToTheEdge) {
    Picture one(3, 2), other(50, 1);
    std::ranges::fill(one.pixels, 0xFF3C78B4);
    ASSERT_TRUE(VLScaleImage(one.map, other.map));
    EXPECT_EQ(std::ranges::count(other.pixels, 0xFF3C78B4), 50);
}
