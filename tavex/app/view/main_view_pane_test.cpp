#include "tavex/app/view/main_view_pane.h"

#include "tavex/app/testing/open_program.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/panes/actor_popups.h"
#include "tavex/ui/panes/document_window.h"

namespace {

struct ClassicView : OpenProgram {
    LongRect Frame() const { return document->mainView->GetFrame(); }
    CWindow& Window() const { return *document->Window(); }
};

TEST_F(ClassicView, HasExactlyTheSizeThatIsAskedFor) {
    EXPECT_EQ(Frame().Width() * 3, Frame().Height() * 4) << "the first one";
    for (const auto& [width, height] : {std::pair{400, 300}, {150, 90}}) {
        document->SetAspect(width, height);
        EXPECT_EQ(Frame(), (LongRect{0, 0, height, width}));
        EXPECT_EQ(Window().GetFrame().right, width + 15);
        Do(cmdRedraw);
        EXPECT_EQ(document->drawingBuffer->Width(), width);
    }
    Window().ChangeSize(500, 400);
    EXPECT_EQ(document->mainView->ViewWidth(), 485) << "it follows its window";
    Window().ChangeSize(1, 1);
    EXPECT_EQ(Frame(), (LongRect{0, 0, 16, 16})) << "down to this";
}

TEST_F(ClassicView, CanBeLargerThanTheScreen) {
    document->SetAspect(1600, 1200);
    Do(cmdRedraw);
    EXPECT_EQ(document->drawingBuffer->Width(), 1600);
    const LongRect frame = Frame();
    EXPECT_LT(frame.Width(), 1600);
    EXPECT_EQ(frame.top, 0);
    EXPECT_EQ(frame.left, (1600 - frame.Width()) / 2);

    // What is clicked lies where it is seen.
    const Point head = {int16_t(Part("head")->screenCentre.y), int16_t(Part("head")->screenCentre.x)};
    const LongPt inWindow = document->mainView->FrameToWindow(ToLong(head));
    EXPECT_EQ(inWindow.h, head.h - frame.left);
    actor* found = nullptr;
    ASSERT_TRUE(document->PickActor(head, &found, false));
    EXPECT_EQ(found, Part("head"));

    Window().ChangeSize(500, 400);
    EXPECT_EQ(document->mainView->ViewWidth(), 1600) << "the window shows less of it";
    EXPECT_EQ(document->mainView->Width(), 485);
    document->SetAspect(400, 300);
    EXPECT_EQ(document->mainView->ViewWidth(), 400);
}

TEST_F(ClassicView, FillsTheScreenBesideThePalette) {
    const Rect first = Window().GetBounds();
    for (bool keepsProportions : {false, true}) {
        document->DocumentWindow()->SetConstrainProportions(keepsProportions);
        Window().Zoom(0);
        const Rect filled = Window().GetBounds(), screen = (*GetGrayRgn())->rgnBBox;
        EXPECT_GT(filled.right - filled.left, first.right - first.left);
        EXPECT_LT(filled.right, gModes->Window()->GetBounds().left);
        EXPECT_LE(filled.bottom, screen.bottom);
        EXPECT_EQ(std::abs(Frame().Width() * 3 - Frame().Height() * 4) <= 4, keepsProportions);
        Window().Zoom(0);
        EXPECT_EQ(Window().GetBounds(), first);
    }
}

TEST_F(ClassicView, ThatFillsItsRoomFollowsItAndComesBack) {
    const Rect room = {100, 100, 600, 900}, smaller = {100, 100, 400, 700};
    document->DocumentWindow()->SetMargin({});
    document->DocumentWindow()->SetRoom(room);
    const Rect first = Window().GetBounds();
    Window().Zoom(0);
    document->DocumentWindow()->SetRoom(smaller);
    EXPECT_EQ(Window().GetBounds(), smaller);
    Window().Zoom(0);
    document->DocumentWindow()->SetRoom(room);
    EXPECT_EQ(Window().GetBounds(), first);
}

TEST_F(ClassicView, HasItsPopupsBesideEachOtherAtAnyWidth) {
    for (int width : {800, 300, 120}) {
        Window().ChangeSize(width, 300);
        const CPane &figures = *document->figurePopup, &actors = *document->actorPopup;
        EXPECT_GT(figures.Width(), width < 400 ? width / 3 : 150);
        EXPECT_GT(actors.GetPlace().h, figures.GetPlace().h + figures.Width());
        EXPECT_LT(actors.GetPlace().h + actors.Width(), width);
    }
}

TEST_F(ClassicView, IsWholeInTheCompositedInterfaceAndAfterwards) {
    document->SetAspect(1600, 1200);
    gTavex->SetInterfaceMode(true);
    const LongRect whole = Frame();
    EXPECT_EQ(whole.Width() * 3, whole.Height() * 4);
    EXPECT_EQ(Window().GetFrame(), whole);
    gTavex->SetInterfaceMode(false);
    EXPECT_EQ(Frame(), whole);
    EXPECT_EQ(document->mainView->ViewWidth(), whole.Width());
    EXPECT_LE(Window().GetBounds().right, gModes->Window()->GetBounds().left) << "the palette covers its boxes";
}

}  // namespace
