#include <gtest/gtest.h>

#include "platform/testing/picture.h"
#include "tavex/base/vlcore/PublicAPI/draw_context.h"

namespace {

int InkIn(const host::testing::TestCanvas& canvas, int top, int bottom) {
    int count = 0;
    for (int y = top; y < bottom; ++y) {
        for (int x = 0; x < canvas.width; ++x) count += canvas.At(x, y) != 0xFFFFFF;
    }
    return count;
}

TEST(DrawContext, WrapsTextAndLeavesTheContextAsItWas) {
    host::testing::TestCanvas canvas(120, 60);
    const host::HGDIOBJ font = host::GetCurrentObject(canvas.dc, host::ObjectKind::Font);
    const host::HGDIOBJ brush = host::GetCurrentObject(canvas.dc, host::ObjectKind::Brush);
    {
        TVLDrawContext context(canvas.dc);
        ASSERT_TRUE(context.SetColor(0, 0, 128));
        ASSERT_TRUE(context.SetFont({.points = 9}));
        context.SetTextMode(TVLDrawContext::kOneLine);
        const int height = context.DrawTextInRect({4, 0, 116, 20}, "A line that is far too long for its rectangle");
        EXPECT_GT(height, 8);
        EXPECT_EQ(InkIn(canvas, 20, 60), 0);
        context.SetTextMode(TVLDrawContext::kWrap);
        context.DrawTextInRect({4, 20, 116, 60}, "A line that is far too long for its rectangle");
        EXPECT_GT(InkIn(canvas, 20 + height, 60), 20);
        EXPECT_GT(context.TextWidth("wide"), context.TextWidth("i"));
        EXPECT_EQ(context.TextWidth(""), 0);
        context.DrawTextInRect({0, 0, 1, 5}, "narrow");
    }
    canvas.Save("wrapped_text", 3);
    EXPECT_EQ(host::GetCurrentObject(canvas.dc, host::ObjectKind::Font), font);
    EXPECT_EQ(host::GetCurrentObject(canvas.dc, host::ObjectKind::Brush), brush);
}

TEST(DrawContext, CombinesClipRegions) {
    host::testing::TestCanvas canvas(10, 10);
    const host::HRGN left = host::CreateRectRgn(0, 0, 5, 10);
    host::SelectClipRgn(canvas.dc, left);
    struct {
        TVLDrawContext::Combination combination;
        int pixels;
    } cases[] = {{TVLDrawContext::kReplace, 30},
                 {TVLDrawContext::kRectWithoutClip, 10},
                 {TVLDrawContext::kClipWithoutRect, 30},
                 {TVLDrawContext::kNoClip, 100}};
    for (auto& c : cases) {
        {
            TVLDrawContext white(canvas.dc);
            white.SetClip({}, TVLDrawContext::kNoClip);
            white.SetColor(255, 255, 255);
            white.FillRect({0, 0, 10, 10});
        }
        TVLDrawContext context(canvas.dc);
        EXPECT_TRUE(context.SetClip({3, 0, 6, 10}, c.combination));
        context.FillRect({0, 0, 10, 10});
        EXPECT_EQ(canvas.Count(0), c.pixels) << c.combination;
    }
    host::DeleteObject(left);
}

}  // namespace
