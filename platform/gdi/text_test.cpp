#include <gtest/gtest.h>

#include "platform/testing/picture.h"

using namespace host;
using host::testing::TestCanvas;

TEST(Text, LooksAsItShould) {
    TestCanvas canvas(720, 460);
    SetBkMode(canvas.dc, TRANSPARENT);
    int y = 4;
    for (const char* face : {"Arial", "MSH_Mono", "Times"}) {
        for (const int weight : {FW_NORMAL, FW_BOLD}) {
            for (const int size : {10, 11, 12, 13, 15}) {
                if (size > 12 && face[0] != 'A') continue;
                const HFONT font = CreateFontA(-size, 0, 0, 0, weight, 0, 0, 0, 0, 0, 0, 0, 0, face);
                const HFONT before = SelectObject(canvas.dc, font);
                for (const int smooth : {0, 1}) {
                    SetTextSmoothing(canvas.dc, smooth);
                    const std::string text =
                        std::to_string(size) + " Figure, Main Camera \xC4\xE9\xFC\xDF\xF1 xTran 0.014 World";
                    TextOutA(canvas.dc, 4 + smooth * 360, y, text.c_str(), int(text.size()));
                }
                y += size + 6;
                SelectObject(canvas.dc, before);
                DeleteObject(font);
            }
        }
    }
    canvas.Save("host_text", 2);
    // The smooth half: letters of one bit look different in each version of the fonts.
    EXPECT_EQ(host::testing::DifferenceFromStored("host_text", canvas.pixels + 360, 360, canvas.height, canvas.width),
              "");
}

TEST(Text, MeasuresWhatItDraws) {
    for (const int smooth : {0, 1}) {
        TestCanvas canvas(400, 40);
        SetBkMode(canvas.dc, TRANSPARENT);
        SetTextSmoothing(canvas.dc, smooth);
        SetTextAlign(canvas.dc, TA_UPDATECP);
        SIZE plain, spread;
        const char text[] = "a bc d";
        GetTextExtentPoint32A(canvas.dc, text, 6, &plain);
        MoveToEx(canvas.dc, 10, 10);
        TextOutA(canvas.dc, 0, 0, text, 6);
        POINT pen;
        GetCurrentPositionEx(canvas.dc, &pen);
        EXPECT_EQ(pen.x - 10, plain.cx);
        SetTextJustification(canvas.dc, 5, 2);
        GetTextExtentPoint32A(canvas.dc, text, 6, &spread);
        EXPECT_EQ(spread.cx, plain.cx + 5);
        SetTextJustification(canvas.dc, 0, 0);

        // No character reaches further than a pixel beyond its place, accented ones included.
        for (int character = 33; character < 256; ++character) {
            if (character == 127 || (character > 127 && character < 161)) continue;
            ABC widths;
            GetCharABCWidthsA(canvas.dc, UINT(character), UINT(character), &widths);
            EXPECT_GE(widths.abcA, -1) << character;
            EXPECT_GE(widths.abcC, -1) << character;
            EXPECT_GT(widths.abcB, 0u) << character;
        }
    }
}

TEST(Text, FontsAnswerWhatWasAskedFor) {
    TestCanvas canvas(10, 10);
    struct {
        const char* what;
        int height;
        const char* face;
        int lineHeight, em;
        bool variable;
    } cases[] = {
        {"em height", -20, "Arial", 0, 20, true},
        {"line height", 20, "Arial", 20, 0, true},
        {"the system font is never too small to read", -8, "MS Sans Serif", 0, 11, true},
        {"fixed pitch", -12, "Courier New", 0, 12, false},
        {"a face nobody has", -14, "No Such Face", 0, 14, true},
    };
    for (const auto& c : cases) {
        const HFONT font = CreateFontA(c.height, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, c.face);
        const HFONT before = SelectObject(canvas.dc, font);
        TEXTMETRICA metrics;
        GetTextMetricsA(canvas.dc, &metrics);
        const int em = metrics.tmHeight - metrics.tmInternalLeading;
        EXPECT_EQ(c.lineHeight ? metrics.tmHeight : em, c.lineHeight ? c.lineHeight : c.em) << c.what;
        EXPECT_EQ(bool(metrics.tmPitchAndFamily & TMPF_FIXED_PITCH), c.variable) << c.what;
        SelectObject(canvas.dc, before);
        DeleteObject(font);
    }
    std::vector<std::string> families, styles;
    const auto collect = [](const ENUMLOGFONTA* font, const TEXTMETRICA*, DWORD, intptr_t list) {
        reinterpret_cast<std::vector<std::string>*>(list)->push_back(font->elfFullName);
        return 1;
    };
    EnumFontFamiliesA(canvas.dc, nullptr, collect, intptr_t(&families));
    EXPECT_THAT(families, ::testing::IsSupersetOf({"Arial", "System", "Times New Roman", "Wingdings"}));
    EnumFontFamiliesA(canvas.dc, "arial", collect, intptr_t(&styles));
    EXPECT_THAT(styles, ::testing::ElementsAre("Arial", "Arial Italic", "Arial Bold", "Arial Bold Italic"));
}

TEST(Text, FitsIntoItsBox) {
    TestCanvas canvas(200, 60);
    SetBkMode(canvas.dc, TRANSPARENT);
    RECT box = {10, 10, 60, 40};
    const char text[] = "A very long name of a figure";
    const int line = DrawTextA(canvas.dc, text, -1, &box, DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS);
    for (int y = 0; y < 60; ++y) {
        for (int x = 0; x < 200; ++x) {
            const bool inside = x >= 10 && x < 60 && y >= 10 && y < 40;
            EXPECT_TRUE(inside || canvas.At(x, y)) << x << "," << y;
        }
    }
    EXPECT_GT(canvas.Count(0), 20);
    RECT wanted = {0, 0, 80, 0};
    EXPECT_GE(DrawTextA(canvas.dc, text, -1, &wanted, DT_WORDBREAK | DT_CALCRECT), 2 * line);
    EXPECT_LE(wanted.right, 80);
}

TEST(Text, SmallLettersAreSharpAndKeepTheirProportions) {
    TestCanvas canvas(20, 20);
    const HFONT small = CreateFontA(-11, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "Arial");
    const HFONT large = CreateFontA(-1100, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "Arial");
    for (char character = 32; character < 127; ++character) {
        SIZE narrow, wide;
        SelectObject(canvas.dc, small);
        GetTextExtentPoint32A(canvas.dc, &character, 1, &narrow);
        SelectObject(canvas.dc, large);
        GetTextExtentPoint32A(canvas.dc, &character, 1, &wide);
        EXPECT_NEAR(narrow.cx, wide.cx / 100.0, 0.51) << character;
    }
    SelectObject(canvas.dc, small);
    TextOutA(canvas.dc, 4, 2, "l", 1);
    int dark = 0;
    for (int i = 0; i < 400; ++i) dark += (canvas.pixels[i] & 0xFF) < 0x30;
    EXPECT_GE(dark, 7) << "the stem fills a column of pixels, not halves of two";
    SelectObject(canvas.dc, GetStockObject(SYSTEM_FONT));
    DeleteObject(small);
    DeleteObject(large);
}
