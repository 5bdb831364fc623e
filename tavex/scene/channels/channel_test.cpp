#include "tavex/scene/channels/channel.h"
#include "tavex/fileformat/scene_writer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/hand_channels.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/testing/small_figure.h"

using testing::ElementsAre;

namespace {

class Channels : public testing::Test {
  protected:
    CChannel* Add(actor* owner, ObjectTypeCode type, int id, const char* name, float value = 0, int flags = 0) {
        auto* channel = NewObject<CChannel>(type, &test.scene);
        channel->Init(name, 1, id, owner, flags);
        channel->KeyAllWithValue(value);
        owner->AddChannel(channel);
        return channel;
    }
    CValueOp* AddOp(CChannel* channel, ObjectTypeCode type, CChannel* source, float delta = 0) {
        auto op = std::make_unique<CValueOp>(type, &test.scene);
        op->SetSource(source);
        op->delta = delta;
        return channel->AddValueOp(std::move(op));
    }
    void GoTo(int frame) { test.scene.animController->SetCurrentFrame(float(frame), false, false); }
    static std::vector<int> Frames(const CChannel* channel) {
        std::vector<int> frames;
        for (const KeyRecord& key : channel->track->Keys()) frames.push_back(key.frame);
        return frames;
    }

    SmallFigure test;
    actor* hand = test.Part("lHand");
    CChannel* dial = Add(hand, kValueParmChannel, kValueParmId, "dial");
};

}  // namespace

TEST_F(Channels, ValuesAreKeyedAndLimited) {
    dial->SetMax(10);
    GoTo(5);
    dial->SetValue(20);
    EXPECT_EQ(dial->GetValue(), 20);
    EXPECT_THAT(Frames(dial), ElementsAre(0, 5));
    {
        const Restoring limits(gUseLimits, true);
        EXPECT_EQ(dial->GetValue(), 10);
        dial->SetClampMin(false);
        dial->SetValue(-200000);
        EXPECT_EQ(dial->GetValue(), -200000);
    }

    test.scene.animController->ClearFrameChanged();
    dial->SetValueAtFrame(3, 8);
    EXPECT_EQ(dial->ValueAtFrame(8), 3);
    EXPECT_EQ(dial->ValueAtFrame(30), 0);
    EXPECT_EQ(test.scene.animController->CurrentFrame(), 5);
    EXPECT_FALSE(test.scene.animController->HasFrameChanged());

    hand->SetLocked(true);
    dial->SetValue(1);
    EXPECT_EQ(dial->GetValue(), -200000);
    EXPECT_EQ(Add(hand, kValueParmChannel, kValueParmId, "new", 1)->GetValue(), 1) << "it had none yet";
}

TEST_F(Channels, LinksPassValuesOnAndEndWhereTheyBegan) {
    CChannel* second = Add(hand, kValueParmChannel, kValueParmId, "second");
    CChannel* third = Add(hand, kValueParmChannel, kValueParmId, "third");
    dial->SetLink(second);
    second->SetLink(third);
    third->SetLink(dial);
    dial->SetValue(4);
    EXPECT_EQ(third->GetValue(), 4);
}

TEST_F(Channels, KeysAreSampledAndMirroredWithoutDrift) {
    for (int frame = 0; frame < 30; frame += 3) dial->SetValueAtFrame(std::sin(float(frame)), frame);
    std::vector<float> before;
    for (int frame = 0; frame < 28; frame += 4) before.push_back(dial->ValueAtFrame(float(frame)));
    dial->KeyEveryNth(0, 28, 4);
    EXPECT_THAT(Frames(dial), ElementsAre(0, 4, 8, 12, 16, 20, 24));
    for (int i = 0; i < 7; ++i) EXPECT_FLOAT_EQ(dial->ValueAtFrame(float(4 * i)), before[i]);

    const Restoring limits(gUseLimits, true);
    dial->SetMin(0);
    dial->NegateKeysInRange(0, 30);
    dial->NegateKeysInRange(0, 30);
    dial->SetMin(-1);
    EXPECT_FLOAT_EQ(dial->ValueAtFrame(4), before[1]);
}

TEST_F(Channels, ValueOperationsFollowTheirSource) {
    CChannel* source = Add(test.Part("rHand"), kValueParmChannel, kValueParmId, "source", 3);
    CChannel* other = Add(test.Part("rHand"), kValueParmChannel, kValueParmId, "other", 2);
    dial->SetValue(1);
    EXPECT_TRUE(AddOp(dial, kValueOpPlus, source));
    EXPECT_FALSE(AddOp(dial, kValueOpTimes, source)) << "one for each source";
    EXPECT_TRUE(AddOp(dial, kValueOpTimes, other));
    EXPECT_EQ(dial->GetValue(), (1 + 3) * 2);
    test.scene.rawValues = true;
    EXPECT_EQ(dial->GetValue(), 1);
    test.scene.rawValues = false;

    // In a circle each sees the other's own value.
    AddOp(source, kValueOpPlus, dial);
    EXPECT_EQ(dial->GetValue(), (1 + (3 + 1)) * 2);
    source->valueOps.clear();

    // The source goes, and with it the operation.
    other->owner->ChannelRemoved(other);
    EXPECT_EQ(dial->valueOps.size(), 1u);
    EXPECT_EQ(dial->GetValue(), 4);

    // Read from a file before its source is there.
    auto op = std::make_unique<CValueOp>(kValueOpDeltaAdd, &test.scene);
    op->figureName = test.body->internalName;
    op->actorName = "rHand:1";
    op->channelName = "late";
    op->delta = 0.5f;
    CValueOp* late = dial->AddValueOp(std::move(op));
    EXPECT_EQ(dial->GetValue(), 4);
    Add(test.Part("rHand"), kValueParmChannel, kValueParmId, "late", 10);
    EXPECT_EQ(dial->GetValue(), 9);

    SceneWriter out;
    late->Write(out);
    EXPECT_EQ(out.Text(), "\t\t\tvalueOpDeltaAdd\n\t\t\t\t" + test.body->internalName +
                              "\n\t\t\t\trHand:1\n\t\t\t\tlate\n\t\t\tdeltaAddDelta 0.500000\n");
}

TEST_F(Channels, CopiesKeepKindAndSettings) {
    CChannel* turn = hand->FindChannelById(kRotateYId);
    turn->SetMin(-30);
    turn->SetStoredValue(5);
    const std::unique_ptr<CChannel> copy(turn->Clone(test.Part("rHand")));
    EXPECT_EQ(copy->typeCode, kRotateYChannel);
    EXPECT_EQ(copy->min, -30);
    EXPECT_EQ(copy->initValue, 5);
    EXPECT_EQ(copy->owner, test.Part("rHand"));
}

// ---- What the kinds do ----

TEST_F(Channels, TransformTheirActor) {
    struct {
        ObjectTypeCode type;
        float value;
        Vector3 point, local, own;  // by the local matrix, and by the scale matrix
    } cases[] = {
        {kRotateXChannel, 90, {0, 1, 0}, {0, 0, 1}, {0, 1, 0}},
        {kRotateYChannel, 90, {0, 0, 1}, {1, 0, 0}, {0, 0, 1}},
        {kRotateZChannel, 90, {1, 0, 0}, {0, 1, 0}, {1, 0, 0}},
        {kTranslateZChannel, 2, {1, 1, 1}, {1, 1, 3}, {1, 1, 1}},
        {kScaleChannel, 2, {1, 1, 1}, {1, 1, 1}, {2, 2, 2}},
        {kScaleYChannel, 0, {1, 1, 1}, {1, 1, 1}, {1, 0.001f, 1}},
        {kPropagatingScaleXChannel, 3, {1, 1, 1}, {3, 1, 1}, {1, 1, 1}},
    };
    for (auto& c : cases) {
        actor* object = test.NewActor("object", test.root);
        Add(object, c.type, 99, "c")->SetValue(c.value);
        object->UpdateLocalMatrix();
        EXPECT_LT(Length(MatrixTransformPoint(c.point, object->localMatrix) - c.local), 1e-6f) << std::hex << c.type;
        EXPECT_LT(Length(MatrixTransformPoint(c.point, object->scaleMatrix) - c.own), 1e-6f) << std::hex << c.type;
    }
}

TEST_F(Channels, OffsetsHaveNoKeys) {
    CChannel* offset = hand->FindChannelById(kXOffsetAId);
    GoTo(7);
    offset->SetValue(0.3f);
    EXPECT_THAT(Frames(offset), ElementsAre(0));
    GoTo(0);
    hand->UpdateLocalMatrix();
    EXPECT_EQ(hand->origin.x, 0.3f);
}

TEST_F(Channels, TapersNarrowOrWidenWithTheDistance) {
    CChannel* taper = Add(hand, kTaperXChannel, kTaperXId, "taper");
    auto distanceAt = [&](float value) {
        taper->SetValue(value);
        Vector3 vertex = {0.2f, 1, 0};
        taper->Deform(&vertex, 1, {});
        return vertex.y;
    };
    EXPECT_EQ(distanceAt(0), 1);
    EXPECT_NEAR(distanceAt(0.5f), 1 / 1.3f, 1e-6f);
    EXPECT_NEAR(distanceAt(-0.5f), 1.3f, 1e-6f);
    EXPECT_NEAR(distanceAt(-0.05f), 1.21f, 1e-6f);
}

TEST_F(Channels, SetLightsAndCameras) {
    auto* lamp = static_cast<light*>(test.NewActor("lamp", test.root, kLightType));
    Add(lamp, kKdRedChannel, kKdRedId, "RED")->SetValue(-1);
    Add(lamp, kLiteFalloffEndChannel, kLiteFalloffEndId, "Angle End")->SetValue(60);
    lamp->UpdateLocalMatrix();
    EXPECT_EQ(lamp->colourRed, 0);
    EXPECT_NEAR(lamp->cosFalloffEnd, 0.866025f, 1e-5f);

    // A longer lens stands farther away, by the scale. The place that the camera turns about stays where it is.
    for (const ObjectTypeCode kind : {kScaleChannel, kPropagatingScaleChannel}) {
        auto* view = static_cast<camera*>(test.NewActor("view", test.root, kCameraType));
        CChannel* dolly = Add(view, kTranslateXChannel, kTranslateXId, "dollyX", 4);
        CChannel* scale = Add(view, kind, kScaleId, "scale", 1);
        Add(view, kFocalChannel, kFocalId, "focal", 25.4f);
        scale->SetValue(1);
        dolly->SetValue(4);
        view->FindChannelById(kFocalId)->SetValue(50.8f);
        EXPECT_NEAR(scale->GetValue(), 2, 1e-5f);
        view->UpdateLocalMatrix();
        EXPECT_NEAR(view->GetLocalMatrix().Translation().x, 4, 1e-5f);
        EXPECT_NEAR(view->focal, 2, 1e-5f);

        // Nor does a reset move it, which also brings back the scale.
        scale->SetStoredValue(1);
        scale->SetValue(3);
        view->FindChannelById(kFocalId)->SetStoredValue(25.4f);
        view->FindChannelById(kFocalId)->Reapply();
        EXPECT_NEAR(scale->GetValue(), 1, 1e-5f);
        view->UpdateLocalMatrix();
        EXPECT_NEAR(view->GetLocalMatrix().Translation().x, 6, 1e-5f);
    }
    CChannel* focal = test.Part("view")->FindChannelById(kFocalId);
    focal->SetValue(5000);
    EXPECT_EQ(focal->GetValue(), 1000);
}

TEST_F(Channels, HandDialsTurnTheFingers) {
    actor* finger = test.NewActor("lIndex1", hand);
    Add(finger, kRotateXChannel, kRotateXId, "xrot");
    Add(finger, kRotateYChannel, kRotateYId, "yrot");
    Add(finger, kRotateZChannel, kRotateZId, "zrot");
    CChannel* bend = finger->FindChannelById(kRotateZId);
    bend->SetMin(-90);
    CChannel* grasp = Add(hand, kHandGraspChannel, kHandGraspId, "grasp", 0, 0);
    auto drag = [&](std::initializer_list<float> values) {
        grasp->BeginTracking();
        for (float value : values) {
            grasp->SetValue(value);
            hand->UpdateLocalMatrix();
        }
        grasp->EndTracking();
        hand->UpdateLocalMatrix();
    };
    drag({5, 20, 30});
    EXPECT_NEAR(bend->GetValue(), -27, 1e-4f);
    EXPECT_EQ(grasp->GetValue(), 0);
    drag({-10, -20, 0});
    EXPECT_NEAR(bend->GetValue(), -27 + 20 - 18, 1e-4f);
    drag({500});
    EXPECT_EQ(bend->GetValue(), -90);
    GoTo(3);
    drag({});
    EXPECT_EQ(grasp->track->Keys().size(), 1u) << "a mere click sets a key";
    GoTo(0);

    grasp->SetValue(30);
    hand->UpdateLocalMatrix();
    EXPECT_EQ(bend->GetValue(), -90) << "only a drag turns them";

    actor* otherHand = test.NewActor("rHand", nullptr);
    actor* otherFinger = test.NewActor("rIndex1", otherHand);
    for (const int axis : {0, 1, 2})
        Add(otherFinger, ObjectTypeCode(kRotateXChannel + axis), kRotateXId + axis, "turn");
    CChannel* otherGrasp = Add(otherHand, kHandGraspChannel, kHandGraspId, "grasp", 0, 0);
    grasp->SetLink(otherGrasp);
    grasp->BeginTracking();
    grasp->SetValue(20);
    otherHand->UpdateLocalMatrix();
    grasp->EndTracking();
    otherHand->UpdateLocalMatrix();
    EXPECT_NEAR(otherFinger->FindChannelById(kRotateZId)->GetValue(), 18, 1e-4f) << "a linked hand goes along";
}
