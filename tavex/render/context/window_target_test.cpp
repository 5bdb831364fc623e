#include "tavex/render/context/window_target.h"

#include "platform/standins/direct_draw.h"
#include "platform/standins/draw_dib.h"
#include "platform/standins/other_screens.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/base/vlcore/platform_state.h"
#include "tavex/render/context/render_context.h"

TEST(WindowTarget, ShowsItsImageOnADeviceContext) {
    TVLRenderContext context;
    ASSERT_TRUE(context.CreateWindowTarget(1, 30, 32, nullptr, true)) << "without a graphics card";
    EXPECT_FALSE(context.HasDirectDraw());
    EXPECT_EQ(context.Target()->width, 2);

    ASSERT_TRUE(context.CreateWindowTarget(40, 30, 32, nullptr, false));
    context.SetBackgroundColor({1, 0, 0});
    context.ClearRect(nullptr);
    context.SetClipRect(10, 5, 20, 25);
    context.SetTargetOrigin(3, 1);
    TVLImage screen(60, 50, 32, true, VLImageMemory::DibSection);
    EXPECT_TRUE(context.PresentToDC(screen.GetDC()));
    screen.ReleaseDC();
    const auto isRed = [&](int x, int y) { return (*screen.PixelMap().At<uint32_t>(x, y) & 0xFFFFFF) == 0xFF0000; };
    EXPECT_TRUE(isRed(13, 6) && isRed(22, 25));
    EXPECT_FALSE(isRed(12, 6) || isRed(13, 5) || isRed(23, 25) || isRed(22, 26));

    context.Lock();
    EXPECT_FALSE(context.PresentToDC(screen.GetDC())) << "while it is drawn into";
    context.Unlock();
    screen.ReleaseDC();
}

TEST(WindowTarget, DrawsIntoTheMemoryOfAGraphicsCard) {
    DirectDrawStandIn card(32);
    {
        TVLRenderContext context;
        ASSERT_TRUE(context.CreateWindowTarget(40, 30, 32, nullptr, true));
        EXPECT_TRUE(context.HasDirectDraw());
        context.SetBackgroundColor({0, 1, 0});
        card.LoseSurfaces();
        context.ClearRect(nullptr);
        ASSERT_TRUE(context.Lock());
        EXPECT_EQ(*context.Target()->At<uint32_t>(39, 29) & 0xFFFFFF, 0x00FF00u);
        context.Unlock();

        card.refuseLocks = true;
        EXPECT_TRUE(context.Lock()) << "an image takes its place";
        EXPECT_FALSE(context.HasDirectDraw());
        EXPECT_EQ(context.Target()->width, 40);
    }
    EXPECT_EQ(card.surfaces, 0);

    card.refuseLocks = false;
    const auto surfaces = TVLWindowSurfaces::Create(nullptr, 8, 8);
    ASSERT_TRUE(surfaces);
    surfaces->Fill({0, 0, 8, 8}, 0x123456);
    EXPECT_TRUE(surfaces->ShowOnScreen({2, 2, 4, 4}, {100, 50, 102, 52}));
    EXPECT_EQ(card.ScreenPixel(101, 51), 0x123456u);
    EXPECT_EQ(card.ScreenPixel(102, 51), 0u);
}

TEST(WindowTarget, KnowsTheLayoutsOf16BitCards) {
    const struct {
        host::DWORD greenMask;
        VLPixelFormat format;
    } cases[] = {{0x03E0, kPixelFormat555}, {0x07E0, kPixelFormat565}, {0x0FF0, kPixelFormatNone}};
    for (const auto& c : cases) {
        DirectDrawStandIn card(16);
        card.greenMask = c.greenMask;
        const auto surfaces = TVLWindowSurfaces::Create(nullptr, 8, 8);
        ASSERT_TRUE(surfaces);
        TVLPixelMap pixels;
        EXPECT_EQ(surfaces->Lock(pixels), c.format != kPixelFormatNone);
        EXPECT_EQ(pixels.pixelFormat, c.format);
    }
}

TEST(WindowTarget, ShowsSurfacesOnADeviceContext) {
    DirectDrawStandIn card(32);
    TVLRenderContext context;
    ASSERT_TRUE(context.CreateWindowTarget(40, 30, 32, nullptr, true));
    context.SetBackgroundColor({0, 0, 1});
    context.ClearRect(nullptr);
    TVLImage screen(60, 50, 32, true, VLImageMemory::DibSection);
    const auto present = [&] {
        const bool shown = context.PresentToDC(screen.GetDC());
        screen.ReleaseDC();
        return shown;
    };
    EXPECT_TRUE(present());
    EXPECT_EQ(*screen.PixelMap().At<uint32_t>(39, 29) & 0xFFFFFF, 0x0000FFu);
    EXPECT_EQ(*screen.PixelMap().At<uint32_t>(40, 29) & 0xFFFFFF, 0u);

    card.refuseLocks = true;
    EXPECT_FALSE(present()) << "the card has let the picture down";
    EXPECT_FALSE(context.HasDirectDraw());
    EXPECT_TRUE(present()) << "an image goes on";
}

TEST(WindowTarget, ShowsItsImageByDrawDibWhereItIs) {
    TVLRenderContext context;
    ASSERT_TRUE(context.CreateWindowTarget(40, 30, 32, nullptr, false));
    EXPECT_FALSE(context.SetDrawDib(true) && context.UsesDrawDib()) << "there is none";

    const host::DrawDibCounts& counts = host::PlugDrawDib();
    VLCoreOpen(nullptr, true);
    context.SetDrawDib(true);
    EXPECT_TRUE(context.UsesDrawDib());
    context.SetBackgroundColor({1, 0, 0});
    context.ClearRect(nullptr);
    const TVLRect top = {0, 0, 40, 10};
    context.SetBackgroundColor({0, 1, 0});
    context.ClearRect(&top);
    context.SetClipRect(0, 5, 40, 15);
    TVLImage screen(40, 30, 32, true, VLImageMemory::DibSection);
    EXPECT_TRUE(context.PresentToDC(screen.GetDC()));
    screen.ReleaseDC();
    EXPECT_EQ(counts.drawn, 1);
    EXPECT_EQ(*screen.PixelMap().At<uint32_t>(20, 9) & 0xFFFFFF, 0x00FF00u) << "the part above";
    EXPECT_EQ(*screen.PixelMap().At<uint32_t>(20, 10) & 0xFFFFFF, 0xFF0000u);
    VLCoreClose();
    host::UnplugDrawDib();
}

TEST(WindowTarget, HasThePixelsOfA16BitScreen) {
    for (const int greenBits : {5, 6}) {
        host::SetScreenDepth(16, greenBits);
        TVLRenderContext context;
        ASSERT_TRUE(context.CreateWindowTarget(40, 30, 16, nullptr, false));
        EXPECT_EQ(context.Target()->depth, 16);
        EXPECT_EQ(context.Target()->pixelFormat, greenBits == 6 ? kPixelFormat565 : kPixelFormat555);
        context.SetBackgroundColor({1, 0.5f, 0});
        context.ClearRect(nullptr);
        TVLImage screen(40, 30, 32, true, VLImageMemory::DibSection);
        EXPECT_TRUE(context.PresentToDC(screen.GetDC()));
        screen.ReleaseDC();
        const uint32_t shown = *screen.PixelMap().At<uint32_t>(39, 29);
        EXPECT_EQ(shown >> 16 & 0xFF, 0xFFu);
        EXPECT_NEAR(int(shown >> 8 & 0xFF), 0x80, 8);
        EXPECT_EQ(shown & 0xFF, 0u);
    }
    host::SetScreenDepth(32);
    VLSetPixelFormat16(5, 5, 5);
}
