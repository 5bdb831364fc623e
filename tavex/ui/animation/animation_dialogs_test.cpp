// The dialogs of the Animation menu, filled in by keys as a user would.
#include "tavex/app/testing/open_program.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/dialogs/movie_settings_dialog.h"
#include "tavex/ui/panes/document_window.h"

namespace {

struct AnimationDialogs : OpenProgram {
    // The dialog's first field has the keyboard, with its text selected.
    void Answer(int32_t command, const char* script) {
        host::HostScript(script);
        Do(command);
        EXPECT_EQ(host::HostScriptFailure(), "") << command;
    }
    void KeyHead(int frame, float degrees) {
        document->animController->GoToFrame(frame);
        Part("head")->FindChannelById(kRotateYId)->SetValue(degrees);
    }
    float HeadAt(int frame) {
        document->animController->GoToFrame(frame);
        return Value("head", kRotateYId);
    }
};

TEST_F(AnimationDialogs, LengthIsAskedInFramesOrAsATime) {
    const CAnimController& time = *document->animController;
    Answer(cmdAnimationSetup, "key tab\nkey tab\nkey tab\nkey tab\ntext \"60\"\nkey return\n");
    EXPECT_EQ(time.FrameCount(), 60);
    Answer(cmdAnimationSetup,
           "key tab\nkey tab\nkey tab\nkey tab\nkey tab\nkey tab\nkey tab\ntext \"3\"\nkey return\n");
    EXPECT_EQ(time.FrameCount(), 90) << "the seconds count";
    Answer(cmdAnimationSetup, "key tab\nkey tab\nkey tab\nkey tab\ntext \"7\"\nkey escape\n");
    EXPECT_EQ(time.FrameCount(), 90) << "cancelled";
    Answer(cmdAnimationSetup, "key tab\nkey tab\nkey tab\nkey tab\ntext \"9\"\nkey ctrl+a\ntext \"120\"\nkey return\n");
    EXPECT_EQ(time.FrameCount(), 120) << "all of the text was chosen";
}

TEST_F(AnimationDialogs, UndoBringsBackTheKeysThatAShorterLengthTakes) {
    document->animController->SetFrameCount(30, false, false);
    KeyHead(20, 40);
    Answer(cmdAnimationSetup, "key tab\nkey tab\nkey tab\nkey tab\ntext \"10\"\nkey return\n");
    EXPECT_EQ(document->animController->FrameCount(), 10);
    Do(cmdUndo);
    EXPECT_EQ(HeadAt(20), 40);

    document->dirty = false;
    answer = 2;  // the keys stay, and the new width is worth saving
    Answer(cmdAnimationSetup, "key tab\ntext \"800\"\nkey tab\nkey tab\nkey tab\ntext \"10\"\nkey return\n");
    EXPECT_EQ(HeadAt(20), 40);
    EXPECT_TRUE(document->dirty);
}

TEST_F(AnimationDialogs, AShorterAnimationStandsAtItsEnd) {
    CAnimController& time = *document->animController;
    time.SetFrameCount(30, false, false);
    time.GoToFrame(25);
    host::HostScript("text \"20\"\nkey return\n");
    gAnimPalette->DoCommand(cmdPaletteLength);
    EXPECT_EQ(time.FrameCount(), 20);
    EXPECT_EQ(time.CurrentFrame(), 19);
}

TEST_F(AnimationDialogs, AHeightThatIsNearlyRightStays) {
    document->SetAspect(400, 298);
    Answer(cmdAnimationSetup, "key return\n");
    EXPECT_EQ(document->animController->movie.outputHeight, 480);
    ViewRect view;
    document->GetViewRect(&view);
    EXPECT_EQ(view.Height(), 300) << "the view follows";
}

// A background picture lets the view keep its proportions; those of the movie count more.
TEST_F(AnimationDialogs, TheSizeThatWasTypedCounts) {
    document->SetAspect(400, 250);
    document->DocumentWindow()->SetConstrainProportions(true);
    for (int visit = 0; visit < 2; ++visit) {
        Answer(cmdAnimationSetup, "key tab\ntext \"1280\"\nkey tab\ntext \"720\"\nkey return\n");
        EXPECT_EQ(SizeOfMovie(*document).height, 720);
        ViewRect view;
        document->GetViewRect(&view);
        EXPECT_EQ(view.Width(), 400);
        EXPECT_EQ(view.Height(), 225);
    }
    EXPECT_TRUE(document->DocumentWindow()->AreProportionsConstrained());
}

TEST_F(AnimationDialogs, KeysMoveAndThinOut) {
    document->animController->SetFrameCount(30, false, false);
    document->SelectActor(Part("head"));
    for (int frame : {0, 10, 29}) KeyHead(frame, float(frame));
    EXPECT_NEAR(HeadAt(10), 10, 1e-3f);

    // Frames 1 to 11 become 1 to 21.
    Answer(cmdRetime, "key tab\ntext \"11\"\nkey tab\nkey tab\ntext \"21\"\nkey return\n");
    EXPECT_NEAR(HeadAt(20), 10, 1e-3f);

    // A last frame before the first one keeps the dialog, after a message.
    Answer(cmdRetime, "text \"9\"\nkey tab\ntext \"5\"\nkey return\nwait\nkey return\nwait\nkey escape\n");
    EXPECT_NEAR(HeadAt(20), 10, 1e-3f);
}

}  // namespace
