#include "tavex/scene/universe/hierarchy_tree.h"

#include "tavex/scene/testing/small_figure.h"

namespace {

// Writes down what it visits.
class Recorder : public CHierarchyWalker {
  public:
    int BeginFigure(CHierarchyNode* node) override { return Add("figure " + node->displayName); }
    int BeginFigureRoot(CHierarchyNode* node) override { return Add("root " + node->displayName); }
    int BeginBodyPart(CHierarchyNode* node) override { return Add(node->displayName); }
    int BeginProp(CHierarchyNode* node) override { return Add("prop " + node->displayName); }
    int BeginLight(CHierarchyNode* node) override { return Add("light " + node->displayName), lightResult; }
    int VisitChannel(CHierarchyNode* node) override { return Add("- " + node->displayName); }
    int VisitChainMember(CHierarchyNode* node) override { return Add("link " + node->displayName); }
    int EndFigure(CHierarchyNode*) override { return Add("end"); }

    int Add(const std::string& line) {
        lines.push_back(line);
        return 0;
    }
    std::vector<std::string> lines;
    int lightResult = 0;
};

class TreeTest : public testing::Test {
  protected:
    TreeTest() {
        person.NewActor("ball", person.root, kPropType);
        person.NewActor("lamp", person.root, kLightType);
    }
    std::vector<std::string> Lines(uint32_t word) {
        CActorFilter filter(word);
        const HierarchyTree tree = filter.BuildTree(&person.scene);
        Recorder recorder;
        result = recorder.WalkTree(tree.get());
        return recorder.lines;
    }

    SmallFigure person;
    int result = 0;
};

TEST_F(TreeTest, ListsWhatTheFilterAdmits) {
    EXPECT_EQ(Lines(0x10000E3E).size(), 2 + std::size(kSmallFigureParts) + 2u);
    EXPECT_THAT(Lines(kAcceptFigureRoots | kAcceptBodyParts),
                testing::ElementsAre("figure Figure 1", "root BODY", "end"));
    EXPECT_THAT(Lines(kAcceptProps | kAcceptFreeActors), testing::ElementsAre("prop ball"));
    EXPECT_TRUE(Lines(kAcceptFigureRoots).empty()) << "without a kind of actor";
    EXPECT_EQ(CActorFilter(0x3F).BuildTree(nullptr), nullptr);

    person.Part("lamp")->SetFlag(kActorHidden, true);
    EXPECT_THAT(Lines(kAcceptLights | kAcceptFreeActors), testing::ElementsAre());
    EXPECT_THAT(Lines(kAcceptLights | kAcceptFreeActors | kAcceptHidden | kAcceptHiddenFree),
                testing::ElementsAre("light lamp"));
}

TEST_F(TreeTest, WhatHangsOnSomethingLeftOutStandsInItsPlace) {
    constexpr uint32_t kEverywhere = kAcceptFreeActors | kAcceptAllLevels;
    person.NewActor("shade", person.Part("lamp"), kPropType);
    person.NewActor("ring", person.Part("lHand"), kPropType);
    EXPECT_THAT(Lines(kEverywhere | kAcceptProps | kAcceptBodyParts),
                testing::ElementsAre("prop ring", "prop ball", "prop shade"));
    EXPECT_EQ(Lines(kEverywhere | kAcceptFigureRoots | kAcceptProps | kAcceptBodyParts).size(),
              2 + std::size(kSmallFigureParts) + 3u);
}

TEST_F(TreeTest, ShowsChannelsAndChains) {
    figure* body = person.body;
    inkyChain* chain = body->ChainAt(body->NewInkyChain());
    person.Part("lHand")->displayName = std::string(31, 'h');
    for (const char* part : {"lShldr", "lForeArm"}) body->AddToChain(chain, person.Part(part), false);
    body->AddToChain(chain, person.Part("lHand"), true);

    const std::vector<std::string> lines = Lines(kAcceptFigureRoots | kAcceptBodyParts | kAcceptChains);
    EXPECT_THAT(lines, testing::ElementsAre("figure Figure 1", "root BODY", "link lShldr", "link lForeArm",
                                            "link " + std::string(31, 'h'), "end"));

    person.Part("ball")->CreateTransformChannels();
    person.Part("ball")->FindChannelById(kRotateXId)->SetHidden(true);
    EXPECT_EQ(Lines(kAcceptProps | kAcceptFreeActors | kAcceptPoseChannels).size(), 1 + 5u);
    EXPECT_EQ(Lines(kAcceptProps | kAcceptFreeActors | kAcceptAllChannels).size(), 1 + 9u);
}

TEST_F(TreeTest, AVisitorEndsTheWalk) {
    CActorFilter filter(0x10000E3E);
    const HierarchyTree tree = filter.BuildTree(&person.scene);
    Recorder recorder;
    recorder.lightResult = 5;
    EXPECT_EQ(recorder.WalkTree(tree.get()), 5);
    EXPECT_EQ(recorder.lines.back(), "light lamp");
    EXPECT_EQ(recorder.WalkTree(nullptr), -1);
}

TEST_F(TreeTest, SelectionBecomesMarks) {
    CActorFilter filter(0x10010E3E);
    const HierarchyTree tree = filter.BuildTree(&person.scene);
    CHierarchyNode* bodyNode = tree->children[0]->rootNode;
    bodyNode->nodeFlags |= kNodeSelected;
    person.scene.MarkAllActors(true);
    CMarkSelectedActorsWalker().WalkTree(tree.get());
    EXPECT_TRUE(person.Part("BODY")->HasFlag(kActorMarked));
    EXPECT_FALSE(person.Part("hip")->HasFlag(kActorMarked));

    CCountSelectedWalker counter;
    counter.WalkTree(tree.get());
    EXPECT_EQ(counter.count, 1);

    delete person.Part("ball");  // its node stays, and answers null
    EXPECT_EQ(Recorder().WalkTree(tree.get()), -1);
}

}  // namespace
