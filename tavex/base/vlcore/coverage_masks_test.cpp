#include <gtest/gtest.h>

#include <numeric>

#include "platform/testing/picture.h"
#include "tavex/base/math_types.h"
#include "tavex/base/vlcore/PublicAPI/blitter.h"
#include "tavex/base/vlcore/PublicAPI/coverage_mask.h"
#include "tavex/base/vlcore/PublicAPI/draw_context.h"

namespace {

// In white on the surface, four times as large as in the result.
void DrawRect(TVLCoverageMask& mask, host::HDC dc, int left, int top, int right, int bottom) {
    const host::RECT rect = {left, top, right, bottom};
    host::FillRect(dc, &rect, static_cast<host::HBRUSH>(host::GetStockObject(host::WHITE_BRUSH)));
    mask.ReleaseDC();
}

TEST(CoverageMask, BlocksBecomeLevels) {
    struct {
        int right, bottom, level;
    } cases[] = {{4, 4, 255}, {1, 1, 15}, {4, 3, 191}, {0, 0, 0}};
    for (auto& c : cases) {
        TVLCoverageMask mask;
        EXPECT_EQ(mask.Reduce(), kVLMaskNoSurface);
        const host::HDC dc = mask.Allocate(3, 5);
        ASSERT_TRUE(dc);
        EXPECT_EQ(mask.Width(), 4);
        EXPECT_EQ(mask.Height(), 6);
        DrawRect(mask, dc, 0, 0, c.right, c.bottom);
        ASSERT_EQ(mask.Reduce(), kVLMaskDone);
        const TVLPixelMap& coverage = mask.CoverageImage()->PixelMap();
        EXPECT_EQ(*coverage.At<uint8_t>(0, 0), c.level);
        EXPECT_EQ(*coverage.At<uint8_t>(1, 0), 0);

        mask.fillColor = 0xFF804020;
        ASSERT_EQ(mask.ComposeColor(), kVLMaskDone);
        EXPECT_NEAR(*mask.ColorImage()->PixelMap().At<uint32_t>(0, 0) >> 24, c.level, 1);
    }
}

TEST(CoverageMask, TextIsPlacedAtAnyAngle) {
    TVLCoverageMask mask;
    {
        TVLDrawContext context(mask.Allocate(120, 24));
        context.SetColor(255, 255, 255);
        context.SetFont({.face = "Arial", .points = 48, .weight = 0.5f});
        context.DrawTextInRect({0, 0, 480, 96}, "Left Forearm");
    }
    mask.ReleaseDC();
    ASSERT_EQ(mask.Reduce(), kVLMaskDone);

    const TVLImage picture(300, 300, 32, true, VLImageMemory::Plain);
    TVLBlitter().FillRect(picture.PixelMap(), nullptr, 0xFFF0F0F0);
    const auto drawn = [&] {
        int sum = 0;
        for (int y = 0; y < 300; ++y) {
            for (int x = 0; x < 300; ++x) sum += 0xF0 - (*picture.PixelMap().At<uint32_t>(x, y) & 255);
        }
        return sum;
    };
    mask.fillColor = 0xFF202020;
    mask.Place(nullptr, picture.PixelMap(), 150, 40, 0, VLAnchor::Centre);
    const int once = drawn();
    EXPECT_GT(once, 20000);
    mask.Place(nullptr, picture.PixelMap(), 150, 150, 0.5f, VLAnchor::Centre);
    mask.Place(nullptr, picture.PixelMap(), 60, 150, -kPi / 2, VLAnchor::Centre);
    EXPECT_NEAR(drawn(), 3 * once, once * 0.1) << "as much colour whatever the angle";
    host::testing::SavePicture("placed_text", picture.PixelMap().At<uint32_t>(0, 0), 300, 300, 300);

    mask.Place(nullptr, picture.PixelMap(), -500, 9000, 1, VLAnchor::TopLeft);
    EXPECT_NEAR(drawn(), 3 * once, once * 0.1) << "outside";
}

TEST(ShadowMask, IsSoftAndHasAMargin) {
    const TVLImage picture(10, 10, 32, false, VLImageMemory::Plain);
    TVLBlitter().FillRect(picture.PixelMap(), nullptr, 0xFF000000);
    const auto shadow = VLMakeShadowMask(picture.PixelMap(), nullptr, 4);
    ASSERT_TRUE(shadow);
    EXPECT_EQ(shadow->Width(), 26);
    const auto at = [&](int x, int y) { return *shadow->PixelMap().At<uint8_t>(x, y); };
    EXPECT_GT(at(13, 13), 150);
    EXPECT_GT(at(13, 13), at(8, 13));
    EXPECT_GT(at(8, 13), at(6, 13));
    EXPECT_NEAR(at(0, 0), 0, 3);
    EXPECT_EQ(VLMakeShadowMask(picture.PixelMap(), nullptr, 0), nullptr);
}

}  // namespace
