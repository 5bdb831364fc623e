// Who clicks on a dressed person chooses a garment. What poses is for the person all the same, sizes and looks are for
// the garment.
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/scene_writer.h"
#include "tavex/ui/library/library_items.h"

namespace {

struct CommandsForTheDressed : OpenProgram {
    void SetUp() override {
        OpenProgram::SetUp();
        man = document->currentFigure;
        shirt = PutOn("Man's Shirt"), shoes = PutOn("Man's Shoes");
        document->animController->SetFrameCount(20, false, false);
        document->animController->GoToFrame(10);
        Set(man, "BODY", kTranslateYId, 0.2f);
        Set(man, "chest", kRotateYId, 20);
        Set(man, "rShldr", kRotateYId, 30);
        Set(man, "rFoot", kTranslateZId, 0.1f);
        Set(shirt, "rShldr", kScaleYId, 1.6f);
        Set(shoes, "rFoot", kScaleYId, 1.3f);
        document->UpdateAndSolve();
    }
    figure* PutOn(const char* name) {
        AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", name});
        document->currentFigure->ConformTo(man);
        return document->currentFigure;
    }
    void Choose(figure* object, const char* part) {
        document->SetCurrentFigure(object);
        document->SelectActor(object->PartNamed(part));
    }
    static void Set(figure* object, const char* part, int id, float value) {
        object->PartNamed(part)->FindChannelById(id)->SetValue(value);
    }
    static float Size(const figure* object, const char* part) {
        return object->PartNamed(part)->FindChannelById(kScaleYId)->GetValue();
    }

    // As a file would have them.
    std::array<std::string, 3> Texts() const {
        const Restoring mode(gSceneIOFlags, uint32_t(kNormalIO));
        std::array<std::string, 3> texts;
        for (size_t i = 0; const figure* object : {man, shirt, shoes}) {
            SceneWriter out;
            for (actor* part : object->actors) WriteActorBodyBlock(*part, out);
            texts[i++] = out.Text() + std::to_string(object->displayMode);
        }
        return texts;
    }

    figure *man = nullptr, *shirt = nullptr, *shoes = nullptr;
};

TEST_F(CommandsForTheDressed, ChangeTheWearerTheGarmentOrBoth) {
    const struct {
        const char* what;
        int32_t command;
        const char *withSleeve, *withShoe;  // chosen
    } cases[] = {
        {"restored element", cmdRestoreActor, "man shirt ", "man shoes "},
        {"restored figure", cmdRestoreFigure, "man shirt ", "man shoes "},
        {"keys of the element", cmdKeyElementNextFrame, "man shirt ", "man shoes "},
        {"keys of the figure", cmdKeyNextFrame, "man shirt ", "man shoes "},
        {"height", cmdHeight6, "man shirt shoes ", "man shirt shoes "},
        {"standing on the floor", cmdDropToFloor, "man ", "man "},
        {"the other arm", cmdRightArmToLeft, "man shirt ", "man "},
        {"exchanged arms", cmdSwapArms, "man shirt ", "man "},
        {"straight torso", cmdStraightenTorso, "man ", "man "},
        {"style of the element", cmdActorWireframe, "shirt ", "shoes "},
        {"style of the figure", cmdFigureWireframe, "shirt ", "shoes "},
    };
    const auto changedBy = [&](int32_t command, std::string& ofMan) {
        document->animController->GoToFrame(10);
        const std::array<std::string, 3> before = Texts();
        Do(command);
        const std::array<std::string, 3> after = Texts();
        std::string who;
        for (size_t i = 0; const char* name : {"man ", "shirt ", "shoes "}) {
            if (after[i] != before[i]) who += name;
            ++i;
        }
        ofMan = after[0];
        return who;
    };
    for (const auto& [what, command, withSleeve, withShoe] : cases) {
        const bool isOfGarment = !(FindDocumentCommand(command)->needs & (CommandRow::ForWearer | CommandRow::ForBoth));
        for (const auto& [garment, part, expected] :
             {std::tuple{shirt, "rShldr", withSleeve}, {shoes, "rFoot", withShoe}}) {
            std::string chosenHimself, chosenGarment;
            if (!isOfGarment) {
                Choose(man, part);
                changedBy(command, chosenHimself);
                Do(cmdUndo);
            }
            Choose(garment, part);
            EXPECT_EQ(changedBy(command, chosenGarment), expected) << what;
            if (isOfGarment) continue;
            EXPECT_TRUE(chosenGarment == chosenHimself) << what << ": the man, with " << garment->displayName;
            Do(cmdUndo);
        }
    }
}

// A shoe that hung on the pedal itself would leave the foot.
TEST_F(CommandsForTheDressed, HangAndPointTheFootInAShoe) {
    Choose(shoes, "rFoot");
    for (const int32_t command : {cmdChangeParent, cmdPointAt})
        EXPECT_EQ(FindDocumentCommand(command)->Given(*document)->whom.Element(), man->PartNamed("rFoot")) << command;
}

TEST_F(CommandsForTheDressed, ExchangeTheSizesOfArmsAndSleeves) {
    Set(man, "rShldr", kScaleYId, 1.5f);  // and the sleeve with it
    ASSERT_NEAR(Size(shirt, "rShldr"), 2.4f, 1e-3f);
    Choose(shirt, "chest");
    Do(cmdSwapArms);
    EXPECT_NEAR(Size(man, "lShldr"), 1.5f, 1e-3f);
    EXPECT_NEAR(Size(shirt, "lShldr"), 2.4f, 1e-3f);
    EXPECT_NEAR(Size(shirt, "rShldr"), 1, 1e-3f);
    Do(cmdLeftToRight);
    EXPECT_NEAR(Size(man, "rShldr"), 1.5f, 1e-3f);
    EXPECT_NEAR(Size(shirt, "rShldr"), 2.4f, 1e-3f);
}

TEST_F(CommandsForTheDressed, TakePosesFromTheLibraryAndTheDotsButLeaveTheGarmentChosen) {
    const auto turn = [&] { return man->PartNamed("rForeArm")->FindChannelById(kRotateYId)->GetValue(); };
    document->animController->SetFrameCount(1, false, false);  // or the user is asked for frames
    Choose(shirt, "rShldr");
    ApplyLibraryEntry(*document, {LibraryKind::Pose, "Everyday", "Waving"});
    const float waving = turn();
    EXPECT_GT(std::abs(waving), 60);
    EXPECT_EQ(document->currentFigure, shirt);
    std::filesystem::create_directories(programEnvironment->ownFolder.Host("QuickSave"));
    ASSERT_TRUE(document->SaveQuickSlot(1));
    Do(cmdRestoreFigure);
    EXPECT_EQ(turn(), 0);
    ASSERT_TRUE(document->LoadQuickSlot(1));
    EXPECT_NEAR(turn(), waving, 0.01f);
    EXPECT_EQ(document->currentFigure, shirt);
}

}  // namespace
