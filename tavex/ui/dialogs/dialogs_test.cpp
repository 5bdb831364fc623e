// The dialogs, driven through their items.
#include "tavex/app/testing/open_program.h"
#include "tavex/scene/props/camera.h"
#include "tavex/ui/dialogs/chooser_dialogs.h"
#include "tavex/ui/dialogs/export_dialogs.h"
#include "tavex/ui/dialogs/movie_settings_dialog.h"
#include "tavex/ui/dialogs/name_prompts.h"
#include "tavex/ui/dialogs/output_size_dialog.h"
#include "tavex/ui/dialogs/parameter_value_dialog.h"
#include "tavex/ui/dialogs/render_options_dialog.h"
#include "tavex/ui/support/dialog_commands.h"

namespace {

using Dialogs = OpenProgram;

struct RecordingDialog : CViewDialog<x_CSetName> {
    void DefaultValues(Values& values) override { values.name = "loaded"; }
    void ValueChanged(const ItemValue& value, int32_t item) override {
        changes += value.text + ";";
        SetItem(item, value.text + "!");
    }
    void StoreValues(const Values& values) override { stored = values.name; }
    std::string changes, stored;
};

TEST_F(Dialogs, ValuesGoInAndComeOut) {
    for (const auto& [key, stored] : {std::pair{"return", "x!"}, std::pair{"escape", "loaded"}}) {
        RecordingDialog dialog;
        dialog.Init(document);
        host::HostScript((std::string("wait\ntext \"x\"\nkey ") + key).c_str());
        dialog.RunModal();
        EXPECT_EQ(dialog.changes, "x;") << "only what the user did";
        EXPECT_EQ(dialog.stored, stored);
        EXPECT_EQ(dialog.IsChanged(), dialog.stored != "loaded");
    }
}

TEST_F(Dialogs, ActorsAreOfferedByKindAndNeedAParent) {
    for (const bool all : {false, true}) {
        CChooseActor dialog;
        dialog.Init(document, *document, nullptr, {all, all, all});
        auto& list = dialog.Item<CHierarchyView>(dialog.kList);
        list.SelectObject(document->FindActor("LIGHT1"));
        EXPECT_EQ(dialog.ChosenActor() != nullptr, all);
        EXPECT_EQ(dialog.Item(dialog.kNoneText).IsShown(), all);
        list.SelectObject(document->rootActor);
        EXPECT_FALSE(dialog.ChosenActor());
    }
}

TEST_F(Dialogs, NothingGoesInACircle) {
    actor *const head = Part("head"), *const view = document->mainCamera;
    const auto isOffered = [&](auto& dialog) {
        auto& list = dialog.template Item<CHierarchyView>(dialog.kList);
        list.SelectObject(view);
        return list.SelectedRow() != nullptr;
    };
    for (const bool isInCircle : {false, true}) {
        if (isInCircle) view->SetParent(head, {.keepsPlace = true});
        CChooseActor target;
        target.Init(document, *document, head, {.cameras = true});
        EXPECT_EQ(isOffered(target), !isInCircle);
    }
    view->SetParent(document->rootActor, {.keepsPlace = true});
    for (const bool isInCircle : {false, true}) {
        if (isInCircle) view->SetPointAtTarget(head);
        CFigParentDlog parent;
        parent.Init(document, *document, document->currentFigure);
        EXPECT_EQ(isOffered(parent), !isInCircle);
    }
}

TEST_F(Dialogs, TheViewGetsTheSizeThatIsTypedOrTheUserIsToldWhyNot) {
    constexpr int32_t kWidth = 4, kHeight = 7, kKeepProportions = 8;
    CAspectDLOGDirector dialog;
    dialog.Init(document, {600, 400, true}, {626, 955}, {});
    dialog.Window()->Show();
    dialog.SetItem(kWidth, 300);
    EXPECT_EQ(dialog.Number(kHeight), 200);
    dialog.DoCommand(cmdTurnPicture);
    EXPECT_EQ(dialog.Number(kWidth), 417);
    EXPECT_EQ(dialog.Number(kHeight), 626) << "upright, as large as there is room for";

    dialog.SetItem(kKeepProportions, false);
    for (const auto& [width, isRight] :
         {std::pair{9999, false}, {956, false}, {955, true}, {1, false}, {-300, false}}) {
        dialog.SetItem(kWidth, width);
        if (!isRight) host::HostScript("wait\nkey return");
        EXPECT_EQ(dialog.Validate(), isRight) << width;
        EXPECT_EQ(dialog.Number(kWidth), width) << "what was typed stays";
    }
}

TEST_F(Dialogs, RenderOptionsGiveTheKeyboardBack) {
    constexpr int32_t kResolutionUnit = 10, kResolution = 28;
    const CBureaucrat* const before = gGopher;
    TUIRenderOptionDLOGDirector dialog;
    dialog.Init(document, {.toNewWindow = true}, false, 4.0 / 3);
    int16_t perCentimetre = 2;
    dialog.SetItem(kResolutionUnit, perCentimetre);
    dialog.Item(kResolutionUnit).BroadcastChange(kPopupChosen, &perCentimetre);
    EXPECT_EQ(dialog.Text(kResolution), "28.347");
    host::HostScript("wait\nkey escape");
    dialog.RunModal();
    EXPECT_EQ(gGopher, before);
}

TEST_F(Dialogs, TheKeyboardReachesEveryControl) {
    TUIRenderOptionDLOGDirector dialog;
    dialog.Init(document, {}, false, 4.0 / 3);
    dialog.Window()->Show();
    std::set<CView*> reached;
    for (CView* stop = nullptr; reached.insert(stop = dialog.Window()->NextTabStop(stop, false)).second;) {
    }
    EXPECT_EQ(reached.size(), 9u) << "three buttons, four boxes, and the chosen one of two groups";

    // The keys alone choose a new window, its size and no shadows.
    host::HostScript(
        "wait\nkey tab\nkey right\nwait\ntext \"1200\"\nkey tab\nkey tab\ntext \"1600\"\n"
        "key shift+tab\nkey shift+tab\nwait\nkey return");
    EXPECT_EQ(dialog.RunModal(), cmdOK);
    EXPECT_TRUE(dialog.GetValues().toNewWindow);
    EXPECT_EQ(dialog.GetValues().width, 1200) << "as it was typed, though the height was, too";
    EXPECT_EQ(dialog.GetValues().height, 1600);
}

TEST_F(Dialogs, TheKeysChooseFromTheTreeOfTheScene) {
    CChooseParent parent;
    parent.Init(document, *document, Part("head"));
    host::HostScript("wait\nkey tab\nkey down\nkey down\nwait\nkey return");
    EXPECT_EQ(parent.RunModal(), cmdOK);
    EXPECT_EQ(parent.Chosen(), document->mainCamera);

    const HierarchyTree tree = CActorFilter(kAcceptCameras | kAcceptFreeActors).BuildTree(document);
    CHierarchySelection cameras;
    cameras.Init(document, tree.get(), true);
    host::HostScript("wait\nkey tab\nkey down\nkey down\nkey space\nwait\nkey return");
    EXPECT_EQ(cameras.RunModal(), cmdOK);
    const auto& rows = cameras.Item<CHierarchyView>(cameras.kList).Rows();
    EXPECT_FALSE(rows[1].node->IsSelected());
    EXPECT_TRUE(rows[2].node->IsSelected());
}

TEST_F(Dialogs, AnEmptyValueIsZero) {
    TUIParmValueDLOGDirector dialog;
    dialog.Init(document, {5, -10, 10, 1, "Bend"});
    host::HostScript("wait\nkey backspace\npress \"Graph\"");
    EXPECT_EQ(dialog.RunModal(), cmdGraph);
    EXPECT_EQ(dialog.GetValues().value, 0);
}

TEST_F(Dialogs, WhatIsOnlyConfirmedIsNotRounded) {
    const ParameterSettings present = {113.07781f, -10.00001f, 200.00001f, 0.024224758f, "Bend"};
    TUIParmValueDLOGDirector dialog;
    dialog.Init(document, present);
    host::HostScript("wait\nkey return");
    EXPECT_EQ(dialog.RunModal(), cmdOK);
    for (const auto setting : {&ParameterSettings::value, &ParameterSettings::minimum, &ParameterSettings::maximum,
                               &ParameterSettings::sensitivity})
        EXPECT_EQ(dialog.GetValues().*setting, present.*setting);
}

TEST_F(Dialogs, MoviesCountWholeFrames) {
    document->animController->SetFrameCount(100, false, false);
    CMakeMovie dialog;
    dialog.Init(document, document);
    EXPECT_EQ(dialog.Text(dialog.kLengthText), "0:00:03:10");
    EXPECT_FALSE(dialog.Item(dialog.kRate).IsShown());
    dialog.SetItem(dialog.kOwnRate, true);
    dialog.SetItem(dialog.kRate, 10);
    EXPECT_EQ(dialog.Text(dialog.kCountText), "34") << "the first and the last one are both made";
}

TEST_F(Dialogs, MoviesBeginWithTheFramesThatPlay) {
    CAnimController& time = *document->animController;
    time.SetFrameCount(100, false, false);
    for (const auto& [first, last, length] : {std::tuple{10, 19, "0:00:00:10"}, {10, 10, "0:00:00:01"}}) {
        time.SetLoopStart(first);
        time.SetLoopEnd(last);
        CMakeMovie dialog;
        dialog.Init(document, document);
        EXPECT_EQ(dialog.Text(dialog.kLengthText), length);
    }
}

TEST_F(Dialogs, MoviesGoByTheNameOfTheirScene) {
    std::string& name = document->animController->movie.movieName;
    for (const auto& [stored, shown] : {std::pair{"Untitled.tv3", "Untitled"}, {"take 1.5", "take 1.5"}}) {
        name = stored;
        CMakeMovie dialog;
        dialog.Init(document, document);
        EXPECT_EQ(dialog.Text(dialog.kName), shown);
        document->UpdateWindowTitle();  // as for another camera
        EXPECT_EQ(name, stored);
    }
}

TEST_F(Dialogs, TypedFramesAreExported) {
    document->animController->SetFrameCount(10, false, false);
    for (const auto& [typed, first] : {std::pair{"", 0}, std::pair{"text \"3\"\n", 2}}) {
        CExportRange dialog;
        dialog.Init(document, *document->animController);
        host::HostScript((std::string("wait\n") + typed + "key return").c_str());
        EXPECT_EQ(dialog.RunModal(), cmdOK);
        EXPECT_EQ(dialog.FirstFrame(), first);
        EXPECT_EQ(dialog.LastFrame(), first ? 9 : 0);
    }
}

TEST_F(Dialogs, HelpHasTwoTopics) {
    host::HostScript("wait window \"Help\"\npress \"Scrolling\"\nwait\npress \"Animation\"\nwait\nkey return");
    gTavex->DoCommand(cmdHelpScreen);
    EXPECT_EQ(host::HostScriptFailure(), "");
}

}  // namespace
