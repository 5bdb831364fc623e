#include "macshim/quickdraw/font_map.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/testing/world.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/utilities/text_conversion.h"
#include "platform/standins/printer.h"

namespace {

struct QuickDrawText : QuickDrawTest {};
ConstStringPtr operator""_p(const char* text, size_t) {
    return reinterpret_cast<ConstStringPtr>(text);
}

}  // namespace

TEST_F(QuickDrawText, MovesThePenByWhatItMeasures) {
    TestWorld world(200, 40);
    for (const int16_t size : {9, 12, 24}) {
        for (const Fixed extra : {0, 0x20000}) {
            TextSize(size), SpaceExtra(extra);
            MoveTo(5, 30);
            DrawString("\005a b c"_p);
            Point pen;
            GetPen(&pen);
            EXPECT_EQ(pen.h - 5, StringWidth("\005a b c"_p));
            int16_t places[6];
            SpaceExtra(0);
            const int16_t plain = StringWidth("\005a b c"_p);
            EXPECT_EQ(pen.h - 5 - plain, extra ? 4 : 0) << "two blanks of two pixels more";
            MeasureText(5, "a b c", places);
            EXPECT_EQ(places[5], plain);
        }
    }
    EXPECT_EQ(CharWidth('\r'), 0);
    TextSize(0);
    EXPECT_EQ(world.port->txSize, 12);
}

TEST_F(QuickDrawText, HonoursTransferModes) {
    struct {
        int16_t mode;
        const char* what;
        uint32_t ground, text;
    } cases[] = {{srcOr, "on the ground that is there", 0x3366CC, 0x000000},
                 {srcCopy, "on the background colour", 0xFFFFFF, 0x000000},
                 {srcBic, "taken out", 0x3366CC, 0xFFFFFF},
                 {srcXor, "inverted", 0x3366CC, 0xCC9933}};
    for (const auto& c : cases) {
        TestWorld world(60, 30);
        const RGBColor blue = {0x3333, 0x6666, 0xCCCC};
        const Rect all = {0, 0, 30, 60};
        RGBForeColor(&blue), PaintRect(&all), ForeColor(blackColor);
        TextSize(20), TextMode(c.mode);
        MoveTo(10, 24), DrawChar('H');
        EXPECT_GT(world.Count(c.text), 40) << c.what;
        EXPECT_EQ(world.At(18, 12), c.ground) << c.what << ": between the stems";
        EXPECT_EQ(world.At(0, 0), 0x3366CCu);
    }
}

TEST_F(QuickDrawText, FindsFontsByNameAndNumber) {
    int16_t number;
    GetFNum("\006geneva"_p, &number);
    EXPECT_EQ(number, 3);
    GetFNum("\005arial"_p, &number);
    EXPECT_EQ(number, 139);
    Str255 name;
    GetFontName(139, name);
    EXPECT_EQ(std::string(reinterpret_cast<char*>(name + 1), name[0]), "Arial");
    GetFNum("\007nothing"_p, &number);
    EXPECT_EQ(number, 0);
}

TEST_F(QuickDrawText, FontMapsAreReadUpToTheFirstBrokenLine) {
    const std::vector<FontMapEntry> entries = ParseFontMap(
        "Chicago(0):Arial(Swiss)\r\nNoNumber():Times,MS Serif(roman) note\r\nOdd(x1):A(Strange)\r\nBroken(3:x");
    ASSERT_EQ(entries.size(), 3u);
    EXPECT_EQ(entries[0], (FontMapEntry{0, "Chicago", {"Arial"}, host::FF_SWISS}));
    EXPECT_EQ(entries[1], (FontMapEntry{-1, "NoNumber", {"Times", "MS Serif"}, host::FF_ROMAN}));
    EXPECT_EQ(entries[2], (FontMapEntry{INT16_MIN, "Odd", {"A"}, host::FF_MODERN}));
    EXPECT_EQ(ParseFontMap(WriteFontMap(DefaultFontMap())), DefaultFontMap());
    EXPECT_EQ(DefaultFontMap().size(), 31u);
}

TEST_F(QuickDrawText, FacesOfFixedSizesAreTakenInTheirOwn) {
    host::AddRasterFace("Old Screen", {12, 16});
    MSH_UpdateFontList(true);
    EXPECT_EQ(CountFontsOfKind(false), 1);
    EXPECT_EQ(Count1Resources('FONT'), 1) << "fonts count as resources of every file";
    EXPECT_EQ(Count1Resources('sfnt'), CountFontsOfKind(true));
    int16_t number = 0;
    GetFNum("\012Old Screen"_p, &number);
    ASSERT_NE(number, 0);

    TestWorld world(50, 30);
    TextFont(number);
    const auto heightAt = [](int16_t size) {
        TextSize(size);
        RealizePortFont();
        host::LOGFONTA font;
        host::GetObject(RecordOf(*toolboxGlobals.thePort)->font, sizeof font, &font);
        return font.lfHeight;
    };
    EXPECT_EQ(heightAt(16), 18) << "the line of that size";
    EXPECT_EQ(heightAt(14), -14);

    // Such faces lack some characters of the Macintosh: others spell them.
    EXPECT_EQ(StringWidth("\002a\xAA"_p), StringWidth("\005a(tm)"_p));
    TextFont(3);
    EXPECT_LT(StringWidth("\002a\xAA"_p), StringWidth("\005a(tm)"_p));
    host::RemoveRasterFaces();
}

TEST_F(QuickDrawText, FacesOfTheDefaultPrinterAreListed) {
    host::AddRasterFace("Printed", {10}, true);
    const auto numberOf = [](ConstStringPtr name) {
        MSH_UpdateFontList(false);
        int16_t number = 0;
        GetFNum(name, &number);
        return number;
    };
    EXPECT_EQ(numberOf("\007Printed"_p), 0);
    host::PlugStandInPrinter();
    EXPECT_NE(numberOf("\007Printed"_p), 0);
    host::UnplugStandInPrinter();
    EXPECT_EQ(numberOf("\007Printed"_p), 0);
    host::RemoveRasterFaces();
}

// Widths for layouts that look alike everywhere: those of the printer, finer than the screen's pixels.
TEST_F(QuickDrawText, WidthsThatDoNotDependOnTheDeviceHaveFractions) {
    TestWorld world(100, 20);
    TextSize(11);
    const int16_t onScreen = StringWidth("\012illillilli"_p);
    ASSERT_TRUE(MSH_ExtDrawText(1, nullptr, nullptr));
    FMetricRec metrics;
    FontMetrics(&metrics);
    const auto* widths = reinterpret_cast<const Fixed*>(*metrics.wTabHandle);
    EXPECT_NE(widths['i'] & 0xFFFF, 0);
    EXPECT_NEAR(StringWidth("\012illillilli"_p), 10 * widths['l'] / 65536.0, 1);
    MSH_ExtDrawText(0, nullptr, nullptr);
    EXPECT_EQ(StringWidth("\012illillilli"_p), onScreen) << "the port is as it was";
}

TEST_F(QuickDrawText, HiddenTextShowsStars) {
    TestWorld world(100, 20);
    const int16_t stars = StringWidth("\003***"_p);
    textConversion.masked = true;
    EXPECT_EQ(StringWidth("\003iWi"_p), stars);
    textConversion.masked = false;
}

TEST_F(QuickDrawText, StaysAsItIsWithoutTranslation) {
    TestWorld world(100, 20);
    const int16_t e = CharWidth('e'), ellipsis = CharWidth(0xC9);
    ASSERT_NE(e, ellipsis);
    SetCharTranslation(false);
    EXPECT_EQ(CharWidth(0xE9), e) << "an accent does not widen a letter";
    EXPECT_EQ(CharWidth(0x85), ellipsis);
    SetCharTranslation(true);
}

TEST_F(QuickDrawText, IsDrawnInAnyModeInsideABracket) {
    TestWorld world(60, 20);
    const Rect all = {0, 0, 20, 60};
    ASSERT_TRUE(MSH_BeginOffScreen(true, &all));
    TextMode(srcXor), MoveTo(2, 15), DrawText("Hello", 0, 5);
    MSH_EndOffScreen(true, false, srcCopy);
    EXPECT_LT(world.Count(0xFFFFFF), 60 * 20 - 50);
}

TEST_F(QuickDrawText, KeepsFractionalWidthsAndAccentedNames) {
    TestWorld world(8, 8);
    SetFractEnable(true);
    FMetricRec metrics;
    FontMetrics(&metrics);
    EXPECT_TRUE(*toolboxGlobals.FractEnable);
    EXPECT_EQ(ParseFontMap("a(1):Arial(Swiss)\n\xC9pe(2):Arial(Swiss)\n").at(1).macName, "\xC9pe");
}
