#include <gmock/gmock.h>

#include <regex>

#include "classlib/files.h"
#include "classlib/popup.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/base/arrays.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/camera_light_blocks.h"
#include "tavex/fileformat/poses.h"
#include "tavex/fileformat/scene_writer.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/deform/morph_target.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/ui/library/legacy_library_import.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/panes/actor_popups.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/popup_menus.h"

namespace {

using testing::ElementsAre;

struct Library : OpenProgram {
    static std::filesystem::path FolderOf(const std::string& path) {
        return programEnvironment->ownFolder.Host("Runtime/libraries/" + path);
    }
    static void Write(const std::string& path, const std::string& text = "{\n}\n") {
        std::filesystem::create_directories(FolderOf(path).parent_path());
        std::ofstream(FolderOf(path)) << text;
    }
    static std::vector<std::string> Names(const CLibraryArray& entries) {
        std::vector<std::string> names;
        for (int32_t i = 1; i <= entries.Count(); ++i) names.push_back(entries.NameAt(i));
        return names;
    }
    void Apply(LibraryKind kind, const char* library, const char* name, HandSide side = HandSide::Right) {
        ApplyLibraryEntry(*document, {kind, library, name}, side);
    }
    figure& Person() { return *document->currentFigure; }
    static void ForgetHeight(const std::string& path) {  // as older versions wrote poses
        std::stringstream text;
        text << std::ifstream(FolderOf(path)).rdbuf();
        Write(path, std::regex_replace(text.str(), std::regex("canonType.*\n"), ""));
    }
};

TEST(SafeFileName, StaysInItsFolder) {
    const char* cases[][2] = {{"Big smile", "Big smile"},   {"../../up", "-..-up"},
                              {"a:b\\c/d", "a-b-c-d"},      {" ..", ""},
                              {"Jumps etc. ", "Jumps etc"}, {"Who? Me!", "Who- Me!"}};
    for (const auto& [name, safe] : cases) EXPECT_EQ(SafeFileName(name), safe);
    EXPECT_EQ(SafeFileName(std::string(70, 'a')), std::string(60, 'a'));
}

TEST_F(Library, ListsTheEntriesOfALibrary) {
    for (const char* name :
         {"Walk.tv2", "~Half.tv2", "back.TV2", "Notes.txt", "High.tv2", "Kicks/High.tv2", "Walk.rsr"})
        Write("pose/Test/" + std::string(name));
    CPoseArray entries;
    entries.FillFromFolder("Test");
    entries.SortByName(true);
    EXPECT_THAT(Names(entries), ElementsAre("back.TV2", "High.tv2", "Kicks:High.tv2", "Walk.tv2"));
    EXPECT_EQ(entries.FindEntry("walk"), 4);
    EXPECT_EQ(entries.FindEntry("high"), 2);
    EXPECT_EQ(entries.FindEntry("Kicks:High.tv2"), 3) << "not the other one of that name";
    EXPECT_EQ(entries.FindEntry("Half"), -1);
    EXPECT_TRUE(host::FileExists(ProgramFilePath(entries.PathAt(2)).c_str()));
    entries.SortByName(false);
    EXPECT_EQ(entries.NameAt(1), "Walk.tv2");
    Write("pose/Test/Поклон.tv2");
    entries.FillFromFolder("Test");
    EXPECT_EQ(entries.Count(), 5) << "a name without a Latin letter";
    entries.FillFromFolder("There is none");
    EXPECT_EQ(entries.Count(), 0);
}

TEST_F(Library, PosesHandsAndFacesGoToTheFigureAndCanBeTakenBack) {
    const float armOut = Value("lShldr", kRotateZId);
    Apply(LibraryKind::Pose, "Everyday", "Relaxed.tv2");
    EXPECT_LT(Value("lShldr", kRotateZId), -45);
    Do(cmdUndo);
    EXPECT_NEAR(Value("lShldr", kRotateZId), armOut, 0.01f);

    Apply(LibraryKind::Hand, "Basic Hands", "Fist", HandSide::Left);
    EXPECT_GT(std::abs(Value("lIndex1", kRotateZId)), 30);
    EXPECT_NEAR(Value("rIndex1", kRotateZId), 0, 0.01f);
    Do(cmdUndo);
    EXPECT_NEAR(Value("lIndex1", kRotateZId), 0, 0.01f);
}

TEST_F(Library, LightsAndCamerasCanBeTakenBack) {
    const struct {
        LibraryKind kind;
        const char *library, *name, *object;
        int channel;
    } kCases[] = {{LibraryKind::Light, "Basic Lights", "Moonlight", "LIGHT1", kKdRedId},
                  {LibraryKind::Camera, "Basic Cameras", "From Behind", "MAIN_CAMERA", kRotateYId}};
    for (const auto& each : kCases) {
        CChannel* const channel = document->FindActor(each.object)->FindChannelById(each.channel);
        const float before = channel->GetValue();
        Apply(each.kind, each.library, each.name);
        EXPECT_GT(std::abs(channel->GetValue() - before), 0.1f) << each.name;
        Do(cmdUndo);
        EXPECT_NEAR(channel->GetValue(), before, 1e-3f) << each.name;
    }
}

TEST_F(Library, OnTheWayToACloseUpTheLensKeepsThePersonInView) {
    document->animController->SetFrameCount(41, false, false);
    for (const char* first : {"From Above", "From Below", "From Afar"}) {
        for (const auto& [frame, name] : {std::pair{0, first}, {20, first}, {40, "Close Up"}}) {
            document->animController->GoToFrame(float(frame));
            Apply(LibraryKind::Camera, "Basic Cameras", name);
        }
        CChannel& lens = *document->mainCamera->FindChannelById(kFocalId);
        for (int frame = 0; frame <= 20; ++frame)
            EXPECT_GT(lens.ValueAtFrame(float(frame)), lens.ValueAtFrame(0) / 4) << first << " at " << frame;
    }
}

TEST_F(Library, TheDialsAreThoseOfTheCameraThatComes) {
    const Restoring mode(gCurrentMode, int32_t(kCameraMode));
    const auto expectDialsOfMainCamera = [&] {
        EXPECT_EQ(document->currentCamera, document->mainCamera);
        EXPECT_EQ(gCurrentActor, document->mainCamera);
        EXPECT_EQ(document->actorPopup->ChosenObject(), document->mainCamera.Get());
    };
    document->ShowCamera(document->faceCamera);
    Apply(LibraryKind::Camera, "Basic Cameras", "From Behind");
    expectDialsOfMainCamera();

    std::filesystem::create_directories(programEnvironment->ownFolder.Host("QuickSave"));
    ASSERT_TRUE(document->SaveQuickSlot(1));
    document->ShowCamera(document->faceCamera);
    ASSERT_TRUE(document->LoadQuickSlot(1));
    expectDialsOfMainCamera();
}

TEST_F(Library, TheLightsThatASetBringsCanBeChosen) {
    Do(cmdCreateSpotLight);
    const std::string name = gCurrentActor->internalName;
    LibraryEntry entry{LibraryKind::Light, "Basic Lights"};
    host::HostScript("wait\ntext \"Spot\"\nkey return");
    ASSERT_TRUE(SaveLibraryEntry(*document, entry));
    document->DeleteCurrentActor(false);
    ASSERT_FALSE(document->FindActor(name));
    ApplyLibraryEntry(*document, entry);
    document->SelectActor(document->FindActor(name));
    ASSERT_TRUE(gCurrentActor);
    EXPECT_EQ(document->actorPopup->ChosenObject(), gCurrentActor.Get());
}

TEST_F(Library, DeletedLightsAndCamerasComeBackAsTheyWere) {
    constexpr const char* kPath = ":Runtime:all";
    const auto expectReturn = [&](const char* name, auto write, auto read) {
        const auto text = [&] {
            SceneWriter out;
            if (actor* object = document->FindActor(name)) object->Write(out);
            return out.Text();
        };
        ASSERT_TRUE(write());
        read();
        const std::string before = text();
        delete document->FindActor(name);
        read();
        EXPECT_EQ(text(), before);
    };
    expectReturn(
        "LIGHT1", [&] { return WriteLightFile(*document, kPath); }, [&] { ReadLightFile(*document, kPath); });
    expectReturn(
        "LEFT_CAMERA", [&] { return WriteCameraFile(*document, kPath); }, [&] { ReadCameraFile(*document, kPath); });
    EXPECT_EQ(document->leftCamera, document->FindActor("LEFT_CAMERA"));
}

TEST_F(Library, WhatCannotBeReadChangesNothing) {
    Write("figure/Test/Empty.cr2", "");
    for (const char* name : {"Empty.cr2", "Gone.cr2"}) {
        figure* const before = document->currentFigure;
        questions = 0;
        Apply(LibraryKind::Figure, "Test", name);
        EXPECT_EQ(questions, 1) << name;
        EXPECT_EQ(document->currentFigure, before) << name;
    }
}

// The entry can be read, but not the mesh that it names.
TEST_F(Library, WhatHasLostItsShapeBringsNothing) {
    const std::string mesh = "figureResFile :Runtime:Geometries:gone.obj\n";
    Write("figure/Test/Ghost.cr2", "{\nversion\n{\nnumber 4\n}\n" + mesh +
                                       "actor BODY:1\n{\n}\nactor hip:1\n{\ngeomHandlerGeom 13 hip\n}\n"
                                       "figure\n{\nroot BODY:1\naddChild hip:1\nBODY:1\n}\n}\n");
    for (const char* path : {"hair/Test/Ghost.hr2", "prop/Test/Ghost.pp2"})
        Write(path, "{\nversion\n{\nnumber 4\n}\n" + mesh +
                        "prop figureHair\n{\ngeomHandlerGeom 13 hair\n}\ndoc\n{\naddActor figureHair\n}\n}\n");
    ChangePose(*document, [&] { SetValue("head", kRotateYId, 30); });
    gTavex->EventDone();
    document->dirty = false;
    const ObjectRef<figure> person(document->currentFigure.Get());
    const ObjectRef<actor> hair(Part("hair")), chosen(gCurrentActor.Get());
    const int objects = document->actors.GetCount(), parts = Person().actors.GetCount();
    const std::pair<const char*, std::function<void()>> commands[] = {
        {"Change Figure",
         [&] {
             host::HostScript("wait\nkey return\nwait\nkey return");
             Apply(LibraryKind::Figure, "Test", "Ghost.cr2");
         }},
        {"Add Figure",
         [&] {
             AddLibraryFigure(*document, {LibraryKind::Figure, "Test", "Ghost.cr2"});
         }},
        {"hair", [&] { Apply(LibraryKind::Hair, "Test", "Ghost.hr2"); }},
        {"a prop", [&] { Apply(LibraryKind::Prop, "Test", "Ghost.pp2"); }},
    };
    for (const auto& [name, use] : commands) {
        questions = 0;
        use();
        gTavex->EventDone();
        EXPECT_GT(questions, 0) << name;
        ASSERT_TRUE(person && document->currentFigure == person && hair) << name;
        EXPECT_EQ(document->figures.GetCount(), 1) << name;
        EXPECT_EQ(document->actors.GetCount(), objects) << name;
        EXPECT_EQ(Person().actors.GetCount(), parts) << name;
        EXPECT_EQ(gCurrentActor, chosen) << name;
        EXPECT_FALSE(document->dirty) << name;
    }
    Do(cmdUndo);
    EXPECT_EQ(Value("head", kRotateYId), 0);
}

TEST_F(Library, AsksForNoNameOfAHandThatTheFigureLacks) {
    actor* const hand = Part("rHand");
    hand->SetInternalName("claw");
    hand->SetDisplayName("Claw");
    LibraryEntry entry{LibraryKind::Hand, "Basic Hands"};
    EXPECT_FALSE(SaveLibraryEntry(*document, entry, HandSide::Right));
}

TEST_F(Library, NewHairTakesThePlaceOfTheOld) {
    const int before = Person().actors.GetCount(), inScene = document->actors.GetCount();
    document->ChangeParent(*Part("lForeArm"), Part("hair"), false);
    Part("hair")->SetDisplayName("figureHair 1");  // of the second figure in a scene of older versions
    for (const char* name : {"Long", "Short", "Long"}) {
        Apply(LibraryKind::Hair, "Basic Hair", name);
        EXPECT_EQ(Person().actors.GetCount(), before) << name;
        EXPECT_EQ(document->actors.GetCount(), inScene) << name;
        ASSERT_TRUE(gCurrentActor);
        EXPECT_EQ(gCurrentActor->displayName, "Hair");
        EXPECT_EQ(gCurrentActor->parent, Part("head"));
        EXPECT_EQ(Part("lForeArm")->parent, Part("head")) << "it hung on the old hair";
    }
}

TEST_F(Library, HairFitsTheHeadThatWearsIt) {
    const int parts = Person().actors.GetCount();
    const auto expectFit = [&](const char* what) {
        document->UpdateAll();
        const auto topOf = [&](const char* part) {
            BoundingBox box = {{1e9f, 1e9f, 1e9f}, {-1e9f, -1e9f, -1e9f}};
            Part(part)->ExtendBounds(&box);
            return box.maximum.y;
        };
        EXPECT_GT(topOf("hair"), topOf("head")) << what;
        EXPECT_LT(topOf("hair"), topOf("head") + 0.015f) << what;
        EXPECT_EQ(Person().actors.GetCount(), parts) << what << ": there is no second hair";
        EXPECT_NEAR(Value("hair", kTranslateYId), 0, 1e-5f) << what << ": poses take the dials to other figures";
    };
    expectFit("the figure's own");
    SetValue("head", kScaleId, 1.3f);
    expectFit("on a larger head");
    Apply(LibraryKind::Hair, "Basic Hair", "Short");
    expectFit("from the library");
    SetValue("head", kScaleId, 1);

    host::HostScript(
        "wait dialog \"Deformers\"\npress \"Hair and other props of the figure\"\npress \"OK\"\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Woman");
    expectFit("kept by another figure");
    EXPECT_EQ(Part("hair")->FindChannelById(kScaleId)->valueOps.size(), 1u);
    Apply(LibraryKind::Hair, "Basic Hair", "Long");
    expectFit("on a head at another height");
}

TEST_F(Library, LongHairStaysOnTheBackWhereverTheHeadTurns) {
    host::HostScript("wait\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Tall Figure");
    Apply(LibraryKind::Hair, "Basic Hair", "Long");
    actor& hair = *Part("hair");
    const auto end = [&] {
        document->UpdateAll();
        std::vector<Vector3> strands(hair.geometry->verts, hair.geometry->verts + hair.geometry->numbVerts);
        const ptrdiff_t lowest = std::ranges::min_element(strands, {}, &Vector3::y) - strands.begin();
        hair.DeformByChannels(strands.data(), int(strands.size()));
        return MatrixTransformPoint(strands[size_t(lowest)], hair.displayMatrix);
    };
    const Vector3 atRest = end();
    for (const auto& [channel, angle] : {std::pair{kRotateXId, -25.0f}, {kRotateYId, 45.0f}, {kRotateZId, 20.0f}}) {
        SetValue("head", channel, angle);
        EXPECT_LT(Length(end() - atRest), 0.005f) << channel;
        SetValue("head", channel, 0);
    }
}

TEST_F(Library, PropsAreNumbered) {
    Apply(LibraryKind::Prop, "Basic Props", "Ball");
    EXPECT_EQ(gCurrentActor->internalName, "Ball_1");
    EXPECT_EQ(gCurrentActor->displayName, "Ball");
    actor* const first = gCurrentActor;
    Apply(LibraryKind::Prop, "Basic Props", "Ball");
    EXPECT_NE(gCurrentActor, first);
    EXPECT_NE(gCurrentActor->internalName, first->internalName);
    gCurrentActor->SetDisplayName("Moon 2");
    ASSERT_TRUE(WriteLibrarySnippet(*document, {LibraryKind::Prop, "Basic Props", "Own"}, false));
    Apply(LibraryKind::Prop, "Basic Props", "Own");
    EXPECT_EQ(gCurrentActor->displayName, "Moon");

    Do(cmdSelectCamera);
    Apply(LibraryKind::Prop, "Basic Props", "Ball");
    const int32_t count = document->actors.GetCount();
    gTavex->EventDone();
    Do(cmdFaceCamera);
    Do(cmdUndo);
    EXPECT_EQ(document->actors.GetCount(), count - 1);
    EXPECT_EQ(document->currentCamera, document->faceCamera) << "Undo takes the prop away, not the view";

    const std::pair<const char*, const char*> kNames[] = {
        {"chair_2", "chair"}, {"chair 12", "chair"}, {"chair_a2", "chair_a2"}, {"_2", "_2"}, {"chair_", "chair_"}};
    for (const auto& [name, stripped] : kNames) EXPECT_EQ(StripNumberSuffix(name), stripped);
}

// As a hat and a wig that somebody has modelled.
TEST_F(Library, WhatAHeadCarriesSitsAlikeOnOtherHeads) {
    const auto place = [&](const actor& worn) { return worn.GetWorldMatrix().Translation() - Part("head")->origin; };
    for (const auto& [kind, library] :
         {std::pair(LibraryKind::Prop, "Basic Props"), {LibraryKind::Hair, "Basic Hair"}}) {
        Apply(LibraryKind::Prop, "Basic Props", "Ball");
        gCurrentActor->FindChannelById(kTranslateYId)->SetValue(0.6f);
        document->ChangeParent(*gCurrentActor, Part("head"), false);
        const Vector3 onTheFirst = place(*gCurrentActor);
        if (kind == LibraryKind::Hair) document->Remove(Part("hair"));
        answer = 1;
        LibraryEntry own{kind, library};
        host::HostScript("wait\ntext \"Own\"\nkey return");
        ASSERT_TRUE(SaveLibraryEntry(*document, own));

        AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Small Figure"});
        Apply(kind, library, "Own");
        const ObjectRef<actor> worn(gCurrentActor);
        EXPECT_EQ(worn->parent, Part("head")) << library;
        EXPECT_LT(Length(place(*worn) - onTheFirst), 1e-4f) << library;

        host::HostScript("wait\npress \"Hair and other props of the figure\"\nkey return\nwait\nkey return");
        Apply(LibraryKind::Figure, "People", "Tall Figure");
        const std::string name = kind == LibraryKind::Hair ? "Hair" : "Ball";
        actor* const kept = Person().actors.Find([&](const actor* part) { return part->displayName == name; });
        ASSERT_TRUE(kept) << library;
        EXPECT_LT(Length(place(*kept) - onTheFirst), 1e-4f) << library;
        document->Remove(kept);
    }
    while (document->currentFigure) document->DeleteCurrentFigure(FigureDeletion::AsItCame);
    Apply(LibraryKind::Prop, "Basic Props", "Own");
    EXPECT_NEAR(gCurrentActor->FindChannelById(kTranslateYId)->GetValue(), 0.6f, 1e-4f) << "where it was saved";
}

TEST_F(Library, AHatFitsItsHead) {
    const auto expectFit = [this](const char* step) {
        document->UpdateAndSolve();
        const actor* const hat =
            Person().actors.Find([](const actor* part) { return part->displayName.starts_with("Ball"); });
        ASSERT_TRUE(hat) << step;
        const Vector3 size = MatrixGetScale(hat->displayMatrix), head = MatrixGetScale(Part("head")->displayMatrix);
        EXPECT_NEAR(size.x * size.y * size.z, head.x * head.y * head.z, 1e-3f) << step;
    };
    actor* const hat = document->AddBuiltinProp(cmdCreateBall);
    hat->FindChannelById(kTranslateYId)->SetValue(0.6f);
    document->UpdateAndSolve();
    document->ChangeParent(*hat, Part("head"), false);
    expectFit("made");
    answer = 1;
    document->SelectActor(hat);
    ASSERT_TRUE(WriteLibrarySnippet(*document, {LibraryKind::Prop, "Basic Props", "Hat"}, false));
    Do(cmdHeight5);
    expectFit("worn by who became a child");
    host::HostScript("wait\npress \"Hair and other props of the figure\"\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Tall Figure");
    expectFit("taken over by a grown-up");

    AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Woman"});
    Do(cmdHeight4);
    Apply(LibraryKind::Prop, "Basic Props", "Hat");
    expectFit("kept by the library");

    CAnimController& time = *document->animController;
    time.SetCurrentFrame(10, false, false);
    SetValue("head", kScaleId, 3);
    SetValue("head", kScaleYId, 1.5f);
    expectFit("on a head that grows by its dials");
    time.SetCurrentFrame(0, false, false);
    expectFit("where that is small yet");
    Do(cmdRestoreFigure);
    expectFit("restored");
}

TEST_F(Library, AChildIsAsHighAboveTheFloorAsAGrownUpInTheSamePose) {
    const auto lowest = [this] {
        document->UpdateAndSolve();
        return Person().LowestPoint();
    };
    actor* const staff = document->AddBuiltinProp(cmdCreateBox);
    staff->SetForGood(kScaleYId, 8);
    document->ChangeParent(*staff, Part("lHand"), false);  // it goes through the floor when its holder lies
    Apply(LibraryKind::Pose, "Seated and Kneeling", "Lying");
    SetValue("hip", kTranslateYId, Value("hip", kTranslateYId) + 0.2f);
    ASSERT_TRUE(Person().WritePoseFile("Floating", "Everyday", {.noRange = true}));
    const std::pair<const char*, const char*> poses[] = {{"Everyday", "Bowing"},
                                                         {"Seated and Kneeling", "Lying"},
                                                         {"Seated and Kneeling", "Kneeling"},
                                                         {"Seated and Kneeling", "Sitting"},
                                                         {"Everyday", "Floating"}};
    document->animController->SetFrameCount(1, false, false);
    document->SelectActor(Part("chest"));
    std::vector<float> heights;
    for (const auto& [library, name] : poses) {
        Apply(LibraryKind::Pose, library, name);
        heights.push_back(lowest());
    }
    EXPECT_NEAR(heights.back(), heights[1] + 0.2f, 0.01f);
    for (const int32_t heads : {cmdHeight5, cmdHeight6}) {
        Apply(LibraryKind::Pose, "Seated and Kneeling", "Lying");
        Do(heads);
        for (size_t i = 0; i < heights.size(); ++i) {
            const float before = Value("hip", kTranslateYId), scale = Value("BODY", kScaleId);
            Apply(LibraryKind::Pose, poses[i].first, poses[i].second);
            EXPECT_NEAR(lowest(), heights[i], 0.01f) << heads << poses[i].second;
            EXPECT_EQ(Value("BODY", kScaleId), scale);

            const float hip = Value("hip", kTranslateYId);
            ASSERT_TRUE(SavePose(Person(), "Own", "Everyday", {}));
            if (heads == cmdHeight5) ForgetHeight("pose/Everyday/Own.tv2");
            Do(cmdUndo);
            EXPECT_EQ(Value("hip", kTranslateYId), before) << poses[i].second;
            Apply(LibraryKind::Pose, "Everyday", "Own");
            EXPECT_NEAR(Value("hip", kTranslateYId), hip, 1e-5f) << poses[i].second;
        }
        Do(cmdHeight8);
    }
}

TEST_F(Library, AChildIsOnTheFloorInEachPoseOfAnAnimation) {
    constexpr std::pair<int, const char*> kPoses[] = {{0, "Sitting"}, {10, "Kneeling"}, {20, "Lying"}};
    document->SelectActor(Part("chest"));
    document->animController->SetFrameCount(21, false, false);
    const auto expectOnFloor = [&](const char* step) {
        for (const auto& [frame, pose] : kPoses) {
            document->animController->GoToFrame(frame);
            document->UpdateAndSolve();
            EXPECT_NEAR(Person().LowestPoint(), 0, 0.01f) << step << ", " << pose;
        }
        document->animController->GoToFrame(0);
    };
    for (const auto& [frame, pose] : kPoses) {
        document->animController->GoToFrame(frame);
        Apply(LibraryKind::Pose, "Seated and Kneeling", pose);
    }
    ASSERT_TRUE(SavePose(Person(), "Motion", "Everyday", {.allFrames = true}));
    document->animController->GoToFrame(0);
    Do(cmdHeight5);
    expectOnFloor("made small");
    Apply(LibraryKind::Pose, "Everyday", "Motion");
    expectOnFloor("with the motion of a grown-up");
}

TEST_F(Library, AnotherFigureTakesOverPoseNameAndChains) {
    Apply(LibraryKind::Pose, "Everyday", "Hands on Hips");
    Do(1153);  // a child of five heads
    const float ground = Person().LowestPoint();
    Person().SetName("Anna");
    const float elbow = Value("lForeArm", kRotateYId);
    const int figures = document->figures.GetCount();
    ASSERT_TRUE(Person().FindInkyChain("leftLeg")->IsOn());
    const ObjectRef<figure> old(&Person());
    document->SelectActor(Part("lHand"));

    host::HostScript("wait\nkey return\nwait\nkey return");  // what it keeps, and whether its proportions
    Apply(LibraryKind::Figure, "People", "Tall Figure");
    EXPECT_FALSE(old);
    EXPECT_EQ(gCurrentActor.Get(), Person().defaultPick.Get());
    EXPECT_EQ(document->figures.GetCount(), figures);
    EXPECT_EQ(Person().displayName, "Anna");
    EXPECT_EQ(Part("hair")->displayName, "Hair");
    EXPECT_NEAR(Value("lForeArm", kRotateYId), elbow, 0.1f);
    EXPECT_NEAR(Person().LowestPoint(), ground, 0.01f) << "it stood in the ground";
    EXPECT_TRUE(Person().FindInkyChain("leftLeg")->IsOn());
    EXPECT_FALSE(std::filesystem::exists(FolderOf("pose/_TAVEX_TMP_.tv2")));

    Do(1153);
    host::HostScript("wait\nkey return\nwait\npress \"Keep the proportions of the present figure\"\nkey return");
    Apply(LibraryKind::Figure, "People", "Woman");
    EXPECT_LT(Value("BODY", kScaleId), 0.6f);
    EXPECT_NEAR(Person().LowestPoint(), ground, 0.01f) << "it hung in the air";

    host::HostScript("wait\npress \"Deformers\"\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Slim Figure");
    const std::string scene = programEnvironment->ownFolder.Windows("changed.tv3");
    const float top = Part("head")->WorldBounds().maximum.y;
    ASSERT_TRUE(document->WriteFile(scene.c_str()));
    ASSERT_TRUE(document->ReadSceneFile(scene));
    document->SetCurrentFigure(document->figures.GetAt(document->figures.GetCount()));
    EXPECT_NEAR(Part("head")->WorldBounds().maximum.y, top, 0.001f) << "it floats after opening";
}

TEST_F(Library, AnotherFigureKeepsThePoseOfItsChains) {
    const float ground = Person().LowestPoint();
    const auto isRightArm = [](const auto& chain) { return chain->internalName == "Right Arm"; };
    Person().BakeChainRange(int(std::ranges::find_if(Person().chains, isRightArm) - Person().chains.begin()), -1, -1);
    SetValue("hip", kTranslateYId, -0.1f);
    SetValue("rHand", kTranslateYId, -0.2f);
    document->UpdateAndSolve();
    const float hand = Part("rHand")->WorldBounds().minimum.y;
    host::HostScript("wait\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Woman");
    EXPECT_TRUE(Person().FindInkyChain("Right Arm")->IsOn());
    EXPECT_NEAR(Person().LowestPoint(), ground, 0.01f) << "the legs went straight, through the floor";
    EXPECT_NEAR(Part("rHand")->WorldBounds().minimum.y, hand, 0.05f);
}

TEST_F(Library, AFigureThatCannotHoldItsFeetKeepsThemOnItsLegs) {
    while (!Person().chains.empty()) Person().DeleteInkyChain(Person().chains.back().get());
    ASSERT_TRUE(Person().WriteFigureFile("Plain.cr2", "People"));
    const auto change = [this](const char* name) {
        host::HostScript("wait\nkey return\nwait\nkey return");
        Apply(LibraryKind::Figure, "People", name);
    };
    const auto ankle = [this] {
        document->UpdateAndSolve();
        return MatrixTransformPoint(Part("lFoot")->origin, Part("lFoot")->displayMatrix);
    };
    change("Standard Figure");
    EXPECT_TRUE(Person().FindInkyChain("leftLeg")->IsOn());
    Apply(LibraryKind::Pose, "Seated and Kneeling", "Sitting");
    const Vector3 seated = ankle();
    change("Plain");
    ASSERT_TRUE(Person().chains.empty());
    EXPECT_LT(Length(ankle() - seated), 0.005f);
}

TEST_F(Library, AnotherFigureGoesOnTalkingAndTakesTheShapeOfItsHairAlong) {
    CAnimController& time = *document->animController;
    time.SetFrameCount(30, false, false);
    const auto mouth = [this] { return Part("head")->FindChannelByName("Mouth O"); };
    time.SetCurrentFrame(9, false, true);
    mouth()->SetValue(1);
    actor* const hair = Part("hair");
    const GeomMeshPtr windy(CopyGeomMesh(hair->geometry));
    for (Vector3& vertex : windy->Vertices()) vertex.x += 0.1f;
    ASSERT_TRUE(hair->AddMorphTarget(windy.get(), "Windy"));

    // The shape that the next one was saved with is its own.
    CChannel* const smile = Part("head")->FindChannelByName("Smile");
    smile->SetValueAtFrame(0.5f, 0);
    LibraryEntry merry{LibraryKind::Figure, "People"};
    host::HostScript("wait\ntext \"Merry\"\nkey return");
    ASSERT_TRUE(SaveLibraryEntry(*document, merry));
    smile->SetValueAtFrame(0, 0);

    host::HostScript("wait\npress \"Hair and other props of the figure\"\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Merry");
    EXPECT_NEAR(Part("head")->FindChannelByName("Smile")->GetValue(), 0.5f, 0.001f);
    EXPECT_NEAR(mouth()->GetValue(), 1, 0.001f);
    time.SetCurrentFrame(0, false, true);
    EXPECT_NEAR(mouth()->GetValue(), 0, 0.001f);
    auto* const morph = dynamic_cast<targetGeom*>(Part("hair")->FindChannelByName("Windy"));
    ASSERT_TRUE(morph);
    EXPECT_FALSE(morph->deltas.empty());
}

TEST_F(Library, WhatHangsOnAPartStaysThereOnAnotherFigure) {
    document->animController->SetFrameCount(10, false, false);
    document->AddBuiltinProp(cmdCreateCone)->SetDisplayName("Hat");
    Do(cmdCreateSpotLight);
    gCurrentActor->SetDisplayName("Lamp");
    for (const char* name : {"Hat", "Lamp"}) {
        actor* const object = document->FindActorByDisplayName(name);
        document->ChangeParent(*object, Part("head"), false);
        object->FindChannelById(kTranslateYId)->SetValueAtFrame(0.9f, 9);
    }
    document->SelectActor(Part("head"));
    Do(cmdCreateMagnet);
    const auto heights = [&] {
        std::vector<float> aboveJoint;
        for (const char* name : {"Hat", "Lamp", "Magnet Zone 1"}) {
            actor* const object = document->FindActorByDisplayName(name);
            for (const int frame : {0, 9})
                aboveJoint.push_back(
                    object ? object->FindChannelById(kTranslateYId)->ValueAtFrame(frame) - Part("head")->origin.y : 0);
        }
        return aboveJoint;
    };
    const std::vector<float> before = heights();
    const float joint = Part("head")->origin.y;
    host::HostScript(
        "wait\npress \"Hair and other props of the figure\"\npress \"Deformers\"\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Woman");
    EXPECT_LT(Part("head")->origin.y, joint - 0.02f);
    EXPECT_THAT(heights(), testing::Pointwise(testing::FloatNear(1e-4f), before));
}

TEST_F(Library, AScarfBendsOnAnotherNeckToo) {
    actor* const scarf = document->AddBuiltinProp(cmdCreateTorus);
    scarf->SetDisplayName("Scarf");
    document->ChangeParent(*scarf, Part("neck"), true);
    const auto joints = [&] {
        std::vector<std::string> names;
        if (const actor* worn = document->FindActorByDisplayName("Scarf"))
            for (const CChannel* channel : worn->channels)
                if (channel->IsKindOf(kAnyZoneChannel)) names.push_back(channel->internalName);
        return names;
    };
    const std::vector<std::string> before = joints();
    EXPECT_GT(before.size(), 4u);
    host::HostScript("wait\npress \"Hair and other props of the figure\"\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Woman");
    EXPECT_EQ(joints(), before);
}

TEST_F(Library, WhoStandsOnASmallPropKeepsTheSizeOfAPersonWhenChanged) {
    actor* const step = document->AddBuiltinProp(cmdCreateBox);
    for (const int id : {kScaleXId, kScaleYId, kScaleZId}) step->SetForGood(id, 0.5f);
    document->UpdateActor(step);
    document->ChangeParent(*Part("BODY"), step, false);
    const auto top = [&] { return Part("head")->WorldBounds().maximum.y; };
    const float before = top();
    host::HostScript("wait\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Standard Figure");
    EXPECT_NEAR(top(), before, 0.005f);
    const float ground = Person().LowestPoint();
    Do(cmdHeight5);
    EXPECT_NEAR(MatrixGetScale(Part("BODY")->GetWorldMatrix()).x, 0.51f, 0.01f);
    EXPECT_NEAR(Person().LowestPoint(), ground, 0.01f);
}

TEST_F(Library, APartOfAnotherShapeKeepsItsPlaceAndColourOnAnotherFigure) {
    actor* const box = document->AddBuiltinProp(cmdCreateBox);
    box->SetForGood(kTranslateXId, 0.3f);
    document->UpdateActor(box);
    document->SelectActor(Part("lHand"));
    ASSERT_TRUE(document->ReplacePartWith(*box));
    const auto look = [&] {
        const actor& hand = *Part("lHand");
        const Vector3 place = hand.geometry->verts[0] - hand.origin;
        MaterialRecord *material = nullptr, *preset = nullptr;
        const bool hasOwn = Part("lHand")->FindMaterial("Preview", &material, &preset) && material;
        return std::vector{place.x, place.y, place.z, hasOwn ? material->KdColor[0] : -1};
    };
    const std::vector<float> before = look();
    EXPECT_GT(before.back(), 0);
    host::HostScript("wait\npress \"Changed geometry of body parts\"\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Woman");
    EXPECT_THAT(look(), testing::Pointwise(testing::FloatNear(1e-4f), before));
}

TEST_F(Library, AGroupOfPolygonsKeepsItsColourOnAnotherFigure) {
    GeomMesh* const chest = Part("chest")->EditGeometry();
    const int badge = GeomAddMaterial(chest, "badge");
    chest->Elements()[0].material = uint8_t(badge);
    Person().MergeActorMaterials(Part("chest"));
    const auto colour = [&]() -> float* {
        MaterialRecord *material = nullptr, *preset = nullptr;
        return Person().FindMaterial("badge", &material, &preset) ? material->KdColor : nullptr;
    };
    ASSERT_TRUE(colour());
    std::ranges::copy(std::array{0.9f, 0.1f, 0.2f}, colour());
    host::HostScript("wait\npress \"Changed geometry of body parts\"\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Woman");
    ASSERT_TRUE(colour());
    EXPECT_THAT(std::vector(colour(), colour() + 3), ElementsAre(0.9f, 0.1f, 0.2f));
}

TEST_F(Library, AGrownUpInPlaceOfAChildStandsUpright) {
    const auto height = [this] { return Part("head")->WorldBounds().maximum.y - Person().LowestPoint(); };
    const auto change = [this](const char* name) {
        host::HostScript("wait\nkey return\nwait\nkey return");
        Apply(LibraryKind::Figure, "People", name);
    };
    change("Woman");
    const float upright = height();
    const float ground = Person().LowestPoint();
    Do(1153);  // five heads
    change("Woman");
    EXPECT_NEAR(height(), upright, 0.01f);

    Do(1153);
    Apply(LibraryKind::Pose, "Seated and Kneeling", "Lying");
    change("Woman");
    Apply(LibraryKind::Pose, "Everyday", "Relaxed");
    document->UpdateAndSolve();
    EXPECT_NEAR(Person().LowestPoint(), ground, 0.01f) << "the child lay";
}

// Drop to Floor had lowered the small one with each pose.
TEST_F(Library, WhoTakesThePlaceOfAScaledFigureStandsOnTheFloor) {
    CAnimController& time = *document->animController;
    time.SetFrameCount(30, false, false);
    for (const int frame : {0, 9}) {
        time.SetCurrentFrame(float(frame), false, false);
        if (frame == 0) SetValue("BODY", kScaleId, 0.8f);
        Apply(LibraryKind::Pose, "Seated and Kneeling", frame == 0 ? "Sitting" : "Kneeling");
        Do(cmdDropToFloor);
    }
    host::HostScript("wait\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Tall Figure");
    for (const int frame : {0, 9}) {
        time.SetCurrentFrame(float(frame), false, false);
        document->UpdateAndSolve();
        EXPECT_NEAR(Person().LowestPoint(), 0, 0.005f) << frame;
    }
}

// He floated while he was small, and nobody had dropped him to the floor.
TEST_F(Library, WhoTakesThePlaceOfOneThatGrowsStandsOnTheFloor) {
    CAnimController& time = *document->animController;
    time.SetFrameCount(30, false, false);
    SetValue("BODY", kScaleId, 0.6f);
    time.SetCurrentFrame(20, false, false);
    SetValue("BODY", kScaleId, 1);
    host::HostScript("wait\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Standard Figure");
    for (const int frame : {0, 20}) {
        time.SetCurrentFrame(float(frame), false, false);
        document->UpdateAndSolve();
        EXPECT_NEAR(Person().LowestPoint(), 0, 0.005f) << frame;
    }
}

TEST_F(Library, AnotherFigureHangsAndCarriesWhereTheOldOneDid) {
    actor *const carried = document->FindActor("LIGHT1"), *const carrier = document->FindActor("LIGHT2");
    document->ChangeParent(*carried, Part("head"), false);
    document->ChangeParent(*Person().root, carrier, false);
    carrier->SetPointAtTarget(Part("chest"));
    Part("lEye")->SetPointAtTarget(carrier);
    host::HostScript("wait\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Tall Figure");
    EXPECT_EQ(carrier->pointAtChannel->target, Part("chest"));
    ASSERT_TRUE(Part("lEye")->pointAtChannel);
    EXPECT_EQ(Part("lEye")->pointAtChannel->target, carrier);
    EXPECT_EQ(carried->parent, Part("head"));
    EXPECT_EQ(Person().root->parent, carrier);
}

TEST_F(Library, WhatIsTiedToHeldThingsStaysSoOnAnotherFigure) {
    const auto add = [&](int command, const char* name, actor* carrier) {
        Do(command);
        actor* const object = gCurrentActor;
        object->SetDisplayName(name);
        if (carrier) document->ChangeParent(*object, carrier, false);
        return object;
    };
    const auto addMagnet = [&] {
        document->SelectActor(Part("chest"));
        Do(cmdCreateMagnet);
    };
    const auto ownOfKind = [&](ObjectTypeCode kind) {
        return Person().actors.Find([&](const actor* object) { return object->typeCode == kind; });
    };
    // The second figure in the scene is changed. One of the next has a box and a magnet of its own, with the same
    // names.
    actor* const crate = add(cmdCreateBox, "Crate", Part("lHand"));
    addMagnet();
    ASSERT_TRUE(Person().WriteFigureFile("Porter.cr2", "People"));
    for (actor* object : {crate, ownOfKind(kMagnetPropType)}) {
        document->SelectActor(object);
        document->DeleteCurrentActor(false);
    }
    AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Woman"});

    actor *const sun = add(cmdCreateBall, "Sun", nullptr), *const arrow = add(cmdCreateCone, "Arrow", nullptr);
    add(cmdCreateCane, "Wand", Part("rHand"))->SetPointAtTarget(sun);
    actor* const tray = add(cmdCreateBox, "Tray", Part("lHand"));
    arrow->SetPointAtTarget(tray);
    Part("lEye")->SetPointAtTarget(tray);
    document->ChangeParent(*Part("rHand"), tray, false);
    addMagnet();
    ownOfKind(kMagnetPropType)->SetPointAtTarget(sun);
    actor* const torch = add(cmdCreateSpotLight, "Torch", tray);
    actor* const glow = add(cmdCreateSpotLight, "Glow", ownOfKind(kSphereZonePropType));
    const auto dials = [&] {
        std::vector<float> values;
        for (actor* object : {torch, glow, arrow})
            for (int id = kRotateXId; id <= kTranslateZId; ++id)
                if (CChannel* const dial = object->FindChannelById(id)) values.push_back(dial->GetValue());
        return values;
    };
    const std::vector<float> before = dials();

    for (const char* name : {"Woman", "Porter"}) {
        for (const char* proportions : {"", "press \"Keep the proportions of the present figure\"\n"}) {
            host::HostScript(
                "wait\npress \"Hair and other props of the figure\"\npress \"Deformers\"\n"
                "key return\nwait\n" +
                std::string(proportions) + "key return");
            Apply(LibraryKind::Figure, "People", name);
            const auto named = [&](const std::string& shown) {
                return Person().actors.Find(
                    [&](const actor* object) { return StripNumberSuffix(object->displayName) == shown; });
            };
            const auto aimOf = [](const actor* object) {
                return object && object->pointAtChannel ? object->pointAtChannel->target.Get() : nullptr;
            };
            const actor* const newTray = named("Tray");
            ASSERT_TRUE(newTray) << name;
            EXPECT_EQ(aimOf(named("Wand")), sun) << name;
            EXPECT_EQ(aimOf(arrow), newTray) << name;
            EXPECT_EQ(aimOf(Part("lEye")), newTray) << name;
            EXPECT_EQ(Part("rHand")->parent, newTray) << name;
            EXPECT_EQ(torch->parent, newTray) << name;
            const auto* const magnet = static_cast<const CDeformerProp*>(Person().actors.Find(
                [&](const actor* object) { return object->typeCode == kMagnetPropType && aimOf(object) == sun; }));
            ASSERT_TRUE(magnet) << name;
            EXPECT_TRUE(glow->parent == magnet->zones[0].Get()) << name;
            EXPECT_EQ(dials(), before) << name;
        }
    }

    host::HostScript("wait\nkey return\nwait\nkey return");  // without the tray, and a crate is none
    Apply(LibraryKind::Figure, "People", "Porter");
    EXPECT_EQ(torch->parent, document->rootActor);
    EXPECT_EQ(Part("rHand")->parent, Part("rForeArm"));
}

TEST_F(Library, AnotherFigureIsAsLargeInAGroupAsTheOldOne) {
    actor* const box = document->AddBuiltinProp(cmdCreateBox);
    const auto setSize = [&](float size) {
        box->FindChannelById(kScaleId)->SetValue(size);
        document->UpdateAndSolve();
    };
    setSize(0.5f);
    document->ChangeParent(*Person().root, box, false);
    setSize(0.4f);
    host::HostScript("wait\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Tall Figure");
    document->UpdateAndSolve();
    EXPECT_NEAR(MatrixGetScale(Part("chest")->displayMatrix).y, 0.8f, 1e-3f);
}

TEST_F(Library, AFootStaysOnThePedalWhoeverItBelongsTo) {
    actor* const pedal = document->AddBuiltinProp(cmdCreateBall);
    document->ChangeParent(*Part("lFoot"), pedal, false);
    pedal->FindChannelById(kTranslateYId)->SetValue(0.2f);
    document->UpdateAndSolve();
    const float place = Part("lFoot")->GetWorldMatrix()[13];
    const auto lengthOf = [](const actor& foot) {
        return Length(MatrixTransformPoint(foot.endPoint, foot.displayMatrix) -
                      MatrixTransformPoint(foot.origin, foot.displayMatrix));
    };
    for (const int height : {1154, 1149}) {  // six heads, eight heads
        Do(height);
        document->UpdateAndSolve();
        EXPECT_NEAR(Part("lFoot")->GetWorldMatrix()[13], place, 0.001f) << height;
        EXPECT_NEAR(lengthOf(*Part("lFoot")), lengthOf(*Part("rFoot")), 0.001f) << height;
    }
    for (const char* name : {"Woman", "Small Figure"}) {
        document->UpdateAndSolve();
        const float sole = Part("lFoot")->WorldBounds().minimum.y;
        host::HostScript("wait\nkey return\nwait\nkey return");
        Apply(LibraryKind::Figure, "People", name);
        document->UpdateAndSolve();
        EXPECT_EQ(Part("lFoot")->parent, pedal) << name;
        EXPECT_NEAR(Part("lFoot")->WorldBounds().minimum.y, sole, 0.03f) << name;
    }

    const float sole = Part("lFoot")->WorldBounds().minimum.y;
    LibraryEntry entry{LibraryKind::Figure, "People"};
    host::HostScript("wait\ntext \"Cyclist\"\nkey return");
    ASSERT_TRUE(SaveLibraryEntry(*document, entry));
    EXPECT_EQ(Part("lFoot")->parent, pedal) << "saving changes nothing";
    AddLibraryFigure(*document, entry);
    document->UpdateAndSolve();
    EXPECT_EQ(Part("lFoot")->parent, Person().root) << "the pedal is not in the library";
    EXPECT_NEAR(Part("lFoot")->WorldBounds().minimum.y, sole, 0.01f);
}

TEST_F(Library, ClothesStayOnWhoeverOrWhateverIsExchanged) {
    const auto change = [this](const char* library, const char* name, const std::string& answer = "") {
        host::HostScript("wait\nkey return\nwait\n" + answer + "key return");
        Apply(LibraryKind::Figure, library, name);
    };
    figure& child = Person();
    Do(1153);  // five heads
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = Person();
    Do(1153);
    shirt.ConformTo(&child);
    document->SetCurrentFigure(&child);
    change("People", "Woman", "press \"Keep the proportions of the present figure\"\n");
    EXPECT_EQ(shirt.canonType, 5);
    Person().SetLocked(true);
    change("People", "Tall Figure");
    figure& man = Person();
    EXPECT_EQ(WearerOf(&shirt), &man);
    EXPECT_EQ(shirt.canonType, 8);
    EXPECT_EQ(shirt.root->FindChannelById(kScaleId)->initValue, 1) << "restored, it still fits";
    SetValue("BODY", kScaleId, 1.2f);
    document->SetCurrentFigure(&shirt);
    EXPECT_NEAR(Value("BODY", kScaleId), 1.2f, 1e-4f);
    change("Clothes", "Tall Man's Shirt");
    EXPECT_NE(&Person(), &man);
    EXPECT_EQ(WearerOf(&Person()), &man);
    EXPECT_NEAR(Value("BODY", kScaleId), 1.2f, 1e-4f) << "the new shirt fits whom the dials made taller";
    figure& newShirt = Person();
    EXPECT_EQ(newShirt.displayName, "Tall Man's Shirt");
    document->SetCurrentFigure(&man);
    change("People", "Tall Figure");
    document->SetCurrentFigure(&newShirt);
    EXPECT_NEAR(Value("BODY", kScaleId), 1, 1e-4f);
}

TEST_F(Library, AShirtHasTheSizeOfTheChildWhoWearsItAndIsKeptInItsOwn) {
    figure& child = Person();
    Do(cmdHeight5);
    SetValue("BODY", kScaleId, 0.4f);
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = Person();
    shirt.ConformTo(&child);
    document->SetCurrentFigure(&child);
    host::HostScript("wait\nkey return\nwait\npress \"Keep the proportions of the present figure\"\nkey return");
    Apply(LibraryKind::Figure, "People", "Woman");
    document->SetCurrentFigure(&shirt);
    EXPECT_NEAR(Value("BODY", kScaleId), 0.4f, 1e-4f) << "on another child";

    ASSERT_TRUE(shirt.WriteFigureFile("Kept.cr2", "Clothes"));
    EXPECT_NEAR(Value("BODY", kScaleId), 0.4f, 1e-4f) << "saving changes nothing";
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Kept"});
    for (const char* part : {"BODY", "chest", "lShldr"}) EXPECT_EQ(Value(part, kScaleId), 1) << part;

    AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Woman"});
    Person().ConformTo(WearerOf(&shirt));
    ASSERT_TRUE(Person().WriteFigureFile("Follower.cr2", "People"));
    AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Follower"});
    EXPECT_NEAR(Value("BODY", kScaleId), 0.4f, 1e-4f) << "she is no garment";

    document->SetCurrentFigure(&shirt);
    host::HostScript("wait\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "Clothes", "Man's Jacket");
    const CChannel &size = *Person().root->FindChannelById(kScaleId),
                   &hers = *WearerOf(&Person())->root->FindChannelById(kScaleId);
    EXPECT_EQ(size.track->ValueAt(0), hers.track->ValueAt(0));
    EXPECT_EQ(size.initValue, hers.initValue);
}

TEST_F(Library, WhatIsNoGarmentTakesThePlaceOfWhoWearsTheChosenOne) {
    figure& man = Person();
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = Person();
    shirt.ConformTo(&man);
    shirt.canonType = 5;  // a child wore it before him
    for (const auto& [library, name] : {std::pair{"People", "Tall Figure"}, {"Animals", "Horse"}}) {
        document->SetCurrentFigure(&shirt);
        host::HostScript("wait\nkey return\nwait\nkey return");
        Apply(LibraryKind::Figure, library, name);
        EXPECT_EQ(document->figures.GetCount(), 2) << name;
        EXPECT_NE(&Person(), &shirt) << name;
        EXPECT_EQ(WearerOf(&shirt), &Person()) << name;
        EXPECT_EQ(shirt.root->origin, Person().root->origin) << name;
    }
}

TEST_F(Library, ClothesFollowTheArmsOfAChild) {
    constexpr int32_t kFiveHeads = 1153;
    figure& child = Person();
    Do(kFiveHeads);
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = Person();
    shirt.ConformTo(&child);
    Do(kFiveHeads);
    document->SetCurrentFigure(&child);
    Apply(LibraryKind::Pose, "Everyday", "Reaching Up");
    for (const char* part : {"chest", "rCollar", "rShldr", "lShldr"}) {
        const actor &body = *child.PartNamed(part), &cloth = *shirt.PartNamed(part);
        for (const Vector3& point : {body.origin, body.endPoint}) {
            const Vector3 apart =
                MatrixTransformPoint(point, body.displayMatrix) - MatrixTransformPoint(point, cloth.displayMatrix);
            EXPECT_LT(Length(apart), 0.0005f) << part << ": skin came through the sleeves";
        }
    }
    host::HostScript("wait\nkey return\nwait\nkey return");
    Apply(LibraryKind::Figure, "People", "Woman");
    EXPECT_EQ(shirt.root->origin, Person().root->origin) << "the dials of her body would tear it off";
}

TEST_F(Library, WhatIsSavedComesBack) {
    const struct {
        LibraryKind kind;
        const char* part;
        int channel;
        float value;
    } kCases[] = {
        {LibraryKind::Pose, "rForeArm", kRotateYId, 70},
        {LibraryKind::Hand, "rIndex1", kRotateZId, 25},
        {LibraryKind::Figure, "head", kScaleYId, 1.25f},
    };
    for (const auto& each : kCases) {
        const float before = Value(each.part, each.channel);
        SetValue(each.part, each.channel, each.value);
        LibraryEntry entry{each.kind, GetIndexedString(kFileNameTexts, InfoOf(each.kind).defaultLibrary)};
        host::HostScript("wait\ntext \"My/own\"\nkey return");
        EXPECT_TRUE(SaveLibraryEntry(*document, entry)) << each.part;
        EXPECT_EQ(entry.name, std::string("My-own.") + InfoOf(each.kind).extension);
        EXPECT_NEAR(Value(each.part, each.channel), each.value, 1e-3f) << "saving changes nothing";
        SetValue(each.part, each.channel, before);
        if (each.kind == LibraryKind::Figure)
            AddLibraryFigure(*document, entry);
        else
            ApplyLibraryEntry(*document, entry);
        EXPECT_NEAR(Value(each.part, each.channel), each.value, 1e-3f) << each.part;
        EXPECT_TRUE(host::FileExists(ProgramFilePath(SetPathExtension(entry.Path(), "rsr")).c_str()));
    }
}

TEST_F(Library, AnimatedPosesKeepTheFramesThatTheUserChooses) {
    document->animController->SetFrameCount(30, false, false);
    Part("rForeArm")->FindChannelById(kRotateYId)->SetValueAtFrame(60, 20);
    LibraryEntry entry{LibraryKind::Pose, "Everyday"};
    host::HostScript("wait\ntext \"Moving\"\nkey return\nwait\npress \"Frames\"\nkey return");
    ASSERT_TRUE(SaveLibraryEntry(*document, entry));
    std::ifstream file(FolderOf("pose/Everyday/Moving.tv2"));
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    EXPECT_NE(text.find("clearFigureKeys 30"), text.npos);

    entry.name.clear();
    host::HostScript("wait\ntext \"Never\"\nkey return\nwait\nkey escape");
    EXPECT_FALSE(SaveLibraryEntry(*document, entry));
    EXPECT_FALSE(std::filesystem::exists(FolderOf("pose/Everyday/Never.tv2")));
}

TEST_F(Library, ADotInANameKeepsTheEntrysPictureItsOwn) {
    const auto sizeOf = [](const std::string& name) {
        return std::filesystem::file_size(FolderOf("prop/Basic Props/" + name + ".rsr"));
    };
    const auto written = std::filesystem::last_write_time(FolderOf("prop/Basic Props/Box.rsr"));
    Apply(LibraryKind::Prop, "Basic Props", "Ball");
    ASSERT_TRUE(WriteLibrarySnippet(*document, {LibraryKind::Prop, "Basic Props", "Box.2"}, false));
    EXPECT_EQ(std::filesystem::last_write_time(FolderOf("prop/Basic Props/Box.rsr")), written);
    EXPECT_GT(sizeOf("Box.2"), 1000u);
}

TEST_F(Library, AFigureThatMemoryHadNoRoomForGoes) {
    const int before = document->figures.GetCount();
    gMemoryFailed = true;
    AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Tall Figure"});
    EXPECT_EQ(document->figures.GetCount(), before);
    EXPECT_FALSE(gMemoryFailed);
}

// A magnet belongs to what it deforms.
TEST_F(Library, PropsAreSavedWithTheirDeformers) {
    Apply(LibraryKind::Prop, "Basic Props", "Ball");
    actor* const ball = gCurrentActor;
    Do(cmdCreateMagnet);
    document->SelectActor(ball);
    const int before = document->actors.GetCount();
    ASSERT_TRUE(WriteLibrarySnippet(*document, {LibraryKind::Prop, "Basic Props", "Bent Ball"}, false));
    Apply(LibraryKind::Prop, "Basic Props", "Bent Ball");
    EXPECT_EQ(document->actors.GetCount(), before + 4) << "ball, magnet, base and zone";
}

TEST_F(Library, WhatStandsOnATableComesBackInItsPlace) {
    const auto add = [&](const char* library, const char* name, float x, float y) {
        Apply(LibraryKind::Prop, library, name);
        gCurrentActor->FindChannelById(kTranslateXId)->SetValue(x);
        gCurrentActor->FindChannelById(kTranslateYId)->SetValue(y);
        document->UpdateAndSolve();
        return gCurrentActor.Get();
    };
    actor *const table = add("Furniture", "Table", 0.4f, 0), *const cup = add("Basic Props", "Cup", 0.45f, 0.3f);
    document->ChangeParent(*cup, table, false);
    const Vector3 place = cup->GetWorldMatrix().Translation();
    const struct {
        std::vector<actor*> chosen;
        const char *name, *parent, *current;
    } kCases[] = {{{table, cup}, "Cup_2", "Table_2", "Table_2"}, {{cup}, "Cup_3", "UNIVERSE", "Cup_3"}};
    for (const auto& each : kCases) {
        document->MarkAllActors(false);
        for (actor* object : each.chosen) object->SetMarked(true);
        ASSERT_TRUE(WriteLibrarySnippet(*document, {LibraryKind::Prop, "Basic Props", "Mine"}, true));
        EXPECT_EQ(cup->parent, table) << "saving changes nothing";
        Apply(LibraryKind::Prop, "Basic Props", "Mine");
        document->UpdateAndSolve();
        actor* const copy = document->FindActor(each.name);
        ASSERT_TRUE(copy) << each.name;
        EXPECT_EQ(copy->parent->internalName, each.parent);
        EXPECT_EQ(gCurrentActor->internalName, each.current) << "the next step is for all that came";
        EXPECT_LT(Length(copy->GetWorldMatrix().Translation() - place), 0.001f) << each.name;
    }
}

TEST_F(Library, WhoTicksNothingKeepsTheChosenProp) {
    Apply(LibraryKind::Prop, "Basic Props", "Ball");
    LibraryEntry entry{LibraryKind::Prop, "Basic Props"};
    host::HostScript("wait\ntext \"My Ball\"\npress \"Choose...\"\nwait\nkey return\nwait\nkey return");
    ASSERT_TRUE(SaveLibraryEntry(*document, entry));
    const int before = document->actors.GetCount();
    Apply(LibraryKind::Prop, "Basic Props", "My Ball");
    EXPECT_EQ(document->actors.GetCount(), before + 1);
}

TEST_F(Library, ThePaletteOpensWithWhatHasComeMeanwhile) {
    gLibraries->OpenPalette();
    const std::string library = gLibraries->GetLibraryName();
    gLibraries->CloseWindow(gLibraries->Window());
    Write("pose/" + library + "/0 New.tv2");
    gLibraries->OpenPalette();
    EXPECT_EQ(gLibraries->SelectedEntry().name, "0 New.tv2");
    std::filesystem::remove(FolderOf("pose/" + library + "/0 New.tv2"));
    gLibraries->CloseWindow(gLibraries->Window());
}

TEST_F(Library, TheOneInUseIsRememberedByTheProgramAndNotByTheFigure) {
    const int16_t ofFigure = Person().resourceId, before = CurResFile();
    UseResFile(ofFigure);
    const std::string library = gLibraries->GetLibraryName();
    ASSERT_TRUE(gLibraries->NewLibrary("Mine"));
    EXPECT_EQ(CurResFile(), ofFigure);
    constexpr int16_t kIndexId = 1001;
    const Handle index = GetResource(InfoOf(gLibraries->CurrentKind()).indexType, kIndexId);
    ASSERT_TRUE(index);
    EXPECT_NE(HomeResFile(index), ofFigure);
    gLibraries->NewLibrary(library);
    UseResFile(before);
}

TEST_F(Library, PopupsAreFilledWithAnyText) {
    CPopupPane pane;
    pane.SetMenu(185);
    for (const char* text : {"One (1);", "Gr\xFC\xDF", "Gr\xFC\xDF", "Last"}) PopupPaneAddUnique(&pane, text);
    EXPECT_EQ(PopupPaneFindText(&pane, "Last"), 3);
    PopupPaneSelectText(&pane, "One (1);");
    PopupPaneSelectAfterText(&pane, "One (1);");
    EXPECT_EQ(PopupPaneGetText(&pane), "Gr\xFC\xDF");
    PopupPaneSelectAfterText(&pane, "Last");
    EXPECT_EQ(PopupPaneGetText(&pane), "Gr\xFC\xDF") << "nothing stands behind the last one";
    PopupPaneSelectAfterText(&pane, "Unknown");
    EXPECT_EQ(PopupPaneGetText(&pane), "One (1);");
    PopupPaneClear(&pane);
    EXPECT_EQ(PopupPaneFindText(&pane, "Last"), 0);
}

// ---- Libraries of old versions

TEST_F(Library, OldLibrariesBecomeNewOnes) {
    const std::string path = programEnvironment->ownFolder.Windows("Old.Poses.TLB");
    CreateResFile(PString(path));
    CResFile file;
    FSSpec spec;
    ASSERT_TRUE(SpecOfPath(path, &spec));
    file.Specify(spec);
    file.Open(3);
    std::vector<char> record(size_t(InfoOf(LibraryKind::Pose).recordSize));
    auto* header = reinterpret_cast<LibraryEntryRecord*>(record.data());
    memcpy(header->name, PString("Nod"), 4);
    header->resourceId = 130;
    const float nod[] = {20, 0, 0}, hip[] = {10, 5, 8};
    memcpy(&record[262], nod, sizeof nod);
    memcpy(&record[298], hip, sizeof hip);  // the abdomen turns as the hip does
    memcpy(&record[310], hip, sizeof hip);
    CPoseArray().AddEntryResource(file, header);
    header->resourceId = 131;
    memcpy(&record[262], hip, sizeof hip);
    CPoseArray().AddEntryResource(file, header);
    file.Close();

    for (int times = 0; times < 2; ++times) gLibraries->ImportLibraryFile(path);
    EXPECT_EQ(gLibraries->GetLibraryName(), "Old.Poses");
    EXPECT_THAT(Names(*gLibraries->Entries()), ElementsAre("Nod.tv2", "Nod 2.tv2")) << "one took the other's place";
    Apply(LibraryKind::Pose, "Old.Poses", "Nod.tv2");
    EXPECT_NEAR(Value("head", kRotateXId), 20, 0.01f);
    EXPECT_NEAR(Value("abdomen", kRotateXId), 0, 0.01f);
    EXPECT_NEAR(Value("hip", kRotateZId), 8, 0.01f);
}

TEST_F(Library, OldProportionsLightsAndCamerasAreUnderstood) {
    std::vector<char> record(622);
    const auto put = [&](size_t offset, const auto& value) { memcpy(&record[offset], &value, sizeof value); };
    for (size_t factor = 262; factor < record.size(); factor += 4) put(factor, 1.0f);
    const float wide = 1.5f;
    put(266, wide);  // the head, along x
    Write("figure/Old/Wide.cr2", TextOfLegacyRecord(LibraryKind::Figure, record.data(), 0));
    const int before = document->figures.GetCount();
    AddLibraryFigure(*document, {LibraryKind::Figure, "Old", "Wide"});
    ASSERT_EQ(document->figures.GetCount(), before + 1);
    EXPECT_NEAR(Value("head", kScaleXId), wide, 1e-4f);

    const float turns[] = {-20, 30, 0};
    const uint16_t colour[] = {65535, 0, 0};
    put(262, turns);
    put(298, colour);
    Write("light/Old/Red.lt2", TextOfLegacyRecord(LibraryKind::Light, record.data(), 0));
    Apply(LibraryKind::Light, "Old", "Red");
    EXPECT_NEAR(document->FindActor("LIGHT1")->FindChannelById(kRotateYId)->GetValue(), 30, 0.01f);
    EXPECT_NEAR(document->FindActor("LIGHT1")->FindChannelById(kKdRedId)->GetValue(), 1, 1e-4f);

    constexpr float kSideways[] = {0, 30, 0};
    put(262, kSideways);
    Write("camera/Old/View.cm2", TextOfLegacyRecord(LibraryKind::Camera, record.data(), 0));
    Apply(LibraryKind::Camera, "Old", "View");
    EXPECT_NEAR(document->mainCamera->FindChannelById(kRotateYId)->GetValue(), 30, 0.01f);
}

}  // namespace
