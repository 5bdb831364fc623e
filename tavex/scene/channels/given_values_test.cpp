#include "tavex/scene/channels/given_values.h"

#include <gtest/gtest.h>

#include "tavex/scene/testing/small_figure.h"

// As a sleeve over an arm: its pose is that of the arm, its sizes are its own.
TEST(GivenValues, HaveOneRoad) {
    SmallFigure test;
    actor *arm = test.Part("lShldr"), *sleeve = test.NewActor("sleeve", test.root);
    sleeve->CreateStandardChannels();
    sleeve->SetConformTarget(arm);
    CChannel &turn = *arm->FindChannelById(kRotateXId), &ofSleeve = *sleeve->FindChannelById(kRotateXId);
    GiveValue(ofSleeve, 30);
    EXPECT_EQ(turn.GetValue(), 30);
    EXPECT_EQ(ofSleeve.GetValue(), 0);
    CChannel& width = *sleeve->FindChannelById(kScaleXId);
    GiveValueAt(width, -1, 10);
    EXPECT_GT(width.track->KeyAt(width.track->FindKey(10))->value, 0) << "no size";

    const Restoring limits(gUseLimits, true);
    turn.SetMax(45);
    GiveValueAt(ofSleeve, 90, 10);
    EXPECT_EQ(turn.ValueAtFrame(10), 45);
    EXPECT_EQ(GivenValue(ofSleeve), 30) << "at another frame";
    arm->SetLocked(true);
    GiveValueAt(ofSleeve, 10, 10);
    EXPECT_EQ(turn.ValueAtFrame(10), 45);
}
