#include "tavex/ui/editors/joint_editor.h"

#include "classlib/popup.h"
#include "classlib/text.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/zone_partners.h"
#include "tavex/scene/deform/zone_channel.h"
#include "tavex/ui/support/dialog_commands.h"

namespace {

struct JointEditor : OpenProgram {
    void SetUp() override {
        OpenProgram::SetUp();
        if (!document) return;
        document->SelectActor(Part("lForeArm"));
        gTavex->DoCommand(cmdJointEditor);
        popup = gJointEditor->Window()->Find<CStdPopupPane>(248 * 256 + 23);
    }
    void Choose(int16_t item) { gJointEditor->ProviderChanged(popup, kPopupChosen, &item); }

    CStdPopupPane* popup = nullptr;
};

TEST_F(JointEditor, MarksTheCenterAndKeepsItsEntry) {
    EXPECT_TRUE(Part("lForeArm")->showCentreMarker);
    EXPECT_FALSE(Part("lForeArm")->showEndMarker);
    EXPECT_FALSE(Part("lForeArm")->showOrigin) << "a saved scene would keep it";
    gJointEditor->SetActor(Part("head"));
    EXPECT_FALSE(Part("lForeArm")->showCentreMarker);
    EXPECT_TRUE(Part("head")->showCentreMarker && Part("head")->showEndMarker);

    Choose(3);
    EXPECT_FALSE(Part("head")->showCentreMarker || Part("head")->showEndMarker);
    gJointEditor->SetActor(document->FindActor("MAIN_CAMERA"));
    gJointEditor->SetActor(Part("lShin"));
    EXPECT_EQ(popup->Menu()->CurrentItem(), 3);
    Choose(1);
}

TEST_F(JointEditor, KeepsTheKeysThatEndTheTypingOfANumber) {
    CAnimController& time = *document->animController;
    time.SetFrameCount(30, false, true);
    Part("lForeArm")->FindChannelById(kRotateXId)->SetValueAtFrame(5, 10);
    CView* const field = gJointEditor->Window()->NextTabStop(nullptr, false);
    gJointEditor->Window()->TakeKeyboard(field);
    gGopher->DoKeyDown('\t', kKeyTab, nullptr);
    EXPECT_EQ(time.CurrentFrame(), 0);
    EXPECT_NE(gGopher, field) << "on to the next";
    gTavex->DoKeyDown('\t', kKeyTab, nullptr);
    EXPECT_EQ(time.CurrentFrame(), 10) << "elsewhere it goes to the next key";
}

TEST_F(JointEditor, LeavesTheJointWhereItIsWhileAFieldHoldsNoNumber) {
    Choose(1);
    const float before = Part("lForeArm")->origin.x;
    ASSERT_GT(before, 0.1f);
    auto* x = gJointEditor->Window()->Find<CEditText>(248 * 256 + 3);
    x->SetText(StringPtr("\x01-"));
    gJointEditor->DoCommand(cmdApplyJoint);
    EXPECT_NEAR(Part("lForeArm")->origin.x, before, 0.001f) << "fields show three decimals";
}

TEST_F(JointEditor, TakesBackATypedNumberAsAWhole) {
    Choose(1);
    const float before = Part("lForeArm")->origin.x;
    auto* x = gJointEditor->Window()->Find<CEditText>(248 * 256 + 3);
    for (const char* typed : {"\x01"
                              "0",
                              "\x02"
                              "0.",
                              "\x03"
                              "0.3"})
        x->SetText(StringPtr(typed));
    EXPECT_NEAR(Part("lForeArm")->origin.x, 0.3f, 1e-4f);
    Do(cmdUndo);
    EXPECT_NEAR(Part("lForeArm")->origin.x, before, 0.001f);
    Do(cmdUndo);
    EXPECT_NEAR(Part("lForeArm")->origin.x, 0.3f, 1e-4f);
    gJointEditor->SetActor(Part("head"));
    Do(cmdUndo);
    EXPECT_NEAR(Part("lForeArm")->origin.x, before, 0.001f) << "also when the editor has moved on";
}

TEST_F(JointEditor, LeavesTheJointAloneWhenTheCaretMoves) {
    Choose(1);
    const float before = Part("lForeArm")->origin.x;
    ASSERT_NE(before, std::round(before * 1000) / 1000) << "fields show three decimals";
    auto* x = gJointEditor->Window()->Find<CEditText>(248 * 256 + 3);
    x->BecomeGopher(true);
    constexpr int16_t kLeftArrow = 28;
    x->DoKeyDown(kLeftArrow, kKeyLeft, nullptr);
    EXPECT_EQ(Part("lForeArm")->origin.x, before);
}

TEST_F(JointEditor, StraightensLegsThatInverseKinematicsHolds) {
    SetValue("hip", kTranslateYId, -0.1f);
    document->UpdateAndSolve();
    const auto knee = [&] { return MatrixTransformPoint(Part("lShin")->origin, Part("lShin")->displayMatrix); };
    const auto hip = [&] { return MatrixTransformPoint(Part("lThigh")->origin, Part("lThigh")->displayMatrix); };
    EXPECT_GT(knee().z, hip().z + 0.05f);
    gJointEditor->DoCommand(cmdZeroFigure);
    document->UpdateAndSolve();
    EXPECT_NEAR(knee().z, hip().z, 0.01f);
}

TEST_F(JointEditor, StraightensHandsWhateverTheyHangOn) {
    actor *const hand = Part("lHand"), *const box = document->AddBuiltinProp(cmdCreateBox);
    const auto end = [&] {
        document->UpdateAndSolve();
        return MatrixTransformPoint(hand->endPoint, hand->displayMatrix);
    };
    const Vector3 atRest = end();
    SetValue("lForeArm", kRotateYId, -40);
    SetValue("lHand", kRotateZId, 20);
    box->SetForGood(kRotateYId, 50);
    document->ChangeParent(*hand, box, false);
    gJointEditor->DoCommand(cmdZeroFigure);
    EXPECT_LT(Length(end() - atRest), 0.0004f);
}

TEST_F(JointEditor, MovesTheNullZone) {
    actor* part = Part("lForeArm");
    CZoneChannel* zones = part->FindJointChannel(kJointXId + part->RotationOrder().order[1]);
    zones->hasNullZoneSphere = true;
    Choose(3);
    actor* sphere = document->FindActor("nullMatSphere");
    ASSERT_TRUE(sphere);
    EXPECT_FALSE(sphere->HasFlag(kActorOff));
    sphere->FindChannelById(kTranslateXId)->SetValue(0.25f);
    Do(cmdEvaluateRedraw);
    Do(cmdRedraw);
    EXPECT_NEAR(zones->nullZoneSphere.matrix[12], 0.25f, 1e-5f);
    Choose(1);
    EXPECT_TRUE(sphere->HasFlag(kActorOff));
}

TEST_F(JointEditor, SwitchesSphereZonesOnBothSidesOfTheJoint) {
    actor* part = Part("lForeArm");
    CZoneChannel* zones = part->FindJointChannel(kJointXId + part->RotationOrder().order[1]);
    const CZoneChannel* partner = FindPartner(*zones);
    ASSERT_TRUE(partner);
    Choose(3);
    for (const bool isOn : {true, false}) {
        gJointEditor->Window()->Find<CControl>(248 * 256 + 61)->SetValue(isOn);
        gJointEditor->DoCommand(cmdApplyJoint);
        EXPECT_EQ(zones->hasSphereMats, isOn);
        EXPECT_EQ(partner->hasSphereMats, isOn);
    }
    Choose(1);
}

}  // namespace
