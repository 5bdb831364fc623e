// Keys on the time line of the standard figure.
#include "tavex/ui/animation/timeline_pane.h"

#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/animation/parameter_graph_view.h"
#include "tavex/ui/animation/parameter_graph_window.h"
#include "tavex/ui/library/library_items.h"

namespace {

struct TimeLine : OpenProgram {
    void SetUp() override {
        OpenProgram::SetUp();
        if (!document) return;
        time = static_cast<TUIAnimController*>(document->animController.get());
        time->SetFrameCount(30, false, true);
        gTavex->DoCommand(cmdAnimationPalette);
        ASSERT_TRUE(gAnimPalette->IsOpen());
        pane = gAnimPalette->TimeLine();
        document->SelectActor(Part("lForeArm"));
    }
    void TearDown() override {
        if (document) gAnimPalette->Close(false);
        OpenProgram::TearDown();
    }

    int Row(std::string_view part, int channelId = 0) {
        int found = -1;
        for (int row = 0; const auto& each : pane->ListRows()) {
            const bool isChannel = each.channel && each.channel->channelId == channelId;
            if (each.object == Part(part) && (channelId ? isChannel : !each.channel)) found = row;
            ++row;
        }
        return found;
    }
    std::vector<int> Keys(std::string_view part, int channelId) const {
        std::vector<int> frames;
        for (const KeyRecord& key : Part(part)->FindChannelById(channelId)->track->Keys()) frames.push_back(key.frame);
        return frames;
    }
    void Choose(int firstRow, int lastRow, int firstFrame, int lastFrame) {
        pane->SelectCells({firstRow, lastRow, firstFrame, lastFrame});
    }

    TUITimePane* pane = nullptr;
    TUIAnimController* time = nullptr;
};
using Frames = std::vector<int>;

TEST_F(TimeLine, KeysWhatTheCurrentRowStandsFor) {
    time->GoToFrame(10);
    pane->BecomeGopher(true);
    gAnimPalette->DoCommand(cmdAddKeys);
    EXPECT_EQ(gGopher, pane) << "Delete is still for its keys";
    EXPECT_EQ(Keys("lForeArm", kRotateXId), Frames({0, 10}));
    EXPECT_EQ(Keys("lForeArm", kScaleId), Frames({0, 10})) << "a closed element stands for all its parameters";
    EXPECT_EQ(Keys("head", kRotateXId), Frames({0}));

    pane->ToggleRow(Row("lForeArm"));
    pane->SelectRow(Row("lForeArm", kRotateXId));
    gAnimPalette->DoCommand(cmdDeleteKeys);
    EXPECT_EQ(Keys("lForeArm", kRotateXId), Frames({0}));
    EXPECT_EQ(Keys("lForeArm", kScaleId), Frames({0, 10}));
    gTavex->DoCommand(cmdUndo);
    EXPECT_EQ(Keys("lForeArm", kRotateXId), Frames({0, 10}));

    time->keysOfAllElements = true;
    time->GoToFrame(20);
    gAnimPalette->DoCommand(cmdAddKeys);
    EXPECT_EQ(Keys("head", kRotateXId), Frames({0, 20}));
    EXPECT_EQ(Keys("lForeArm", kRotateXId), Frames({0, 10, 20}));
    pane->DoCommand(cmdClear);
    EXPECT_EQ(Keys("lForeArm", kRotateXId), Frames({0, 10}));
    EXPECT_EQ(Keys("lForeArm", kScaleId), Frames({0, 10, 20})) << "only of the row that is selected";
}

TEST_F(TimeLine, AClosedFigureHidesItsElementsButNotWhichIsCurrent) {
    pane->ToggleRow(0);
    time->GoToFrame(10);
    gAnimPalette->DoCommand(cmdAddKeys);
    EXPECT_EQ(Keys("lForeArm", kRotateXId), Frames({0, 10}));
    EXPECT_EQ(Keys("head", kRotateXId), Frames({0}));
    pane->SetInterpolation(kLinearKey);
    EXPECT_TRUE(Part("lForeArm")->FindChannelById(kRotateXId)->track->KeyFlagsAtFrame(10) & kLinearKey);

    pane->SelectRow(0);
    gAnimPalette->DoCommand(cmdAddKeys);
    EXPECT_EQ(Keys("head", kRotateXId), Frames({0, 10})) << "its row stands for all of them";
}

TEST_F(TimeLine, BlocksOfKeysMoveAreCopiedAndDeleted) {
    const int first = Row("lShldr"), last = Row("lForeArm");
    ASSERT_EQ(last, first + 1);
    Choose(first, last, 5, 6);
    pane->EditKeys(cmdAddKeys);
    pane->MoveKeys(pane->Selection(), 10, false);
    EXPECT_EQ(Keys("lShldr", kRotateXId), Frames({0, 15, 16}));
    pane->MoveKeys(pane->KeysIn({first, first, 15, 16}), 4, true);
    EXPECT_EQ(Keys("lShldr", kRotateXId), Frames({0, 15, 16, 19, 20}));
    EXPECT_EQ(Keys("lForeArm", kRotateXId), Frames({0, 15, 16}));

    Choose(first, last, 15, 15);
    pane->DoCommand(cmdCopy);
    Choose(first, last, 25, 25);
    pane->DoCommand(cmdPaste);
    EXPECT_EQ(Keys("lForeArm", kRotateXId), Frames({0, 15, 16, 25}));
    pane->MoveCopied();
    EXPECT_EQ(Keys("lForeArm", kRotateXId), Frames({0, 16, 25})) << "what was copied left its place";
    Choose(first, last, 27, 27);
    pane->MoveCopied();
    EXPECT_EQ(Keys("lForeArm", kRotateXId), Frames({0, 16, 27})) << "and goes on from where it went";
    Choose(first, last, 0, 29);
    pane->DoCommand(cmdClear);
    EXPECT_EQ(Keys("lShldr", kRotateXId), Frames({0}));
}

TEST_F(TimeLine, ChosenAndCopiedKeysStayThoseOfTheirElements) {
    ApplyLibraryEntry(*document, {LibraryKind::Prop, "Basic Props", "Ball"});
    const ObjectRef<actor> ball(gCurrentActor);
    actor* const arm = Part("lForeArm");
    const std::vector<actor*> all = {arm, Part("hip"), Part("head"), Part("lHand"), ball.Get()};
    const auto rowOf = [&](const actor* object) {
        const auto& rows = pane->ListRows();
        return int(std::ranges::find(rows, object, &TUITimePane::Row::object) - rows.begin());
    };
    const auto expectKeys = [&](const actor* chosen, const Frames& expected, const char* after) {
        for (actor* object : all) {
            Frames frames;
            for (const KeyRecord& key : object->FindChannelById(kRotateXId)->track->Keys()) frames.push_back(key.frame);
            EXPECT_EQ(frames, object == chosen ? expected : Frames({0, 10})) << object->displayName << ": " << after;
        }
    };
    const struct {
        const char* what;
        actor* chosen;
        std::function<void()> change;
    } cases[] = {
        {"its figure is closed", arm, [&] { pane->ToggleRow(0); }},
        {"the figure above is opened", ball, [&] { pane->ToggleRow(0); }},
        {"an element above is opened", arm, [&] { pane->ToggleRow(Row("head")); }},
        {"the figure above is closed", ball, [&] { pane->ToggleRow(0); }},
        {"it moves into the figure", ball,
         [&] { ball->SetParent(Part("head"), {.keepsPlace = true, .joinsFigure = true}); }},
    };
    for (const auto& [what, chosen, change] : cases) {
        time->GoToFrame(0);
        for (actor* object : all) {
            object->FindChannelById(kRotateXId)->track->DeleteKeysInRange(1, 29);
            object->FindChannelById(kRotateXId)->SetValueAtFrame(10, 10);
        }
        Choose(rowOf(chosen), rowOf(chosen), 9, 11);
        pane->DoCommand(cmdCopy);
        change();
        pane->DoCommand(cmdClear);
        expectKeys(chosen, {0}, what);
        chosen->FindChannelById(kRotateXId)->SetValueAtFrame(10, 10);
        time->GoToFrame(19);
        pane->MoveCopied();
        expectKeys(chosen, {0, 20}, what);
    }
    Choose(rowOf(ball), rowOf(ball), 9, 11);
    document->Remove(ball);
    EXPECT_FALSE(pane->HasBlock()) << "nobody is left";
}

TEST_F(TimeLine, LeavesNothingChosenWhenItIsClosed) {
    const int head = Row("head");
    Choose(head, head, 5, 20);
    gAnimPalette->Close(false);
    time->GoToFrame(10);
    gAnimPalette->DoCommand(cmdAddKeys);
    EXPECT_EQ(Keys("head", kRotateXId), Frames({0}));
    EXPECT_EQ(Keys("lForeArm", kRotateXId), Frames({0, 10}));
}

TEST_F(TimeLine, ButtonsReachTheArmInAChosenSleeve) {
    gAnimPalette->Close(false);
    figure& wearer = *document->currentFigure;
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    document->currentFigure->ConformTo(&wearer);
    document->SelectActor(Part("lShldr"));
    EXPECT_EQ(pane->ListRows()[pane->CurrentRow()].object, wearer.PartNamed("lShldr")) << "its keys are there";
    const auto keys = [&](std::string_view part) {
        Frames frames;
        for (const KeyRecord& key : wearer.PartNamed(part)->FindChannelById(kRotateXId)->track->Keys())
            frames.push_back(key.frame);
        return frames;
    };
    wearer.PartNamed("lShldr")->FindChannelById(kRotateXId)->SetValueAtFrame(40, 15);
    gAnimPalette->DoCommand(cmdNextKey);
    EXPECT_EQ(time->CurrentFrame(), 15);
    gAnimPalette->DoCommand(cmdDeleteKeys);
    EXPECT_EQ(keys("lShldr"), Frames({0}));

    for (const bool wholeFigure : {false, true}) {
        time->keysOfAllElements = wholeFigure;
        gAnimPalette->DoCommand(cmdAddKeys);
        EXPECT_EQ(keys("lShldr"), Frames({0, 15}));
        EXPECT_EQ(keys("lShin"), wholeFigure ? Frames({0, 15}) : Frames({0}));
        EXPECT_EQ(Keys("lShldr", kRotateXId), Frames({0, 15})) << "the sleeve";
        gTavex->DoCommand(cmdUndo);
        for (const auto& found : {keys("lShldr"), keys("lShin"), Keys("lShldr", kRotateXId)})
            EXPECT_EQ(found, Frames({0})) << wholeFigure;
    }

    wearer.PartNamed("lShldr")->FindChannelById(kRotateXId)->SetValueAtFrame(40, 15);
    time->RetimeRange(0, 15, 0, 20);
    EXPECT_EQ(keys("lShldr"), Frames({0, 20}));
    for (const int scope : {1, 2}) {
        document->ReduceOrResampleKeys(scope, 2, 10 / scope, 0, 20);
        EXPECT_EQ(keys("lShldr").size(), 1 + size_t(2 * scope));
    }

    time->keysOfAllElements = false;
    document->SelectActor(Part("BODY"));
    time->GoToFrame(20);
    gAnimPalette->DoCommand(cmdDeleteKeys);
    EXPECT_EQ(keys("BODY").back(), 15);
    EXPECT_EQ(keys("lShldr").back(), 20) << "the body alone is chosen";
}

TEST_F(TimeLine, RowsOfClothesStandForTheirOwnKeys) {
    figure& wearer = *document->currentFigure;
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = *document->currentFigure;
    shirt.ConformTo(&wearer);
    const auto keys = [](const figure& person, std::string_view part) {
        Frames frames;
        for (const KeyRecord& key : person.PartNamed(part)->FindChannelById(kRotateXId)->track->Keys())
            frames.push_back(key.frame);
        return frames;
    };
    const auto rowOf = [&](const actor* part) {  // of the figure without one
        int found = 0;
        while (pane->ListRows()[size_t(found)].person != &shirt || pane->ListRows()[size_t(found)].object != part)
            ++found;
        return found;
    };
    actor* const sleeve = shirt.PartNamed("lShldr");
    for (const bool isOpen : {false, true}) {
        if (isOpen) pane->ToggleRow(rowOf(nullptr));
        for (const bool wholeFigure : {false, true}) {
            time->keysOfAllElements = wholeFigure;
            wearer.PartNamed("lShldr")->FindChannelById(kRotateXId)->SetValueAtFrame(40, 15);
            pane->SetSelection(15, rowOf(isOpen ? sleeve : nullptr));
            pane->EditKeys(cmdDeleteKeys);
            EXPECT_EQ(keys(wearer, "lShldr"), Frames({0, 15})) << isOpen << wholeFigure;
            wearer.PartNamed("lShldr")->FindChannelById(kRotateXId)->track->DeleteKeysInRange(15, 15);
            pane->EditKeys(cmdAddKeys);
            EXPECT_EQ(keys(shirt, "lShldr"), Frames({0, 15})) << isOpen << wholeFigure;
            EXPECT_EQ(keys(shirt, "chest"), !isOpen || wholeFigure ? Frames({0, 15}) : Frames({0}));
            EXPECT_EQ(keys(wearer, "lShldr"), Frames({0})) << isOpen << wholeFigure;
            gTavex->DoCommand(cmdUndo);
        }
    }
    // Chosen in the view, the sleeve stands for the arm, too.
    time->keysOfAllElements = false;
    document->SelectActor(Part("chest"));
    gAnimPalette->Refresh();
    document->SelectActor(sleeve);
    gAnimPalette->Refresh();
    pane->EditKeys(cmdAddKeys);
    EXPECT_EQ(keys(wearer, "lShldr"), Frames({0, 15}));
}

TEST_F(TimeLine, PastesOnlyIntoTheChosenParameters) {
    const int element = Row("lForeArm");
    pane->ToggleRow(element);
    const auto channel = [&](int below) { return pane->ListRows()[size_t(element + below)].channel; };
    for (const int below : {1, 2, 3}) channel(below)->SetValueAtFrame(0.25f * float(below), 3);
    const auto paste = [&](int lastCopied, int frame) {
        Choose(element + 1, element + lastCopied, 3, 3);
        pane->DoCommand(cmdCopy);
        Choose(element + 1, element + 2, frame, frame);
        pane->DoCommand(cmdPaste);
        EXPECT_LT(channel(3)->track->FindKey(frame), 0);
        return std::pair{channel(1)->ValueAtFrame(float(frame)), channel(2)->ValueAtFrame(float(frame))};
    };
    EXPECT_EQ(paste(1, 20), std::pair(0.25f, 0.25f)) << "the keys of one go into each";
    EXPECT_EQ(paste(3, 25), std::pair(0.25f, 0.5f)) << "of several, each takes its own";
}

TEST_F(TimeLine, AndTheGraphShowTheSameParameter) {
    OpenParameterGraph(*document, false);
    const auto isGraph = [](CDirector* each) { return dynamic_cast<CParmGraphWindow*>(each) != nullptr; };
    auto* graph = dynamic_cast<CParmGraphWindow*>(*std::ranges::find_if(document->Directors(), isGraph));
    pane->ToggleRow(Row("lForeArm"));
    for (const int channel : {kScaleId, kRotateXId}) {
        pane->SelectRow(Row("lForeArm", channel));
        gTavex->Idle();
        EXPECT_EQ(graph->GetChannel()->channelId, channel);
    }
    const auto needsDrawing = [&] { return !EmptyRgn(pane->Window()->MacWindow()->updateRgn); };
    gTavex->UpdateWindows();
    ASSERT_FALSE(needsDrawing());
    Part("lForeArm")->SetCurrentChannel(Part("lForeArm")->FindChannelById(kScaleId));
    gTavex->Idle();
    EXPECT_TRUE(needsDrawing()) << "the time line follows, too";

    Part("lForeArm")->SetDisplayName("Wing");
    gTavex->Idle();
    Str255 title;
    graph->Window()->GetTitle(title);
    EXPECT_EQ(WindowsText(title), "Wing");

    document->animController->SetFrameCount(100, false, false);
    document->animController->GoToFrame(80);
    graph->IdleUpdate();
    EXPECT_TRUE(graph->View()->GetVisibleX().Contains(81));
}

TEST_F(TimeLine, InterpolationAndBreaksReachEachTrackOnce) {
    Choose(Row("lForeArm"), Row("lForeArm"), 8, 8);
    pane->SetInterpolation(kLinearKey);
    const CKeyTrack& track = *Part("lForeArm")->FindChannelById(kRotateXId)->track;
    EXPECT_TRUE(track.KeyFlagsAtFrame(8) & kLinearKey);
    pane->ToggleBreaks();
    EXPECT_TRUE(track.IsBreakAt(8));
    // The open row and the rows below it stand for the same keys.
    pane->ToggleRow(Row("lForeArm"));
    const TUITimePane::Row below = pane->ListRows()[size_t(Row("lForeArm", kRotateXId))];
    EXPECT_TRUE(pane->Selection().Includes(below));
    pane->ToggleBreaks();
    EXPECT_FALSE(track.IsBreakAt(8));
}

TEST_F(TimeLine, KeepsTheLoopInsideTheAnimation) {
    time->SetLoopStart(-5);
    time->SetLoopEnd(500);
    pane->DrawNow();
    EXPECT_EQ(time->loopStart, 0);
    EXPECT_EQ(time->loopEnd, 29);
}

TEST_F(TimeLine, CommandsKeyTheNeighbouringFrames) {
    const struct {
        int32_t command;
        int frame;
        bool wholeFigure;
    } cases[] = {{cmdKeyElementNextFrame, 6, false},
                 {cmdKeyElementPreviousFrame, 4, false},
                 {cmdKeyNextFrame, 6, true},
                 {cmdKeyPreviousFrame, 4, true}};
    for (const auto& [command, frame, wholeFigure] : cases) {
        time->GoToFrame(5);
        Do(command);
        EXPECT_EQ(int(time->CurrentFrame()), frame) << command;
        EXPECT_EQ(Keys("lForeArm", kRotateXId), Frames({0, frame})) << command;
        EXPECT_EQ(Keys("head", kRotateXId).size(), wholeFigure ? 2u : 1u) << command;
        gTavex->DoCommand(cmdUndo);
        EXPECT_EQ(Keys("lForeArm", kRotateXId), Frames({0})) << command;
    }
    time->GoToFrame(7);
    Do(cmdKeyFigure);
    EXPECT_EQ(Keys("head", kRotateXId), Frames({0, 7}));
    Do(cmdUnkeyFigure);
    EXPECT_EQ(Keys("head", kRotateXId), Frames({0}));
}

}  // namespace
