#include "tavex/base/vlcore/platform_state.h"

#include <gtest/gtest.h>

#include "platform/modules.h"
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
    static int drawn = 0, closed = 0;
    const auto open = +[]() -> void* { return &drawn; };
    const auto close = +[](void*) -> host::BOOL { return ++closed; };
    const auto draw =
        +[](void*, host::HDC dc, int x, int y, int width, int height, const host::BITMAPINFOHEADER* header, void* bits,
            int fromX, int fromY, int fromWidth, int fromHeight, host::UINT) -> host::BOOL {
        ++drawn;
        return host::StretchDIBits(dc, x, y, width, height, fromX, fromY, fromWidth, fromHeight, bits,
                                   reinterpret_cast<const host::BITMAPINFO*>(header), 0, host::SRCCOPY);
    };
    host::PlugModule("MSVFW32.DLL", {{"DrawDibOpen", 0, reinterpret_cast<void*>(open)},
                                     {"DrawDibClose", 0, reinterpret_cast<void*>(close)},
                                     {"DrawDibDraw", 0, reinterpret_cast<void*>(draw)}});
    VLCoreOpen(nullptr, true);
    {
        TVLImage image(4, 4, 32, false, VLImageMemory::DibSection), upright(4, 4, 32, true, VLImageMemory::Plain);
        EXPECT_FALSE(upright.SetDrawMode(VLDrawMode::DrawDib)) << "only bottom-up images";
        ASSERT_TRUE(image.SetDrawMode(VLDrawMode::DrawDib));
        host::testing::TestCanvas canvas(8, 8);
        EXPECT_TRUE(image.Draw(canvas.dc, {2, 2, 6, 6}));
        EXPECT_EQ(drawn, 1);
        EXPECT_EQ(canvas.Count(0), 16);
    }
    VLCoreClose();
    EXPECT_EQ(closed, 1);
    host::UnplugModule("MSVFW32.DLL");
}

}  // namespace
