#include <functional>

#include "tavex/app/commands/document_commands.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/panes/actor_popups.h"

struct ChosenInProgram : OpenProgram {
    figure& Person(int place) const { return *document->figures.GetAt(place); }

    void ChooseInList(int16_t place) {
        document->figurePopup->Menu()->SelectItem(place);
        document->ProviderChanged(document->figurePopup, kPopupChosen, nullptr);
    }

    void ExpectChosen(const std::string& what, std::string_view element, int person, int32_t mode) const {
        const actor* const chosen = gCurrentActor;
        ASSERT_TRUE(chosen) << what;
        EXPECT_TRUE(chosen->HasBaseName(element)) << what << ": " << chosen->internalName;
        EXPECT_EQ(document->figures.IndexOf(document->currentFigure), person) << what;
        EXPECT_EQ(document->actorPopup->ChosenObject(), chosen) << what << ", list of elements";
        EXPECT_EQ(document->figurePopup->ChosenObject(), document->currentFigure.Get()) << what << ", list of figures";
        EXPECT_EQ(gModes->DialActor(), chosen) << what << ", dials";
        EXPECT_EQ(gCurrentMode, mode) << what << ", tools";
    }
};

// Whatever has chosen it: figure, lists, dials and tools follow, and a saved scene brings it back.
TEST_F(ChosenInProgram, IsTheSameEverywhere) {
    AddFigureFile(*document, ":Runtime:libraries:figure:People:Woman.cr2");
    const struct {
        const char* what;
        std::function<void()> choose;
        std::string element;
        int person;
        int32_t mode;
    } cases[] = {
        {"a part", [&] { document->SelectActor(Person(1).PartNamed("lHand")); }, "lHand", 1, kActorMode},
        {"a light", [&] { document->SelectActor(document->FindActor("LIGHT2")); }, "LIGHT2", 1, kLightMode},
        {"a figure, after a light", [&] { ChooseInList(2); }, "lHand", 2, kActorMode},
        {"a whole figure", [&] { document->SelectActor(Person(1).root); }, "BODY", 1, kBodyMode},
        {"a camera", [&] { document->SelectActor(document->mainCamera); }, "MAIN_CAMERA", 1, kCameraMode},
        {"the tools for parts", [&] { gModes->SetMode(kActorMode); }, "lHand", 1, kActorMode},
        {"a new prop", [&] { Do(cmdCreateBall); }, "Ball_1", 1, kActorMode},
        {"a prop, while its figure is hidden", [&] { Do(cmdHideFigure); }, "Ball_1", 2, kActorMode},
        {"what is left", [&] { Do(cmdDeleteObject); }, Person(2).defaultPick->internalName, 2, kActorMode},
    };
    const host::TemporaryFolder folder;
    for (const auto& c : cases) {
        c.choose();
        ExpectChosen(c.what, BaseName(c.element), c.person, c.mode);
        ASSERT_TRUE(document->WriteFile(folder.Windows(std::string(c.what) + ".tv3").c_str()));
    }
    for (const auto& c : cases) {
        OpenScene(folder.Windows(std::string(c.what) + ".tv3"));
        ExpectChosen(std::string(c.what) + ", opened", BaseName(c.element), c.person, c.mode);
    }
}

// A pose or a walk can be for somebody else.
TEST_F(ChosenInProgram, StaysWhileSomebodyElseIsPosed) {
    AddFigureFile(*document, ":Runtime:libraries:figure:People:Woman.cr2");
    document->SelectActor(Person(2).PartNamed("rFoot"));
    ASSERT_TRUE(Person(1).ReadPoseFile(":Runtime:libraries:pose:Everyday:Relaxed.tv2", nullptr, {.pathAsGiven = true}));
    EXPECT_NE(Person(1).PartNamed("rShldr")->FindChannelById(kRotateZId)->GetValue(), 0);
    ExpectChosen("a foot", "rFoot", 2, kActorMode);
}
