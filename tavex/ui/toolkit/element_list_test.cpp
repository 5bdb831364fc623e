#include "tavex/ui/toolkit/element_list.h"

#include <gtest/gtest.h>

#include "tavex/ui/toolkit/handlers.h"

namespace {

constexpr uint32_t kRed = 0xC00000, kGreen = 0xC000, kBlue = 0xC0, kGround = 0;
constexpr auto kNear = CInterfaceElement::Side::Near, kFar = CInterfaceElement::Side::Far;

ImageRef Plain(int32_t size, uint32_t colour) {
    auto image = std::make_shared<TVLImage>(size, size, 32, true, VLImageMemory::Plain);
    TVLBlitter().FillRect(image->PixelMap(), nullptr, colour ? 0xFF000000 | colour | colour >> 1 : 0);
    return image;
}

struct Panel {
    Panel() : screen(100, 100, 32, true, VLImageMemory::Plain) {
        list.SetArea({0, 0, 100, 100});
        list.invalidated = [this](const TVLRect& rect) { changed.push_back(rect); };
    }
    // Two bits of each channel: translucent pictures are rounded.
    uint32_t At(int32_t x, int32_t y) {
        TVLBlitter().FillRect(screen.PixelMap(), nullptr, kGround);
        list.Paint(screen.PixelMap(), {0, 0});
        return *screen.PixelMap().At<uint32_t>(x, y) & 0xC0C0C0;
    }

    TVLImage screen;
    CElementList list;
    std::vector<TVLRect> changed;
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
        panel.list.SetArea({0, 0, 200, 150});
        EXPECT_EQ(element.Bounds(), c.large);
        panel.list.SetArea({0, 0, 100, 100});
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
    EXPECT_EQ(panel.list.ElementAt({10, 10}), &above);
    EXPECT_EQ(panel.list.ElementAt({60, 60}), nullptr);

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
    EXPECT_EQ(panel.list.ElementAt(there), &below) << "nothing is drawn there";
    below.ignoresMouse = true;
    EXPECT_EQ(panel.list.ElementAt(there), nullptr);
}

TEST(ElementList, TellsWhatHasToBeDrawnAgain) {
    Panel panel;
    auto& element = panel.list.Add();
    element.SetColor(0xFFFF0000);
    element.SetBounds({10, 10, 20, 20});
    panel.changed.clear();
    element.SetBounds({30, 30, 40, 40});
    EXPECT_EQ(panel.changed, (std::vector<TVLRect>{{10, 10, 20, 20}, {30, 30, 40, 40}}));
    panel.changed.clear();
    element.SetBounds({30, 30, 40, 40});
    EXPECT_TRUE(panel.changed.empty());
    element.SetVisible(false);
    EXPECT_EQ(panel.changed, (std::vector<TVLRect>{{30, 30, 40, 40}}));
    EXPECT_EQ(panel.At(35, 35), kGround);
}

TEST(TextElement, DrawsItsTextInItsPlace) {
    Panel panel;
    auto& text = panel.list.Add<CTextElement>();
    text.SetBounds({10, 40, 90, 55});
    text.SetColor(0xFFFFFFFF);
    const auto firstColumn = [&] {
        for (int32_t x = 0; x < 100; ++x)
            for (int32_t y = 0; y < 100; ++y)
                if ((panel.At(x, y) & 255) > 0x80) return x;
        return 100;
    };
    text.SetText("Ill");
    EXPECT_NEAR(firstColumn(), 11, 2);
    text.SetText("Ill", CTextElement::Align::Right);
    EXPECT_GT(firstColumn(), 70);
    text.SetText("");
    EXPECT_EQ(firstColumn(), 100);
}
