// Keys, palettes and windows as the application and its document keep them in step.
#include "platform/memory.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/fileformat/scene_writer.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/animation/parameter_graph_window.h"
#include "tavex/ui/animation/timeline_pane.h"
#include "tavex/ui/editors/hierarchy_window.h"
#include "tavex/ui/editors/joint_editor.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/modes/mode_palette_panes.h"
#include "tavex/ui/panes/document_window.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/walk/walk_designer_window.h"

namespace {

struct Application : OpenProgram {
    static void Press(int key, int modifiers = 0, int character = 0) {
        const EventRecord event{.what = keyDown, .modifiers = uint16_t(modifiers)};
        gTavex->DoKeyDown(int16_t(character), int16_t(key), &event);
    }
    TUIAnimController& Time() const { return static_cast<TUIAnimController&>(*document->animController); }
    int CountGraphs() const {
        return int(std::ranges::count_if(document->Directors(),
                                         [](CDirector* each) { return dynamic_cast<CParmGraphWindow*>(each); }));
    }
    void StartAnew() {
        document->skipSavePrompt = true;
        gTavex->CreateDocument();
        document = gTavex->document;
    }
};

TEST_F(Application, HasAllThatTheEngineNeeds) {
    EXPECT_TRUE(gServices.IsComplete());
}

TEST_F(Application, GivesItsReserveWhenMemoryIsShort) {
    host::SetMemoryCeiling(100'000);
    const Handle first = NewHandle(90'000), second = NewHandle(90'000);
    host::SetMemoryCeiling(0);
    EXPECT_TRUE(first && second);
    DisposeHandle(first);
    DisposeHandle(second);
    gApplication->CheckReserve();
}

TEST_F(Application, KeysDoWhatTheButtonsOfTheAnimationPaletteDo) {
    Time().SetFrameCount(10, false, false);
    Time().GoToFrame(6);
    SetValue("lHand", kRotateXId, 20);
    Part("lHand")->KeyChannelsAtCurrentFrame(false);
    Time().GoToFrame(0);
    Time().keysOfAllElements = true;
    const struct {
        const char* what;
        int key, modifiers, frame;
    } steps[] = {
        {"the key of another part", kKeyTab, 0, 6}, {"to the end", kKeyRight, cmdKey, 9},
        {"round to the start", kKeyRight, 0, 0},    {"and back", kKeyLeft, 0, 9},
        {"the key before", kKeyLeft, shiftKey, 6},  {"rows leave the frame alone", kKeyDown, optionKey, 6},
        {"to the start", kKeyLeft, optionKey, 0},
    };
    for (const auto& step : steps) {
        Press(step.key, step.modifiers);
        EXPECT_EQ(Time().CurrentFrame(), step.frame) << step.what;
    }

    Time().GoToFrame(3);
    host::HostScript("wait ms 700\nkey x\n");  // into the third round
    Press(kKeyReturn);
    EXPECT_EQ(Time().CurrentFrame(), 3) << "a key goes back to where playing began";
    EXPECT_NEAR(document->achievedRate, 30, 2) << "measured over a whole round";

    Time().GoToFrame(9);
    SetValue("lHand", kRotateXId, 50);
    const struct {
        int32_t command;
        int frames, lastKey;
    } lengths[] = {{cmdDropLastFrame, 9, 8}, {cmdUndo, 10, 9}, {cmdUndo, 9, 8}, {cmdUndo, 10, 9}};
    for (const auto& [command, frames, lastKey] : lengths) {
        Do(command);
        EXPECT_EQ(Time().FrameCount(), frames);
        EXPECT_EQ(Part("lHand")->FindChannelById(kRotateXId)->track->Keys().back().frame, lastKey);
    }
}

// What a scene file leaves out is then right, too.
TEST_F(Application, ANewSceneTakesNothingFromTheOneBefore) {
    const auto text = [&] {
        SceneWriter out;
        document->Write(out);
        return out.Text();
    };
    StartAnew();
    const std::string fresh = text();
    for (const int32_t command :
         std::initializer_list<int32_t>{cmdLoopInterpolation, cmdQuaternionInterpolation, cmdAutoBalance, cmdUseLimits,
                                        cmdHandLock, cmdFastTracking, cmdDepthCue, cmdGroundShadows, cmdBendBodies,
                                        cmdHeadGuides, cmdGreenOnBlack, cmdCreateSpotLight})
        Do(command);
    gShadowColor = {};
    newWinWidth = 100, newWinHeight = 50, newWinDPI = 300;
    gSceneRenderer->Ns = 7;
    StartAnew();
    EXPECT_EQ(text(), fresh);
    EXPECT_FALSE(gLoopInterpolation) << "nor does it act unseen";
}

TEST_F(Application, KeysChooseNoToolThatIsGrey) {
    Do(cmdFrontCamera);
    Press(0, 0, '3');
    Press(0, 0, 'f');
    EXPECT_NE(gCurrentTool, kFocalTool);
    Do(cmdMainCamera);
    Press(0, 0, 'f');
    EXPECT_EQ(gCurrentTool, kFocalTool);
    Press(0, 0, '1');

    constexpr int32_t kRotateButton = 8204;
    const auto* const rotate = gModes->Window()->Find<CPictureButton>(kRotateButton);
    Press(0, 0, 'r');
    EXPECT_TRUE(rotate->GetValue());
    Press(0, 0, 'c');
    EXPECT_FALSE(rotate->GetValue()) << "the colour tool has no button, and is on alone";
    Press(0, 0, 'r');
}

TEST_F(Application, LightModeReturnsToTheLightChosenLast) {
    actor* const second = document->FindActor("LIGHT2");
    document->SelectActor(second);
    Press(0, 0, '1');
    Press(0, 0, '4');
    EXPECT_EQ(gCurrentActor, second);

    // Its dials tell the colour that was chosen for it.
    static_cast<light*>(second)->SetColour({0xFFFF, 0, 0}, true);
    gModes->RefreshWindow();
    constexpr int32_t kGreen = 8240;
    Str255 green;
    gModes->Window()->Find<CParmValue>(kGreen)->GetText(green);
    EXPECT_EQ(WindowsText(green), "0.000");
    Press(0, 0, '1');
}

TEST_F(Application, GraphsGoWithWhatTheyShow) {
    document->DoCommand(cmdGraph);
    Do(cmdCreateBall);
    EXPECT_EQ(gCurrentActor->displayName, "Ball_1");
    Do(cmdCreateBall);
    EXPECT_EQ(gCurrentActor->displayName, "Ball_2");
    document->DoCommand(cmdGraph, true);
    ASSERT_EQ(CountGraphs(), 2);
    document->SelectActor(Part("head"));
    document->DoCommand(cmdGraph, true);
    document->SelectActor(document->FindActor("Ball_2"));
    Do(cmdRedraw);
    Do(cmdDeleteObject);
    EXPECT_EQ(CountGraphs(), 1) << "that of the head";
    Do(cmdDeleteFigure);
    EXPECT_EQ(CountGraphs(), 0);
}

TEST_F(Application, LightsThatAreShownAreAlsoShownInTheNextDocument) {
    const auto isShown = [&] {
        return document->display.lightDisplay && !document->FindActor("LIGHT1")->HasFlag(kActorOff);
    };
    EXPECT_FALSE(isShown());
    Do(cmdLightIndicators);
    StartAnew();
    EXPECT_TRUE(isShown());
    Do(cmdLightIndicators);
    StartAnew();
    EXPECT_FALSE(isShown());
}

TEST_F(Application, PalettesCloseWithTheDocumentAndKeepTheirPlaces) {
    for (int32_t command : {cmdLibraries, cmdWalkDesigner, cmdJointEditor, cmdHierarchyEditor, cmdHierarchyEditor})
        Do(command);
    ASSERT_TRUE(document->hierarchyWindow->Window()->IsVisible());
    document->hierarchyWindow->Window()->Move(70, 90);
    gJointEditor->Window()->Move(120, 100);
    document->skipSavePrompt = true;
    ASSERT_TRUE(gTavex->CloseOpenDocument());
    gAnimPalette->TimeLine()->DoCommand(cmdClear);  // the keys may have stayed with it
    EXPECT_FALSE(gLibraries->Window()->IsVisible());
    EXPECT_FALSE(gWalkDesignWindow->Window()->IsVisible());
    EXPECT_EQ(gPreferences.jointTweakLoc.h, 120);

    gTavex->CreateDocument();
    document = gTavex->document;
    EXPECT_TRUE(gLibraries->Window()->IsVisible()) << "it comes back with the next one";
    Do(cmdLibraries);
    Do(cmdHierarchyEditor);
    EXPECT_EQ(document->hierarchyWindow->Window()->GetBounds().left, 70);
    document->hierarchyWindow->Window()->Close();
    EXPECT_FALSE(document->hierarchyWindow);
}

TEST_F(Application, AnOpenEditorPassesMenusOnAndGivesTheKeysBackWhenItCloses) {
    for (int32_t command : {cmdJointEditor, cmdGroupEditor, cmdWalkDesigner, cmdLibraries, cmdHierarchyEditor}) {
        Do(command);
        EXPECT_NE(gGopher, document->firstReceiver) << command;
        EXPECT_TRUE(IsOffered(cmdSaveAs)) << command;
        gGopher->DoCommand(cmdClose);
        ASSERT_EQ(gTavex->document, document) << command;
        EXPECT_EQ(gGopher, document->firstReceiver) << command;
    }
    EXPECT_FALSE(document->hierarchyWindow);
    EXPECT_FALSE(Part("chest")->showOrigin) << "the joint editor's marker";
}

TEST_F(Application, ComingBackToTheProgramLeavesTheTimeLineAsItWas) {
    Do(cmdAnimationPalette);
    TUITimePane& timeLine = *gAnimPalette->TimeLine();
    const int row = timeLine.CurrentRow();
    timeLine.ToggleRow(row);
    timeLine.SelectCells({row + 1, row + 2, 0, 0});
    const size_t rows = timeLine.ListRows().size();
    gTavex->Suspend();
    gTavex->Resume();
    EXPECT_EQ(timeLine.ListRows().size(), rows);
    EXPECT_EQ(timeLine.Selection().owners.size(), 2u);
    Do(cmdAnimationPalette);
}

TEST_F(Application, GraphsComeBackWhereTheUserHasPutThem) {
    const Restoring before(gPreferences, gPreferences);
    gPreferences.graphPaletteLoc = {120, 90};
    const auto open = [] {
        OpenParameterGraph(*gTavex->document, true);
        return dynamic_cast<CParmGraphWindow*>(gTavex->document->Directors().back());
    };
    CParmGraphWindow* graph = open();
    ASSERT_TRUE(graph);
    EXPECT_EQ(graph->Window()->GetBounds().left, 90);
    graph->Window()->ChangeSize(500, 300);
    graph->Close(false);
    EXPECT_EQ(gPreferences.graphPaletteSize.h, 500);
    EXPECT_EQ(open()->Window()->GetFrame().Height(), 300);
}

TEST_F(Application, TheDialsFoldAway) {
    const auto height = [] { return gModes->Window()->GetFrame().Height(); };
    const int32_t withDials = height();
    ASSERT_TRUE(IsOffered(cmdParameterDials));
    Do(cmdParameterDials);
    EXPECT_LT(height(), withDials / 2);
    StartAnew();
    EXPECT_LT(height(), withDials / 2);
    Do(cmdEditingTools);
    Do(cmdParameterDials);
    EXPECT_TRUE(gModes->Window()->IsVisible());
    EXPECT_EQ(height(), withDials);
}

TEST_F(Application, MenusOfferWhatTheSceneAllows) {
    EXPECT_TRUE(IsOffered(cmdChangeParent));
    delete Part("hair");
    EXPECT_FALSE(IsOffered(cmdFigureParent)) << "the ground is the only prop";
    Do(cmdCreateBox);
    for (int32_t command : {cmdChangeParent, cmdFigureParent, cmdReplacePart})
        EXPECT_TRUE(IsOffered(command)) << command;

    const Restoring preference(gPreferences.genitalsOn, true);
    Do(cmdGenitalia);
    EXPECT_FALSE(gPreferences.genitalsOn);
    document->SetGenitalsDisabled(true);
    EXPECT_FALSE(IsOffered(cmdGenitalia)) << "a scene that is locked stays so";
}

TEST_F(Application, TheMenuTellsThatTheViewShowsASketch) {
    const auto isChecked = [] {
        gBartender->UpdateAllMenus();
        const int16_t id = gBartender->MenuOf(cmdSketchRender);
        int16_t item = 1, mark = 0;
        while (gBartender->CommandOf(id << 16 | item) != cmdSketchRender) ++item;
        GetItemMark(GetMenuHandle(id), item, &mark);
        return mark != 0;
    };
    document->DocumentWindow()->SetViewSize(160, 120);
    EXPECT_FALSE(isChecked());
    Do(cmdSketchRender);
    EXPECT_TRUE(isChecked());
    Do(cmdRedraw);
    EXPECT_FALSE(isChecked());
}

TEST_F(Application, AClickOnAPartGoesThroughTheZoneOfItsMagnet) {
    actor* const chest = Part("chest");
    Do(cmdCreateMagnet);
    actor* found = nullptr;
    const Point beside = {int16_t(chest->screenCentre.y + 20), int16_t(chest->screenCentre.x + 20)};
    ASSERT_TRUE(document->PickActor(beside, &found, false));
    EXPECT_EQ(found->displayName, chest->displayName);
}

TEST_F(Application, TheMagnetOfTheSelectedPartAloneIsShown) {
    Do(cmdCreateMagnet);
    const ObjectRef<actor> magnet(gCurrentActor);
    Do(cmdCurrentDeformer);
    for (const auto& [name, isShown] : {std::pair{"lHand", false}, {"chest", true}}) {
        document->SelectActor(Part(name));
        gTavex->Idle();
        EXPECT_EQ(!magnet->HasFlag(kActorOff), isShown) << name;
    }
}

TEST_F(Application, TwistTurnsACameraAboutItsLineOfSight) {
    camera* const eye = document->currentCamera;
    document->SelectActor(eye);
    const auto sight = [&] { return Normalized(MatrixTransformDirection({0, 0, 1}, eye->WorldMatrix())); };
    for (const Vector3 angles : {Vector3{0, 0, 0}, Vector3{0, 90, 0}, Vector3{-90, 0, 0}}) {
        for (int axis = 0; axis < 3; ++axis) eye->FindChannelById(kRotateXId + axis)->SetValue(angles[axis]);
        Do(cmdEvaluateRedraw);
        const Vector3 before = sight();
        Point end = {100, 130};
        TwistTask()->BeginTracking({100, 100});
        TwistTask()->KeepTracking(end, {100, 100}, {100, 100});
        TwistTask()->EndTracking(end, end, {100, 100});
        EXPECT_LT(Length(sight() - before), 0.01f) << angles.x << " " << angles.y;
    }
}

TEST_F(Application, TheImageMapsOfTheSceneAreListed) {
    gImageMaps.AddTextureMap("stripes.png", "");
    const Restoring phase(gTavex->phase, CApplication::Phase::Running);
    gTavex->DoCommand(cmdImageMaps);
    host::HostScript("wait\nexpect window \"Image Maps\"\nshot build/pictures/image_maps.png");
    while (!host::HostScriptDone()) gTavex->ProcessOneEvent();
    EXPECT_EQ(host::HostScriptFailure(), "");
}

}  // namespace
