#include "tavex/base/vlcore/PublicAPI/blitter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "tavex/base/vlcore/PublicAPI/image.h"

using testing::Each;
using testing::ElementsAre;

namespace {

// Pixels with a map over them.
template <typename Pixel>
struct PictureOf {
    PictureOf(int width, int height, Pixel colour = 0, bool topDown = true) : pixels(width * height, colour) {
        map.Set({.base = pixels.data(),
                 .rowBytes = int32_t(width * sizeof(Pixel)),
                 .width = width,
                 .height = height,
                 .depth = sizeof(Pixel) * 8,
                 .topDown = topDown});
    }
    std::vector<Pixel> pixels;
    TVLPixelMap map;
};

using Picture = PictureOf<uint32_t>;

uint32_t PlainMix(uint32_t from, uint32_t to, int weight) {
    uint32_t result = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        const int d = from >> shift & 255, s = to >> shift & 255;
        result |= uint32_t(d + int(std::floor((s - d) * weight / 256.0))) << shift;
    }
    return result;
}

TEST(Blitter, BlendsEveryChannelExactly) {
    std::mt19937 random(1);
    Picture source(97, 31), dest(97, 31, 0, false);
    for (const float transparency : {0.0f, 0.25f, 0.5f, 0.999f}) {
        for (const bool useAlpha : {false, true}) {
            for (uint32_t& pixel : source.pixels) pixel = random();
            for (uint32_t& pixel : dest.pixels) pixel = random();
            const Picture before = dest;
            TVLBlitter blitter;
            blitter.transparency = transparency;
            ASSERT_TRUE(blitter.Blit(dest.map, nullptr, source.map, nullptr, false, useAlpha));
            const int strength = 256 - int(transparency * 256);
            for (int y = 0; y < 31; ++y) {
                for (int x = 0; x < 97; ++x) {
                    const uint32_t from = before.pixels[(30 - y) * 97 + x], to = source.pixels[y * 97 + x];
                    const int weight = useAlpha ? int(to >> 24) * strength / 256 : strength;
                    ASSERT_EQ(*dest.map.At<uint32_t>(x, y), PlainMix(from, to, weight));
                }
            }
        }
    }
    Picture white(1, 1, 0xFFFFFFFF), clear(1, 1);
    TVLBlitter().Blit(clear.map, nullptr, white.map, nullptr, false, true);
    EXPECT_EQ(clear.pixels[0], 0xFEFEFEFE);
}

TEST(Blitter, StaysInsideMapsAndClip) {
    Picture source(10, 10, 0xFF112233), dest(10, 10);
    const TVLRect from = {-5, -5, 5, 5}, to = {3, 3, 13, 13};
    TVLBlitter blitter;
    blitter.clipBox = {0, 0, 9, 9};
    EXPECT_TRUE(blitter.Blit(dest.map, &to, source.map, &from, false, false));
    EXPECT_EQ(std::count(dest.pixels.begin(), dest.pixels.end(), 0xFF112233), 1);
    EXPECT_EQ(*dest.map.At<uint32_t>(8, 8), 0xFF112233);

    blitter.clipBox = {20, 20, 30, 30};
    EXPECT_TRUE(blitter.Blit(dest.map, &to, source.map, &from, false, false)) << "nothing to draw is no failure";
    blitter = {};
    blitter.transparency = 1;
    EXPECT_FALSE(blitter.Blit(dest.map, nullptr, source.map, nullptr, false, false));
    EXPECT_FALSE(blitter.FillRect(dest.map, nullptr, 1));

    // Any rectangles, also far outside and tiny: nothing beyond the maps is read or written.
    std::mt19937 random(1);
    const auto number = [&](int low, int high) { return low + int(random() % (high - low)); };
    for (int i = 0; i < 20000; ++i) {
        TVLRect a = {number(-30, 30), number(-30, 30), 0, 0}, b = {number(-30, 30), number(-30, 30), 0, 0};
        a.right = a.left + number(0, 60), a.bottom = a.top + number(0, 60);
        b.right = b.left + number(0, 60), b.bottom = b.top + number(0, 60);
        TVLBlitter().Blit(dest.map, &a, source.map, &b, i % 2, i % 3);
    }
    for (uint32_t pixel : dest.pixels) ASSERT_TRUE(pixel == 0 || pixel == 0xFF112233 || pixel >> 24 >= 0xFD);
}

TEST(Blitter, ScalesByNearestPixelAndSmoothly) {
    Picture source(2, 1), wide(4, 1), narrow(1, 1);
    source.pixels = {0x00000000, 0x00404040};
    const TVLBlitter blitter;
    blitter.Blit(wide.map, nullptr, source.map, nullptr, false, false);
    EXPECT_THAT(wide.pixels, ElementsAre(0, 0, 0x404040, 0x404040));
    blitter.Blit(wide.map, nullptr, source.map, nullptr, true, false);
    EXPECT_THAT(wide.pixels, ElementsAre(0, 0x202020, 0x404040, 0x404040));
    blitter.Blit(narrow.map, nullptr, source.map, nullptr, true, false);
    EXPECT_EQ(narrow.pixels[0], 0x202020u);

    Picture three(3, 1), two(2, 1);
    three.pixels = {1, 2, 3};
    blitter.Blit(two.map, nullptr, three.map, nullptr, false, false);
    EXPECT_THAT(two.pixels, ElementsAre(1, 2));

    Picture huge(100000, 1, 0xFF808080);
    blitter.Blit(narrow.map, nullptr, huge.map, nullptr, true, false);
    EXPECT_EQ(narrow.pixels[0], 0xFF808080) << "the mean of very many";
}

TEST(Blitter, FillsAndInvertsChannels) {
    struct {
        const char* what;
        void (*draw)(const TVLPixelMap&);
        uint32_t result;
    } cases[] = {
        {"fill", [](auto& map) { TVLBlitter().FillRect(map, nullptr, 0x01020304); }, 0x01020304},
        {"alpha", [](auto& map) { TVLBlitter().FillAlpha(map, nullptr, 0xFF000000); }, 0xFF204060},
        {"invert colour", [](auto& map) { TVLBlitter().InvertRect(map, nullptr, true, false); }, 0x80DFBF9F},
        {"invert alpha", [](auto& map) { TVLBlitter().InvertRect(map, nullptr, false, true); }, 0x7F204060},
        {"half",
         [](auto& map) {
             TVLBlitter blitter;
             blitter.transparency = 0.5;
             blitter.FillRect(map, nullptr, 0);
         },
         0x40102030},
        {"callback",
         [](auto& map) {
             TVLBlitter blitter;
             blitter.pixelCallback = VLMultiplyPixels;
             blitter.FillRect(map, nullptr, 0xFFFFFFFF);
         },
         0xFF1F3F5F},
    };
    for (auto& c : cases) {
        Picture picture(33, 3, 0x80204060);
        c.draw(picture.map);
        EXPECT_THAT(picture.pixels, Each(c.result)) << c.what;
    }
    EXPECT_EQ(VLScreenPixels(0x80000000, 0x00123456), 0x80133557u);
    EXPECT_EQ(VLLuminancePixel(0x80FFFFFF, 0), 0x80FDFDFDu);
}

TEST(Blitter, PaintsThroughMasks) {
    Picture dest(2, 2, 0xFF000000);
    PictureOf<uint8_t> mask(1, 2), alphas(2, 2);
    mask.pixels = {0, 255};
    EXPECT_TRUE(TVLBlitter().PaintThroughMask(dest.map, nullptr, mask.map, nullptr, 0xFFFFFFFF));
    EXPECT_THAT(dest.pixels, ElementsAre(0xFF000000, 0xFF000000, 0xFFFEFEFE, 0xFFFEFEFE));
    EXPECT_FALSE(TVLBlitter().PaintThroughMask(alphas.map, nullptr, mask.map, nullptr, 0));

    dest.pixels = {0x10000000, 0x20000000, 0x30000000, 0x40000000};
    EXPECT_TRUE(TVLBlitter().ExtractAlpha(alphas.map, nullptr, dest.map, nullptr));
    EXPECT_THAT(alphas.pixels, ElementsAre(0x10, 0x20, 0x30, 0x40));
    EXPECT_TRUE(TVLBlitter().PaintThroughMask8(alphas.map, nullptr, mask.map, nullptr, 0));
    EXPECT_THAT(alphas.pixels, ElementsAre(0x10, 0x20, 0, 0));
}

TEST(Blitter, CopiesOtherDepthsAsTheyAre) {
    PictureOf<uint16_t> source(3, 1, 0x1234), dest(3, 1);
    TVLBlitter blitter;
    blitter.transparency = 0.5;
    EXPECT_TRUE(blitter.Blit(dest.map, nullptr, source.map, nullptr, true, true));
    EXPECT_THAT(dest.pixels, Each(0x1234));
    EXPECT_FALSE(blitter.Blit(dest.map, nullptr, Picture(3, 1).map, nullptr, true, true));
}

TEST(ImageFilters, BlurSpreadsEvenlyAndKeepsTheSum) {
    for (const float radius : {1.0f, 2.0f, 7.0f, 20.0f}) {
        Picture picture(101, 101, 0xFF000000);
        for (int y = 48; y <= 52; ++y) std::fill_n(picture.map.At<uint32_t>(48, y), 5, 0xFFFFFFFF);
        ASSERT_TRUE(VLBlurImage(picture.map, nullptr, radius));
        int sum = 0;
        for (uint32_t pixel : picture.pixels) sum += pixel & 255;
        EXPECT_NEAR(sum, 25 * 255, radius < 10 ? 25 * 255 * 0.25 : 25 * 255) << radius;
        for (int i = 0; i <= 50; ++i) {
            ASSERT_EQ(*picture.map.At<uint32_t>(50 - i, 50), *picture.map.At<uint32_t>(50 + i, 50));
            ASSERT_NEAR(*picture.map.At<uint32_t>(50, 50 - i) & 255, *picture.map.At<uint32_t>(50 - i, 50) & 255, 1);
        }
        EXPECT_LT(*picture.map.At<uint32_t>(48, 48) & 255, 200u) << radius;
    }
    Picture plain(40, 30, 0x12345678);
    const TVLRect part = {5, 5, 20, 20};
    EXPECT_TRUE(VLBlurImage(plain.map, &part, 50));
    EXPECT_THAT(plain.pixels, Each(0x12345678)) << "one colour stays";
    EXPECT_TRUE(VLBlurImage(plain.map, nullptr, 0));
}

TEST(ImageFilters, HalvingTakesTheMean) {
    Picture source(3, 2), dest(1, 1);
    source.pixels = {0x00000000, 0x10101010, 0, 0x20202020, 0x30303031, 0};
    EXPECT_TRUE(VLHalveImage(source.map, dest.map));
    EXPECT_EQ(dest.pixels[0], 0x18181818u);
    PictureOf<uint16_t> white(2, 2, 0x7FFF), small(1, 1);
    EXPECT_TRUE(VLHalveImage(white.map, small.map));
    EXPECT_EQ(small.pixels[0], 0x7FFF);
    EXPECT_FALSE(VLHalveImage(dest.map, dest.map));
}

}  // namespace
