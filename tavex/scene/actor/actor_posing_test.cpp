#include "tavex/base/safe_numbers.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/dragging/pointer_drag.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

MATCHER_P2(IsNear, expected, tolerance, "") {
    *result_listener << testing::PrintToString(std::array{arg.x, arg.y, arg.z});
    return Length(arg - expected) <= tolerance;
}
auto IsAt(const Vector3& point, float tolerance = 1e-4f) {
    return IsNear(point, tolerance);
}

Vector3 OriginOf(const actor* part) {
    return MatrixTransformPoint(part->origin, part->displayMatrix);
}
Vector3 EndOf(const actor* part) {
    return MatrixTransformPoint(part->endPoint0, part->displayMatrix);
}
void Set(actor* part, int id, float value) {
    part->FindChannelById(id)->SetValue(value);
}

}  // namespace

TEST(ActorTransforms, TurnsAboutTheJointAndTakesTheChildrenAlong) {
    SmallFigure test;
    EXPECT_EQ(test.Part("lHand")->worldMatrix, Matrix4{}) << "at rest nothing moves";

    test.Turn("lForeArm", 2, 90);
    EXPECT_THAT(OriginOf(test.Part("lForeArm")), IsAt({0.24f, 0.77f, 0}));
    EXPECT_THAT(OriginOf(test.Part("lHand")), IsAt({0.24f, 0.93f, 0}));
    EXPECT_THAT(EndOf(test.Part("lHand")), IsAt({0.24f, 1.03f, 0}));
    EXPECT_THAT(OriginOf(test.Part("rHand")), IsAt({-0.4f, 0.77f, 0}));
}

// Scales of body parts move what hangs on them.
TEST(ActorTransforms, ChildrenStayOnAScaledParent) {
    SmallFigure test;
    actor* foreArm = test.Part("lForeArm");
    Set(foreArm, kScaleXId, 2);
    test.scene.UpdateActor(foreArm);
    EXPECT_THAT(OriginOf(test.Part("lHand")), IsAt({0.56f, 0.77f, 0}));
}

TEST(ActorTransforms, AnOrientationChangesTheAxesButNotTheRest) {
    SmallFigure test;
    actor* hand = test.Part("lHand");
    hand->SetOrientation(0, 0, 90, false);
    test.scene.UpdateActor(hand);
    EXPECT_THAT(EndOf(hand), IsAt({0.5f, 0.77f, 0}));
    Set(hand, kRotateXId, 90);  // about what is y in the world
    test.scene.UpdateActor(hand);
    EXPECT_THAT(EndOf(hand), IsAt({0.4f, 0.77f, -0.1f}));
    Set(hand, kTranslateXId, 0.1f);
    test.scene.UpdateActor(hand);
    EXPECT_THAT(OriginOf(hand), IsAt({0.5f, 0.77f, 0})) << "translations are those of the parent";
    hand->SetOrientation(0, 0, 0, false);
    EXPECT_FALSE(hand->HasFlag(kActorOriented));
}

TEST(ActorTransforms, OrientsTheFirstAxisAlongTheBone) {
    SmallFigure test;
    actor* hand = test.Part("lHand");
    hand->SetEndPoint(hand->origin + Vector3{0, -0.1f, 0});
    hand->OrientToJoint();
    Set(hand, kRotateXId, 60);
    test.scene.UpdateActor(hand);
    EXPECT_THAT(EndOf(hand), IsAt({0.4f, 0.67f, 0})) << "a twist leaves the bone where it is";
}

TEST(ActorTransforms, SetsRotationsFromAMatrix) {
    SmallFigure test;
    actor* hand = test.Part("lHand");
    for (int axis = 0; axis < 3; ++axis) Set(hand, kRotateXId + axis, 20.0f + 10 * axis);
    hand->ApplyRotationMatrix({}, false, false);
    for (int axis = 0; axis < 3; ++axis)
        EXPECT_NEAR(hand->FindChannelById(kRotateXId + axis)->GetValue(), 20 + 10 * axis, 1e-3) << axis;

    Matrix4 turn;
    MatrixRotation('y', DegreesToRadians(30), turn);
    test.scene.UpdateActor(hand);
    const Vector3 before = EndOf(hand) - OriginOf(hand);
    hand->ApplyRotationMatrix(turn, false, false);
    test.scene.UpdateActor(hand);
    EXPECT_THAT(EndOf(hand) - OriginOf(hand), IsAt(MatrixTransformPoint(before, turn)));
}

TEST(ActorTransforms, PointsAtATarget) {
    SmallFigure test;
    actor *hand = test.Part("lHand"), *ball = test.NewActor("ball", test.root, kPropType);
    ball->CreateStandardChannels();
    Set(ball, kTranslateXId, 0.4f);
    Set(ball, kTranslateYId, 2);
    hand->SetPointAtTarget(ball);
    for (const float share : {1.0f, 0.5f}) {
        hand->pointAtChannel->SetValue(share);
        for (int again = 0; again < 3; ++again) test.scene.UpdateAll();
        const Vector3 bone = EndOf(hand) - OriginOf(hand);
        EXPECT_NEAR(RadiansToDegrees(std::atan2(bone.y, bone.x)), 90 * share, 0.1);
    }
    delete ball;
    test.scene.UpdateAll();
    EXPECT_THAT(EndOf(hand), IsAt({0.5f, 0.77f, 0}));
}

TEST(ActorTransforms, ClothingTakesThePoseOfTheBody) {
    SmallFigure test;
    actor *arm = test.Part("lShldr"), *sleeve = test.NewActor("sleeve", test.root);
    sleeve->CreateStandardChannels();
    sleeve->CreateOffsetChannels(arm->origin);
    sleeve->SetEndPoint(arm->endPoint);
    sleeve->SetConformTarget(arm);
    EXPECT_TRUE(arm->IsConforming());
    for (const float angle : {40.0f, -25.0f}) {
        arm->FindChannelById(kRotateXId)->SetValue(angle);
        test.Turn("lShldr", 2, angle);
        for (int again = 0; again < 2; ++again) sleeve->UpdateFromConformingTarget();
        const Vector3 cuff = {0.24f, 0.8f, 0.02f};
        EXPECT_THAT(MatrixTransformPoint(cuff, sleeve->displayMatrix),
                    IsAt(MatrixTransformPoint(cuff, arm->displayMatrix), 1e-3f));
    }
    Set(sleeve, kScaleXId, 1.1f);
    for (const float size : {1.5f, 0.5f}) {
        Set(arm, kScaleXId, size);
        EXPECT_NEAR(sleeve->FindChannelById(kScaleXId)->GetValue(), 1.1f * size, 1e-4f) << "it grows with the arm";
    }
    sleeve->SetConformTarget(nullptr);
    EXPECT_EQ(arm->conformerCount, 0);
    Set(arm, kScaleXId, 1);
    EXPECT_NEAR(sleeve->FindChannelById(kScaleXId)->GetValue(), 0.55f, 1e-4f) << "no longer worn";
}

TEST(ActorTransforms, WhereItTurnsIsNoMotion) {
    SmallFigure test;
    actor* prop = test.NewActor("prop", test.root);
    prop->CreateStandardChannels();
    prop->CreateOffsetChannels({0, 1, 0});
    CChannel* offset = prop->FindChannelById(kYOffsetAId);
    offset->SetValue(0.5f);
    EXPECT_FALSE(prop->IsStatic());
    for (const bool isStill : {true, false}) {
        prop->SetStatic(isStill);
        EXPECT_EQ(prop->IsStatic(), isStill);
        EXPECT_TRUE(offset->track->IsStatic());
    }
}

// Its joint stands higher than the wearer's: it leans to meet the end of the arm, but does not roll about it.
TEST(ActorTransforms, ClothingForAnotherBuildDoesNotRoll) {
    const auto front = [](const char* name, float depth) {
        SmallFigure test;
        actor *part = test.Part(name), *sleeve = test.NewActor("sleeve", test.root);
        part->SetEndPoint(part->endPoint + Vector3{0, 0, depth});
        sleeve->CreateStandardChannels();
        sleeve->CreateOffsetChannels(part->origin + Vector3{0, 0.05f, 0});
        sleeve->SetEndPoint(part->endPoint + Vector3{0, 0.05f, 0});
        sleeve->SetConformTarget(part);
        sleeve->UpdateFromConformingTarget();
        return MatrixTransformDirection({0, 0, 1}, sleeve->displayMatrix);
    };
    for (const char* name : {"lShldr", "rShldr"}) EXPECT_THAT(front(name, 0), IsAt({0, 0, 1}, 1e-3f)) << name;
    const Vector3 left = front("lHand", 0.02f);
    EXPECT_THAT(front("rHand", 0.02f), IsAt({-left.x, left.y, left.z}, 1e-3f)) << "a bone that points forwards, too";
}

// Its chest ends where the wearer's does, not at one of the sleeves.
TEST(ActorTransforms, ClothingWithoutANeckDoesNotLean) {
    SmallFigure test;
    actor *vest = test.NewActor("vest", test.root), *sleeve = test.NewActor("sleeve", vest);
    for (const auto& [worn, name] : {std::pair(vest, "chest"), std::pair(sleeve, "lShldr")}) {
        const actor* part = test.Part(name);
        worn->CreateStandardChannels();
        worn->CreateOffsetChannels(part->origin);
        worn->SetEndPoint(part->endPoint);
        worn->SetConformTarget(test.Part(name));
    }
    test.Turn("chest", 0, 30);
    vest->UpdateFromConformingTarget();
    const Vector3 hem = {0.07f, 0.7f, 0};
    EXPECT_THAT(MatrixTransformPoint(hem, vest->displayMatrix),
                IsAt(MatrixTransformPoint(hem, test.Part("chest")->displayMatrix), 1e-3f));
}

TEST(ActorTransforms, UpdatesEachObjectOnceAndOnlyWhatDepends) {
    SmallFigure test;
    for (actor* part : test.body->actors) part->SetChangedForDisplay(false);
    test.Turn("lForeArm", 1, 10);
    std::vector<std::string> changed;
    for (const actor* part : test.body->actors)
        if (part->changedForDisplay) changed.push_back(part->displayName);
    EXPECT_THAT(changed, testing::UnorderedElementsAre("lForeArm", "lHand"));
}

TEST(ActorHierarchy, KeepsItsPlaceAtEveryKeyUnderANewParent) {
    SmallFigure test;
    actor *hat = test.NewActor("hat", test.root, kPropType), *head = test.Part("head");
    hat->CreateStandardChannels();
    hat->SetGeometry(NewTube({}, {0, 0.1f, 0}, 0.05f));
    CAnimController& time = *test.scene.animController;
    const auto goTo = [&](int frame) {
        time.SetCurrentFrame(float(frame), false, false);
        test.scene.UpdateAll();
    };
    constexpr int kFrames[] = {0, 10, 20};
    for (const int frame : kFrames) {
        time.SetCurrentFrame(float(frame), false, false);
        Set(hat, kTranslateXId, 0.1f + 0.01f * frame);
        if (frame != 10) Set(hat, kRotateYId, 3.0f * frame);
        Set(test.Part("chest"), kRotateZId, 2.0f * frame);
    }
    std::vector<Matrix4> before;
    for (const int frame : kFrames) {
        goTo(frame);
        before.push_back(hat->displayMatrix);
    }
    goTo(7);
    const Matrix4 seen = hat->displayMatrix;
    hat->SetParent(head, {.keepsPlace = true});
    EXPECT_EQ(time.CurrentFrame(), 7);
    goTo(7);
    for (int k = 0; k < 16; ++k) EXPECT_NEAR(hat->displayMatrix[k], seen[k], 1e-4) << "it jumps away";
    EXPECT_EQ(hat->parent, head);
    for (int i = 0; i < 3; ++i) {
        goTo(kFrames[i]);
        for (int k = 0; k < 16; ++k) EXPECT_NEAR(hat->displayMatrix[k], before[i][k], 1e-4) << kFrames[i] << " " << k;
    }
}

TEST(ActorHierarchy, WhatIsNotAnimatedStaysWhereItIsSeen) {
    SmallFigure test;
    actor *hat = test.NewActor("hat", test.Part("head"), kPropType), *chest = test.Part("chest");
    hat->CreateStandardChannels();
    hat->SetStatic(true);
    for (const int frame : {0, 20}) {
        test.scene.animController->SetCurrentFrame(float(frame), false, false);
        Set(chest, kRotateZId, 2.0f * frame);
    }
    test.scene.UpdateAll();
    const Matrix4 seen = hat->displayMatrix;
    hat->SetParent(test.root, {.keepsPlace = true});
    test.scene.UpdateAll();
    for (int k = 0; k < 16; ++k) EXPECT_NEAR(hat->displayMatrix[k], seen[k], 1e-4);
}

TEST(ActorHierarchy, DoesNotSpinUnderAParentThatTurns) {
    SmallFigure test;
    actor *hat = test.NewActor("hat", test.root, kPropType), *head = test.Part("head");
    hat->CreateStandardChannels();
    CAnimController& time = *test.scene.animController;
    for (const int frame : {0, 10, 20}) {
        time.SetCurrentFrame(float(frame), false, false);
        Set(hat, kRotateZId, 0);
        Set(test.Part("chest"), kRotateZId, 15.0f * frame);
    }
    hat->SetParent(head, {.keepsPlace = true});
    time.SetCurrentFrame(20, false, false);
    EXPECT_NEAR(hat->FindChannelById(kRotateZId)->GetValue(), -300, 0.1f);
}

TEST(ActorHierarchy, KeepsItsPlaceWhateverTheJoints) {
    for (const bool isOriented : {false, true}) {
        for (const float scale : {1.0f, 1.5f}) {
            SmallFigure test;
            actor *hat = test.NewActor("hat", test.root, kPropType), *head = test.Part("head");
            hat->CreateStandardChannels();
            hat->CreateOffsetChannels({0.02f, 0.03f, 0});
            if (isOriented) hat->SetOrientation(10, 30, -20, false);
            hat->SetGeometry(NewTube({}, {0, 0.1f, 0}, 0.05f));
            constexpr std::pair<int, float> kPose[] = {{kRotateXId, 25}, {kRotateYId, -40},     {kTranslateYId, 0.9f},
                                                       {kScaleId, 2},    {kTranslateXId, 0.1f}, {kRotateZId, 15}};
            for (const auto& [id, value] : kPose) Set(hat, id, value);
            Set(head, kScaleId, scale);
            Set(test.Part("chest"), kRotateXId, 35);
            Set(head, kRotateZId, 20);
            test.scene.UpdateAll();
            const Matrix4 before = hat->displayMatrix;
            for (actor* parent : {head, test.root}) {
                hat->SetParent(parent, {.keepsPlace = true});
                for (int k = 0; k < 16; ++k)
                    EXPECT_NEAR(hat->displayMatrix[k], before[k], 1e-3) << isOriented << scale << " " << k;
            }
        }
    }
}

// The dials' axes turn so that they can hold it there. What turns later keeps its size at least: dials hold no skew.
TEST(ActorHierarchy, KeepsItsPlaceUnderAStretchedParent) {
    SmallFigure test;
    actor *cone = test.NewActor("cone", test.root, kPropType), *rod = test.NewActor("rod", test.root, kPropType);
    for (actor* object : {cone, rod}) object->CreateStandardChannels();
    cone->SetGeometry(NewTube({}, {0, 0.3f, 0}, 0.05f));
    for (const auto& [id, value] :
         {std::pair{kScaleXId, 0.15f}, {kScaleYId, 2.0f}, {kScaleZId, 0.15f}, {kRotateZId, -50.0f}})
        Set(rod, id, value);
    CAnimController& time = *test.scene.animController;
    constexpr int kLater = 10;
    std::vector<Matrix4> before;
    for (const int frame : {0, kLater}) {
        time.SetCurrentFrame(float(frame), false, false);
        for (const auto& [id, value] : {std::pair{kTranslateYId, 0.2f}, {kRotateZId, -60.0f}, {kRotateXId, 20.0f}})
            Set(cone, id, value + float(frame));
        test.scene.UpdateAll();
        before.push_back(cone->displayMatrix);
    }
    time.SetCurrentFrame(0, false, false);
    const auto expectPlace = [&](const Matrix4& place) {
        for (size_t k = 0; k < 16; ++k) EXPECT_NEAR(cone->displayMatrix[k], place[k], 1e-3f) << k;
    };
    cone->SetParent(rod, {.keepsPlace = true});
    expectPlace(before[0]);
    time.SetCurrentFrame(kLater, false, false);
    test.scene.UpdateAll();
    const Vector3 scale = MatrixGetScale(cone->displayMatrix);
    for (const int axis : {0, 1, 2}) EXPECT_NEAR(scale[axis], 1, 0.1f);
    time.SetCurrentFrame(0, false, false);
    cone->SetParent(test.root, {.keepsPlace = true});
    expectPlace(before[0]);
    EXPECT_EQ(cone->orientation, Vector3{});
    EXPECT_NEAR(cone->FindChannelById(kRotateZId)->GetValue(), -60, 0.1f);
}

TEST(ActorHierarchy, RefusesCyclesAndKeepsTheRoot) {
    SmallFigure test;
    actor *chest = test.Part("chest"), *hand = test.Part("lHand");
    const actor* parent = chest->parent;
    chest->SetParent(hand);
    chest->SetParent(chest);
    EXPECT_EQ(chest->parent, parent);
    test.root->SetParent(chest);
    EXPECT_EQ(test.root->parent, nullptr);
    chest->SetParent(nullptr);
    EXPECT_EQ(chest->parent, nullptr);
}

TEST(ActorHierarchy, MovesIntoTheFigureOfItsParent) {
    SmallFigure test;
    actor* ring = test.NewActor("ring", test.root, kPropType);
    ring->SetParent(test.Part("lHand"), {.joinsFigure = true});
    EXPECT_EQ(ring->figure, test.body);
    EXPECT_EQ(ring->internalName, "ring:1");
    EXPECT_FALSE(test.scene.actors.Contains(ring));
    ring->SetParent(test.root, {.joinsFigure = true});
    EXPECT_EQ(ring->figure, nullptr);
    EXPECT_EQ(ring->internalName, "ring");
    EXPECT_TRUE(test.scene.actors.Contains(ring));
}

TEST(ActorHierarchy, LocksKeys) {
    SmallFigure test;
    actor* hand = test.Part("lHand");
    hand->SetLocked(true);
    Set(hand, kRotateXId, 45);
    EXPECT_EQ(hand->FindChannelById(kRotateXId)->GetValue(), 0);
    test.body->SetLocked(true);
    hand->SetLocked(false);
    EXPECT_TRUE(hand->IsLocked()) << "the figure holds the lock";
}

// ---- Dragging ----

class ActorChainDrag : public testing::Test, protected SmallFigure {};

// Far from its target the thigh is asked for the largest turn in each pass: 0.8 of the angle whose cosine is 0.8.
TEST_F(ActorChainDrag, OneSolveMakesAPartOfTheTurn) {
    struct {
        const char* what;
        Vector3 way;
        float degrees;
    } cases[] = {
        {"along the bone", {0, -0.1f, 0}, 0},
        {"straight through the joint", {0, 1, 0}, 0},
        {"behind the joint", {0, 0.33f, -0.1f}, 29.496f},
    };
    actor* thigh = Part("lThigh");
    for (const auto& c : cases) {
        thigh->MoveEndPoint(c.way.x, c.way.y, c.way.z);
        EXPECT_THAT(thigh->rotationAngles, IsAt({c.degrees, 0, 0}, 0.01f)) << c.what;
    }
    EXPECT_TRUE(Part("hip")->dynamicsLock);
    EXPECT_EQ(Part("hip")->rotationAngles, Vector3{});
    EXPECT_EQ(Part("hip")->endPoint, (Vector3{0, 0.56f, 0}));
}

TEST_F(ActorChainDrag, ThePullGoesUpToALockedPart) {
    actor* hand = Part("lHand");
    Part("lShldr")->dynamicsLock = true;
    for (int i = 0; i < 20; ++i) hand->MoveEndPoint(0, 0.05f, 0);
    EXPECT_GT(hand->rotationAngles.z, Part("lForeArm")->rotationAngles.z);
    EXPECT_GT(Part("lForeArm")->rotationAngles.z, 2);
    EXPECT_EQ(Part("lShldr")->rotationAngles, Vector3{});

    Part("lShldr")->MoveEndPoint(0, 0.05f, 0);
    EXPECT_GT(Part("lShldr")->rotationAngles.z, 1) << "unless it is dragged itself";
}

TEST_F(ActorChainDrag, WhoIsDraggedNeedNotBeChosen) {
    actor* const hand = Part("lHand");
    const auto height = [&] { return MatrixTransformPoint(hand->endPoint, hand->displayMatrix).y; };
    const float before = height();
    AddFigure();
    scene.SelectActor(Part("lHand"));
    ASSERT_NE(gCurrentActor, hand);
    hand->MoveEndPoint(0, 0.05f, 0);
    EXPECT_GT(height(), before + 0.001f);
}

TEST_F(ActorChainDrag, SurvivesWhatHasNoSizeNoEndOrNoDials) {
    actor* hand = Part("lHand");
    hand->SetEndPoint(hand->origin);
    Part("lForeArm")->SetOriginPoint(hand->origin, true);
    for (const float scale : {1.0f, 0.0f, kLargestValue}) {
        for (const char* part : {"BODY", "lShldr", "lHand"}) Set(Part(part), kScaleId, scale);
        scene.UpdateAll();
        PointerDrag drag;
        drag.Begin(*hand);
        for (const float way : {0.0f, 0.1f, kLargestValue}) drag.Follow({way, way, -way});
        for (const actor* part : body->actors) EXPECT_TRUE(std::isfinite(Length(part->rotationAngles))) << scale;
    }
    hand->dynamicsLock = true;
    actor* bare = NewActor("bare", hand, kBodyPartType);  // no dial turns it
    PointerDrag drag;
    drag.Begin(*bare);
    drag.Follow({0.1f, 0, 0});
}

// There numbers are farther apart than the strides of a drag.
TEST_F(ActorChainDrag, EndsVeryFarOut) {
    Set(Part("BODY"), kTranslateXId, kLargestValue);
    scene.UpdateAll();
    PointerDrag drag;
    drag.Begin(*Part("lHand"));
    drag.Follow({0.5f, 0.5f, 0});
    EXPECT_TRUE(std::isfinite(Length(Part("lForeArm")->rotationAngles)));
}

TEST(ActorDrag, BendSwingsThePartHalfWay) {
    SmallFigure test;
    actor* hand = test.Part("lHand");
    hand->SetEndPoint({0.5f, 0.77f, 0});
    gViewMatrix = {};
    hand->SetInternalName("paw:1");  // hands are held in their middle
    hand->Bend(-0.1f, 0.1f, 0, 0);
    const Vector3 bone = EndOf(hand) - OriginOf(hand);
    EXPECT_NEAR(RadiansToDegrees(std::atan2(bone.y, bone.x)), 45, 0.1);
}

// A drag along the bone can't swing it: the part tips towards the viewer and back.
TEST(ActorDrag, BendTipsThePartWhenDraggedAlongIt) {
    struct {
        const char* what;
        Vector3 drag;
        Vector3 wanted;  // where the bone goes, which lies along x
    } cases[] = {
        {"swings", {0, 0.05f, 0}, {0, 1, 0}},
        {"tips away from the viewer", {0.05f, 0, 0}, {0, 0, -1}},
        {"tips towards the viewer", {-0.05f, 0, 0}, {0, 0, 1}},
    };
    for (const auto& c : cases) {
        SmallFigure test;
        gViewMatrix = {};
        actor* arm = test.Part("lForeArm");
        for (int i = 0; i < 4; ++i) arm->Bend(c.drag.x, c.drag.y, c.drag.z, 5);
        const Vector3 bone = Normalized(EndOf(arm) - OriginOf(arm));
        EXPECT_GT(Dot(bone, c.wanted), 0.2f) << c.what;
        EXPECT_LT(Length(Cross(bone - Dot(bone, {1, 0, 0}) * Vector3{1, 0, 0}, c.wanted)), 0.01f) << c.what;
    }
}

TEST(ActorDrag, BakesAPoseThatTheMatricesHold) {
    SmallFigure test;
    actor* arm = test.Part("lForeArm");
    Matrix4 turn, world;
    MatrixRotationAboutAxis(Normalized({1, 2, 3}), 50, turn);
    MatrixTranslateBy({}, -arm->origin.x, -arm->origin.y, -arm->origin.z, world);
    MatrixMultiplyAffine(world, turn, world);
    MatrixTranslateBy(world, arm->origin.x, arm->origin.y, arm->origin.z, world);
    arm->SetWorldMatrix(world);
    const Vector3 end = MatrixTransformPoint({0.4f, 0.77f, 0}, world);
    arm->BakePoseToChannels(false);
    test.scene.UpdateAll();
    EXPECT_THAT(OriginOf(test.Part("lHand")), IsAt(end));
}

// ---- Keys ----

TEST(ActorKeys, QuaternionsTurnTheShorterWay) {
    SmallFigure test;
    actor* hand = test.Part("lHand");
    CAnimController& time = *test.scene.animController;
    CChannel* turn = hand->FindChannelById(kRotateZId);
    time.SetFrameCount(31, false, false);
    time.SetCurrentFrame(30, false, false);
    turn->SetValue(350);
    const auto at = [&](int frame) {
        time.SetCurrentFrame(float(frame), false, false);
        return turn->GetValue();
    };
    hand->SetLinearInterpolation(0, 30);
    EXPECT_NEAR(at(15), 175, 0.5);
    hand->SetQuaternionRotation(true);
    EXPECT_NEAR(std::remainder(at(15), 360), -5, 0.5);
    EXPECT_NEAR(std::remainder(at(3), 360), -1, 0.2);
    EXPECT_NEAR(at(30), 350, 0.01);

    hand->SetConstantInterpolation(0, 30);
    EXPECT_NEAR(at(15), 0, 0.01) << "as soon as the keys change";
    hand->SetLinearInterpolation(0, 30);
    EXPECT_NEAR(std::remainder(at(15), 360), -5, 0.5);
    time.SetCurrentFrame(30, false, false);
    Set(hand, kRotateXId, 80);
    const float first = at(15);
    hand->FindChannelById(kRotateXId)->GetValue();
    EXPECT_EQ(first, turn->GetValue()) << "whichever axis is asked first";

    hand->ChannelRemoved(hand->FindChannelById(kRotateXId));
    hand->SetQuaternionRotation(true);
    EXPECT_FALSE(hand->HasFlag(kActorQuaternions));
}

TEST(ActorKeys, NewKeysOnTheShorterWayHoldWhatIsShown) {
    const struct {
        const char* what;
        std::vector<int> frames;  // where nothing moves
        std::function<void(actor&)> edit;
    } cases[] = {
        {"a key of all", {0, 10, 16, 20}, [](actor& hand) { hand.KeyChannelsAtCurrentFrame(true); }},
        {"one dial",
         {0, 10, 16, 20},
         [](actor& hand) {
             CChannel* const turn = hand.FindChannelById(kRotateYId);
             turn->SetValue(turn->GetValue());
         }},
        {"linear", {0, 8, 12, 16, 20}, [](actor& hand) { hand.SetLinearInterpolation(8, 12); }},
        {"resampled", {0, 4, 8, 12, 16, 20}, [](actor& hand) { hand.ResampleKeys(0, 21, 4); }},
    };
    for (const auto& c : cases) {
        SmallFigure test;
        actor* hand = test.Part("lHand");
        CAnimController& time = *test.scene.animController;
        time.SetFrameCount(21, false, false);
        for (const auto& [id, angle] : {std::pair{kRotateXId, 80.0f}, {kRotateYId, -90.0f}, {kRotateZId, -70.0f}})
            hand->FindChannelById(id)->SetValueAtFrame(angle, 20);
        hand->FindChannelById(kRotateXId)->SetValueAtFrame(50, 16);  // the others have no key there
        hand->SetQuaternionRotation(true);
        const auto angles = [&] {
            std::vector<float> found;
            for (const int frame : c.frames)
                for (const int id : {kRotateXId, kRotateYId, kRotateZId})
                    found.push_back(hand->FindChannelById(id)->ValueAtFrame(float(frame)));
            return found;
        };
        const std::vector<float> before = angles();
        time.SetCurrentFrame(10, false, false);
        c.edit(*hand);
        hand->SetQuaternionRotation(true);  // nothing is kept from before
        EXPECT_THAT(angles(), testing::Pointwise(testing::FloatNear(0.01f), before)) << c.what;
    }
}

TEST(ActorKeys, TheSummaryShowsKeysOfVisibleChannels) {
    SmallFigure test;
    actor* hand = test.Part("lHand");
    CAnimController& time = *test.scene.animController;
    hand->FindChannelById(kTranslateXId)->SetHidden(true);
    for (const auto& [frame, id] : {std::pair{5, kRotateXId}, {9, kScaleId}, {12, kTranslateXId}}) {
        time.SetCurrentFrame(float(frame), false, false);
        Set(hand, id, 2);
    }
    EXPECT_TRUE(hand->RebuildKeySummary());
    std::vector<int> frames;
    for (const KeyRecord& key : hand->keySummary->Keys()) frames.push_back(key.frame);
    EXPECT_THAT(frames, testing::ElementsAre(0, 5, 9));
    hand->ClearChangeMarks();
    EXPECT_FALSE(hand->RebuildKeySummary());
}
