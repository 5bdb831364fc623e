#include "tavex/ui/editors/tree_maker_window.h"

#include "tavex/app/testing/open_program.h"
#include "tavex/ui/support/dialog_commands.h"

struct HairMaker : OpenProgram {};

TEST_F(HairMaker, HairBelongsToWhomItGrowsOn) {
    document->SelectActor(Part("lIndex3"));
    auto* maker = new CTreeMaker;
    maker->Init(document);  // which deletes it
    for (const char* name : {"Hair 1", "Hair 2"}) {
        maker->DoCommand(cmdGrowBranches);
        const actor* hair =
            document->currentFigure->actors.Find([&](const actor* part) { return part->displayName == name; });
        ASSERT_TRUE(hair) << name;
        EXPECT_EQ(hair->parent, Part("lIndex3"));
        EXPECT_EQ(hair->internalName, name + (":" + std::to_string(document->currentFigure->number)));
    }
}
