#include "tavex/scene/actor/all_keys.h"

#include "tavex/scene/testing/small_figure.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/scene_state.h"

namespace {

class AllKeysTest : public testing::Test {
  protected:
    float Value(std::string_view part, int id) { return person.Part(part)->FindChannelById(id)->GetValue(); }

    SmallFigure person;
    CUniverse& scene = person.scene;
};

TEST_F(AllKeysTest, AKeyAtEveryFrameChangesNoMotion) {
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

TEST_F(AllKeysTest, WhatStandsStillIsMovedAndScaledLikeTheRest) {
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

}  // namespace
