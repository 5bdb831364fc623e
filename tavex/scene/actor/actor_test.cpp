#include "tavex/scene/testing/small_figure.h"
#include "tavex/scene/testing/stand_ins.h"

TEST(Actor, StartsUnderTheRootWithItsFirstState) {
    SmallFigure test;
    const actor* part = NewObject<actor>(kBodyPartType, &test.scene);
    EXPECT_EQ(part->parent, test.root);
    EXPECT_TRUE(test.root->children.Contains(part));
    EXPECT_EQ(part->flags, 0x12010u);
    EXPECT_EQ(part->displayMode, kUseParent);
    EXPECT_EQ(part->endPoint, (Vector3{0, 0, -0.1f}));
    EXPECT_EQ(part->keySummary->KeyCount(), 1);
    delete part;
    EXPECT_FALSE(test.root->children.Contains(part));
}
