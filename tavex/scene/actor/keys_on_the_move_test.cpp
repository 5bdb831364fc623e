#include "tavex/scene/actor/keys_on_the_move.h"

#include "tavex/scene/testing/small_figure.h"

TEST(KeysOnTheMove, OneAngleArrivesWhereTheOthersAreAsShown) {
    SmallFigure test;
    actor* const hand = test.Part("lHand");
    CAnimController& time = *test.scene.animController;
    time.SetFrameCount(31, false, false);
    CChannel* turns[3];
    for (int axis = 0; axis < 3; ++axis) {
        turns[axis] = hand->FindChannelById(kRotateXId + axis);
        turns[axis]->SetValueAtFrame(std::array{80.0f, -90.0f, -70.0f}[size_t(axis)], 30);
        turns[axis]->SetValueAtFrame(std::array{50.0f, 20.0f, 10.0f}[size_t(axis)], 10);
    }
    hand->SetQuaternionRotation(true);
    const auto at = [&](int frame) {
        hand->SetQuaternionRotation(true);  // nothing is kept from before
        std::vector<float> angles;
        for (CChannel* turn : turns) angles.push_back(turn->ValueAtFrame(float(frame)));
        return angles;
    };
    const auto isNear = [](const std::vector<float>& angles) {
        return testing::Pointwise(testing::FloatNear(0.01f), angles);
    };
    const std::vector<float> first = at(10), shown = at(18), later = at(22);
    {
        KeysOnTheMove keys(std::span(turns, 1), 10, 10);
        keys.MoveBy(12, false);
        EXPECT_THAT(at(22), isNear({first[0], later[1], later[2]}));
        keys.MoveBy(8, false);
        EXPECT_THAT(at(18), isNear({first[0], shown[1], shown[2]}));
        EXPECT_LT(turns[1]->track->FindKey(22), 0) << "on the way";
        keys.MoveBy(0, false);
        EXPECT_THAT(at(18), isNear(shown));
        EXPECT_EQ(turns[1]->track->KeyCount(), 3);
    }
    KeysOnTheMove(turns, 10, 30).MoveBy(-5, false);
    EXPECT_THAT(at(5), isNear(first));
    for (const CChannel* turn : turns) EXPECT_EQ(turn->track->KeyCount(), 3) << "they move together";
}
