#include "tavex/base/offscreen_image.h"

#include <gtest/gtest.h>

#include "macshim/quickdraw/testing/world.h"
#include "tavex/base/arrays.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/render/context/render_context.h"
#include "tavex/scene/globals.h"

namespace {

class WorldBuffer : public QuickDrawTest {
  protected:
    uint32_t At(const CGWorldBuffer& buffer, int x, int y) {
        uint16_t red, green, blue;
        EXPECT_TRUE(buffer.GetPixel(x, y, red, green, blue));
        return red << 16 | green << 8 | blue;
    }
};

void Paint(const Rect& rect, uint16_t red, uint16_t green, uint16_t blue) {
    const RGBColor colour = {uint16_t(red * 257), uint16_t(green * 257), uint16_t(blue * 257)};
    RGBForeColor(&colour);
    PaintRect(&rect);
}

TEST_F(WorldBuffer, PixelsAndToolboxMeetInTheSamePlace) {
    CGWorldBuffer buffer;
    ASSERT_TRUE(buffer.Create(3, 2, 1));
    buffer.BeginDrawing();
    Paint({0, 0, 1, 1}, 255, 0, 0);
    Paint({1, 2, 2, 3}, 0, 128, 255);
    buffer.EndDrawing();

    const TVLPixelMap* pixels = buffer.LockPixelMap();
    ASSERT_TRUE(pixels);
    EXPECT_EQ(*pixels->At<uint32_t>(0, 0) & 0xFFFFFF, 0xFF0000u) << "top left";
    EXPECT_EQ(*pixels->At<uint32_t>(2, 1) & 0xFFFFFF, 0x0080FFu) << "bottom right";
    *pixels->At<uint32_t>(1, 1) = 0x123456;
    EXPECT_EQ(At(buffer, 1, 1), 0x123456u);

    CGWorldBuffer other;
    ASSERT_TRUE(other.Create(6, 4, 1));
    other.BeginDrawing();
    buffer.CopyToPort({0, 0, 2, 3}, {0, 0, 4, 6});
    EXPECT_EQ(At(other, 5, 3), 0x0080FFu) << "scaled";
    buffer.CopyFromPort({3, 5, 4, 6}, {0, 0, 1, 1});
    other.EndDrawing();
    EXPECT_EQ(At(buffer, 0, 0), 0x0080FFu);

    const TVLImage* copy = buffer.Make32BitCopy({0, 0, 2, 3}, {0, 0, 2, 3});
    ASSERT_TRUE(copy);
    *pixels->At<uint32_t>(1, 1) = 0;
    EXPECT_EQ(*copy->PixelMap().At<uint32_t>(1, 1), 0x123456u) << "as it was";

    uint16_t red, green, blue;
    EXPECT_FALSE(buffer.GetPixel(3, 0, red, green, blue));
    EXPECT_EQ(red, 0xFFFF);
    EXPECT_TRUE(
        BlitPixMaps(GetGWorldPixMap(other.World()), GetGWorldPixMap(buffer.World()), {3, 5, 4, 6}, {0, 0, 2, 3}));
    EXPECT_EQ(At(buffer, 1, 1), 0x0080FFu);
}

TEST_F(WorldBuffer, DrawingNestsAndReturnsToThePortBefore) {
    TestWorld window(10, 10);
    CGWorldBuffer view, texture;
    ASSERT_TRUE(view.Create(20, 10, CGWorldBuffer::kWithRenderContext));
    ASSERT_TRUE(texture.Create(4, 4, CGWorldBuffer::kWithRenderContext));
    const auto port = [] {
        GrafPtr current = nullptr;
        GetPort(&current);
        return current;
    };

    view.BeginDrawing();
    view.BeginDrawing();
    EXPECT_EQ(gCurrentRenderContext, view.RenderContext());
    EXPECT_EQ(view.RenderContext()->Target()->width, 20);
    texture.BeginDrawing();
    EXPECT_EQ(gCurrentRenderContext, texture.RenderContext());
    texture.EndDrawing();
    view.EndDrawing();
    EXPECT_EQ(port(), view.World());
    EXPECT_EQ(gCurrentRenderContext, view.RenderContext()) << "the outer pair still holds";
    EXPECT_TRUE(view.Resize(30, 15));
    EXPECT_EQ(port(), view.World());
    EXPECT_EQ(view.RenderContext()->Target()->width, 30);
    view.EndDrawing();
    view.EndDrawing();
    EXPECT_EQ(port(), window.port);
    EXPECT_EQ(gCurrentRenderContext, nullptr);

    const Restoring finished(gCustomRendered, true);
    view.BeginDrawing();
    EXPECT_EQ(port(), view.World());
    EXPECT_EQ(gCurrentRenderContext, nullptr) << "a finished image is drawn without the preview's renderer";
    view.Dispose();
    EXPECT_EQ(port(), window.port);
}

TEST_F(WorldBuffer, CopiesPhotographsSmoothlyAndAsTheyAreNow) {
    CGWorldBuffer photo, view;
    ASSERT_TRUE(photo.Create(2, 1, CGWorldBuffer::kScreenDepth));
    ASSERT_TRUE(view.Create(40, 10, CGWorldBuffer::kScreenDepth));
    const auto greyBetween = [&](uint16_t left, uint16_t right) {
        photo.BeginDrawing();
        Paint({0, 0, 1, 1}, left, left, left);
        Paint({0, 1, 1, 2}, right, right, right);
        photo.EndDrawing();
        view.BeginDrawing();
        Paint({0, 0, 0, 0}, 0, 0, 0);
        photo.CopyScaledToPort({0, 0, 10, 40});
        view.EndDrawing();
        EXPECT_EQ(At(view, 2, 5) & 255, left);
        EXPECT_EQ(At(view, 38, 5) & 255, right);
        return int(At(view, 20, 5) & 255);
    };
    EXPECT_NEAR(greyBetween(0, 200), 100, 10);
    EXPECT_NEAR(greyBetween(100, 200), 150, 10) << "drawn anew";
}

TEST_F(WorldBuffer, ShowsTheColourBehindWhereItIsClear) {
    CGWorldBuffer title, view;
    ASSERT_TRUE(title.Create(2, 1, CGWorldBuffer::kScreenDepth));
    ASSERT_TRUE(view.Create(2, 1, CGWorldBuffer::kScreenDepth));
    *title.LockPixelMap()->At<uint32_t>(0, 0) = 0xFF000000;
    *title.LockPixelMap()->At<uint32_t>(1, 0) = 0x00102030;
    for (const uint16_t red : {0x8000, 0xFF00}) {
        view.BeginDrawing();
        title.CopyScaledToPort({0, 0, 1, 2}, RGBColor{red, 0, 0x4000});
        view.EndDrawing();
        EXPECT_EQ(At(view, 0, 0) & 0xFFFFFF, uint32_t(red >> 8 << 16 | 0x40));
        EXPECT_EQ(At(view, 1, 0) & 0xFFFFFF, 0x102030u);
    }
}

TEST_F(WorldBuffer, WithoutMemoryTheOldPictureStays) {
    CGWorldBuffer buffer;
    EXPECT_FALSE(buffer.Resize(5, 5));
    ASSERT_TRUE(buffer.Create(5, 5, 0));
    EXPECT_FALSE(buffer.Resize(100000, 5));
    EXPECT_TRUE(gBufferResizeFailed);
    EXPECT_EQ(buffer.Width(), 5);
    EXPECT_TRUE(buffer.LockPixelMap());
    EXPECT_FALSE(buffer.Create(0, 5, 0));
    EXPECT_TRUE(std::exchange(gMemoryFailed, false));
    EXPECT_EQ(buffer.LockPixelMap(), nullptr);
}

TEST(LineMask, HoldsLinesWithinItsEdges) {
    CLineMask mask(8, 4);
    mask.MoveTo(8, 3);
    mask.LineTo(1, -5);
    EXPECT_EQ(mask.At(7, 3), 255);
    EXPECT_EQ(mask.At(0, 0), 255);
    EXPECT_EQ(mask.At(0, 3), 0);
}

}  // namespace
