#include "tavex/base/vlcore/platform_state.h"

#include <gtest/gtest.h>

#include "platform/standins/draw_dib.h"
#include "platform/testing/picture.h"
#include "platform/ui.h"
#include "tavex/base/vlcore/PublicAPI/image.h"

namespace {

host::HMODULE Module(intptr_t number) {
    return reinterpret_cast<host::HMODULE>(number << 16);
}

TEST(PlatformState, LastsFromTheFirstOpenToTheLastClose) {
    EXPECT_FALSE(VLRegisterModule(Module(1), 7, TVLFilePath()));
    ASSERT_TRUE(VLCoreOpen(Module(9), true));
    ASSERT_TRUE(VLCoreOpen(nullptr, false));
    EXPECT_EQ(VLFindModule(kVLDialogModule), Module(9));
    EXPECT_EQ(VLCurrentPlatform()->screenDepth, 32);

    EXPECT_TRUE(VLRegisterModule(Module(1), 7, TVLFilePath()));
    EXPECT_FALSE(VLRegisterModule(Module(1), 7, TVLFilePath()));
    EXPECT_TRUE(VLRegisterModule(Module(1), 8, TVLFilePath()));
    EXPECT_TRUE(VLUnregisterModule(7));
    EXPECT_FALSE(VLUnregisterModule(7));
    EXPECT_EQ(VLFindModule(8), Module(1));

    const int shown = host::ShowCursor(true);
    VLHideCursor();
    VLHideCursor();
    VLShowCursor();
    EXPECT_EQ(host::ShowCursor(false), shown - 1) << "hidden and shown once";

    VLCoreClose();
    EXPECT_TRUE(VLCurrentPlatform());
    VLCoreClose();
    EXPECT_FALSE(VLCurrentPlatform());
}

TEST(PlatformState, ImagesAreDrawnByDrawDibWhereItIs) {
    const host::DrawDibCounts& counts = host::PlugDrawDib();
    VLCoreOpen(nullptr, true);
    {
        TVLImage image(4, 4, 32, false, VLImageMemory::DibSection), upright(4, 4, 32, true, VLImageMemory::Plain);
        EXPECT_FALSE(upright.SetDrawMode(VLDrawMode::DrawDib)) << "only bottom-up images";
        ASSERT_TRUE(image.SetDrawMode(VLDrawMode::DrawDib));
        host::testing::TestCanvas canvas(8, 8);
        EXPECT_TRUE(image.Draw(canvas.dc, {2, 2, 6, 6}));
        EXPECT_EQ(counts.drawn, 1);
        EXPECT_EQ(canvas.Count(0), 16);
    }
    VLCoreClose();
    EXPECT_EQ(counts.closed, 1);
    host::UnplugDrawDib();
}

}  // namespace
