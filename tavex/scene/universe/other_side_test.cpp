#include "tavex/scene/universe/other_side.h"

#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/smooth_scale.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

class OtherSideTest : public testing::Test {
  protected:
    float Value(std::string_view part, int id) { return person.Part(part)->FindChannelById(id)->GetValue(); }

    SmallFigure person;
    CUniverse& scene = person.scene;
};

TEST_F(OtherSideTest, CopiesValuesFromSideToSide) {
    person.Part("lForeArm")->FindChannelById(kRotateYId)->SetValue(40);
    scene.CopyChannelValue("lForeArm", "yrot", "rForeArm", "yrot", -1, -1);
    EXPECT_EQ(Value("rForeArm", kRotateYId), -40);
    scene.CopyChannelValue("lForeArm", "xrot", "rForeArm", "zrot", 1, kRotateYId);
    EXPECT_EQ(Value("rForeArm", kRotateYId), 40) << "the id decides when the names mean other channels";
    scene.CopyChannelValue("lForeArm", "nothing", "rForeArm", "yrot", 1, -1);
    scene.NegateChannel("rForeArm", "yrot", -1);
    EXPECT_EQ(Value("rForeArm", kRotateYId), -40);
}

TEST_F(OtherSideTest, MirrorsJoints) {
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

}  // namespace
