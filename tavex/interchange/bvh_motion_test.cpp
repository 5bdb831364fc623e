#include "tavex/interchange/bvh_motion.h"

#include <gtest/gtest.h>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

constexpr char kArm[] =
    "HIERARCHY\nROOT Hips\n{\n  OFFSET 0 0 0\n  CHANNELS 6 Xposition Yposition Zposition Zrotation Xrotation "
    "Yrotation\n"
    "  JOINT left hip\n  {\n    OFFSET 1 2 3\n    CHANNELS 3 Zrotation Xrotation Yrotation\n"
    "    End Site\n    {\n      OFFSET 0 -4 0\n    }\n  }\n}\n"
    "MOTION\nFrames:     2\nFrame Time: 0.033333\n1 2 3 0 0 0 10 20 30\n4 5 6 0 0 90 0 0 0\n";

TEST(BvhMotion, ReadsJointsAndFrames) {
    BvhMotion motion;
    ASSERT_EQ(motion.Read(kArm, false), BvhMotion::kFine);
    EXPECT_EQ(motion.FrameCount(), 2);
    EXPECT_FLOAT_EQ(motion.LowestY(), -2);
    EXPECT_FLOAT_EQ(motion.HighestY(), 2);

    for (const char* lineEnd : {"\r", "\r\n"}) {
        std::string text;
        for (const char c : std::string_view(kArm)) text += c == '\n' ? std::string(lineEnd) : std::string(1, c);
        EXPECT_EQ(motion.Read(text, false), BvhMotion::kFine);
        EXPECT_EQ(motion.FrameCount(), 2);
    }

    std::string raised = kArm;  // its positions hold the height of the hips already
    ASSERT_EQ(motion.Read(raised.replace(raised.find("0 0 0"), 5, "0 38 0"), false), BvhMotion::kFine);
    EXPECT_FLOAT_EQ(motion.LowestY(), -2);
}

TEST(BvhMotion, DamagedFilesSayWhatIsWrongAndGiveWhatTheyHave) {
    const auto with = [](const std::string& from, const std::string& to) {
        std::string text = kArm;
        return text.replace(text.find(from), from.size(), to);
    };
    const struct {
        const char* what;
        std::string text;
        BvhMotion::Problem problem;
        int frames = 0;
    } cases[] = {
        {"empty", "", BvhMotion::kNoFrames},
        {"another kind of file", "solid cube\nfacet normal 0 0 1\n", BvhMotion::kNoFrames},
        {"channels missing", with("Xrotation Yrotation\n    End", "\n    End"), BvhMotion::kChannelList, 2},
        {"no place in an end site", with("OFFSET 0 -4 0", "0 -4 0"), BvhMotion::kEndSite, 2},
        {"no number of frames", with("     2", " many"), BvhMotion::kNoFrames},
        {"no frames", with("     2", " 0"), BvhMotion::kNoFrames},
        {"more frames than lines", with("     2", " 2000000000"), BvhMotion::kNoFrames, 2},
        {"a value missing", with(" 20 30", " 20"), BvhMotion::kMissingValues, 2},
        {"no number", with(" 20 30", " nan 30"), BvhMotion::kMissingValues, 2},
    };
    for (const auto& c : cases) {
        BvhMotion motion;
        EXPECT_EQ(motion.Read(c.text, false), c.problem) << c.what;
        EXPECT_EQ(motion.FrameCount(), c.frames) << c.what;
        EXPECT_TRUE(motion.PoseAt(0).empty()) << "no figure yet";
    }
}

// The same motion with other names.
std::string ArmOf(const char* root, const char* joint) {
    std::string text = kArm;
    text.replace(text.find("Hips"), 4, root);
    text.replace(text.find("left hip"), 8, joint);
    return text;
}

TEST(BvhMotion, OfTwoJointsForOnePartTheFirstMovesIt) {
    SmallFigure person;
    BvhMotion motion;
    ASSERT_EQ(motion.Read(ArmOf("lradius", "lwrist"), false), BvhMotion::kFine);
    motion.MapToFigure(person.body);
    EXPECT_TRUE(motion.UnknownJoints().empty());
    ASSERT_EQ(motion.PoseAt(1).size(), 1u);
    EXPECT_EQ(motion.PoseAt(1)[0].local.Translation().x, 4);
}

TEST(BvhMotion, CollarsThatAreCalledChestsKeepTheirAxes) {
    SmallFigure person;
    person.Part("lShldr")->SetInternalName("lCollar:1");
    BvhMotion motion;
    ASSERT_EQ(motion.Read(ArmOf("Chest", "Chest"), false), BvhMotion::kFine);
    motion.MapToFigure(person.body);
    const std::vector<FigureMotion::JointPose>& poses = motion.PoseAt(1);
    ASSERT_EQ(poses.size(), 2u);
    EXPECT_EQ(poses[1].part, person.Part("lCollar"));
    EXPECT_NEAR(poses[1].local[0], 1, 1e-6f) << "the file gives it no turn";
}

// What is written and read again moves the figure as before, also where the skin's axes don't lie along the bones, and
// where a part ends far below the joint of the next one.
TEST(BvhMotion, AFiguresMotionComesBack) {
    SmallFigure person;
    CAnimController& time = *person.scene.animController;
    time.SetFrameCount(4, false, false);
    actor* hip = person.Part("hip");
    actor* arm = person.Part("lShldr");
    actor* forearm = person.Part("lForeArm");
    forearm->SetInternalName("T\xFCr:1");
    forearm->SetOrientation(0, 20, 10, true);
    arm->endPoint.y -= 1;
    const auto pose = [&](int frame) {
        time.SetCurrentFrame(float(frame), false, false);
        person.scene.UpdateAll();
    };
    const auto hand = [&] { return MatrixTransformPoint(forearm->endPoint, forearm->displayMatrix); };
    Vector3 before[4];
    for (int frame = 0; frame < 4; ++frame) {
        time.SetCurrentFrame(float(frame), false, false);
        hip->FindChannelById(kTranslateXId)->SetValue(0.1f * float(frame));
        hip->FindChannelById(kRotateYId)->SetValue(20 * float(frame));
        arm->FindChannelById(kRotateZId)->SetValue(-25 * float(frame));
        forearm->FindChannelById(kRotateYId)->SetValue(35 * float(frame));
        for (actor* part : {hip, arm, forearm}) part->KeyChannelsAtCurrentFrame(false);
        pose(frame);
        before[frame] = hand();
    }
    const std::string text = WriteBvh(*person.body);
    EXPECT_NE(text.find("{\n\tOFFSET\t0.00  0.00  0.00 \n"), text.npos);
    EXPECT_NE(text.find("JOINT Tür\n"), text.npos) << "other programs read UTF-8";
    EXPECT_TRUE(text.ends_with(" \n"));
    EXPECT_NE(text.find("Frames:     4\n"), text.npos);

    for (actor* part : {hip, arm, forearm}) part->ResetTransformChannels(true);
    pose(0);
    BvhMotion motion;
    ASSERT_EQ(motion.Read(text, false), BvhMotion::kFine);
    ASSERT_TRUE(person.body->ApplyMotion(&motion, false));
    EXPECT_TRUE(motion.UnknownJoints().empty());
    for (int frame = 0; frame < 4; ++frame) {
        pose(frame);
        const Vector3 off = hand() - before[frame];
        EXPECT_LT(Length(off), 2e-3f) << frame << ": " << off.x << " " << off.y << " " << off.z;
        // Also past a right angle, where the same turn could be written with angles outside a joint's limits.
        EXPECT_NEAR(forearm->FindChannelById(kRotateYId)->GetValue(), 35 * float(frame), 0.1f);
    }

    // What the figure does before a motion stays as it was, also where one that was made at the first frame is moved.
    CChannel* aside = hip->FindChannelById(kTranslateXId);
    EXPECT_TRUE(aside->track->IsBreakAt(0));
    aside->track->KeepFirstKey();
    time.SetFrameCount(40, false, false);
    time.SetCurrentFrame(20, false, false);
    ASSERT_TRUE(person.body->ApplyMotion(&motion, false));
    EXPECT_NEAR(aside->ValueAtFrame(23), 0.3f, 1e-3f);
    for (int frame = 0; frame <= 20; ++frame) EXPECT_NEAR(aside->ValueAtFrame(float(frame)), 0, 1e-3f) << frame;
}

}  // namespace
