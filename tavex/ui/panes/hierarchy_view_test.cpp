// The hierarchy window over the standard figure in the default scene.
#include "tavex/ui/panes/hierarchy_view.h"

#include <map>

#include "tavex/app/testing/open_program.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/ik_chains.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/ui/editors/hierarchy_window.h"
#include "tavex/ui/library/library_items.h"

namespace {

using Drop = CHierarchyView::Drop;
using DropPlace = CHierarchyView::DropPlace;

struct Hierarchy : OpenProgram {
    void SetUp() override {
        OpenProgram::SetUp();
        if (!document) return;
        Do(cmdHierarchyEditor);
        constexpr int32_t kView = 448 * 256 + 1;
        view = document->hierarchyWindow->Window()->Find<CHierarchyView>(kView);
    }
    int Row(std::string_view internalName) const {
        const auto found = std::ranges::find_if(view->Rows(), [&](const CHierarchyRow& row) {
            const std::string& name = row.node->internalName;
            return std::string_view(name).substr(0, name.find(':')) == internalName;
        });
        return found == view->Rows().end() ? -1 : int(found - view->Rows().begin());
    }

    CHierarchyView* view = nullptr;
};

TEST_F(Hierarchy, ShowsWhatTheFiltersLetThrough) {
    const size_t before = view->Rows().size();
    EXPECT_GT(before, 50u);
    EXPECT_EQ(Row("MAIN_CAMERA"), -1);
    document->hierarchyWindow->DoCommand(4002);
    EXPECT_GT(Row("MAIN_CAMERA"), 0);
    document->hierarchyWindow->DoCommand(4002);
    EXPECT_EQ(view->Rows().size(), before);

    const int32_t height = view->GetBounds().Height();
    view->ToggleOpen(Row("chest"));
    EXPECT_LT(view->GetBounds().Height(), height / 2);
    document->hierarchyWindow->Rebuild();
    EXPECT_LT(view->GetBounds().Height(), height / 2) << "it stays closed";
    view->ToggleOpen(Row("chest"));
    document->SelectActor(Part("rFoot"));
    EXPECT_EQ(view->SelectedActor(), Part("rFoot"));

    // More rows above it don't push it out of the window.
    document->hierarchyWindow->DoCommand(4007);
    const int top = Row("rFoot") * 16 - view->GetPosition().v;
    EXPECT_TRUE(top >= 0 && top < view->Height()) << top;
}

TEST_F(Hierarchy, ReachesTheEndOfALargeScene) {
    constexpr int32_t kEndOfToolbox = 32767;
    while (view->GetBounds().Height() < kEndOfToolbox) {
        AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Standard Figure"});
        document->hierarchyWindow->Rebuild();
    }
    const int last = int(view->Rows().size()) - 1;
    view->ScrollTo({view->GetBounds().bottom, 0}, false);
    view->DoClick({int16_t(view->Height() - 8), 300}, 0, 0);
    EXPECT_EQ(view->SelectedRow(), &view->Rows()[size_t(last)]);
}

TEST_F(Hierarchy, HidesObjectsWithWhatIsBelowThem) {
    view->ToggleHidden(Row("lHand"), false);
    EXPECT_TRUE(Part("lHand")->HasFlag(kActorOff));
    EXPECT_FALSE(Part("lIndex1")->HasFlag(kActorOff));
    view->ToggleHidden(Row("lForeArm"), true);
    EXPECT_TRUE(Part("lIndex3")->HasFlag(kActorOff));
    EXPECT_FALSE(Part("lShldr")->HasFlag(kActorOff));
}

TEST_F(Hierarchy, TheEyeOfAFigureTellsWhetherItIsShown) {
    const figure& person = *document->currentFigure;
    const auto figureRow = [&] {
        const auto isFigure = [&](const CHierarchyRow& row) { return row.node->Figure() == &person; };
        return int(std::ranges::find_if(view->Rows(), isFigure) - view->Rows().begin());
    };
    const auto isClosed = [&] { return (view->Rows()[size_t(figureRow())].node->nodeFlags & kNodeOff) != 0; };
    const std::function<void()> hide[] = {[&] { view->ToggleHidden(figureRow(), false); }, [&] { Do(cmdHideFigure); }};
    AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Woman"});  // who stays
    for (const auto& hideIt : hide) {
        document->SetCurrentFigure(document->figures.GetFirst());
        document->hierarchyWindow->Rebuild();
        EXPECT_FALSE(isClosed());
        hideIt();
        document->hierarchyWindow->RebuildIfStale();
        EXPECT_TRUE(isClosed());
        document->hierarchyWindow->Rebuild();
        EXPECT_TRUE(isClosed());
        EXPECT_FALSE(FigureIsShown(person));
        view->ToggleHidden(figureRow(), false);
        EXPECT_TRUE(FigureIsShown(person));
        EXPECT_FALSE(isClosed());
    }
    Do(cmdHideFigure);
    document->hierarchyWindow->Rebuild();
    for (int times = 0; times < 2; ++times) view->ToggleHidden(0, true);
    EXPECT_TRUE(FigureIsShown(person)) << "like all that is in the scene";
}

TEST_F(Hierarchy, TakesOnlyDropsThatMakeSense) {
    const struct {
        const char *dragged, *target;
        DropPlace place;
        Drop expected;
    } cases[] = {
        {"lHand", "lForeArm", DropPlace::Onto, Drop::None},  // it hangs there
        {"lForeArm", "lHand", DropPlace::Onto, Drop::None},  // would hang on itself
        {"lHand", "lHand", DropPlace::Above, Drop::None},      {"lHand", "head", DropPlace::Onto, Drop::Move},
        {"lIndex1", "lMid1", DropPlace::Below, Drop::Reorder}, {"lIndex1", "rMid1", DropPlace::Below, Drop::None},
        {"UNIVERSE", "GROUND", DropPlace::Onto, Drop::None},
    };
    for (const auto& [dragged, target, place, expected] : cases)
        EXPECT_EQ(view->DropTest(Row(dragged), Row(target), place), expected) << dragged << " on " << target;

    view->DropOn(Row("lIndex1"), Row("lMid1"), DropPlace::Below);
    const auto& fingers = Part("lHand")->children;
    EXPECT_EQ(fingers.IndexOf(Part("lIndex1")), fingers.IndexOf(Part("lMid1")) + 1);
    EXPECT_TRUE(document->dirty);
}

TEST_F(Hierarchy, TheTickOfAChainIsTakenBackAndAnEyeLeavesNothingToUndo) {
    const inkyChain* const leg = document->currentFigure->ChainAt(0);
    const bool wasOn = leg->IsOn();
    const auto row = std::ranges::find(view->Rows(), leg, [](const CHierarchyRow& each) { return each.node->Chain(); });
    ASSERT_NE(row, view->Rows().end());
    view->ToggleOn(int(row - view->Rows().begin()), false);
    gTavex->EventDone();
    EXPECT_NE(leg->IsOn(), wasOn);
    EXPECT_TRUE(IsOffered(cmdUndo));
    Do(cmdUndo);
    EXPECT_EQ(leg->IsOn(), wasOn);

    view->ToggleHidden(Row("chest"), false);
    gTavex->EventDone();
    EXPECT_FALSE(IsOffered(cmdUndo)) << "it would take back the change before";
}

TEST_F(Hierarchy, TheLastPartOfAChainPullsTheOthers) {
    figure& person = *document->currentFigure;
    const ObjectRef<inkyChain> spine(person.ChainAt(person.NewInkyChain()));
    spine->SetInternalName("spine");
    document->hierarchyWindow->Rebuild();
    for (const char* part : {"abdomen", "chest", "neck"}) view->DropOn(Row(part), Row("spine"), DropPlace::Onto);
    EXPECT_EQ(spine->Goal(), Part("neck"));
    EXPECT_EQ(spine->LinkCount(), 2);
    EXPECT_EQ(spine->LinkActor(1), Part("chest"));
}

TEST_F(Hierarchy, TheOrderOfRotationsIsThatOfTheirRows) {
    document->hierarchyWindow->DoCommand(4007);
    actor* head = Part("head");
    const AxisOrder before = head->RotationOrder().order;
    const auto rowOf = [&](int axis) {
        const auto found = std::ranges::find_if(view->Rows(), [&](const CHierarchyRow& row) {
            const CChannel* channel = row.node->Channel();
            return channel && channel->owner == head && channel->channelId == kRotateXId + axis;
        });
        return int(found - view->Rows().begin());
    };
    view->DropOn(rowOf(before[2]), rowOf(before[0]), DropPlace::Above);
    EXPECT_EQ(head->RotationOrder().order, (AxisOrder{before[2], before[0], before[1]}));

    // Every part has parameters of these names.
    CChannel* const turn = head->FindChannelById(kRotateXId);
    document->hierarchyWindow->SelectObject(turn);
    document->hierarchyWindow->Rebuild();
    EXPECT_EQ(view->SelectedRow()->node->Channel(), turn);
}

TEST_F(Hierarchy, AsksBeforeItDeletesAMorph) {
    constexpr int16_t kDelete = 127, kNo = 2, kYes = 1;
    document->hierarchyWindow->DoCommand(4006);
    const int before = Part("head")->channels.GetCount();
    for (const int16_t reply : {kNo, kYes}) {
        answer = reply;
        document->hierarchyWindow->SelectObject(Part("head")->FindChannelByName("Smile"));
        view->DoKeyDown(kDelete, 0, nullptr);
        EXPECT_EQ(Part("head")->channels.GetCount(), reply == kNo ? before : before - 1);
    }
}

// Loose objects that go by the names of body parts come to hang together like them.
TEST_F(Hierarchy, SetsUpObjectsLikeAFigure) {
    std::vector<actor*> objects;
    for (const char* name : {"lShin", "hip", "lThigh"})
        objects.push_back(document->CreatePropFromGeometry(Part(name)->geometry, name));
    const actor* shinOfFigure = Part("lShin");
    const actor* thighOfFigure = shinOfFigure->parent;
    CHierarchyWindow& window = *document->hierarchyWindow;
    window.Rebuild();
    window.SelectObject(document->rootActor);
    window.DoCommand(4020);
    EXPECT_EQ(objects[0]->parent, objects[2]);
    EXPECT_EQ(objects[2]->parent, objects[1]);
    EXPECT_EQ(objects[1]->parent, document->rootActor);
    EXPECT_EQ(shinOfFigure->parent, thighOfFigure);

    // From the top, every figure too.
    Part("lShin")->SetRotationOrder({0, 1, 2});
    window.SelectObject(document->rootActor);
    window.DoCommand(4022);
    for (actor* shin : {objects[0], Part("lShin")}) EXPECT_EQ(shin->RotationOrder().order, (AxisOrder{1, 2, 0}));
}

// Inverse kinematics holds the feet for the body, and a raised arm bends the skin around its shoulder.
TEST_F(Hierarchy, AFigureMadeOfAPosedOneIsWhole) {
    Do(cmdHeight5);
    SetValue("lShldr", kRotateZId, 60);
    SetValue("chest", kTaperYId, 20);
    ASSERT_NE(Part("lFoot")->parent, Part("lShin"));
    const figure& person = *document->currentFigure;
    document->hierarchyWindow->SelectObject(Part("hip"));
    host::HostScript("wait\ntext \"Second Man\"\nkey return");
    document->hierarchyWindow->DoCommand(4021);
    const figure& made = *document->currentFigure;
    ASSERT_NE(&made, &person);
    EXPECT_TRUE(made.PartNamed("lFoot") && made.PartNamed("lFoot")->parent == made.PartNamed("lShin"));

    const auto pointsOnSeams = [](const figure& owner) {
        std::map<std::string_view, size_t> points;
        for (const actor* part : owner.actors)
            for (int slot = 0; slot < part->weldCount; ++slot)
                points[BaseName(part->internalName)] += part->weldedVertices[slot].size();
        return points;
    };
    for (const auto& [part, count] : pointsOnSeams(person)) EXPECT_GE(pointsOnSeams(made)[part], count) << part;
}

}  // namespace
