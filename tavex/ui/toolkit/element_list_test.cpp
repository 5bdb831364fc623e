#include "tavex/ui/toolkit/element_list.h"

#include <gtest/gtest.h>

#include <deque>

#include "tavex/ui/toolkit/picture_list.h"

namespace {

constexpr uint32_t kRed = 0xC00000, kGreen = 0xC000, kBlue = 0xC0, kGround = 0;
constexpr auto kNear = CInterfaceElement::Side::Near, kFar = CInterfaceElement::Side::Far;

ImageRef Plain(int32_t size, uint32_t colour) {
    auto image = std::make_shared<TVLImage>(size, size, 32, true, VLImageMemory::Plain);
    TVLBlitter().FillRect(image->PixelMap(), nullptr, colour ? 0xFF000000 | colour | colour >> 1 : 0);
    return image;
}

struct Panel : ElementHost {
    Panel() : screen(100, 100, 32, true, VLImageMemory::DibSection) { list.SetNamedRect({0, 0, 100, 100}); }
    // Two bits of each channel: translucent pictures are rounded.
    uint32_t At(int32_t x, int32_t y) {
        TVLBlitter().FillRect(screen.PixelMap(), nullptr, kGround);
        list.Paint(ElementCanvas(screen, screen.Bounds()));
        return *screen.PixelMap().At<uint32_t>(x, y) & 0xC0C0C0;
    }

    std::vector<TVLRect> TakeChanged() {
        std::vector<TVLRect> changed;
        for (TVLRect rect; list.NextDirtyRect(&rect);) changed.insert(changed.begin(), rect);
        return changed;
    }

    bool TrackMove(TVLPoint& point) override {
        if (moves.empty()) return false;
        point = moves.front();
        moves.pop_front();
        return true;
    }

    void StepWhileDown(const TVLRect&, const std::function<void()>& step) override { step(); }

    bool EditNumber(const TVLRect&, int32_t& number, int32_t, int32_t) override {
        number = typed.value_or(number);
        return typed.has_value();
    }

    TVLImage screen;
    CElementList list{this};
    std::deque<TVLPoint> moves;  // of the next drag
    std::optional<int32_t> typed;
};

}  // namespace

TEST(ElementList, KeepsAnchoredElementsAtTheirSides) {
    Panel panel;
    struct {
        CInterfaceElement::Anchor left, top;
        TVLRect small, large;  // in areas of 100 x 100 and 200 x 150
    } cases[] = {
        {{kNear, 5}, {kNear, 7}, {5, 7, 15, 17}, {5, 7, 15, 17}},
        {{kFar, -5}, {kNear, 7}, {85, 7, 95, 17}, {185, 7, 195, 17}},
        {{kFar, 0}, {kFar, -20}, {90, 70, 100, 80}, {190, 120, 200, 130}},
    };
    for (const auto& c : cases) {
        auto& element = panel.list.Add();
        element.SetNormalImage(Plain(10, kRed));
        element.SetAnchor(c.left, c.top);
        EXPECT_EQ(element.Bounds(), c.small);
        panel.list.SetNamedRect({0, 0, 200, 150});
        EXPECT_EQ(element.Bounds(), c.large);
        panel.list.SetNamedRect({0, 0, 100, 100});
    }
}

TEST(ElementList, PaintsAndHitsTheTopmostElement) {
    Panel panel;
    auto& below = panel.list.Add();
    below.SetNormalImage(Plain(50, kRed));
    auto& above = panel.list.Add();
    above.SetNormalImage(Plain(20, kBlue));
    above.SetRolloverImage(Plain(20, kGreen));
    EXPECT_EQ(panel.At(10, 10), kBlue);
    EXPECT_EQ(panel.At(30, 30), kRed);
    EXPECT_EQ(panel.At(60, 60), kGround);
    EXPECT_EQ(panel.list.FindElementAt({10, 10}), &above);
    EXPECT_EQ(panel.list.FindElementAt({60, 60}), nullptr);

    const TVLPoint there = {10, 10};
    panel.list.TrackHover(&there);
    EXPECT_EQ(panel.At(10, 10), kGreen);
    panel.list.TrackHover(nullptr);
    EXPECT_EQ(panel.At(10, 10), kBlue);
    above.SetState(true);
    EXPECT_EQ(panel.At(10, 10), kGreen);

    above.SetNormalImage(Plain(20, 0));
    above.SetState(false);
    above.hitsPixels = true;
    EXPECT_EQ(panel.list.FindElementAt(there), &below) << "nothing is drawn there";
    below.ignoresMouse = true;
    EXPECT_EQ(panel.list.FindElementAt(there), nullptr);
}

TEST(ElementList, TellsWhatHasToBeDrawnAgain) {
    Panel panel;
    auto& element = panel.list.Add();
    element.SetColor(0xFFFF0000);
    element.SetBounds({10, 10, 20, 20});
    panel.TakeChanged();
    element.SetBounds({30, 30, 40, 40});
    EXPECT_EQ(panel.TakeChanged(), (std::vector<TVLRect>{{10, 10, 20, 20}, {30, 30, 40, 40}}));
    panel.TakeChanged();
    element.SetBounds({30, 30, 40, 40});
    EXPECT_TRUE(panel.TakeChanged().empty());
    element.SetVisible(false);
    EXPECT_EQ(panel.TakeChanged(), (std::vector<TVLRect>{{30, 30, 40, 40}}));
    EXPECT_EQ(panel.At(35, 35), kGround);
}

TEST(TextElement, DrawsItsTextInItsPlace) {
    Panel panel;
    auto& text = panel.list.Add<CTextElement>();
    text.SetBounds({10, 40, 90, 55});
    const auto firstColumn = [&] {
        for (int32_t x = 0; x < 100; ++x)
            for (int32_t y = 0; y < 100; ++y)
                if ((panel.At(x, y) & 255) > 0x80) return x;
        return 100;
    };
    text.SetText("Ill");
    EXPECT_NEAR(firstColumn(), 11, 2);
    text.SetText("");
    EXPECT_EQ(firstColumn(), 100);
}

TEST(ElementList, AClickEndsOnTheElementWhereItBegan) {
    Panel panel;
    auto& button = panel.list.Add();
    button.SetBounds({10, 10, 30, 30});
    int clicks = 0;
    panel.list.eventHandler = [&](CInterfaceElement&, const ElementClick&) { ++clicks; };

    panel.moves = {{50, 50}};
    panel.list.SendEvent({{20, 20}});
    EXPECT_EQ(clicks, 0);
    panel.moves = {{50, 50}, {21, 21}};
    panel.list.SendEvent({{20, 20}});
    EXPECT_EQ(clicks, 1);
    button.SetEnabled(false);
    panel.list.SendEvent({{20, 20}});
    EXPECT_EQ(clicks, 1);
}

TEST(DigitDisplay, IsDraggedInsideItsRangeOrTypedOver) {
    Panel panel;
    auto& digits = panel.list.Add<CDigitDisplay>();
    digits.SetBounds({0, 0, 40, 20});
    digits.SetRange(1, 30);

    panel.moves = {{30, 10}};
    EXPECT_TRUE(digits.Track({{10, 10}}));
    EXPECT_EQ(digits.Value(), 6);
    panel.moves = {{900, 10}};
    digits.Track({{10, 10}});
    EXPECT_EQ(digits.Value(), 30);
    EXPECT_FALSE(digits.Track({{10, 10}})) << "the typing was given up";
    panel.typed = 12;
    EXPECT_TRUE(digits.Track({{10, 10}}));
    EXPECT_EQ(digits.Value(), 12);
}

TEST(PictureList, ScrollsToItsItemsAndReadsOnlyThoseInSight) {
    Panel panel;
    auto& bar = panel.list.Add<CScrollBarElement>();
    auto& pictures = panel.list.Add<CPictureList>(bar);
    pictures.SetBounds({0, 0, 100, 200});
    std::vector<int> asked;
    pictures.SetItems(std::vector<std::string>(500, "Pose"), [&](int index) {
        asked.push_back(index);
        return CPictureList::Preview{};
    });

    pictures.Select(499);
    panel.At(0, 0);
    EXPECT_EQ(asked, (std::vector{498, 499}));
    EXPECT_EQ(pictures.ItemAt({50, 199}), 499);
    pictures.SetItems({"Only"}, nullptr);
    EXPECT_EQ(pictures.Selected(), CPictureList::kNone);
    EXPECT_EQ(pictures.ItemAt({50, 10}), 0);
    EXPECT_EQ(pictures.ItemAt({50, 150}), CPictureList::kNone);
}

TEST(ScrollBar, MovesByStepsPagesAndDrags) {
    Panel panel;
    auto& bar = panel.list.Add<CScrollBarElement>();
    bar.SetBounds({0, 0, 11, 100});
    bar.SetArrows(Plain(11, kRed), Plain(11, kRed));
    bar.SetExtent(1000, 100);
    bar.step = 30;
    struct {
        const char* what;
        int32_t pressed;
        std::deque<TVLPoint> moves;
        int32_t position;
    } cases[] = {
        {"lower arrow", 95, {}, 30},    {"upper arrow", 5, {}, 0},   {"below the thumb", 80, {}, 100},
        {"thumb", 25, {{5, 500}}, 900}, {"at the end", 95, {}, 900},
    };
    for (const auto& c : cases) {
        panel.moves = c.moves;
        bar.Track({{5, c.pressed}});
        EXPECT_EQ(bar.Position(), c.position) << c.what;
    }
}
