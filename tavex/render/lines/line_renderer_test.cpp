#include "tavex/render/lines/line_renderer.h"

#include <map>
#include <numeric>
#include <random>

#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/render/context/testing/picture.h"
#include "tavex/render/lines/env_map_lines.h"

namespace {

// A black picture with a depth buffer at a middle depth.
struct LineFixture : testing::Test {
    LineFixture() : picture(100, 80), map(picture.Map()), depths(100 * 80, 1 << 26) {
        lines.target = &map;
        lines.clipRect = {10, 10, 90, 70};
        lines.color = 0xFFFFFF;
    }

    // In whole pixels.
    double Covered() const {
        return std::accumulate(picture.pixels.begin(), picture.pixels.end(), 0.0,
                               [](double sum, uint32_t pixel) { return sum + (pixel & 255) / 255.0; });
    }
    void Clear() { std::fill(picture.pixels.begin(), picture.pixels.end(), 0u); }

    TestPicture picture;
    TVLPixelMap map;
    std::vector<int32_t> depths;
    TVLEnvMapLineRenderer envMapLines;
    TVLLineRenderer lines;
};

}  // namespace

// Whatever its direction, a line is as thick as it should be and lies on what it outlines, also where a depth buffer is
// used.
TEST_F(LineFixture, CoverAsMuchAsTheyAreLong) {
    for (int32_t* buffer : {static_cast<int32_t*>(nullptr), depths.data()}) {
        lines.zBuffer = buffer;
        for (int angle = 0; angle < 360; angle += 7) {
            const float radians = float(angle * M_PI / 180), x = 50.3f, y = 40.6f, length = 25.5f;
            lines.thickness = float(1 + angle % 3);
            lines.DrawLine({x, y, 0.6f}, {x + length * std::cos(radians), y + length * std::sin(radians), 0.6f});
            EXPECT_NEAR(Covered(), length * lines.thickness, 0.7 * lines.thickness) << angle;
            Clear();
        }
        lines.thickness = 1;
        lines.DrawLine({20, 30.5f, 0.6f}, {60, 30.5f, 0.6f});
        EXPECT_EQ(picture.At(40, 30), 0xFFFFFFu) << "through the middle of the pixels";
        EXPECT_EQ(picture.At(40, 29) | picture.At(40, 31), 0u);
        Clear();
    }
}

TEST_F(LineFixture, StayInTheClipRectangle) {
    std::minstd_rand random(2);
    const auto place = [&] { return float(int(random() % 3000) - 1500) / 10; };
    for (int i = 0; i < 3000; ++i) {
        lines.SetSmooth(i % 2);
        if (i % 3)
            lines.DrawSmoothLine(place(), place(), place(), place());
        else
            lines.DrawDot2D(place(), place());
    }
    const float kWild[] = {5, 50, 1e9f, -1e30f, INFINITY, NAN};
    for (const float a : kWild) {
        for (const float b : kWild) {
            for (const float c : kWild) lines.DrawLine({a, b, 0.5f}, {c, a, b}), lines.DrawLine({40, a, b}, {b, 30, c});
        }
    }
    int outside = 0, inside = 0;
    for (int y = 0; y < 80; ++y) {
        for (int x = 0; x < 100; ++x) {
            (lines.clipRect.Contains({x, y}) ? inside : outside) += picture.At(x, y) != 0;
        }
    }
    EXPECT_EQ(outside, 0);
    EXPECT_EQ(inside, 80 * 60) << "up to the border";
}

TEST_F(LineFixture, AreHiddenByWhatIsNearer) {
    lines.zBuffer = depths.data();
    const struct {
        const char* what;
        float depth;
        bool smooth, seen, storesDepth;
    } cases[] = {
        {"behind", 0.4f, true, false, false},
        {"in front", 0.6f, true, true, false},
        {"in front, with hard edges", 0.6f, false, true, true},
    };
    for (const auto& c : cases) {
        lines.SetSmooth(c.smooth);
        lines.DrawLine({20, 30.5f, c.depth}, {60, 30.5f, c.depth});
        EXPECT_EQ(picture.At(40, 30) != 0, c.seen) << c.what;
        EXPECT_EQ(depths[30 * 100 + 40] != 1 << 26, c.storesDepth) << c.what;
        Clear();
    }
    lines.DrawDot({50, 50, 0.4f});
    EXPECT_EQ(Covered(), 0) << "a dot behind";
    lines.DrawDot2D(50, 50);
    EXPECT_EQ(Covered(), 13);
}

// Along the rows they are drawn many pixels at once, along the columns one by one.
TEST_F(LineFixture, LookTheSameAlongRowsAndColumns) {
    lines.zBuffer = depths.data();
    for (const uint32_t opacity : {256u, 100u}) {
        lines.SetOpacity(opacity);
        lines.thickness = opacity == 256 ? 1 : 2.4f;
        for (const float end : {8.7f, 12.5f, 29.9f, 31.0f, 50.2f, 65.0f}) {
            const Vector3 from = {5.3f, 30.2f, 0.7f}, to = {68.4f, end, 0.4f};
            std::ranges::fill(picture.pixels, 0x204060u);
            lines.DrawLine(from, to);
            TestPicture flat = picture;
            std::ranges::fill(picture.pixels, 0x204060u);
            lines.DrawLine({from.y, from.x, from.z}, {to.y, to.x, to.z});
            int covered = 0, different = 0;
            for (int y = 0; y < 80; ++y) {
                for (int x = 0; x < 80; ++x) {
                    covered += flat.At(x, y) != 0x204060u;
                    different += flat.At(x, y) != picture.At(y, x);
                }
            }
            EXPECT_GT(covered, 30) << end;
            EXPECT_EQ(different, 0) << end;
        }
    }
}

TEST_F(LineFixture, CanBeDashedAndTranslucent) {
    lines.dashMask = 4;
    lines.DrawSmoothLine(20, 30.5f, 52, 30.5f);
    EXPECT_NEAR(Covered(), 16, 0.1);
    EXPECT_NE(picture.At(23, 30), 0u);
    EXPECT_EQ(picture.At(24, 30), 0u);
    Clear();
    lines.dashMask = 0;
    lines.SetOpacity(128);
    lines.DrawSmoothLine(20, 30.5f, 60, 30.5f);
    EXPECT_NEAR(picture.At(40, 30) & 255, 127, 1);
}

// On a ground that is darker than their colour, too.
TEST_F(LineFixture, DarkenAsShadowsNoMoreWhereTheyCross) {
    constexpr uint32_t kGround = 0x404040, kDarkest = 0x343434;
    lines.zBuffer = depths.data();
    lines.darkening = 48;
    lines.SetOpacity(128);
    for (const char* frame : {"first", "second"}) {
        std::ranges::fill(picture.pixels, kGround);
        lines.ForgetShadows();
        lines.DrawLine({20, 30.5f, 0.6f}, {60, 30.5f, 0.6f});
        EXPECT_LT(picture.At(40, 30), kGround) << frame;
        EXPECT_GT(picture.At(40, 30), kDarkest) << frame;
        for (int i = 0; i < 400; ++i) lines.DrawLine({20, 20 + 0.05f * i, 0.6f}, {60, 40 - 0.05f * i, 0.6f});
        EXPECT_EQ(std::ranges::min(picture.pixels), kDarkest) << frame;
        EXPECT_EQ(picture.At(40, 30), kDarkest) << frame;
    }
}

TEST_F(LineFixture, HandTheirPixelsToWhoeverWantsThem) {
    std::map<std::pair<int, int>, int> seen;
    lines.pixelCallback = [](int x, int y, uint8_t coverage, void* data) {
        (*static_cast<decltype(seen)*>(data))[{x, y}] += coverage;
    };
    lines.pixelCallbackData = &seen;
    lines.DrawSmoothLine(20, 30, 24, 30);
    EXPECT_EQ(Covered(), 0);
    EXPECT_EQ(seen.size(), 8u) << "half above and half below";
    EXPECT_NEAR(seen.begin()->second, 128, 1);
}

TEST_F(LineFixture, ChangeTheirColourOrShowATexture) {
    lines.DrawShadedLine({20, 30.5f, 1}, {1, 0, 0}, {60, 30.5f, 1}, {0, 0, 1});
    const uint32_t middle = picture.At(40, 30);
    EXPECT_NEAR(middle >> 16 & 255, 127, 4);
    EXPECT_NEAR(middle & 255, 127, 4);

    TestPicture grey(256, 256), odd(48, 64);
    std::fill(grey.pixels.begin(), grey.pixels.end(), 0x808080u);
    const TVLPixelMap texture = grey.Map(), oddTexture = odd.Map();
    envMapLines.target = &map;
    envMapLines.clipRect = lines.clipRect;
    envMapLines.SetTexture(&texture);
    envMapLines.DrawShadedLine({20, 40.5f, 1}, {}, {60, 40.5f, 1}, {1, 1, 0});
    EXPECT_EQ(picture.At(40, 40), 0xF880C8u) << "the fixed colour under half the light";
    envMapLines.DrawShadedLine({20, 44.5f, 1}, {1e30f, -1e30f, 0}, {60, 44.5f, 1}, {1e30f, -1e30f, 0});
    EXPECT_NE(picture.At(40, 44), 0u) << "coordinates that nobody means";
    lines.SetTexture(&oddTexture);
    lines.DrawShadedLine({20, 50.5f, 1}, {0, 1, 0}, {60, 50.5f, 1}, {0, 1, 0});
    EXPECT_EQ(picture.At(40, 50), 0x00FF00u) << "a side that is no power of two is no texture";
}
