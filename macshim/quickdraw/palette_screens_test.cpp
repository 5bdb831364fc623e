#include "macshim/quickdraw/palette_screens.h"

#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/testing/world.h"
#include "macshim/session.h"
#include "platform/standins/other_screens.h"

namespace {

struct PaletteScreens : QuickDrawTest {
    ~PaletteScreens() override { Switch(32); }
    void Switch(int depth) {
        host::SetScreenDepth(depth);
        MSH_QDInitTestScreen();
    }

    static bool IsInPalette(const RGBColor& colour) {
        host::PALETTEENTRY colours[256];
        host::GetSystemPaletteEntries(nullptr, 0, 256, colours);
        return std::any_of(std::begin(colours), std::end(colours), [&](const host::PALETTEENTRY& entry) {
            return entry.peRed == colour.red >> 8 && entry.peGreen == colour.green >> 8 &&
                   entry.peBlue == colour.blue >> 8;
        });
    }

    // Draws an image of one colour on the screen and answers the colours that arrive.
    std::map<uint32_t, int> Shown(uint32_t colour, int16_t mode = srcCopy, int16_t scale = 1) {
        std::vector<uint32_t> rows(8 * 8, colour);
        PixMap image;
        SetPixelFormat(image, 32);
        image.baseAddr = Ptr(rows.data()), image.rowBytes = int16_t(8 * 4 | 0x8000), image.bounds = {0, 0, 8, 8};
        const Rect to = {0, 0, int16_t(8 * scale), int16_t(8 * scale)};
        SetPort(&ScreenPort);
        CopyBits(&image, &ScreenPort.portBits, &image.bounds, &to, mode, nullptr);

        std::map<uint32_t, int> found;
        const host::ScreenPixels screen = host::GetScreenPixels();
        for (int y = 0; y < to.bottom; ++y) {
            for (int x = 0; x < to.right; ++x) ++found[screen.pixels[y * screen.rowPixels + x] & 0xFFFFFF];
        }
        return found;
    }
};

using Found = std::map<uint32_t, int>;

}  // namespace

TEST_F(PaletteScreens, ShowTheNearestOfTheirColours) {
    EXPECT_EQ(Shown(0x3060F0), (Found{{0x3060F0, 64}}));
    Switch(8);
    EXPECT_EQ(Shown(0x3060F0), (Found{{0x3366FF, 64}}));
    EXPECT_EQ(Shown(0x232323), (Found{{0x222222, 64}})) << "greys are finer than colours";
    Switch(16);
    EXPECT_EQ(Shown(0xFF8007), (Found{{0xFF8400, 64}}));
}

TEST_F(PaletteScreens, MixColoursInPatterns) {
    Switch(8);
    for (const uint32_t grey : {0x20u, 0x80u, 0xC8u}) {
        int sum = 0;
        for (const auto& [colour, count] : Shown(grey * 0x10101, ditherCopy, 2)) sum += int(colour & 255) * count;
        EXPECT_NEAR(sum / 256, int(grey), 3);
    }
    const Found mixed = Shown(0x8000FF, ditherCopy);
    EXPECT_EQ(mixed.size(), 2u);
    EXPECT_TRUE(mixed.contains(0x6600FF) && mixed.contains(0x9900FF));
    EXPECT_EQ(Shown(0x3366FF, ditherCopy), (Found{{0x3366FF, 60}, {0x0033FF, 4}}));
}

TEST_F(PaletteScreens, TakeOnTheColoursOfTheActivePalette) {
    Switch(8);
    const PaletteHandle palette = NewPalette(4, nullptr, pmTolerant, 0);
    const RGBColor orange = {0xFF00, 0x8800, 0x1100};
    SetEntryColor(palette, 2, &orange);
    SetPalette(&ScreenPort, palette, true);
    SetPort(&ScreenPort);
    ActivatePalette(&ScreenPort);

    EXPECT_TRUE(IsInPalette(orange));
    const RGBColor violet = {0x8800, 0x1100, 0xFF00};
    EXPECT_FALSE(IsInPalette(violet));
    SetEntryColor(palette, 2, &violet);
    EXPECT_TRUE(IsInPalette(violet));
    EXPECT_TRUE(IsInPalette({0xFF00, 0xFF00, 0xFF00})) << "the system keeps its own";

    SetPalette(&ScreenPort, nullptr, false);
    DisposePalette(palette);
}

TEST_F(PaletteScreens, BeginWithACubeOfColours) {
    QuickDrawShutdown();
    Switch(8);
    InitGraf(nullptr);
    host::PALETTEENTRY colours[256];
    host::GetSystemPaletteEntries(nullptr, 0, 256, colours);
    std::set<uint32_t> shown;
    for (const auto& entry : colours) shown.insert(uint32_t(entry.peRed << 16 | entry.peGreen << 8 | entry.peBlue));
    for (const uint32_t colour : {0x3366FFu, 0xCC9900u, 0x222222u}) EXPECT_TRUE(shown.contains(colour)) << colour;

    // A new colour of the device reaches the screen when its palette is to change in place.
    const ColorSpec orange = {5, {0xFF00, 0x8800, 0x1100}};
    for (const bool inPlace : {false, true}) {
        SetLibraryOptions(kOptionPalettes, uint32_t(inPlace) * kOptionPalettes);
        SetEntries(-1, 0, &orange);
        EXPECT_EQ(IsInPalette(orange.rgb), inPlace);
    }
    SetLibraryOptions(kOptionPalettes, 0);
}

TEST_F(PaletteScreens, FindRoomForTheColoursOfEveryWindowWhenAsked) {
    Switch(8);
    const PaletteHandle palette = NewPalette(2, nullptr, pmTolerant, 0);
    const RGBColor violet = {0x8800, 0x1100, 0xFF00};
    SetEntryColor(palette, 1, &violet);
    GrafPort plain;
    OpenPort(&plain);
    EXPECT_EQ(GetPalette(&plain), GetPalette(&ScreenPort));
    for (const bool tracking : {false, true}) {
        librarySettings[kSettingPaletteTracking] = tracking;
        SetPalette(&plain, palette, true);
        EXPECT_EQ(GetPalette(&plain), palette);
        EXPECT_EQ(IsInPalette(violet), tracking);
    }
    librarySettings[kSettingPaletteTracking] = false;
    ClosePort(&plain);
    DisposePalette(palette);
}

TEST_F(PaletteScreens, HighlightAndBack) {
    for (const int depth : {8, 16, 32}) {
        Switch(depth);
        SetPort(&ScreenPort);
        const Rect all = {0, 0, 20, 20};
        EraseRect(&all);
        const RGBColor selection = {0x3333, 0x6666, 0xCCCC};
        HiliteColor(&selection);
        const auto invert = [&] {
            *toolboxGlobals.HiliteMode &= 0x7F;
            InvertRect(&all);
            RGBColor colour;
            GetCPixel(5, 5, &colour);
            return colour;
        };
        EXPECT_NEAR(invert().blue >> 8, 0xCC, 7) << depth;
        EXPECT_GT(invert().red, 0xF000) << depth;
    }
}

TEST_F(PaletteScreens, BorrowTheColoursOfTheSystemForFullPalettes) {
    Switch(8);
    const host::COLORREF selection = host::GetSysColor(host::COLOR_HIGHLIGHT);
    const PaletteHandle few = NewPalette(16, nullptr, pmTolerant, 0), all = NewPalette(256, nullptr, pmTolerant, 0);
    SetPort(&ScreenPort);
    const auto activate = [](PaletteHandle palette) {
        SetPalette(&ScreenPort, palette, true);
        ActivatePalette(&ScreenPort);
    };
    activate(few);
    EXPECT_EQ(host::GetSysColor(host::COLOR_HIGHLIGHT), selection);
    activate(all);
    EXPECT_EQ(host::GetSysColor(host::COLOR_HIGHLIGHT), host::RGB(0, 0, 0));
    EXPECT_EQ(host::GetSysColor(host::COLOR_BTNFACE), host::RGB(255, 255, 255));

    ShareScreenColours(false);
    EXPECT_EQ(host::GetSysColor(host::COLOR_HIGHLIGHT), selection) << "while another program is in front";
    ShareScreenColours(true);
    EXPECT_EQ(host::GetSysColor(host::COLOR_HIGHLIGHT), host::RGB(0, 0, 0));
    activate(few);
    EXPECT_EQ(host::GetSysColor(host::COLOR_HIGHLIGHT), selection);
    SetPalette(&ScreenPort, nullptr, false);
    DisposePalette(few), DisposePalette(all);
}
