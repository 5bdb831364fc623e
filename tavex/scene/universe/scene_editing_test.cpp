#include "tavex/scene/universe/scene_editing.h"

#include "tavex/scene/actor/prop.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/deform/morph_target.h"
#include "tavex/scene/deform/smooth_scale.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/testing/small_figure.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/scene_state.h"

namespace {

class EditingTest : public testing::Test {
  protected:
    float Value(std::string_view part, int id) { return person.Part(part)->FindChannelById(id)->GetValue(); }

    SmallFigure person;
    CUniverse& scene = person.scene;
};

TEST_F(EditingTest, CopiesValuesFromSideToSide) {
    person.Part("lForeArm")->FindChannelById(kRotateYId)->SetValue(40);
    scene.CopyChannelValue("lForeArm", "yrot", "rForeArm", "yrot", -1, -1);
    EXPECT_EQ(Value("rForeArm", kRotateYId), -40);
    scene.CopyChannelValue("lForeArm", "xrot", "rForeArm", "zrot", 1, kRotateYId);
    EXPECT_EQ(Value("rForeArm", kRotateYId), 40) << "the id decides when the names mean other channels";
    scene.CopyChannelValue("lForeArm", "nothing", "rForeArm", "yrot", 1, -1);
    scene.NegateChannel("rForeArm", "yrot", -1);
    EXPECT_EQ(Value("rForeArm", kRotateYId), -40);
}

TEST_F(EditingTest, AKeyAtEveryFrameChangesNoMotion) {
    actor* hand = person.Part("lHand");
    CAnimController& time = *scene.animController;
    time.SetFrameCount(31, false, false);
    hand->FindChannelById(kRotateXId)->SetValueAtFrame(80, 12);
    hand->FindChannelById(kRotateZId)->SetValueAtFrame(350, 30);
    for (const bool shortestWay : {false, true}) {
        hand->SetQuaternionRotation(shortestWay);
        const auto angles = [&](int first, int last) {
            std::vector<float> found;
            for (int frame = first; frame <= last; ++frame)
                for (const int id : {kRotateXId, kRotateYId, kRotateZId})
                    found.push_back(hand->FindChannelById(id)->ValueAtFrame(float(frame)));
            return found;
        };
        const std::vector<float> before = angles(0, 30), onTheWay = angles(20, 20);
        SceneState state(scene);
        ActorKeyRange(hand, 1, 40);
        EXPECT_EQ(hand->FindChannelById(kRotateYId)->track->KeyCount(), 31);
        hand->SetQuaternionRotation(shortestWay);  // nothing is kept from before
        EXPECT_THAT(angles(0, 30), testing::Pointwise(testing::FloatNear(0.01f), before));
        state.WhatHasChanged()->Exchange();

        SceneState longer(scene);
        time.SetFrameCount(21, false, false);
        EXPECT_THAT(angles(20, 20), testing::Pointwise(testing::FloatNear(0.01f), onTheWay)) << "the new end";
        longer.WhatHasChanged()->Exchange();
    }
}

TEST_F(EditingTest, WhatStandsStillIsMovedAndScaledLikeTheRest) {
    for (const bool standsStill : {false, true}) {
        actor* const hand = person.Part("lHand");
        hand->SetStatic(standsStill);
        const float place = Value("lHand", kTranslateYId);
        ActorMoveAtAllKeys(hand, {0, 0.25f, 0});
        EXPECT_EQ(Value("lHand", kTranslateYId), place + 0.25f);
        hand->SetForGood(kScaleXId, 1);
        ActorKeepSize(hand, {2, 1, 1});
        EXPECT_EQ(Value("lHand", kScaleXId), 2);
    }
}

TEST_F(EditingTest, MirrorsJoints) {
    const auto joint = [&](const char* part, int id) {
        auto* channel = NewObject<CJointChannel>(kJointChannel, &scene);
        actor* owner = person.Part(part);
        channel->Setup(owner->parent, "joint", 1, id, owner, 0, nullptr, &owner->origin, 10, 20, 30, 40, 0.1f, 0.2f);
        owner->AddChannel(channel, true);
        return channel;
    };
    const auto scale = [&](const char* part) {
        auto* channel = NewObject<CSmoothScaleChannel>(kSmoothScaleChannel, &scene);
        actor* owner = person.Part(part);
        channel->Setup(owner->parent, "smooth", 1, kSmoothScaleId, owner, 0, nullptr, &owner->origin, 0, 1, 2, 3, 4);
        owner->AddChannel(channel, true);
        return channel;
    };
    for (const char* part : {"lForeArm", "rForeArm"}) {  // they serve the joint of the hand
        CJointChannel* ofHand = joint(part, kJointYId);
        ofHand->flags |= kFlippedZone;
        ofHand->center = {9, 9, 9};
    }
    joint("lForeArm", kJointYId);
    CJointChannel* bend = joint("rForeArm", kJointYId);
    joint("lForeArm", kTwistXId);
    CJointChannel* twist = joint("rForeArm", kTwistXId);
    scale("lForeArm");
    CSmoothScaleChannel* smooth = scale("rForeArm");
    person.Part("lForeArm")->SetOrientation(5, 10, 15, false);

    scene.MirrorJointSetup("lForeArm", "rForeArm");
    EXPECT_THAT(bend->GetAngles(), testing::ElementsAre(140, 150, 160, 170));
    EXPECT_FLOAT_EQ(bend->center.x, -0.24f);
    EXPECT_FLOAT_EQ(twist->startPt, -0.1f);
    EXPECT_THAT(smooth->limits, testing::ElementsAre(-4, -3, -2, -1));
    EXPECT_EQ(person.Part("rForeArm")->orientation.y, -10);
    EXPECT_FLOAT_EQ(person.Part("rForeArm")->endPoint.x, -0.4f);
}

TEST_F(EditingTest, LimitsCutKeysWhenTheyAreSwitchedOn) {
    const Restoring limits(gUseLimits, false);
    CChannel* channel = person.Part("head")->FindChannelById(kRotateXId);
    channel->SetMax(30);
    channel->SetValue(50);
    EXPECT_EQ(channel->GetValue(), 50);
    scene.SetUseLimits(true);
    EXPECT_EQ(channel->GetValue(), 30);
    scene.SetUseLimits(false);
    EXPECT_EQ(channel->GetValue(), 30);
}

TEST_F(EditingTest, BuiltInFiguresNeedMemory) {
    EXPECT_EQ(BuiltInFigureMemory(1125), 1000000);
    EXPECT_EQ(BuiltInFigureMemory(1), 4000000);
}

// ---- Content that the program makes ----

TEST_F(EditingTest, AMagnetStandsOnItsBaseBesideItsTarget) {
    actor* head = person.Part("head");
    scene.AddDeformer(head, "Mag", kMagnetPropType, kSphereZonePropType);
    auto* magnet = dynamic_cast<magnetDeformerProp*>(scene.currentActor.Get());
    ASSERT_NE(magnet, nullptr);
    EXPECT_EQ(magnet->internalName, "Mag  1:1");
    EXPECT_EQ(magnet->displayName, "Magnet 1");
    EXPECT_EQ(magnet->parent, magnet->base);
    EXPECT_EQ(magnet->base->parent, head);
    EXPECT_EQ(magnet->zones.size(), 1u);
    EXPECT_EQ(magnet->figure, person.body);
    EXPECT_NE(head->FindChannelOfKind(kDeformerPropChannel), nullptr);

    EXPECT_FALSE(scene.ShowDeformers(DeformerDisplay::Hidden));
    EXPECT_TRUE(magnet->HasFlag(kActorOff));
    EXPECT_TRUE(scene.ShowDeformers(DeformerDisplay::CurrentOnly));
    EXPECT_FALSE(magnet->HasFlag(kActorOff));

    delete magnet;
    EXPECT_EQ(head->FindChannelOfKind(kDeformerPropChannel), nullptr);
    scene.UpdateAndSolve();
}

TEST_F(EditingTest, AGroupBecomesAPropInTheShapeItHas) {
    actor* hand = person.Part("lHand");
    EXPECT_EQ(scene.SelectGroup(nullptr), -1);
    EXPECT_EQ(scene.SelectGroup(hand), 1) << "no groups";
    EXPECT_EQ(scene.CreatePropFromGroup("glove"), nullptr);

    for (int i = 0; i < 8; ++i) GeomAddElementToGroup(hand->geometry, "cuff", i);
    std::vector<Vector3> wider(hand->geometry->verts, hand->geometry->verts + hand->geometry->numbVerts);
    GeomMesh* target = CopyGeomMesh(hand->geometry);
    for (Vector3& vertex : target->Vertices()) vertex.z *= 3;
    hand->AddMorphTarget(target, "wide");
    DisposeGeomMesh(target);
    hand->FindChannelById(kTargetGeomId)->SetValue(1);

    EXPECT_EQ(scene.SelectGroup(hand), 0);
    actor* cuff = scene.CreatePropFromGroup("glove:cuff");
    ASSERT_NE(cuff, nullptr);
    EXPECT_EQ(cuff->geometry->numbElems, 8);
    EXPECT_EQ(cuff->displayName, "glove:cuff");
    EXPECT_NEAR(cuff->boundsMax.z, 0.09f, 1e-4f);
    EXPECT_EQ(hand->geometry->verts[0].z, wider[0].z) << "the hand itself keeps its mesh";
    EXPECT_EQ(scene.currentActor, cuff);

    scene.SelectGroup(hand);
    actor* seam = scene.CreatePropFromGroup("glove:seam");
    for (actor* made : {cuff, seam}) EXPECT_EQ(scene.FindActor(made->internalName), made) << "files tell them apart";
}

TEST_F(EditingTest, ADialBringsBackAMixOfMorphs) {
    actor* head = person.Part("head");
    GeomMesh* target = CopyGeomMesh(head->geometry);
    for (Vector3& vertex : target->Vertices()) vertex.y += 0.1f;
    head->AddMorphTarget(target, "tall");
    head->AddMorphTarget(target, "Tall");
    DisposeGeomMesh(target);
    EXPECT_TRUE(head->FindChannelByName("Tall 1")) << "a name is taken in any spelling";
    CChannel* morph = head->FindChannelByName("tall");
    morph->SetValue(0.4f);
    EXPECT_EQ(scene.CreateMorphDial("Smile"), 1);
    CChannel* dial = person.Part("BODY")->channels.GetFirst();
    EXPECT_EQ(dial->displayName, "Smile");
    morph->SetValue(0.3f);
    EXPECT_EQ(scene.CreateMorphDial("Smile"), 1);
    CChannel* second = person.Part("BODY")->channels.GetFirst();
    EXPECT_EQ(second->displayName, "Smile 1");
    morph->SetValue(0);
    dial->SetValue(1);
    EXPECT_FLOAT_EQ(morph->GetValue(), 0.4f);
    second->SetValue(1);
    EXPECT_FLOAT_EQ(morph->GetValue(), 0.7f);
}

TEST_F(EditingTest, TheGroundHasAColour) {
    EXPECT_EQ(scene.GetGroundColour(), 0x006600u);
    actor* ground = person.NewActor("GROUND", scene.rootActor, kPropType);
    ground->SetGeometry(NewTube({0, 0, 0}, {0, 1, 0}, 1));
    scene.SetGroundColour({65535, 32768, 0});
    EXPECT_EQ(scene.GetGroundColour(), 0xFF8000u);
}

TEST_F(EditingTest, ARiderFollowsTheHorse) {
    figure* horse = person.body;
    scene.NewFigure();
    figure* rider = scene.currentFigure;
    auto* body = NewObject<actor>(kBodyPartType, &scene);
    rider->AddActor(body);
    body->SetDisplayName("BODY");
    body->SetInternalName("BODY:2");
    body->CreateStandardChannels();
    rider->root = rider->defaultPick = body;
    scene.figures.MoveTo(rider, 0);

    scene.ParentCurrentFigure(horse->displayName, "chest");
    EXPECT_EQ(body->parent, horse->PartNamed("chest"));
    EXPECT_GT(scene.figures.IndexOf(rider), scene.figures.IndexOf(horse));
    scene.ParentCurrentFigure("", "");
    EXPECT_EQ(body->parent, scene.rootActor);
}

// ---- Frames and keys ----

class TimeLineTest : public EditingTest {
  protected:
    TimeLineTest() {
        person.scene.SelectActor(person.Part("head"));
        Key("head", 5);
        Key("head", 20);
        Key("lHand", 12);
        Go(0);
    }
    void Go(float frame) { line.SetCurrentFrame(frame, false, false); }
    void Key(const char* part, int frame) {
        Go(float(frame));
        person.Part(part)->FindChannelById(kRotateXId)->SetValue(float(frame));
    }
    CAnimController& line = *scene.animController;
};

TEST_F(TimeLineTest, StaysInsideTheAnimation) {
    for (const auto& [asked, got] : {std::pair{30.0f, 29.0f}, {-3.0f, 0.0f}, {2.5f, 2.5f}}) {
        Go(asked);
        EXPECT_EQ(line.CurrentFrame(), got);
    }
    EXPECT_EQ(line.SetFrameCount(30, false, false), -1);
    EXPECT_EQ(line.SetFrameCount(0, false, false), -2);
    line.SetLoopEnd(29);
    EXPECT_EQ(line.SetFrameCount(40, false, false), 0);
    EXPECT_EQ(line.loopEnd, 39);
    EXPECT_EQ(line.movie.outputEndFrame, 39);
    Go(35);
    const CKeyTrack& track = *person.Part("lHand")->FindChannelById(kRotateXId)->track;
    for (const int frame : {4, 20}) Key("lHand", frame);
    const float onTheWay = track.ValueAt(9);
    EXPECT_EQ(line.SetFrameCount(10, false, false), 0);
    EXPECT_EQ(track.Keys().back().frame, 9) << "what lies behind the end is lost";
    EXPECT_FLOAT_EQ(track.ValueAt(9), onTheWay) << "but not the way until there";
    EXPECT_EQ(line.CurrentFrame(), 0);
    EXPECT_EQ(line.loopEnd, 9);
}

TEST(FramesToTimecode, TakesAnyRate) {
    const struct {
        int rate, frame;
        std::array<int, 4> time;
    } cases[] = {{30, 108000 + 1830 + 7, {1, 1, 1, 7}},
                 {2147483647, 2147483646, {0, 0, 0, 2147483646}},
                 {1'000'000, 2147483647, {0, 35, 47, 483647}},
                 {1, 2147483647, {596523, 14, 7, 0}},
                 {0, 100, {}}};
    for (const auto& [rate, frame, time] : cases) {
        std::array<int, 4> parts = {-1, -1, -1, -1};
        FramesToTimecode(rate, frame, &parts[0], &parts[1], &parts[2], &parts[3]);
        EXPECT_EQ(parts, time) << rate;
    }
}

TEST_F(TimeLineTest, WalksFromKeyToKey) {
    std::vector<int> visited;
    do {
        line.GoToNextKey(true);
        visited.push_back(int(line.CurrentFrame()));
    } while (line.CurrentFrame() > 0);
    EXPECT_THAT(visited, testing::ElementsAre(5, 12, 20, 0));

    line.GoToNextKey(false);
    line.GoToNextKey(false);
    EXPECT_EQ(line.CurrentFrame(), 20);
    line.GoToPreviousKey(false);
    EXPECT_EQ(line.CurrentFrame(), 5);
    Go(0);
    line.GoToPreviousKey(false);
    EXPECT_EQ(line.CurrentFrame(), 20) << "wraps to the last key";
}

TEST_F(TimeLineTest, EditsKeysOfTheWholeFigure) {
    line.DeleteKeysInRange(10, 15);
    Go(5);
    EXPECT_EQ(line.NextKeyFrame(true), 20);
    EXPECT_FALSE(gBatchUpdate);
    line.RetimeRange(0, 20, 0, 10);
    Go(5);
    EXPECT_EQ(line.NextKeyFrame(true), 10);
    scene.ReduceOrResampleKeys(2, 2, 3, 0, 10);
    Go(0);
    EXPECT_EQ(line.NextKeyFrame(true), 3);
    scene.ReduceOrResampleKeys(2, 2, 4, 0, 8);
    Go(4);
    EXPECT_EQ(line.NextKeyFrame(true), 8) << "the last frame is one of them";
}

}  // namespace
