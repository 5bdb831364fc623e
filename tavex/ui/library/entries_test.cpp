// Entries of the library meet scenes in which their names are taken: every first spot light is called spotLight 1, and
// every first lamp Lamp_1.

#include <gtest/gtest.h>

#include <set>

#include "tavex/app/testing/open_program.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/camera_light_blocks.h"
#include "tavex/fileformat/scene_writer.h"
#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/ui/library/library_items.h"

namespace {

struct Entries : OpenProgram {
    using Steps = std::function<void()>;

    actor* Add(const char* library, const char* name) {
        ApplyLibraryEntry(*document, {LibraryKind::Prop, library, name});
        gTavex->EventDone();
        return gCurrentActor;
    }
    light* AddSpot(actor* holder, const char* name = nullptr) {
        Do(cmdCreateSpotLight);
        auto* const lamp = static_cast<light*>(gCurrentActor.Get());
        for (int axis = 0; axis < 3; ++axis) lamp->SetForGood(kTranslateXId + axis, 0.25f + 0.125f * float(axis));
        if (name) lamp->SetDisplayName(name);
        document->UpdateActor(lamp);
        if (holder) document->ChangeParent(*lamp, holder, false);
        return lamp;
    }
    void Delete(actor* object) {
        document->SelectActor(object);
        document->DeleteCurrentActor(false);
        gTavex->EventDone();
    }
    void Save(const LibraryEntry& entry, const std::set<actor*>& chosen) {
        document->ForEachActor([&](actor* object) { object->SetMarked(chosen.empty() || chosen.contains(object)); });
        ASSERT_TRUE(WriteLibrarySnippet(*document, entry, true));
    }
    void Apply(const LibraryEntry& entry) {
        ApplyLibraryEntry(*document, entry);
        gTavex->EventDone();
        document->UpdateAndSolve();
    }
    // All that files hold of the objects. Shadow cameras follow what is in view.
    std::string Objects() const {
        const Restoring mode(gSceneIOFlags, uint32_t(kNormalIO));
        SceneWriter out;
        document->ForEachActor([&](actor* object) {
            const auto* view = dynamic_cast<const camera*>(object);
            if (!view || !view->ParentLight()) object->Write(out);
        });
        return out.Text();
    }
    int Count() const { return document->CountAllActors(); }
    static Vector3 Place(const actor& object, const actor* from = nullptr) {
        Matrix4 toHolder;
        if (from) MatrixInvert(from->GetWorldMatrix(), toHolder);
        return MatrixTransformPoint(object.GetWorldMatrix().Translation(), toHolder);
    }
};

TEST_F(Entries, APropComesWithItsOwnLight) {
    const LibraryEntry entry{LibraryKind::Prop, "Furniture", "Lit Lamp"};
    actor* const lamp = Add("Furniture", "Lamp");
    light* const bulb = AddSpot(lamp);
    const Vector3 place = Place(*bulb, lamp);
    Save(entry, {lamp, bulb});
    Delete(bulb);
    Delete(lamp);

    const std::pair<const char*, Steps> kScenes[] = {{"without any", [] {}},
                                                     {"with a light of that name", [&] { AddSpot(nullptr); }},
                                                     {"with one on a hand", [&] { AddSpot(Part("rHand")); }},
                                                     {"with the same lamp", [&] { Apply(entry); }}};
    for (const auto& [what, prepare] : kScenes) {
        prepare();
        const std::string before = Objects();
        const actor* const chosen = gCurrentActor;
        Apply(entry);
        const actor* const added = gCurrentActor;
        const actor* const own = added->children.Find([](const actor* on) { return on->IsKindOf(kLightType); });
        ASSERT_TRUE(own) << what;
        EXPECT_LT(Length(Place(*own, gCurrentActor) - place), 1e-3f) << what;
        EXPECT_TRUE(static_cast<const light*>(own)->depthCamera) << what;
        Do(cmdUndo);
        EXPECT_EQ(FirstDifference(before, Objects()), "") << what;
        EXPECT_EQ(gCurrentActor, chosen) << what;
        EXPECT_NE(gLastBodyPart, added) << what << ": the group editor would go on with it";
    }
}

TEST_F(Entries, OfAWholeScenePropsAreKept) {
    const LibraryEntry entry{LibraryKind::Prop, "Basic Props", "All"};
    actor *const cup = Add("Basic Props", "Cup"), *const lamp = Add("Furniture", "Lamp");
    document->ChangeParent(*cup, Part("rHand"), false);
    AddSpot(lamp);
    AddSpot(nullptr);
    document->SelectActor(Part("hair"));
    Do(cmdCreateMagnet);
    Save(entry, {});
    std::set<const actor*> before;
    document->ForEachActor([&](const actor* object) { before.insert(object); });
    Apply(entry);
    std::multiset<std::string> added;
    document->ForEachActor([&](const actor* object) {
        if (!before.contains(object)) added.insert(std::string(StripNumberSuffix(object->displayName)));
    });
    EXPECT_EQ(added, (std::multiset<std::string>{"Cup", "Lamp", "Light", "Shadow Camera"}));

    document->MarkAllActors(false);
    Part("chest")->SetMarked(true);
    EXPECT_FALSE(WriteLibrarySnippet(*document, entry, true)) << "there is no prop in it";
}

// Older versions kept whatever was ticked.
TEST_F(Entries, AWholeSceneFromAnOlderVersionBringsItsProps) {
    const std::filesystem::path file =
        programEnvironment->ownFolder.Host("Runtime/libraries/prop/Basic Props/Older.pp2");
    const std::string before = Objects();
    const int count = Count();
    for (const std::string camera : {"camera MAIN_CAMERA\n{\nparent UNIVERSE\n}\n", ""}) {
        std::ofstream(file) << "{\nversion\n{\nnumber 4\n}\n"
                               "prop Thing_1\n{\nparent UNIVERSE\n}\nprop GROUND\n{\noff\n}\n"
                            << camera
                            << "light LIGHT1\n{\nparent UNIVERSE\ndepthCamera SHADOW_CAM_LIGHT1\n}\n"
                               "camera SHADOW_CAM_LIGHT1\n{\nparent UNIVERSE\n}\nactor hip:1\n{\nparent UNIVERSE\n}\n"
                               "doc\n{\naddActor Thing_1\naddActor GROUND\naddActor MAIN_CAMERA\naddActor LIGHT1\n"
                               "addActor SHADOW_CAM_LIGHT1\naddActor hip:1\n}\n}\n";
        Apply({LibraryKind::Prop, "Basic Props", "Older"});
        EXPECT_EQ(gCurrentActor->displayName, "Thing");
        EXPECT_EQ(Count(), count + 1) << camera;
        Do(cmdUndo);
        EXPECT_EQ(FirstDifference(before, Objects()), "");
    }
}

TEST_F(Entries, LightsHangAgainWhereTheyHung) {
    const LibraryEntry entry{LibraryKind::Light, "Basic Lights", "Carried"};
    light* const torch = AddSpot(Part("rHand"), "Torch");
    actor* const lamp = Add("Furniture", "Lamp");
    light* const bulb = AddSpot(lamp, "Bulb");
    AddSpot(torch, "Spark");
    const Vector3 inHand = Place(*torch, Part("rHand")), inLamp = Place(*bulb, lamp), inRoom = Place(*bulb);
    ASSERT_TRUE(WriteLightFile(*document, entry.Path()));
    EXPECT_EQ(torch->parent, Part("rHand")) << "saving changes nothing";

    const auto deleteNamed = [&](const char* name) { Delete(document->FindActorByDisplayName(name)); };
    const std::pair<const char*, Steps> kScenes[] = {
        {"that it was made in", [&] { lamp->SetForGood(kTranslateXId, 0.7f), document->UpdateActor(lamp); }},
        {"without them", [&] { deleteNamed("Torch"), deleteNamed("Bulb"), deleteNamed("Spark"); }},
        {"where they are counted otherwise",
         [&] {
             deleteNamed("Torch"), deleteNamed("Bulb");
             AddSpot(nullptr, "Gone"), AddSpot(Part("rHand"), "Torch"), deleteNamed("Gone");
         }},
        {"with another light of that name", [&] { deleteNamed("Torch"), AddSpot(nullptr, "Spare"); }},
        {"with somebody else",
         [&] {
             deleteNamed("Torch");
             AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Woman"});
         }},
        {"without the lamp", [&] { deleteNamed("Bulb"), Delete(lamp); }},
        {"with another thing in its place",
         [&] {
             actor* const house = Add("Furniture", "Lamp");
             house->SetDisplayName("House");
             house->SetForGood(kTranslateXId, 0.9f);
             document->UpdateActor(house);
             deleteNamed("Bulb"), deleteNamed("Spare"), AddSpot(house);
         }},
    };
    for (const auto& [what, prepare] : kScenes) {
        prepare();
        const std::string before = Objects();
        Apply(entry);
        const actor* const held = document->FindActorByDisplayName("Torch");
        const actor* const hung = document->FindActorByDisplayName("Bulb");
        ASSERT_TRUE(held && hung) << what;
        EXPECT_FALSE(document->FindActorByDisplayName("Torch 2")) << what;
        EXPECT_EQ(held->parent, Part("rHand")) << what;
        EXPECT_EQ(document->FindActorByDisplayName("Spark")->parent, held) << what;
        EXPECT_LT(Length(Place(*held, Part("rHand")) - inHand), 1e-3f) << what;
        const bool isOnLamp = hung->parent != document->rootActor;
        EXPECT_LT(Length(isOnLamp ? Place(*hung, lamp) - inLamp : Place(*hung) - inRoom), 1e-3f) << what;
        Do(cmdUndo);
        EXPECT_EQ(FirstDifference(before, Objects()), "") << what;

        Apply(entry);
        const int count = Count();
        Apply(entry);
        EXPECT_EQ(Count(), count) << what << ", twice";
    }
}

TEST_F(Entries, CamerasHangAgainWhereTheyHung) {
    const LibraryEntry entry{LibraryKind::Camera, "Basic Cameras", "Hung"},
        behind{LibraryKind::Camera, "Basic Cameras", "From Behind"};
    camera& eye = *document->mainCamera;
    Apply(behind);
    const Vector3 fromBehind = eye.EyePoint();
    document->ChangeParent(eye, Part("chest"), false);
    const auto chestInView = [&] {
        Matrix4 toView;
        MatrixInvert(eye.WorldMatrix(), toView);
        return MatrixTransformPoint(Part("chest")->GetWorldMatrix().Translation(), toView);
    };
    const Vector3 inView = chestInView();
    ASSERT_TRUE(WriteCameraFile(*document, entry.Path()));
    AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Woman"});
    for (actor* holder : {Part("rHand"), document->rootActor.Get()}) {
        document->ChangeParent(eye, holder, false);
        Apply(entry);
        EXPECT_EQ(eye.parent, Part("chest")) << "of who is chosen now";
        EXPECT_LT(Length(chestInView() - inView), 1e-3f);
    }
    Apply(behind);
    EXPECT_LT(Length(eye.EyePoint() - fromBehind), 1e-3f) << "it hangs on nobody now";

    const auto hangOnBox = [&](const char* name, float height) {
        actor* const box = document->AddBuiltinProp(cmdCreateBox);
        box->SetDisplayName(name);
        box->SetForGood(kScaleYId, height);
        document->UpdateActor(box);
        document->ChangeParent(eye, box, false);
        return box;
    };
    actor* const tray = hangOnBox("Tray", 0.1f);
    document->ChangeParent(*tray, Part("rHand"), false);
    ASSERT_TRUE(WriteCameraFile(*document, entry.Path()));
    AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Woman"});
    Apply(entry);
    EXPECT_EQ(eye.parent, tray) << "which somebody else holds";
    Delete(tray);
    hangOnBox("House", 4);
    Apply(entry);
    EXPECT_LT(Length(eye.EyePoint() - fromBehind), 1e-3f) << "it hangs on no other thing";
}

TEST_F(Entries, ACameraThatFollowsSomebodyComesBackAsItLooked) {
    const LibraryEntry unused{LibraryKind::Camera, "Basic Cameras", "Unused"},
        aside{LibraryKind::Camera, "Basic Cameras", "Aside"};
    ASSERT_TRUE(WriteCameraFile(*document, unused.Path()));
    Do(cmdFaceCamera);
    document->UpdateAndSolve();
    const Vector3 fromFront = document->faceCamera->EyePoint();
    CChannel* const yaw = document->faceCamera->FindChannelById(kRotateYId);
    yaw->SetValue(40);
    ASSERT_TRUE(WriteCameraFile(*document, aside.Path()));
    Apply(unused);
    Apply(aside);
    EXPECT_EQ(document->faceCamera->parent, Part("head"));
    EXPECT_EQ(yaw->GetValue(), 40);

    document->ChangeParent(*document->faceCamera, nullptr, false);
    ASSERT_TRUE(WriteCameraFile(*document, unused.Path()));
    Do(cmdFaceCamera);
    Apply(unused);
    EXPECT_LT(Length(document->faceCamera->EyePoint() - fromFront), 1e-3f) << "it hung elsewhere";
}

TEST_F(Entries, WhatPointsAtSomethingKeepsTheDirection) {
    document->animController->SetFrameCount(30, false, false);
    actor* const ball = Add("Basic Props", "Ball");
    const auto goTo = [&](int frame) {
        document->animController->SetCurrentFrame(float(frame), false, false);
        document->UpdateAndSolve();
    };
    for (const int frame : {0, 29}) {
        ball->FindChannelById(kTranslateXId)->SetValueAtFrame(frame == 0 ? -0.5f : 0.5f, frame);
        ball->FindChannelById(kTranslateZId)->SetValueAtFrame(0.8f, frame);
    }
    for (const char* part : {"lEye", "rIndex1"}) Part(part)->SetPointAtTarget(ball);
    const auto wayOf = [&](const char* part) {
        return MatrixTransformDirection({0, 0, 1}, Part(part)->GetWorldMatrix());
    };
    const struct {
        LibraryKind kind;
        const char *library, *part;
        std::vector<int> frames;
    } kCases[] = {{LibraryKind::Pose, "Everyday", "lEye", {0, 11, 29}},
                  {LibraryKind::Hand, "Basic Hands", "rIndex1", {0}},
                  {LibraryKind::Figure, "People", "lEye", {0}}};
    for (const auto& each : kCases) {
        std::vector<Vector3> ways;
        for (const int frame : each.frames) goTo(frame), ways.push_back(wayOf(each.part));
        goTo(0);
        const figure* const pointing = document->currentFigure;
        const std::string before = Objects();
        LibraryEntry entry{each.kind, each.library};
        host::HostScript("wait\ntext \"Pointing\"\nkey return\nwait\npress \"Frames\"\nkey return");
        ASSERT_TRUE(SaveLibraryEntry(*document, entry));
        EXPECT_EQ(FirstDifference(before, Objects()), "") << "saving changes nothing";
        EXPECT_EQ(Part(each.part)->pointAtChannel->target, ball);

        const bool isFigure = each.kind == LibraryKind::Figure;
        AddLibraryFigure(*document, isFigure ? entry : LibraryEntry{LibraryKind::Figure, "People", "Standard Figure"});
        if (!isFigure) Apply(entry);
        for (size_t i = 0; i < ways.size(); ++i) {
            goTo(each.frames[i]);
            EXPECT_LT(Length(wayOf(each.part) - ways[i]), 1e-3f) << each.library << ", frame " << each.frames[i];
        }
        goTo(0);
        document->SetCurrentFigure(document->figures.Find([&](const figure* person) { return person == pointing; }));
    }
}

TEST_F(Entries, APropThatIsKeptWithItsParentHangsOnThatOrKeepsItsPlace) {
    const LibraryEntry entry{LibraryKind::Prop, "Basic Props", "Apple"};
    const auto makeCarrier = [&](bool isLight, const char* name) {
        actor* const carrier = isLight ? AddSpot(nullptr) : document->AddBuiltinProp(cmdCreateBox);
        carrier->SetDisplayName(name);
        if (!isLight) carrier->FindChannelById(kScaleYId)->SetForGood(0.1f);
        carrier->SetForGood(kTranslateYId, 0.5f);
        document->UpdateActor(carrier);
        return carrier;
    };
    document->ChangeParent(*makeCarrier(false, "House"), Part("rHand"), false);  // the next box has its name
    for (const bool isLight : {false, true}) {
        actor *carrier = makeCarrier(isLight, "Lamp } off"), *const apple = Add("Basic Props", "Ball");
        const std::string internalName = carrier->internalName;
        apple->SetForGood(kTranslateYId, 0.6f);
        document->UpdateActor(apple);
        document->ChangeParent(*apple, carrier, false);
        const Matrix4 place = apple->GetWorldMatrix();
        document->SelectActor(apple);
        answer = 1;
        ASSERT_TRUE(WriteLibrarySnippet(*document, entry, false));
        EXPECT_EQ(apple->parent, carrier) << "saving changes nothing";

        const std::pair<const char*, Steps> kScenes[] = {
            {"with its parent", [] {}},
            {"with its parent from the library", [&] { carrier->SetInternalName("Lamp } off_1"); }},
            {"without it", [&] { Delete(carrier), carrier = document->rootActor; }},
            {"with another of that name",
             [&] { EXPECT_EQ(makeCarrier(isLight, "House")->internalName, internalName); }},
        };
        for (const auto& [what, prepare] : kScenes) {
            prepare();
            Apply(entry);
            EXPECT_EQ(gCurrentActor->parent, carrier) << what << isLight;
            for (int i = 0; i < 16; ++i)
                EXPECT_NEAR(gCurrentActor->GetWorldMatrix()[i], place[i], 1e-3f) << what << isLight;
        }
    }
}

TEST_F(Entries, MagnetsPullTheSameThingsAgainAndNoOthers) {
    const LibraryEntry entry{LibraryKind::Prop, "Basic Props", "Pulled"};
    const auto addBall = [&](const char* name, float place) {
        actor* const ball = document->AddBuiltinProp(cmdCreateBall);
        ball->SetDisplayName(name);
        ball->SetForGood(kTranslateXId, place);
        document->UpdateActor(ball);
        return ball;
    };
    const auto addMagnet = [&](actor* target) {
        document->SelectActor(target);
        Do(cmdCreateMagnet);
        return static_cast<CDeformerProp*>(gCurrentActor.Get());
    };
    const auto keep = [&](actor* object) {
        document->SelectActor(object);
        const std::string before = Objects();
        ASSERT_TRUE(WriteLibrarySnippet(*document, entry, false));
        EXPECT_EQ(FirstDifference(before, Objects()), "") << "saving changes nothing";
    };
    const auto applied = [&] {
        std::set<const actor*> before;
        document->ForEachActor([&](const actor* object) { before.insert(object); });
        Apply(entry);
        CDeformerProp* added = nullptr;
        document->ForEachActor([&](actor* object) {
            if (!before.contains(object) && object->IsKindOf(kAnyDeformerProp))
                added = static_cast<CDeformerProp*>(object);
        });
        return added;
    };
    const auto pulledBy = [](const CDeformerProp& magnet) {
        std::set<std::string> names;
        for (const deformerPropChan* channel : magnet.targetChannels) names.insert(channel->owner->displayName);
        return names;
    };
    using Names = std::set<std::string>;

    actor *const apple = addBall("Apple", 0.3f), *const pear = addBall("Pear", 0.32f);
    const std::string nameOfApple = apple->internalName;
    CDeformerProp* const shared = addMagnet(pear);
    shared->TargetChannel(apple);
    document->UpdateAndSolve();
    keep(apple);
    CDeformerProp* magnet = applied();
    EXPECT_EQ(pulledBy(*magnet), (Names{"Apple 1"}));
    EXPECT_EQ(gCurrentActor->displayName, "Apple 1");
    const auto expectAt = [](const Matrix4& place, const actor& object) {
        for (int i = 0; i < 16; ++i) EXPECT_NEAR(object.GetWorldMatrix()[i], place[i], 1e-3f);
    };
    expectAt(shared->GetWorldMatrix(), *magnet);
    keep(pear);
    EXPECT_EQ(pulledBy(*applied()), (Names{"Pear 1"}));

    // A magnet alone.
    keep(shared);
    EXPECT_EQ(pulledBy(*applied()), (Names{"Apple", "Pear"}));
    Delete(document->FindActorByDisplayName("Apple 1"));
    Delete(apple);
    EXPECT_EQ(addBall("Plum", 0.3f)->internalName, nameOfApple);
    EXPECT_EQ(pulledBy(*applied()), (Names{"Pear"}));
    magnet = addMagnet(Part("chest"));
    magnet->SetForGood(kTranslateYId, 0.4f);
    Part("abdomen")->SetForGood(kRotateXId, 30);
    document->UpdateAll();
    document->UpdateAndSolve();
    keep(magnet);
    expectAt(magnet->GetWorldMatrix(), *applied());
    AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Woman"});
    magnet = applied();
    EXPECT_EQ(magnet->base->parent, Part("chest"));
    EXPECT_EQ(magnet->figure, document->currentFigure);
    EXPECT_TRUE(magnet->targetChannels.size() == 1 && magnet->targetChannels[0]->owner == Part("chest"));

    // A figure comes with its own magnet, which pulls nobody else, and without that of a plum.
    actor* const plum = document->FindActorByDisplayName("Plum");
    magnet->TargetChannel(plum);
    addMagnet(plum)->TargetChannel(Part("chest"));
    const auto countPulls = [](const actor& object) {
        return std::ranges::count_if(object.channels,
                                     [](CChannel* each) { return each->IsKindOf(kDeformerPropChannel); });
    };
    ASSERT_TRUE(document->currentFigure->WriteFigureFile("Pulled.cr2", "People"));
    const auto before = countPulls(*plum);
    AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Pulled"});
    EXPECT_EQ(countPulls(*Part("chest")), 1);
    EXPECT_EQ(countPulls(*plum), before);
}

TEST_F(Entries, APropKeepsTheShapeThatADialOfSomebodyGivesIt) {
    const LibraryEntry entry{LibraryKind::Prop, "Basic Props", "Grown"};
    actor* const ball = document->AddBuiltinProp(cmdCreateBall);
    CChannel *const size = ball->FindChannelById(kScaleYId), *const dial = Part("head")->FindChannelById(kRotateXId);
    std::unique_ptr<CValueOp> sum(NewObject<CValueOp>(kValueOpPlus, document));
    sum->SetSource(dial);
    size->AddValueOp(std::move(sum));
    dial->SetForGood(2);
    document->SelectActor(ball);
    const std::string before = Objects();
    ASSERT_TRUE(WriteLibrarySnippet(*document, entry, false));
    EXPECT_EQ(FirstDifference(before, Objects()), "") << "saving changes nothing";
    dial->SetForGood(5);
    Apply(entry);
    EXPECT_EQ(size->GetValue(), 6);
    EXPECT_EQ(gCurrentActor->FindChannelById(kScaleYId)->GetValue(), 3);
}

TEST_F(Entries, HairIsPulledByItsMagnetOnAnotherHeadToo) {
    const LibraryEntry entry{LibraryKind::Hair, "Basic Hair", "Pulled"};
    actor* const hair = Part("hair");
    document->SelectActor(hair);
    Do(cmdCreateMagnet);
    const auto aboveJoint = [&] {
        const auto isMagnet = [](const actor* object) { return object->IsKindOf(kAnyDeformerProp); };
        const actor* const magnet = document->currentFigure->actors.Find(isMagnet);
        return magnet ? Place(*magnet).y - Part("head")->origin.y : 0;
    };
    const float height = aboveJoint();
    document->SelectActor(hair);
    ASSERT_TRUE(WriteLibrarySnippet(*document, entry, false));
    AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Woman"});
    Apply(entry);
    EXPECT_NEAR(aboveJoint(), height, 5e-3f);
}

TEST_F(Entries, ASleeveBendsWithTheArmThatItComesTo) {
    actor* const sleeve = Add("Basic Props", "Cylinder");
    document->ChangeParent(*sleeve, Part("rForeArm"), true);
    const auto countJoints = [](const actor& object) {
        return std::ranges::count_if(object.channels, [](CChannel* channel) {
            const auto* joint = dynamic_cast<const CZoneChannel*>(channel);
            return joint && joint->otherActor;
        });
    };
    const auto joints = countJoints(*sleeve);
    ASSERT_GT(joints, 0);
    for (const bool keepsParent : {false, true}) {
        answer = keepsParent ? 1 : 2;
        document->SelectActor(sleeve);
        ASSERT_TRUE(WriteLibrarySnippet(*document, {LibraryKind::Prop, "Basic Props", "Sleeve"}, false));
        EXPECT_EQ(countJoints(*sleeve), joints) << "saving changes nothing";
        answer = 1;
        Apply({LibraryKind::Prop, "Basic Props", "Sleeve"});
        EXPECT_EQ(countJoints(*gCurrentActor), keepsParent ? joints : 0);
    }
}

TEST_F(Entries, WhatFollowsALightOfAnAddedSceneStaysAsItIs) {
    document->animController->SetFrameCount(30, false, false);
    light* const lamp = AddSpot(nullptr);
    actor* const box = document->AddBuiltinProp(cmdCreateBox);
    document->ChangeParent(*box, lamp, false);
    lamp->FindChannelById(kTranslateYId)->SetValueAtFrame(1, 29);
    Part("head")->SetPointAtTarget(lamp);
    const std::string path = programEnvironment->ownFolder.Windows("added.tv3");
    {
        const Restoring mode(gSceneIOFlags, uint32_t(kNormalIO));
        ASSERT_TRUE(document->WriteFile(path.c_str()));
    }
    const int lights = document->lights.GetCount();
    {
        const Restoring adding(gImportingScene, true);
        ASSERT_TRUE(document->ReadSceneFile(path));
    }
    EXPECT_EQ(document->lights.GetCount(), lights);
    const std::string stem = StripNumberSuffix(box->displayName);
    const actor* const added = document->actors.Find(
        [&](const actor* object) { return object != box && StripNumberSuffix(object->displayName) == stem; });
    const actor* const head = Part("head");
    ASSERT_TRUE(added && head->figure != document->figures.GetFirst());
    document->SetCurrentFigure(document->figures.GetFirst());
    for (const int frame : {0, 10, 29}) {
        document->animController->SetCurrentFrame(float(frame), false, false);
        document->UpdateAndSolve();
        for (const auto& [copy, own] : {std::pair<const actor*, const actor*>(added, box), {head, Part("head")}})
            for (int i = 0; i < 16; ++i)
                EXPECT_NEAR(copy->GetWorldMatrix()[i], own->GetWorldMatrix()[i], 1e-3f) << own->displayName << frame;
    }
}

}  // namespace
