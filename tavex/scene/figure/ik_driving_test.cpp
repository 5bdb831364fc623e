#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/dragging/pointer_drag.h"
#include "tavex/scene/figure/switched_limbs.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

constexpr float kTolerance = 0.0035f;  // at which a solve stops

Vector3 Place(const actor* part) {
    return MatrixTransformPoint(part->origin, part->displayMatrix);
}

class FigureIk : public testing::Test {
  protected:
    FigureIk() {
        arm = body->ChainAt(body->NewInkyChain());
        arm->SetInternalName("arm");
        for (const char* part : {"lShldr", "lForeArm"}) body->AddToChain(arm, person.Part(part), false);
        body->AddToChain(arm, hand, true);
    }

    void SwitchOn() {
        person.scene.UpdateAll();
        arm->SetOn(true);
        body->AttachInkyGoals(arm);
        Solve();
    }
    void Solve() { person.scene.UpdateAndSolve(); }

    void MoveHand(const Vector3& offset) {
        for (int axis = 0; axis < 3; ++axis) {
            CChannel* channel = hand->FindChannelById(kTranslateXId + axis);
            channel->SetValue(channel->GetValue() + offset[axis]);
        }
        person.scene.UpdateActor(hand);
        body->SolveChains();
    }

    SmallFigure person;
    figure* body = person.body;
    actor* hand = person.Part("lHand");
    actor* forearm = person.Part("lForeArm");
    inkyChain* arm = nullptr;
};

TEST_F(FigureIk, TheArmFollowsTheHand) {
    const Vector3 before = Place(hand);
    SwitchOn();
    EXPECT_LT(Length(Place(hand) - before), 0.001f);

    MoveHand({-0.1f, 0.15f, 0.1f});
    const Vector3 wrist = MatrixTransformPoint(forearm->endPoint, forearm->displayMatrix);
    EXPECT_LT(Length(Place(hand) - (before + Vector3{-0.1f, 0.15f, 0.1f})), 0.001f);
    EXPECT_LT(Length(wrist - Place(hand)), kTolerance);
    EXPECT_FALSE(arm->outOfReach);

    // Out of reach: the hand stays at the end of the arm.
    MoveHand({2, 0, 0});
    EXPECT_TRUE(arm->outOfReach);
    const Vector3 end = MatrixTransformPoint(forearm->endPoint, forearm->displayMatrix);
    EXPECT_LT(Length(end - Place(hand)), 0.002f);
    const Matrix4 pose = forearm->displayMatrix, handPose = hand->displayMatrix;
    forearm->SetChangedForDisplay(true);
    body->chainsDirty = true;
    body->SolveChains();
    EXPECT_TRUE(forearm->displayMatrix == pose && hand->displayMatrix == handPose) << "solved again";

    MoveHand({-2, 0, 0});
    EXPECT_FALSE(arm->outOfReach);
    EXPECT_LT(Length(Place(hand) - (before + Vector3{-0.1f, 0.15f, 0.1f})), 0.001f);
}

TEST_F(FigureIk, WhoDragsTheLastLinkTakesItsGoalAlong) {
    SwitchOn();
    const Vector3 before = Place(hand), way = {-0.1f, 0.1f, 0.05f};
    PointerDrag drag;
    drag.Begin(*forearm);
    drag.Follow(way);
    Solve();
    EXPECT_LT(Length(Place(hand) - before - way), 0.001f);
    EXPECT_LT(Length(MatrixTransformPoint(forearm->endPoint, forearm->displayMatrix) - Place(hand)), kTolerance);
}

TEST_F(FigureIk, ADragOfTheHandLeavesItsOtherKeysAlone) {
    CAnimController& time = *person.scene.animController;
    SwitchOn();
    time.SetCurrentFrame(10, false, false);
    MoveHand({-0.15f, 0.05f, 0.05f});
    const auto elbowAt = [&](float frame) {
        time.SetCurrentFrame(frame, false, false);
        person.scene.UpdateAll();
        Solve();
        return Place(forearm);
    };
    const Vector3 elbow = elbowAt(10);
    elbowAt(0);
    const Vector3 before = Place(hand), way = {-0.1f, -0.15f, 0};
    PointerDrag drag;
    drag.Begin(*hand);
    for (int i = 0; i < 10; ++i) drag.Follow(way * 0.1f, {0, 0, 1});
    Solve();
    EXPECT_LT(Length(Place(hand) - before - way), 0.01f);
    EXPECT_LT(Length(elbowAt(10) - elbow), 0.0001f);
}

TEST_F(FigureIk, TheHandStaysWhileTheBodyMoves) {
    SwitchOn();
    MoveHand({-0.1f, 0, 0.05f});
    const Vector3 before = Place(hand);
    person.Turn("chest", 1, 10);
    body->SolveChains();
    EXPECT_LT(Length(Place(hand) - before), 0.001f);
    EXPECT_LT(Length(MatrixTransformPoint(forearm->endPoint, forearm->displayMatrix) - before), kTolerance);
}

TEST_F(FigureIk, AChainThatCarriesAnotherIsSolvedFirst) {
    inkyChain* spine = body->ChainAt(body->NewInkyChain());
    for (const char* part : {"abdomen", "chest"}) body->AddToChain(spine, person.Part(part), false);
    body->AddToChain(spine, person.Part("head"), true);
    spine->SetOn(true);
    body->AttachInkyGoals(spine);
    SwitchOn();
    MoveHand({-0.1f, 0.1f, 0.05f});
    Solve();
    EXPECT_LT(Length(MatrixTransformPoint(forearm->endPoint, forearm->displayMatrix) - Place(hand)), kTolerance);
}

TEST_F(FigureIk, WeightsFallFromTheRootOn) {
    body->AddToChain(arm, person.Part("chest"), false);
    ASSERT_EQ(arm->LinkCount(), 3);
    EXPECT_NEAR(arm->links[0].weight / arm->links[1].weight, 5, 1e-4f);
    EXPECT_NEAR(arm->links[1].weight / arm->links[2].weight, 5, 1e-4f);
}

TEST_F(FigureIk, TheLastLinkTakesOverFromAGoalThatLeaves) {
    body->RemoveFromChain(arm, hand);
    EXPECT_EQ(arm->Goal(), forearm);
    EXPECT_EQ(arm->LinkCount(), 1);
    EXPECT_EQ(hand->goalOfChain, nullptr);
    EXPECT_EQ(forearm->goalOfChain, arm);
    EXPECT_EQ(forearm->linkOfChain, nullptr);
}

TEST_F(FigureIk, APartServesOneChain) {
    SwitchOn();
    inkyChain* other = body->ChainAt(body->NewInkyChain());
    body->AddToChain(other, hand, true);
    EXPECT_EQ(hand->goalOfChain, other);
    EXPECT_EQ(hand->parent, forearm);
    EXPECT_EQ(arm->Goal(), forearm);
    body->AddToChain(other, forearm, true);
    EXPECT_EQ(arm->LinkCount(), 0);
    EXPECT_EQ(person.Part("lShldr")->parent, person.Part("chest")) << "nothing is left to pull";
}

TEST_F(FigureIk, PartsBetweenTwoLinksAreStiff) {
    person.Turn("lForeArm", 1, -40);
    body->RemoveFromChain(arm, forearm);
    SwitchOn();
    MoveHand({0, 0.05f, 0.05f});
    Solve();
    EXPECT_LT(Length(MatrixTransformPoint(forearm->endPoint, forearm->displayMatrix) - Place(hand)), kTolerance);
}

TEST_F(FigureIk, AFigureThatHangsOnAHandHasHandsOfItsOwn) {
    actor* const prop = person.NewActor("cup", hand, kPropType);
    EXPECT_EQ(prop->HandAncestor(), hand);
    person.AddFigure();
    person.body->root->SetParent(hand);
    EXPECT_EQ(person.Part("head")->HandAncestor(), nullptr);
}

TEST_F(FigureIk, BakingKeepsThePoseWithoutTheChain) {
    SwitchOn();
    MoveHand({-0.1f, 0.15f, 0.1f});
    person.scene.animController->SetCurrentFrame(10, false, false);
    MoveHand({0.05f, 0.1f, 0});
    const Vector3 at10 = Place(hand);

    body->BakeChain(arm, false);
    EXPECT_FALSE(arm->IsOn());
    EXPECT_EQ(hand->parent, forearm);
    Solve();
    EXPECT_LT(Length(Place(hand) - at10), 0.005f);
}

TEST_F(FigureIk, SwitchingKeepsThePoseOfALockedFigure) {
    SwitchOn();
    MoveHand({-0.1f, 0.15f, 0.1f});
    const Vector3 before = Place(hand);
    body->SetLocked(true);
    body->BakeChain(arm, false);
    Solve();
    EXPECT_LT(Length(Place(hand) - before), 0.005f);
    EXPECT_TRUE(hand->IsLocked() && forearm->IsLocked());
}

TEST_F(FigureIk, SwitchingKeepsThePoseWhereOnlyOtherPartsHaveKeys) {
    CAnimController& time = *person.scene.animController;
    SwitchOn();
    MoveHand({-0.1f, 0.15f, 0.1f});
    time.SetCurrentFrame(10, false, false);
    MoveHand({0.05f, 0.1f, 0});
    for (const int frame : {3, 5}) {
        time.SetCurrentFrame(float(frame), false, false);
        person.Turn("head", 1, 30);
    }
    const auto fingertips = [&] {
        person.scene.UpdateAll();
        Solve();
        return MatrixTransformPoint(hand->endPoint, hand->displayMatrix);
    };
    const Vector3 before = fingertips();
    body->BakeChain(arm, false);
    EXPECT_LT(Length(fingertips() - before), 0.005f) << "off";
    body->BakeChainFromOff(arm, false);
    EXPECT_LT(Length(fingertips() - before), 0.005f) << "on";
}

TEST_F(FigureIk, AHandThatIsCarriedKeepsItsWayWithoutTheChain) {
    actor* const lift = person.NewActor("lift", person.Part("UNIVERSE"), kPropType);
    auto* const height = NewObject<CChannel>(kTranslateYChannel, &person.scene);
    height->Init("ytran", 1, kTranslateYId, lift, 0);
    lift->AddChannel(height);
    SwitchOn();
    hand->SetParent(lift, {.keepsPlace = true});
    height->SetValueAtFrame(0.2f, 20);
    person.scene.animController->SetCurrentFrame(20, false, false);
    const auto handNow = [&] {
        person.scene.UpdateAll();
        Solve();
        return Place(hand);
    };
    const Vector3 raised = handNow();
    EXPECT_GT(raised.y, Place(person.Part("lShldr")).y + 0.1f);
    body->BakeChain(arm, false);
    EXPECT_LT(Length(handNow() - raised), 0.01f);
}

TEST_F(FigureIk, WhatAHandTakesStaysInPlaceWhereTheArmIsTooShort) {
    actor* const cup = person.NewActor("cup", person.root, kPropType);
    cup->CreateStandardChannels();
    SwitchOn();
    person.scene.animController->SetCurrentFrame(10, false, false);
    MoveHand({0.3f, 0.2f, 0});
    ASSERT_TRUE(arm->outOfReach);
    const Vector3 before = Place(cup);
    cup->SetParent(hand, {.keepsPlace = true});
    Solve();
    EXPECT_LT(Length(Place(cup) - before), 0.001f);
}

TEST_F(FigureIk, SwitchingTakesNoKeysFromAnotherFigure) {
    person.AddFigure();
    person.scene.animController->SetCurrentFrame(10, false, false);
    person.Turn("head", 1, 30);
    person.scene.SelectActor(person.Part("head"));
    body->BakeChainFromOff(arm, false);
    EXPECT_EQ(hand->FindChannelById(kRotateXId)->track->Keys().size(), 1u);
}

TEST_F(FigureIk, SwitchingDoesNotSpinTheHandBetweenKeys) {
    CAnimController& time = *person.scene.animController;
    time.SetCurrentFrame(10, false, false);
    person.Turn("lShldr", 0, 90);
    person.Turn("lForeArm", 1, -150);
    body->BakeChainFromOff(arm, false);
    MoveHand({0.02f, 0.05f, 0.02f});
    body->BakeChain(arm, false);
    for (const int id : {kRotateXId, kRotateYId, kRotateZId}) {
        EXPECT_LT(std::abs(hand->FindChannelById(id)->GetValue()), 90) << "channel " << id;
    }
}

// A twist is spread over its skin.
TEST_F(FigureIk, SwitchingLeavesNoWholeTurnsInTheHand) {
    SwitchOn();
    CChannel* const twist = hand->FindChannelById(kRotateXId);
    for (int third = 1; third <= 3; ++third) twist->SetValueAtFrame(120.0f * float(third), 5 * third);
    body->BakeChain(arm, false);
    EXPECT_NEAR(twist->ValueAtFrame(10), 240, 1) << "up to here it goes on";
    EXPECT_NEAR(twist->ValueAtFrame(15), 0, 1);
}

TEST_F(FigureIk, SwitchingSetsNoKeysOnALimbThatStandsStill) {
    CAnimController& time = *person.scene.animController;
    SwitchOn();
    for (const int frame : {5, 10}) {
        time.SetCurrentFrame(float(frame), false, false);
        person.Turn("head", 1, float(frame));
    }
    body->BakeChain(arm, false);
    body->BakeChainFromOff(arm, false);
    for (actor* part : {hand, forearm})
        for (const CChannel* channel : part->channels)
            EXPECT_EQ(channel->track->KeyCount(), 1) << channel->internalName;
}

TEST_F(FigureIk, SwitchingSetsNoKeysWhereALimbHasComeToRest) {
    CAnimController& time = *person.scene.animController;
    SwitchOn();
    time.SetCurrentFrame(5, false, false);
    MoveHand({-0.1f, 0.15f, 0.1f});
    time.SetCurrentFrame(10, false, false);
    person.Turn("head", 1, 30);
    body->BakeChain(arm, false);
    body->BakeChainFromOff(arm, false);
    for (actor* part : {hand, forearm})
        for (const CChannel* channel : part->channels)
            EXPECT_LE(channel->track->Keys().back().frame, 5) << channel->internalName;
}

// A pose that lowers the body at one frame would otherwise leave feet behind, under the ground, at frames between.
TEST_F(FigureIk, PosingOneFrameLeavesAHeldHandAloneAtOthers) {
    CAnimController& time = *person.scene.animController;
    SwitchOn();
    const auto go = [&](float frame) {
        time.SetCurrentFrame(frame, false, false);
        person.scene.UpdateAll();
        Solve();
        return Place(hand);
    };
    CChannel* height = person.Part("hip")->FindChannelById(kTranslateYId);
    height->SetValue(0);
    go(5);
    MoveHand({-0.1f, 0.1f, 0});
    go(15);
    for (const char* part : {"head", "BODY"}) person.Turn(part, 1, 30);  // nothing that moves the arm against its hand
    const Vector3 at0 = go(0), at5 = go(5), at20 = go(20);
    {
        const SwitchedLimbs limbs(*body, ChainsInUse(*body));
        height->SetValue(-0.3f);
    }
    EXPECT_TRUE(arm->IsOn());
    EXPECT_LT(Length(go(20) - at20 - Vector3{0, -0.3f, 0}), 0.005f);
    EXPECT_LT(Length(go(0) - at0), 0.001f);
    EXPECT_LT(Length(go(5) - at5), 0.001f);
    EXPECT_LT(hand->FindChannelById(kTranslateYId)->track->FindKey(15), 0);
}

// The chest has a key on the way, at which the hand gets one, too.
TEST_F(FigureIk, PosingOneFrameLeavesTheTurnOfAHeldHandAloneAlongTheShortestWay) {
    body->SetQuaternionRotation(true);
    SwitchOn();
    const auto tipAt = [&](float frame) {
        person.scene.animController->SetCurrentFrame(frame, false, false);
        person.scene.UpdateAll();
        Solve();
        return MatrixTransformPoint(hand->endPoint, hand->displayMatrix);
    };
    tipAt(20);
    for (const int id : {kRotateXId, kRotateYId, kRotateZId})
        hand->FindChannelById(id)->SetValue(id == kRotateYId ? -100 : 80);
    tipAt(10);
    person.Turn("chest", 1, 10);
    const Vector3 before = tipAt(10);
    tipAt(20);
    {
        const SwitchedLimbs limbs(*body, ChainsInUse(*body));
        forearm->FindChannelById(kRotateYId)->SetValue(-20);
    }
    EXPECT_LT(Length(tipAt(10) - before), 0.001f);
}

}  // namespace
