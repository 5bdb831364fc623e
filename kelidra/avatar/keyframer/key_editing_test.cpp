#include "kelidra/avatar/keyframer/key_editing.h"

#include <gtest/gtest.h>

#include "kelidra/avatar/motion/testing/stick_figure.h"

namespace kelidra {
namespace {

struct KeyEditing : testing::Test {
    KeyEditing() {
        player.Init(2, 2, nullptr);
        Attach(50);
    }

    void Attach(float shin) {
        editor.DetachModel();
        figure = StickFigure(shin);
        ASSERT_EQ(editor.AttachModel(*figure), "");
        auto stand = std::make_shared<CAnimation>();
        for (const PoseMember& member : editor.skeleton.members)
            stand->FindOrAddTrack(member.node->index).SetRotationKey(member.twistBase, 1);
        stand->FindTrack(1)->SetPositionKey({0, 110, 0}, 1);
        editor.standUpPlayback = &player.Playbacks()[1];
        editor.standUpPlayback->object = figure.get();
        editor.standUpPlayback->Bind(stand);
        editor.LoadSlotIntoEditor(Slot());
        editor.ShowPose();
    }
    void Pose(int member, float x, float y, float rollerAngle = 0) {
        editor.SelectMember(member);
        editor.controls = editor.skeleton.ReadBackMember(editor.selected);
        editor.controls.ballDirection = BallVector(x, y);
        editor.controls.TurnRoller(rollerAngle);
        editor.ApplyBall(Node("center").position);
    }
    uint32_t Mask() { return editor.ComputeKeyMask(), editor.keyMask; }
    CAnimPlayback& Slot() { return player.Playbacks()[0]; }
    CTransformNode& Node(const char* part) { return *figure->FindNode(part); }
    CMatrix World(const char* part) { return Node(part).UpdateWorld(), Node(part).world; }
    float Degrees(const char* part) { return DegreesBetween({}, Node(part).rotation); }

    std::unique_ptr<CSceneObject> figure;
    CAnimPlayer player;
    CKeyEditor editor;
};

TEST_F(KeyEditing, TheBallShowsWhatWasSetAndTouchingItAgainChangesNothing) {
    for (int member = 0; member < kMemberCount; ++member) {
        SCOPED_TRACE(member);
        Pose(member, 0.4f, -0.3f, 0.5f);
        const BallControls set = editor.controls;
        const CQuaternion rotation = editor.skeleton.members[editor.selected].node->rotation;
        editor.SelectMember(member);
        editor.controls = editor.skeleton.ReadBackMember(editor.selected);
        EXPECT_NEAR(editor.controls.ballDirection.x, 0.4f, 0.002f);
        EXPECT_NEAR(editor.controls.ballDirection.y, -0.3f, 0.002f);
        EXPECT_TRUE(editor.controls.roller.IsWithin(set.roller, 0.002f));
        editor.ApplyBall(Node("center").position);
        EXPECT_LT(DegreesBetween(rotation, editor.skeleton.members[editor.selected].node->rotation), 0.2f);
        editor.NewEditedGesture();
        editor.ShowPose();
    }
}

TEST_F(KeyEditing, MembersBendTheWayABodyDoes) {
    Pose(kLeftKnee, 0, 0);
    EXPECT_TRUE(World("pied-g").Translation().To(World("jambe-g").Translation()).IsWithin({0, 0, 50}, 0.01f));
    Pose(kRightElbow, 0, 0);
    EXPECT_TRUE(World("avbras-d").Translation().To(World("main-d").Translation()).IsWithin({0, 0, 30}, 0.01f));
    Pose(kLeftShoulder, 0, 1);
    EXPECT_TRUE(World("bras-g").Translation().To(World("avbras-g").Translation()).IsWithin({0, 35, 0}, 0.01f));
    editor.skeleton.SmoothJoints();
    EXPECT_NEAR(Degrees("epaul-g"), 45, 0.01f);

    Pose(kPelvis, 0.3f, 0.4f, 0.2f);
    EXPECT_GT(Degrees("bassin"), 20);
    for (const char* part : {"dos", "cuisse-d"})
        EXPECT_TRUE(World(part).Rotate({1, 1, 0}).IsWithin({1, 1, 0}, 1e-3f)) << part;
}

TEST_F(KeyEditing, KeysAreSetCopiedAndRemovedAndTheSlotGetsThemComplete) {
    editor.GoToKey(3);
    Pose(kLeftHip, 0, 0.5f);
    EXPECT_EQ(Mask(), 0b10001001u);
    editor.CopyKeyTo(5);
    editor.GoToKey(3);
    editor.ToggleKey();
    EXPECT_EQ(Mask(), 0b10100001u);
    EXPECT_NEAR(Degrees("cuisse-g"), 18, 0.01f);

    editor.CommitToSlot(Slot());
    EXPECT_FALSE(editor.dirty);
    EXPECT_EQ(Slot().end, 7);
    Slot().SetTime(5);
    EXPECT_NEAR(Degrees("cuisse-g"), 30, 0.01f);
    EXPECT_NEAR(Degrees("fesse-g"), 15, 0.01f);
    EXPECT_NEAR(Degrees("sex"), 15, 0.01f);

    editor.LoadSlotIntoEditor(Slot());
    EXPECT_FALSE(editor.editedPlayback.animation->FindTrack(Node("fesse-g").index));
    EXPECT_EQ(Mask(), 0b10100001u);
}

TEST_F(KeyEditing, ALimbStandsAtBothEndsWhicheverPartOfItWasBentFirst) {
    for (const auto& [first, second] : {std::pair{kLeftHip, kLeftKnee}, {kLeftElbow, kLeftShoulder}}) {
        editor.GoToKey(3);
        Pose(first, 0.1f, 0.2f, 0.5f);
        Pose(second, 0.1f, 0.2f);
        EXPECT_EQ(Mask(), 0b10001001u) << second;
    }
}

TEST_F(KeyEditing, APoseThatDipsIsLiftedAtItsKeyOnly) {
    Node("pied-g").object->mesh->VerticesOf(Node("pied-g").Part())[1].z = 20;  // toes
    editor.GoToKey(2);
    Pose(kLeftAnkle, 0, -0.6f);
    editor.CommitToSlot(Slot());
    for (float key : {0, 2, 7}) {
        Slot().SetTime(key);
        EXPECT_NEAR(editor.skeleton.LowestPoint(), 0, 0.01f) << key;
        EXPECT_EQ(Node("center").position.y > 115, key == 2);
    }

    // The lift is no key of the user's, and goes with its cause.
    editor.LoadSlotIntoEditor(Slot());
    editor.SelectMember(kCenter);
    EXPECT_EQ(Mask(), 0u);
    editor.SelectMember(kLeftAnkle);
    editor.ToggleKey();
    editor.CommitToSlot(Slot());
    Slot().SetTime(2);
    EXPECT_NEAR(Node("center").position.y, 110, 0.01f);
}

TEST_F(KeyEditing, AGestureThatIsLoadedAgainHasTheUsersKeysOfTheRootAndTheSamePoses) {
    Node("pied-g").object->mesh->VerticesOf(Node("pied-g").Part())[1].z = 20;
    editor.GoToKey(5);
    Pose(kLeftAnkle, 0, -0.6f);
    editor.GoToKey(2);
    Pose(kLeftKnee, 0, 0);
    Pose(kRightKnee, 0, 0);
    editor.MoveRoot({0, -40, 0});
    editor.GoToKey(4);
    editor.MoveRoot({10, 20, 0});
    const auto heights = [&] {
        std::vector<float> all;
        for (int key = 0; key <= 7; ++key) {
            Slot().SetTime(static_cast<float>(key));
            all.push_back(Node("center").position.y);
        }
        return all;
    };
    editor.CommitToSlot(Slot());
    const std::vector<float> before = heights();

    editor.LoadSlotIntoEditor(Slot());
    editor.SelectMember(kCenter);
    EXPECT_EQ(Mask(), 0b10010101u);
    editor.dirty = true;
    editor.CommitToSlot(Slot());
    for (int key = 0; key <= 7; ++key) EXPECT_NEAR(heights()[key], before[key], 1) << key;
}

TEST_F(KeyEditing, WhatHasTurnedAlongWithAMemberGoesBackWithItsKey) {
    for (const auto& [member, atOnce] :
         {std::pair(kPelvis, true), {kPelvis, false}, {kLeftHip, true}, {kLeftHip, false}, {kLeftElbow, true}}) {
        editor.GoToKey(3);
        Pose(member, 0.3f, 0.4f, 0.5f);
        if (!atOnce) editor.GoToKey(5), editor.GoToKey(3);
        editor.ToggleKey();
        for (const char* part : {"dos", "cuisse-g", "jambe-g", "pied-d", "bras-g", "avbras-g"})
            EXPECT_TRUE(World(part).Rotate({1, 1, 0}).IsWithin({1, 1, 0}, 0.01f)) << part << " " << member << atOnce;
    }
}

TEST_F(KeyEditing, WhoRisesFromTheGroundDoesNotSinkIntoItBetweenTheKeys) {
    editor.GoToKey(3);
    for (int hip : {kLeftHip, kRightHip}) Pose(hip, 0, 0.9f);
    editor.MoveRoot({0, -200, 0});
    for (int key : {1, 3, 5, 7}) {
        editor.GoToKey(key);
        EXPECT_NEAR(editor.skeleton.LowestPoint(), 0, 0.01f) << key;
    }

    // Nor does it in programs that know no ground.
    editor.CommitToSlot(Slot());
    CAnimPlayback exported = editor.KeptAboveGround(Slot());
    for (float time = 0; time < 7; time += 0.25f) {
        exported.SetTime(time);
        EXPECT_GT(editor.skeleton.LowestPoint(), -0.3f) << time;
    }
}

TEST_F(KeyEditing, AJumpIsAsHighOnLegsOfAnyLengthAndAtAnyScale) {
    editor.GoToKey(4);
    editor.MoveRoot({0, -50, 0});
    editor.MoveRoot({0, 30, 0});
    editor.CommitToSlot(Slot());
    for (float shin : {40, 60}) {
        Attach(shin);
        figure->SetUniformScale(5);
        figure->UpdateLocalMatrix();
        for (auto [key, height] : {std::pair{0, 0}, {4, 30}, {7, 0}}) {
            editor.GoToKey(key);
            EXPECT_NEAR(editor.skeleton.LowestPoint(), height, 0.01f) << shin;
        }
    }
}

TEST_F(KeyEditing, PartsBelongToTheMemberAboveThemAndAnIncompleteModelIsRefused) {
    for (auto [part, member] : {std::pair{"hat", kHead}, {"fesse-d", kRightHip}, {"avatar", kNoMember}})
        EXPECT_EQ(editor.skeleton.MemberOfPart(Node(part).index), member) << part;

    const auto oneHanded = StickFigure(50, "main-g");
    EXPECT_EQ(editor.AttachModel(*oneHanded), "main-g");
    editor.SelectMember(kLeftWrist);
    editor.ApplyBall({});
    editor.ToggleKey();
    editor.CommitToSlot(Slot());
    EXPECT_FALSE(Slot().animation);
}

}  // namespace
}  // namespace kelidra
