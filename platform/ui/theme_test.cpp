#include "platform/ui/theme.h"

#include <gtest/gtest.h>

#include "platform/testing/picture.h"

using namespace host;
using namespace host::look;

// All controls in their states, to be looked at.
TEST(Theme, ControlsLookAsTheyShould) {
    host::testing::TestCanvas sheet(820, 430, kGround);
    SetTextSmoothing(sheet.dc, true);
    constexpr const char* kStates[] = {"rest", "hover", "pressed", "chosen / on", "disabled", "keyboard"};
    constexpr ControlState states[] = {{},           {.hover = true},    {.pressed = true},
                                       {.on = true}, {.disabled = true}, {.focused = true}};
    for (int i = 0; i < 6; ++i) {
        const int x = 136 + i * 112;
        const auto row = [x](int number, int width = 92) {
            return RECT{x, 66 + number * 34, x + width, 90 + number * 34};
        };
        DrawLabel(sheet.dc, {x, 44, x + 92, 60}, kStates[i], kTextSecondary, Align::Centre, TextSize::Small);
        DrawButtonFace(sheet.dc, row(0), "Apply", states[i]);
        DrawPopupField(sheet.dc, row(2), "Chest", states[i]);
        DrawFieldFrame(sheet.dc, row(3), states[i]);
        DrawLabel(sheet.dc, {x + 6, 168, x + 90, 192}, "Light 1", states[i].disabled ? kTextDisabled : kText);
        RECT toggle = row(4);
        toggle.left += 10;
        DrawCheck(sheet.dc, toggle, "Loop", states[i]);
        toggle.top += 34, toggle.bottom += 34;
        DrawRadio(sheet.dc, toggle, "Spot", states[i]);
        DrawScrollBar(sheet.dc, row(7), x + 2, x + 48, states[i]);
    }
    DrawTitleBar(sheet.dc, {136, 400, 340, 418}, {.text = "Active window", .closeBox = true});
    DrawTitleBar(sheet.dc, {360, 400, 564, 418}, {.text = "Other window", .active = false, .closeBox = true});
    constexpr Glyph kSigns[] = {Glyph::Stop, Glyph::Caution, Glyph::Note, Glyph::Question};
    for (int i = 0; i < 4; ++i) DrawGlyph(sheet.dc, kSigns[i], 600 + i * 44, 392, 32);
    sheet.Save("host_controls");

    EXPECT_EQ(sheet.At(150, 70), Pixel(kRaised));
    EXPECT_EQ(sheet.At(482, 79), Pixel(kAccentFill));
    // Round corners let the ground through, without an edge of their own.
    EXPECT_EQ(sheet.At(136, 66), Pixel(kGround));
}

TEST(Theme, TextIsWrappedAndSplitWhereAReaderWould) {
    EXPECT_EQ(FirstSentence("Replace \"leap.TV3\"? It will be lost."), 20u);
    EXPECT_EQ(FirstSentence("No end"), 6u);
    const auto lines = WrapLabel("one two three\nfour", LabelWidth("one two"));
    EXPECT_EQ(lines, (std::vector<std::string>{"one two", "three", "four"})) << "a line that just fits";
}
