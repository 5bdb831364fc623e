#include "tavex/ui/manager/manager.h"

#include "classlib/desktop.h"
#include "platform/files.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/app/view/figure_ring.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/quick_slots.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/manager/element_numbers.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/panes/document_window.h"
#include "tavex/ui/toolkit/element.h"

namespace {

struct CompositedInterface : OpenProgram {
    void SetUp() override {
        OpenProgram::SetUp();
        gTavex->SetInterfaceMode(true);
    }

    void TearDown() override {
        gTavex->SetInterfaceMode(false);
        host::DeleteFileA(LayoutPath().c_str());
        OpenProgram::TearDown();
    }

    static std::string LayoutPath() { return ProgramFilePath(QuickSlotPath(0, QuickSlot::WindowLayout)); }

    static CInterfaceElement& Element(int number) {
        gInterfaceManager->Refresh();
        return *gInterfaceManager->GetElement(number);
    }
    static int32_t LeftOfDials() { return Element(kDialsPlate).Bounds().left; }
};

}  // namespace

TEST_F(CompositedInterface, ANewViewIsExactlyFourToThreeAndLiesInItsArea) {
    gTavex->CreateDocument();
    document = gTavex->document;
    EXPECT_EQ(document->mainView->Width() * 3, document->mainView->Height() * 4);
    const LongRect window = ToLong(document->Window()->GetBounds());
    EXPECT_EQ(window.Common(ToLong(gInterfaceManager->GetViewArea())), window);

    // One that was asked for keeps its size in the other interface and back.
    document->SetAspect(500, 300);
    gTavex->SetInterfaceMode(false);
    gTavex->SetInterfaceMode(true);
    EXPECT_EQ(document->mainView->Width(), 500);
    EXPECT_EQ(document->mainView->Height(), 300);
}

TEST_F(CompositedInterface, EditorsOpenBesideWhatTheyServeAndBesideEachOther) {
    const Restoring before(gPreferences, gPreferences);
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    std::set<std::pair<int, int>> corners;
    for (const int32_t command : {cmdHierarchyEditor, cmdGraph, cmdJointEditor, cmdGroupEditor, cmdWalkDesigner}) {
        const std::vector<CWindow*> open = gDesktop->floatingWindows;
        Do(command);
        for (const CWindow* window : gDesktop->floatingWindows) {
            if (std::ranges::count(open, window) || !window->IsVisible()) continue;
            const Rect place = window->GetBounds();
            EXPECT_LE(place.right, LeftOfDials()) << command;
            EXPECT_TRUE(place.left >= screen.left && place.bottom <= screen.bottom) << command;
            EXPECT_TRUE(corners.insert({place.top, place.left}).second) << command;
        }
    }
    EXPECT_EQ(corners.size(), 5u);
    Do(cmdHidePalettes);
}

TEST_F(CompositedInterface, AViewThatFillsItsAreaEndsAtTheDials) {
    document->DocumentWindow()->Zoom(0);
    for (const int32_t command : {cmdLibraries, cmdLibraries}) {
        Do(command);
        EXPECT_LE(document->Window()->GetBounds().right, LeftOfDials());
    }
}

TEST_F(CompositedInterface, TheLayoutComesBackUnlessItsFileIsDamaged) {
    gTavex->DoCommand(cmdLightControls);
    gTavex->SetInterfaceMode(false);
    gTavex->SetInterfaceMode(true);
    EXPECT_FALSE(Element(kLightBall).IsShown());

    gTavex->SetInterfaceMode(false);
    ASSERT_TRUE(host::ReplaceWholeFile(LayoutPath(), host::ReadWholeFile(LayoutPath())->substr(0, 10)));
    gTavex->SetInterfaceMode(true);
    EXPECT_TRUE(Element(kLightBall).IsShown());
}

TEST_F(CompositedInterface, TheAnimationPaletteStaysOpenInTheOtherInterface) {
    gTavex->DoCommand(cmdAnimationPalette);
    EXPECT_FALSE(gAnimPalette->Window()->IsVisible());
    EXPECT_FALSE(Element(kAnimationPlate).IsShown());
    gTavex->SetInterfaceMode(false);
    EXPECT_TRUE(gAnimPalette->Window()->IsVisible());
    gTavex->DoCommand(cmdAnimationPalette);
}

TEST_F(CompositedInterface, EveryControlHasAName) {
    for (int number = 0; number <= kFirstDial; ++number) {
        const CInterfaceElement* element = gInterfaceManager->GetElement(number);
        EXPECT_TRUE(!element || element->ignoresMouse || !element->caption.empty()) << number;
    }
}

TEST_F(CompositedInterface, ASingleFrameCannotBePlayed) {
    EXPECT_FALSE(Element(kTransportStrip).IsEnabled());
    document->animController->SetFrameCount(30, false, false);
    EXPECT_TRUE(Element(kTransportStrip).IsEnabled());
}

TEST_F(CompositedInterface, TheModeFollowsTheObject) {
    const std::pair<const char*, EditingMode> kCases[] = {{"LIGHT1", kLightMode},
                                                          {"LIGHT3", kLight3Mode},
                                                          {"LIGHT2", kLight2Mode},
                                                          {"head", kActorMode},
                                                          {"MAIN_CAMERA", kCameraMode}};
    for (const auto& [name, mode] : kCases) {
        document->SelectActor(document->FindActor(name));
        EXPECT_EQ(gCurrentMode, mode) << name;
        EXPECT_TRUE(ToolUsable(gCurrentMode, kTranslateTool, false)) << name << " can't be moved";
        EXPECT_TRUE(Element(kFirstDial).IsShown()) << name;
    }
}

TEST_F(CompositedInterface, TheFiguresRingTakesTheFigureUnlessAPropIsChosen) {
    const auto clickRing = [this] {
        const FigureRing ring = FindFigureRing(document->currentFigure).value();
        document->mainView->DoClick({int16_t(ring.y), int16_t(ring.x - ring.radius)}, 0, 0);
        return gCurrentActor.Get();
    };
    document->SelectActor(Part("head"));
    Do(cmdRedraw);
    EXPECT_EQ(clickRing(), document->currentFigure->root);
    EXPECT_EQ(gCurrentMode, kBodyMode);
    Do(cmdCreateBall);
    const actor* const ball = gCurrentActor;
    EXPECT_EQ(clickRing(), ball);
}

TEST_F(CompositedInterface, ControlsOutliveWhatTheyShow) {
    Do(cmdCreateBall);
    CInterfaceElement& dial = Element(kFirstDial);
    Do(cmdCreateSpotLight);
    EXPECT_TRUE(Element(kDeleteLightButton).IsEnabled());
    Do(cmdDeleteObject);
    EXPECT_FALSE(Element(kDeleteLightButton).IsEnabled());

    document->skipSavePrompt = true;
    gTavex->CloseOpenDocument();
    document = nullptr;
    for (const int number : {kLightBall, kLightSwatch, kCameraBall, kActorPopup, kFirstSlot, kFrameDigits})
        EXPECT_FALSE(Element(number).IsEnabled()) << number;
    EXPECT_FALSE(dial.IsShown());
}
