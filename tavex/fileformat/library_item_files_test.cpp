// Poses, hands, faces and cameras leave one scene and come into another.

#include <gtest/gtest.h>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/camera_light_blocks.h"
#include "tavex/fileformat/poses.h"
#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/fileformat/testing/program_folder.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/testing/small_figure.h"
#include "tavex/scene/universe/lookups.h"

namespace {

class LibraryItems : public testing::Test {
  protected:
    CChannel* Turn(std::string_view part, int axis) { return small.Part(part)->FindChannelById(kRotateXId + axis); }

    TestProgramFolder folder;
    SmallFigure small;
};

TEST_F(LibraryItems, APoseComesBackAndLeavesShapeAlone) {
    small.Turn("lForeArm", 1, 30);
    small.Turn("chest", 0, -12.5f);
    small.Part("lForeArm")->FindChannelById(kScaleId)->SetValue(2);
    ASSERT_TRUE(small.body->WritePoseFile("waving", nullptr));
    EXPECT_EQ(folder.Read("waving.tv2").find("propagatingScale"), std::string::npos);
    EXPECT_EQ(folder.Read("waving.tv2").find("actor BODY"), std::string::npos);
    EXPECT_NE(folder.Read("waving.tv2").find("\r\n"), std::string::npos);

    small.Turn("lForeArm", 1, 0);
    small.Turn("chest", 0, 0);
    small.scene.animController->SetCurrentFrame(10, false, false);
    ASSERT_TRUE(small.body->ReadPoseFile("waving", nullptr));
    EXPECT_EQ(Turn("lForeArm", 1)->GetValue(), 30);
    EXPECT_EQ(Turn("chest", 0)->GetValue(), -12.5f);
    EXPECT_EQ(small.Part("lForeArm")->FindChannelById(kScaleId)->GetValue(), 2);
    EXPECT_EQ(Turn("lForeArm", 1)->track->ValueAt(0), 0) << "the pose begins at the current frame";
    EXPECT_EQ(gSceneIOFlags, uint32_t(kNormalIO));
}

TEST_F(LibraryItems, DeformersGoToAnotherFigureWithoutTheHair) {
    for (const auto& [name, type] : {std::pair("hair", kPropType), {"pull", kMagnetPropType}}) {
        actor* object = small.NewActor(name, small.Part("head"), type);
        object->SetGeometry(NewTube({0, 0.8f, 0}, {0, 1, 0}, 0.1f));
        object->SetGeometrySource(kGeomCustom);
        object->MoveIntoParentFigure(nullptr);
    }
    ASSERT_TRUE(small.body->WritePoseFile("carried", nullptr, {.extraBits = kFigureDeformersIO}));
    const std::string text = folder.Read("carried.tv2");
    const auto brings = [&](const std::string& block) {
        return text.find(block + "\r\n\t{\r\n\tgeomCustom") != text.npos;
    };
    EXPECT_TRUE(brings("magnetDeformerProp pull:1"));
    EXPECT_FALSE(brings("prop hair:1"));
}

TEST_F(LibraryItems, APoseKeepsWithinTheLimitsInUse) {
    small.Turn("head", 0, 60);
    ASSERT_TRUE(small.body->WritePoseFile("nod", nullptr));
    Turn("head", 0)->SetMax(45);
    const Restoring limits(gUseLimits, true);
    ASSERT_TRUE(small.body->ReadPoseFile("nod", nullptr));
    EXPECT_EQ(Turn("head", 0)->GetValue(), 45);
    EXPECT_EQ(Turn("head", 0)->track->ValueAt(0), 45) << "it would change when the scene is opened";
}

TEST_F(LibraryItems, APoseReachesNobodyElse) {
    small.Turn("head", 0, 30);
    ASSERT_TRUE(small.body->WritePoseFile("nod", nullptr));
    small.Turn("head", 0, 5);
    figure* const person = small.body;
    actor* const head = small.Part("head");
    small.AddFigure();
    delete small.Part("head");
    ASSERT_TRUE(small.body->ReadPoseFile("nod", nullptr));
    EXPECT_EQ(head->FindChannelById(kRotateXId)->GetValue(), 5);

    EXPECT_EQ(FindForCurrentFigure(small.scene, "head"), nullptr);
    small.body->ConformTo(person);
    EXPECT_EQ(FindForCurrentFigure(small.scene, "head"), head);
    EXPECT_EQ(WearerOf(small.body), person);
}

// Everybody's first ball is called Ball_1 in files.
TEST_F(LibraryItems, PosesReachOnlyTheSameThings) {
    const auto hold = [&](const char* shownName, const char* part, ObjectTypeCode kind) {
        actor* object = small.NewActor("Ball_1", small.Part(part), kind);
        object->CreateTransformChannels();
        object->SetDisplayName(shownName);
        object->MoveIntoParentFigure(nullptr);
        return object;
    };
    actor* const apple = hold("Apple", "lHand", kPropType);
    CChannel* const turn = apple->FindChannelById(kRotateXId);
    turn->SetValue(40);
    apple->FindChannelById(kTranslateYId)->SetValue(0.5f);
    figure* const first = small.body;
    ASSERT_TRUE(first->WritePoseFile("pose", nullptr));
    ASSERT_TRUE(first->WriteHandFile("hand", nullptr, true));
    std::string older = folder.Read("pose.tv2");
    for (const char* line : {"\tname    Apple\r\n", "\tplacedOn 0.4 0.77 0 lHand:1\r\n"}) {
        ASSERT_NE(older.find(line), older.npos);
        older.erase(older.find(line), strlen(line));
    }
    folder.Write("older.tv2", older);

    constexpr struct {
        const char *what, *shownName, *part;
        ObjectTypeCode kind;
        bool isPosed, isPosedByOlderFile;
    } kCases[] = {
        {"the same", "Apple", "lHand", kPropType, true, true},
        {"in the other hand", "Apple", "rHand", kPropType, false, true},
        {"called otherwise", "Cup", "lHand", kPropType, false, true},
        {"hair", "figureHair", "lHand", kPropType, false, false},
        {"a magnet", "Apple", "lHand", kMagnetPropType, false, false},
    };
    for (const auto& c : kCases) {
        small.AddFigure();
        figure& second = *small.body;
        small.Part("lHand")->SetOriginPoint(small.Part("lHand")->origin - Vector3{0, 0.25f, 0}, true);  // a child
        actor* const held = hold(c.shownName, c.part, c.kind);
        CChannel* const other = held->FindChannelById(kRotateXId);
        const auto expect = [&](const char* entry, bool isPosed) {
            EXPECT_EQ(other->GetValue(), isPosed ? 40 : 5) << entry << ": " << c.what;
            other->SetValue(5);
        };
        other->SetValue(5);
        ASSERT_TRUE(second.ReadPoseFile("pose", nullptr));
        expect("pose", c.isPosed);
        EXPECT_EQ(held->FindChannelById(kTranslateYId)->GetValue(), c.isPosed ? 0.25f : 0) << "it stays in the hand";
        ASSERT_TRUE(second.ReadHandFile("hand", nullptr, true));
        expect("hand", false);
        ASSERT_TRUE(second.ReadPoseFile("older", nullptr));
        expect("pose of an older version", c.isPosedByOlderFile);
        EXPECT_EQ(turn->GetValue(), 40) << "that of the first figure stays";
    }
}

TEST_F(LibraryItems, APoseOfAChainFitsAFigureWithoutIt) {
    const auto place = [](SmallFigure& of, const char* part, bool end) {
        const actor& object = *of.Part(part);
        return MatrixTransformPoint(end ? object.endPoint : object.origin, object.displayMatrix);
    };
    const auto makeArmChain = [](SmallFigure& of) {
        inkyChain* arm = of.body->ChainAt(of.body->NewInkyChain());
        for (const char* part : {"lShldr", "lForeArm", "lHand"}) of.body->AddToChain(arm, of.Part(part), true);
        of.body->BakeChainFromOff(arm, false);
    };
    makeArmChain(small);
    small.Part("lHand")->FindChannelById(kTranslateXId)->SetValue(-0.15f);
    small.scene.UpdateAndSolve();
    const Vector3 before = place(small, "lHand", false);
    const float angle = Turn("lShldr", 2)->GetValue();
    ASSERT_TRUE(SavePose(*small.body, "reach", nullptr, {}));
    EXPECT_EQ(Turn("lShldr", 2)->GetValue(), angle);
    EXPECT_LT(Length(place(small, "lHand", false) - before), 0.001f);

    SmallFigure other;
    ApplyPose(*other.body, "reach", nullptr, {});
    other.scene.UpdateAndSolve();
    EXPECT_LT(Length(place(other, "lHand", false) - before), 0.005f);
    EXPECT_LT(Length(place(other, "lHand", false) - place(other, "lForeArm", true)), 0.001f);

    // Of other proportions: the goal of the pose would bend the arm another way.
    SmallFigure shorter;
    shorter.Part("lForeArm")->FindChannelById(kScaleXId)->SetValue(0.7f);
    shorter.scene.UpdateAndSolve();
    makeArmChain(shorter);
    ApplyPose(*shorter.body, "reach", nullptr, {});
    shorter.scene.UpdateAndSolve();
    const auto way = [&](SmallFigure& of) {
        return Normalized(place(of, "lShldr", true) - place(of, "lShldr", false));
    };
    EXPECT_LT(Length(way(shorter) - way(other)), 0.01f);
}

TEST_F(LibraryItems, APoseOfAHeldLimbIsThatOfItsFrame) {
    inkyChain* const arm = small.body->ChainAt(small.body->NewInkyChain());
    for (const char* part : {"lShldr", "lForeArm", "lHand"}) small.body->AddToChain(arm, small.Part(part), true);
    small.body->BakeChainFromOff(arm, false);
    CAnimController& time = *small.scene.animController;
    const auto elbow = [&](int frame) {
        time.SetCurrentFrame(float(frame), false, false);
        small.scene.UpdateAll();
        small.scene.UpdateAndSolve();
        return MatrixTransformPoint(small.Part("lForeArm")->origin, small.Part("lForeArm")->displayMatrix);
    };
    for (const int id : {kTranslateXId, kTranslateYId})
        small.Part("lHand")->FindChannelById(id)->SetValueAtFrame(-0.1f, 20);
    const Vector3 between = elbow(10);
    ASSERT_TRUE(SavePose(*small.body, "between", nullptr, {.noRange = true}));
    ApplyPose(*small.body, "between", nullptr, {});
    EXPECT_LT(Length(elbow(10) - between), 1e-3f);

    // The key before tells the same turn by other angles: between the two the hand would spin.
    for (int axis = 0; axis < 3; ++axis) Turn("lHand", axis)->SetValueAtFrame(180, 10);
    time.SetCurrentFrame(20, false, false);
    ApplyPose(*small.body, "between", nullptr, {});
    for (int axis = 0; axis < 3; ++axis) EXPECT_NEAR(Turn("lHand", axis)->GetValue(), 180, 1) << axis;

    for (int axis = 0; axis < 3; ++axis) {
        Turn("lHand", axis)->SetValueAtFrame(150, 10);
        Turn("lHand", axis)->SetValueAtFrame(0, 29);
    }
    ApplyPose(*small.body, "between", nullptr, {});
    for (int axis = 0; axis < 3; ++axis)
        EXPECT_NEAR(Turn("lHand", axis)->GetValue(), 0, 1) << "nor on the way to the key behind";
}

TEST_F(LibraryItems, APoseLetsShorterLegsDownLess) {
    CChannel* height = small.Part("hip")->FindChannelById(kTranslateYId);
    height->SetValue(-0.2f);
    ASSERT_TRUE(small.body->WritePoseFile("seated", nullptr));
    small.Part("lShin")->origin.y = 0.385f;  // thighs of half the length
    ASSERT_TRUE(small.body->ReadPoseFile("seated", nullptr));
    EXPECT_NEAR(height->GetValue(), -0.1f, 0.0001f);
}

TEST_F(LibraryItems, AMotionKeepsItsKeys) {
    CChannel* bend = Turn("head", 0);
    for (const int frame : {0, 7, 20}) bend->SetValueAtFrame(float(frame), frame);
    ASSERT_TRUE(small.body->WritePoseFile("nod", nullptr, {.allFrames = true}));
    bend->track->DeleteKeysInRange(1, 29);
    bend->SetValueAtFrame(50, 12);
    ASSERT_TRUE(small.body->ReadPoseFile("nod", nullptr));
    ASSERT_EQ(bend->track->KeyCount(), 3);
    EXPECT_EQ(bend->track->KeyAt(1)->frame, 7);
    EXPECT_EQ(bend->track->KeyAt(2)->value, 20);

    // What comes behind the end is left out, with its way to the next key.
    bend->track->SetConstantRange(20, 20);
    ASSERT_TRUE(small.body->WritePoseFile("nod", nullptr, {.allFrames = true}));
    small.scene.animController->SetCurrentFrame(15, false, false);
    ASSERT_TRUE(small.body->ReadPoseFile("nod", nullptr));
    EXPECT_EQ(bend->track->Keys().back().frame, 22);
    EXPECT_EQ(bend->track->Keys().back().flags, kSplineKey);
}

TEST_F(LibraryItems, APoseFitsAFigureThatTurnsInAnotherOrder) {
    const float angles[] = {20, 30, 40};
    for (int axis = 0; axis < 3; ++axis) small.Turn("head", axis, angles[axis]);
    const Matrix4 before = small.Part("head")->worldMatrix;
    ASSERT_TRUE(small.body->WritePoseFile("look", nullptr));
    for (int axis = 0; axis < 3; ++axis) small.Turn("head", axis, 0);
    small.Part("head")->SetRotationOrder({2, 0, 1});
    ASSERT_TRUE(small.body->ReadPoseFile("look", nullptr));
    small.scene.UpdateAll();
    for (int i = 0; i < 16; ++i) EXPECT_NEAR(small.Part("head")->worldMatrix[i], before[i], 1e-4f) << i;
}

TEST_F(LibraryItems, AMotionTakesTheSameWayInAnotherOrder) {
    const float angles[] = {60, 50, 70};
    const auto rotationAt = [&](int frame) {
        small.scene.animController->SetCurrentFrame(float(frame), false, false);
        small.scene.UpdateAll();
        return small.Part("head")->worldMatrix;
    };
    for (int axis = 0; axis < 3; ++axis) Turn("head", axis)->SetValueAtFrame(angles[axis], 20);
    std::vector<Matrix4> before;
    for (int frame = 0; frame <= 20; ++frame) before.push_back(rotationAt(frame));
    small.scene.animController->SetCurrentFrame(0, false, false);
    ASSERT_TRUE(small.body->WritePoseFile("turn", nullptr, {.allFrames = true}));
    small.Part("head")->SetRotationOrder({2, 0, 1});
    ASSERT_TRUE(small.body->ReadPoseFile("turn", nullptr));
    for (int frame = 0; frame <= 20; ++frame) {
        const Matrix4 after = rotationAt(frame);
        for (size_t i = 0; i < 12; ++i) EXPECT_NEAR(after[i], before[size_t(frame)][i], 0.03f) << frame;
    }
    EXPECT_LT(Turn("head", 0)->track->KeyCount(), 12);
}

TEST_F(LibraryItems, AHandFitsEitherSide) {
    for (int axis = 0; axis < 3; ++axis) small.Turn("lHand", axis, float(10 * axis + 10));
    ASSERT_TRUE(small.body->WriteHandFile("point", nullptr, true));
    EXPECT_NE(folder.Read("point.hd2").find("actor rHand"), std::string::npos);
    ASSERT_TRUE(small.body->ReadHandFile("point", nullptr, false));
    EXPECT_EQ(Turn("rHand", 0)->GetValue(), 10);
    EXPECT_EQ(Turn("rHand", 1)->GetValue(), -20);
    EXPECT_EQ(Turn("rHand", 2)->GetValue(), -30);
    small.Turn("lHand", 1, 0);
    ASSERT_TRUE(small.body->ReadHandFile("point", nullptr, true));
    EXPECT_EQ(Turn("lHand", 1)->GetValue(), 20);
}

TEST_F(LibraryItems, AFaceHoldsItsMorphsOnly) {
    actor* head = small.Part("head");
    GeomMeshPtr shape(CopyGeomMesh(head->geometry));
    shape->verts[3].x += 1;
    ASSERT_TRUE(head->AddMorphTarget(shape.get(), "Smile"));
    head->FindChannelByName("Smile")->SetValue(0.75f);
    small.Turn("head", 0, 15);
    ASSERT_TRUE(small.body->WriteFaceFile("happy", nullptr, head, false));
    head->FindChannelByName("Smile")->SetValue(0);
    small.Turn("head", 0, 0);
    ASSERT_TRUE(small.body->ReadFaceFile("happy", nullptr));
    EXPECT_EQ(head->FindChannelByName("Smile")->GetValue(), 0.75f);
    EXPECT_EQ(Turn("head", 0)->GetValue(), 0);
}

TEST_F(LibraryItems, OnlyAMorphThatAFaceMovesIsMissed) {
    actor* head = small.Part("head");
    GeomMeshPtr shape(CopyGeomMesh(head->geometry));
    shape->verts[3].x += 1;
    ASSERT_TRUE(head->AddMorphTarget(shape.get(), "Chin"));
    ASSERT_TRUE(small.body->WriteFaceFile("calm", nullptr, head, false));
    head->FindChannelByName("Chin")->SetValue(0.5f);
    ASSERT_TRUE(small.body->WriteFaceFile("grin", nullptr, head, false));
    head->ChannelRemoved(head->FindChannelByName("Chin"));
    gChannelWarning = false;
    ASSERT_TRUE(small.body->ReadFaceFile("calm", nullptr));
    EXPECT_FALSE(gChannelWarning);
    ASSERT_TRUE(small.body->ReadFaceFile("grin", nullptr));
    EXPECT_TRUE(gChannelWarning);
}

TEST_F(LibraryItems, AnimatedHandsAndLightsKeepTheFramesOfTheirRange) {
    CUniverse& scene = small.scene;
    scene.BuildDefaultLights();
    scene.startFrame = 7;
    scene.endFrame = 12;
    const struct {
        CChannel* dial;
        std::function<bool()> write, read;
    } items[] = {
        {Turn("lHand", 1), [&] { return small.body->WriteHandFile("wave", nullptr, true); },
         [&] { return small.body->ReadHandFile("wave", nullptr, true); }},
        {scene.lights.GetFirst()->FindChannelById(kKdRedId), [&] { return WriteLightFile(scene, "flash.lt2"); },
         [&] { return ReadLightFile(scene, "flash.lt2"); }},
    };
    for (const auto& [dial, write, read] : items) {
        for (const int frame : {0, 7, 10, 20}) dial->SetValueAtFrame(float(frame) / 32, frame);
        ASSERT_TRUE(write());
        dial->track->DeleteKeysInRange(1, 29);
        ASSERT_TRUE(read());
        ASSERT_EQ(dial->track->KeyCount(), 2);
        EXPECT_EQ(dial->track->ValueAt(0), 7 / 32.0f);
        EXPECT_EQ(dial->track->ValueAt(3), 10 / 32.0f);
    }
}

TEST_F(LibraryItems, LightsKeepTheirAimWithoutTheTarget) {
    CUniverse& scene = small.scene;
    scene.BuildDefaultLights();
    light* const lamp = scene.lights.GetFirst();
    CChannel* const turn = lamp->FindChannelById(kRotateYId);
    const float ownTurn = turn->GetValue();
    lamp->SetPointAtTarget(small.Part("lHand"));
    scene.UpdateAndSolve();
    const Vector3 aimed = lamp->GetDirection(false);
    ASSERT_TRUE(WriteLightFile(scene, "aimed.lt2"));
    EXPECT_EQ(turn->GetValue(), ownTurn) << "in the scene all stays as it is";
    EXPECT_EQ(lamp->pointAtChannel->target, small.Part("lHand"));

    lamp->SetPointAtTarget(nullptr);
    ASSERT_TRUE(ReadLightFile(scene, "aimed.lt2"));
    scene.UpdateAndSolve();
    EXPECT_LT(Length(lamp->GetDirection(false) - aimed), 0.001f);
}

TEST_F(LibraryItems, ScalesStayWhileAFigureIsReplaced) {
    CChannel* scale = small.Part("lShin")->FindChannelById(kScaleYId);
    scale->SetValue(1.5f);
    small.Turn("lShin", 0, 15);
    ASSERT_TRUE(small.body->WriteScaleFile("_TAVEX_SCALE_TMP_", nullptr, false, 0, true));
    scale->SetValue(1);
    small.Turn("lShin", 0, 0);
    ASSERT_TRUE(small.body->ReadScaleFile("_TAVEX_SCALE_TMP_", nullptr));
    EXPECT_EQ(scale->GetValue(), 1.5f);
    EXPECT_EQ(Turn("lShin", 0)->GetValue(), 0);
}

TEST_F(LibraryItems, ChainsThatAreOnHaveABlockOfTheirOwn) {
    inkyChain* leg = small.body->ChainAt(small.body->NewInkyChain());
    for (const char* part : {"lThigh", "lShin"}) small.body->AddToChain(leg, small.Part(part), false);
    leg->SetOn(true);
    small.Turn("lThigh", 0, 20);
    small.Turn("head", 0, 20);
    ASSERT_TRUE(small.body->WritePoseFile("step", nullptr));
    small.Turn("lThigh", 0, 40);
    small.Turn("head", 0, 40);
    ASSERT_TRUE(small.body->WritePoseFile("step", nullptr, {.extraBits = kSecondBlockIO}));

    ASSERT_TRUE(small.body->ReadPoseFile("step", nullptr));
    EXPECT_EQ(Turn("lThigh", 0)->GetValue(), 20);
    EXPECT_EQ(Turn("head", 0)->GetValue(), 20);
    ASSERT_TRUE(small.body->ReadPoseFile("step", nullptr, {.extraBits = kSecondBlockIO}));
    EXPECT_EQ(Turn("lThigh", 0)->GetValue(), 40);
    EXPECT_EQ(Turn("head", 0)->GetValue(), 20);
}

TEST_F(LibraryItems, AFigureComesIntoAnotherScene) {
    small.Turn("head", 0, 15);
    ASSERT_TRUE(small.body->WriteFigureFile("Person.cr2", nullptr));
    LoadedScene other("{ actor UNIVERSE\n{ } doc { addActor UNIVERSE\nrootActor UNIVERSE\n} }");
    for (int count : {1, 2}) {
        EXPECT_EQ(other.ReadFile(":Person.cr2"), 0);
        ASSERT_EQ(other.scene.figures.GetCount(), count);
        const actor* head = other.scene.FindActor("head");
        EXPECT_EQ(head->internalName, "head:" + std::to_string(count));
        EXPECT_EQ(head->figure, other.scene.currentFigure);
        if (count > 1) continue;
        ASSERT_TRUE(other.scene.currentFigure->WriteFigureFile("Again.cr2", nullptr));
        EXPECT_EQ(FirstDifference(folder.Read("Person.cr2"), folder.Read("Again.cr2")), "");
    }
    EXPECT_EQ(other.scene.CountAllActors(), 1 + 2 * int(std::size(kSmallFigureParts)));
    EXPECT_EQ(other.Complaints(), "");
}

TEST_F(LibraryItems, LightsComeIntoASceneThatHasNone) {
    small.scene.BuildDefaultLights();
    light* lamp = small.scene.lights.GetFirst();
    lamp->FindChannelById(kKdRedId)->SetValue(0.125f);
    ASSERT_TRUE(WriteLightFile(small.scene, "evening.lt2"));
    LoadedScene other("{\nactor UNIVERSE\n{ } }");
    other.scene.animController->SetFrameCount(30, false, false);
    ASSERT_TRUE(ReadLightFile(other.scene, "evening.lt2"));
    ASSERT_EQ(other.scene.lights.GetCount(), 1);
    EXPECT_EQ(other.scene.lights.GetFirst()->FindChannelById(kKdRedId)->GetValue(), 0.125f);
    camera* shadows = other.scene.lights.GetFirst()->depthCamera;
    ASSERT_TRUE(shadows) << "it casts none";
    EXPECT_EQ(shadows->ParentLight(), other.scene.lights.GetFirst());
    EXPECT_TRUE(shadows->FindChannelById(kCamAutoFocalId));
    EXPECT_EQ(other.Complaints(), "");
}

TEST_F(LibraryItems, CamerasReturnToTheirPlaces) {
    auto* view = NewObject<camera>(kCameraType, &small.scene);
    view->Init(2, 2);
    view->SetInternalName("MAIN_CAMERA");
    view->CreateTransformChannels();
    small.scene.AddActor(view, true);
    small.scene.currentCamera = view;
    CChannel* pan = view->FindChannelById(kTranslateXId);
    pan->SetValue(0.25f);
    ASSERT_TRUE(WriteCameraFile(small.scene, "view.cm2"));
    pan->SetValue(0);
    ASSERT_TRUE(ReadCameraFile(small.scene, "view.cm2"));
    EXPECT_EQ(pan->GetValue(), 0.25f);
    EXPECT_EQ(small.scene.currentCamera, view);
    EXPECT_EQ(small.scene.actors.GetCount(), 2);

    // One that stands still is saved where it stands, and stays there when it is locked.
    view->SetStatic(true);
    pan->SetValue(0.5f);
    small.scene.BuildDefaultLights();
    ASSERT_TRUE(WriteCameraFile(small.scene, "still.cm2"));
    pan->SetValue(0);
    ASSERT_TRUE(ReadCameraFile(small.scene, "still.cm2"));
    EXPECT_EQ(pan->GetValue(), 0.5f);
    view->SetLocked(true);
    ASSERT_TRUE(ReadCameraFile(small.scene, "view.cm2"));
    EXPECT_EQ(pan->GetValue(), 0.5f);

    LoadedScene other("{\nactor UNIVERSE\n{ } }");
    ASSERT_TRUE(ReadCameraFile(other.scene, "still.cm2"));
    EXPECT_EQ(other.scene.actors.GetCount(), 2) << "without the shadow cameras of lights that are not there";
}

TEST_F(LibraryItems, OldCamerasLeaveTheOrderOfThoseThatAreThere) {
    auto* view = NewObject<camera>(kCameraType, &small.scene);
    view->Init(2, 2);
    view->SetInternalName("MAIN_CAMERA");
    view->CreateTransformChannels();
    small.scene.AddActor(view, true);
    const std::vector<CChannel*> before(view->channels.begin(), view->channels.end());
    folder.Write("old.cm2",
                 "{\nversion\n{\nnumber 3.5\n}\ncamera MAIN_CAMERA\n{\nchannels\n{\n"
                 "translateX xtran\n{\nkeys\n{\nk 0 0.25\n}\n}\n}\n}\n}\n");
    ASSERT_TRUE(ReadCameraFile(small.scene, "old.cm2"));
    EXPECT_EQ(std::vector<CChannel*>(view->channels.begin(), view->channels.end()), before);
    EXPECT_EQ(view->FindChannelById(kTranslateXId)->GetValue(), 0.25f);
}

TEST_F(LibraryItems, AreTheSameFilesWhenTheyAreSavedAgain) {
    CUniverse& scene = small.scene;
    figure& body = *small.body;
    actor* head = small.Part("head");
    GeomMeshPtr shape(CopyGeomMesh(head->geometry));
    shape->verts[3].x += 1;
    ASSERT_TRUE(head->AddMorphTarget(shape.get(), "Smile"));
    scene.BuildDefaultLights();
    auto* view = NewObject<camera>(kCameraType, &scene);
    view->Init(2, 2);
    view->SetInternalName("MAIN_CAMERA");
    view->CreateTransformChannels();
    scene.AddActor(view, true);
    scene.currentCamera = view;

    std::vector<CChannel*> dials = {Turn("lHand", 1), head->FindChannelByName("Smile"),
                                    view->FindChannelById(kTranslateXId),
                                    scene.lights.GetFirst()->FindChannelById(kKdRedId)};
    for (size_t i = 0; i < dials.size(); ++i)
        for (const int frame : {0, 7, 20}) dials[i]->SetValueAtFrame(float(frame) / 30 + float(i) / 7, frame);

    const struct {
        const char* file;
        std::function<bool(const char*)> write, read;
    } kinds[] = {
        {"pose.tv2", [&](auto name) { return body.WritePoseFile(name, nullptr); },
         [&](auto name) { return body.ReadPoseFile(name, nullptr); }},
        {"motion.tv2", [&](auto name) { return body.WritePoseFile(name, nullptr, {.allFrames = true}); },
         [&](auto name) { return body.ReadPoseFile(name, nullptr); }},
        {"hand.hd2", [&](auto name) { return body.WriteHandFile(name, nullptr, true); },
         [&](auto name) { return body.ReadHandFile(name, nullptr, true); }},
        {"face.fc2", [&](auto name) { return body.WriteFaceFile(name, nullptr, head, false); },
         [&](auto name) { return body.ReadFaceFile(name, nullptr); }},
        {"view.cm2", [&](auto name) { return WriteCameraFile(scene, name); },
         [&](auto name) { return ReadCameraFile(scene, name); }},
        {"evening.lt2", [&](auto name) { return WriteLightFile(scene, name); },
         [&](auto name) { return ReadLightFile(scene, name); }},
    };
    for (const auto& kind : kinds) {
        ASSERT_TRUE(kind.write(kind.file)) << kind.file;
        const std::string text = folder.Read(kind.file);
        EXPECT_FALSE(text.empty()) << kind.file;
        for (CChannel* dial : dials) dial->SetValue(0.9f);
        ASSERT_TRUE(kind.read(kind.file)) << kind.file;
        ASSERT_TRUE(kind.write(kind.file)) << kind.file;
        EXPECT_EQ(FirstDifference(text, folder.Read(kind.file)), "") << kind.file;
    }
}

}  // namespace
