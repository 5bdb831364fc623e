#include "macshim/quickdraw/wing_pixmaps.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/testing/world.h"
#include "macshim/session.h"
#include "platform/standins/wing.h"

namespace {

constexpr host::DWORD kOldestSystem = 0x80000A03;

struct WinGPixMaps : QuickDrawTest {
    WinGPixMaps() {
        SetLibraryOptions(kOptionFoldedWorlds, kOptionFoldedWorlds);
        librarySettings[kSettingDIBOrientation] = 1;
    }
    ~WinGPixMaps() override {
        SetLibraryOptions(kOptionFoldedWorlds, 0);
        librarySettings[kSettingDIBOrientation] = 0;
        UnloadWinG();
        host::SetHostVersion(version);
        host::UnplugWinG();
    }

    // Fills a world of 256 colours with red and shows it on the screen.
    uint32_t ShowRed() {
        const Rect r = {0, 0, 20, 30};
        GWorldPtr world = nullptr;
        if (NewGWorld(&world, 8, &r, nullptr, nullptr, 0) != noErr) return 0;
        flags = (*world->portPixMap)->pmExtFlags;
        SetGWorld(world, nullptr);
        const RGBColor red = {0xFFFF, 0, 0};
        RGBForeColor(&red);
        PaintRect(&r);
        SetPort(&ScreenPort);
        MSH_NextWriteIsToScreen(true);
        CopyBits(*world->portPixMap, &ScreenPort.portBits, &r, &r, srcCopy, nullptr);
        DisposeGWorld(world);
        return host::GetScreenPixels().pixels[0] & 0xFFFFFF;
    }

    const host::DWORD version = host::GetVersion();
    uint16_t flags = 0;
};

}  // namespace

TEST_F(WinGPixMaps, AreMadeByTheLibraryOnTheOldestSystem) {
    host::SetHostVersion(kOldestSystem);
    const host::WinGCounts& counts = host::PlugWinG();
    EXPECT_EQ(ShowRed(), 0xFF0000u);
    EXPECT_TRUE((flags & pmWinGBacked) && (flags & pmRowsAtBase));
    EXPECT_EQ(counts.bitmaps, 1);
    EXPECT_EQ(counts.copies, 1);
    EXPECT_FALSE(TakeNextWriteIsToScreen()) << "it holds for one transfer";

    PixMap direct;
    SetPixelFormat(direct, 32);
    EXPECT_FALSE(MakeWinGPixMap(direct, 20, 30)) << "the library knows 256 colours only";
}

TEST_F(WinGPixMaps, AreMadeByTheSystemElsewhere) {
    const host::WinGCounts& counts = host::PlugWinG();
    EXPECT_EQ(ShowRed(), 0xFF0000u);
    EXPECT_TRUE((flags & pmWinGBacked) && !(flags & pmRowsAtBase));
    EXPECT_EQ(counts.contexts, 0);
}

TEST_F(WinGPixMaps, GiveWayToOthersWithoutTheLibrary) {
    host::SetHostVersion(kOldestSystem);
    EXPECT_FALSE(HasWinG());
    EXPECT_EQ(ShowRed(), 0xFF0000u);
    EXPECT_FALSE(flags & pmWinGBacked);
}

TEST_F(WinGPixMaps, AndOtherFoldedWorldsHaveTheDepthThatIsAskedFor) {
    host::SetHostVersion(kOldestSystem);  // without the library
    const CTabHandle colours = GetCTable(8);
    const RGBColor orange = {0xFFFF, 0x8080, 0};
    (*colours)->ctTable[7].rgb = orange;
    const Rect r = {0, 0, 20, 30}, part = {5, 5, 10, 10};
    const struct {
        int asked;
        intptr_t keepsDepth;
        int depth;
    } cases[] = {{1, 1, 1}, {8, 1, 8}, {32, 1, 32}, {32, 0, 8}};
    for (const auto& c : cases) {
        librarySettings[kSettingDIBOrientation] = c.keepsDepth;
        GWorldPtr world = nullptr;
        ASSERT_EQ(NewGWorld(&world, int16_t(c.asked), &r, c.asked == 8 ? colours : nullptr, nullptr, 0), noErr);
        SetGWorld(world, nullptr);
        EraseRect(&r);
        RGBForeColor(&orange);
        PaintRect(&part);
        const host::PixelBlock pixels = GetWorldPixels(world);
        EXPECT_EQ(pixels.depth, c.depth);
        if (c.asked == 8) {
            const auto* row = static_cast<const uint8_t*>(pixels.topRow) + 5 * pixels.rowBytes;
            EXPECT_EQ(row[5], 7) << "its place in the world's colours";
            EXPECT_EQ(row[4], 0) << "white";
        }
        SetPort(&ScreenPort);
        CopyBits(*world->portPixMap, &ScreenPort.portBits, &r, &r, srcCopy, nullptr);
        const host::ScreenPixels screen = host::GetScreenPixels();
        EXPECT_EQ(screen.pixels[0] & 0xFFFFFF, 0xFFFFFFu);
        if (c.depth > 1) {
            EXPECT_NEAR(int(screen.pixels[5 * screen.rowPixels + 5] >> 8 & 0xFF), 0x80, 0x1A);
        }
        DisposeGWorld(world);
    }
    DisposeCTable(colours);
}
