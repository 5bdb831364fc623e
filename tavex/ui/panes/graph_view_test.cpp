#include "tavex/ui/panes/graph_view.h"

#include <gtest/gtest.h>

#include "tavex/app/testing/open_program.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/ui/animation/parameter_graph_view.h"
#include "tavex/ui/animation/parameter_graph_window.h"
#include "tavex/ui/editors/spline_editor_window.h"

namespace {

TEST(GraphSizer, KeepsWhatIsSeenInsideItsRange) {
    const struct {
        const char* what;
        GraphRange range, seen, newRange, expected;
    } cases[] = {
        {"shorter: what is seen moves back", {0, 100}, {60, 90}, {0, 50}, {20, 50}},
        {"begins later: it moves on", {0, 100}, {10, 30}, {20, 100}, {20, 40}},
        {"too short for it", {0, 100}, {10, 90}, {0, 40}, {0, 40}},
        {"longer: it stays", {0, 100}, {10, 30}, {0, 200}, {10, 30}},
    };
    for (const auto& each : cases) {
        CGraphSizer bar;
        bar.SetRange(each.range);
        bar.SetVisible(each.seen);
        bar.SetRange(each.newRange);
        EXPECT_EQ(bar.Visible(), each.expected) << each.what;
    }
}

struct ParameterGraph : OpenProgram {};

TEST_F(ParameterGraph, EditsTheKeysOfItsBand) {
    document->animController->SetFrameCount(30, false, true);
    document->SelectActor(Part("lForeArm"));
    CChannel* bend = Part("lForeArm")->FindChannelById(kRotateZId);
    Part("lForeArm")->SetCurrentChannel(bend);
    document->DoCommand(cmdGraph);
    auto* window = static_cast<CParmGraphWindow*>(document->Directors().back());
    ASSERT_EQ(window->View()->Channel(), bend);

    // Only whole frames inside it count: these are the fourth and fifth.
    window->View()->SetBand(GraphRange{3.5f, 5.5f});
    window->View()->AddKeys();
    EXPECT_EQ(bend->track->KeyCount(), 3);
    EXPECT_GE(bend->track->FindKey(3), 0);
    EXPECT_GE(bend->track->FindKey(4), 0);
    window->View()->SetInterpolation(kConstantKey);
    EXPECT_TRUE(bend->track->KeyFlagsAtFrame(4) & kConstantKey);
    gTavex->DoCommand(cmdUndo);
    EXPECT_TRUE(bend->track->KeyFlagsAtFrame(4) & kSplineKey);

    // Without a band the key of the current frame is copied.
    window->View()->ClearSelection();
    bend->SetValueAtFrame(5, 4);
    document->animController->GoToFrame(4);
    window->View()->Copy();
    document->animController->GoToFrame(20);
    window->View()->Paste();
    EXPECT_EQ(bend->ValueAtFrame(20), 5);

    // The same parameter of the next part; then the first window is used again.
    document->SelectActor(Part("rForeArm"));
    document->DoCommand(cmdGraph);
    EXPECT_EQ(window->View()->Channel(), Part("rForeArm")->FindChannelById(kRotateZId));
    window->Close(false);
}

TEST_F(ParameterGraph, FurtherOnesOpenBesideTheFirstAndOnTheScreen) {
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    std::vector<CDirector*> graphs;
    std::set<std::pair<int, int>> corners;
    for (int i = 0; i < 3; ++i) {
        OpenParameterGraph(*document, i > 0);
        graphs.push_back(document->Directors().back());
        const Rect place = graphs.back()->Window()->GetBounds();
        EXPECT_LE(place.right, screen.right) << i;
        EXPECT_LE(place.bottom, screen.bottom) << i;
        corners.insert({place.top, place.left});
    }
    EXPECT_EQ(corners.size(), graphs.size());
    for (CDirector* graph : graphs) graph->Close(false);
}

TEST_F(ParameterGraph, DrawsValuesThatHaveRunAwayAndAnswersClose) {
    document->animController->SetFrameCount(30, false, true);
    document->SelectActor(Part("hip"));
    CChannel* place = Part("hip")->FindChannelById(kTranslateXId);
    Part("hip")->SetCurrentChannel(place);
    const size_t before = document->Directors().size();
    document->DoCommand(cmdGraph);
    auto* window = static_cast<CParmGraphWindow*>(document->Directors().back());
    place->SetValueAtFrame(2e6f, 10);
    for (const bool showAll : {false, true}) {
        window->Refresh(showAll);
        window->View()->DrawNow();
    }
    gGopher->DoCommand(cmdClose);
    ASSERT_EQ(gTavex->document, document);
    EXPECT_EQ(document->Directors().size(), before);
}

struct FalloffEditor : OpenProgram {};

TEST_F(FalloffEditor, BelongsToItsZoneAlone) {
    document->SelectActor(Part("head"));
    document->DoCommand(cmdCreateMagnet);
    actor* found = nullptr;
    document->ForEachActor([&](actor* object) { found = object->IsKindOf(kAnyZoneProp) ? object : found; });
    ASSERT_TRUE(found);
    auto* zone = static_cast<CZoneProp*>(found);
    const size_t before = document->Directors().size();
    EditFalloff(*document, *zone);
    EditFalloff(*document, *zone);
    ASSERT_EQ(document->Directors().size(), before + 1) << "one window is enough";
    auto* view = document->Directors().back()->Window()->Find<CQelSplineView>(392 * 256 + 1);
    ASSERT_TRUE(view);

    // The first and the last point stay.
    zone->falloffCurve.AddKey(0.5f, 0.9f);
    ASSERT_GT(zone->falloffCurve.KeyCount(), 2);
    document->BeginUndoStep();
    SetValue("head", kRotateYId, 20);
    Do(cmdSceneChanged);
    EXPECT_TRUE(IsOffered(cmdUndo));
    view->SetBand(GraphRange{0, 1});
    view->DeleteSelectedPoints();
    EXPECT_EQ(zone->falloffCurve.KeyCount(), 2);
    gTavex->EventDone();
    EXPECT_FALSE(IsOffered(cmdUndo)) << "it would take back the change before";
    document->SelectActor(zone);
    document->DeleteCurrentActor(false);
    EXPECT_EQ(document->Directors().size(), before);
}

}  // namespace
