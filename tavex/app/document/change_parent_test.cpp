// Whatever gets another parent is the same object in the same place: at once, after Undo, in the next session, and when
// its carrier is gone.
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/scene_writer.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/ui/library/library_items.h"

namespace {

struct ChangeParent : OpenProgram {
    // In a pose, so that places count: an arm is turned, and the box stands apart.
    void SetUp() override {
        OpenProgram::SetUp();
        Do(cmdCreateBox);
        for (const auto& [id, value] : {std::pair{kTranslateXId, 0.3f}, {kTranslateYId, 0.2f}, {kRotateYId, 25.0f}})
            gCurrentActor->SetForGood(id, value);
        SetValue("lShldr", kRotateZId, 40);
    }

    actor* Find(std::string_view name) const { return document->FindActor(name); }

    std::string Text() const {
        SceneWriter out;
        document->Write(out);
        return out.Text();
    }

    std::vector<uint32_t> Picture() {
        document->SelectActor(document->mainCamera);
        Do(cmdEvaluateRedraw);
        CGWorldBuffer& view = *document->drawingBuffer;
        std::vector<uint32_t> pixels;
        for (int row = 0; row < view.Height(); ++row)
            for (int column = 0; column < view.Width(); ++column)
                pixels.push_back(*view.LockPixelMap()->At<uint32_t>(column, row) & 0xF0F0F0);
        return pixels;
    }

    void SaveAndOpen() {
        const host::TemporaryFolder folder;
        const std::string path = folder.Windows("scene.tv3");
        ASSERT_TRUE(document->WriteFile(path.c_str()));
        OpenScene(path);
        EXPECT_EQ(questions, 0);
    }
};

// In thousandths of the picture.
int Difference(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
    if (a.size() != b.size()) return 1000;
    size_t count = 0;
    for (size_t i = 0; i < a.size(); ++i) count += a[i] != b[i];
    return int(count * 1000 / a.size());
}

TEST_F(ChangeParent, LeavesTheObjectAsItIs) {
    constexpr struct {
        const char *child, *parent;
        bool isLocked = false;
    } kChanges[] = {
        {"rShin", "Box_1"}, {"head", "MAIN_CAMERA"},   {"lHand", "Box_1"},       {"hip", "Box_1"},
        {"Box_1", "lHand"}, {"LIGHT1", "lHand"},       {"Box_1", "LIGHT1"},      {"MAIN_CAMERA", "lHand"},
        {"hair", "Box_1"},  {"POSING_CAMERA", "head"}, {"Box_1", "rHand", true}, {"MAIN_CAMERA", "LIGHT1"},
    };
    constexpr int kHardly = 3;
    for (const auto& [child, parent, isLocked] : kChanges) {
        SCOPED_TRACE(std::string(child) + " under " + parent);
        TearDown();
        SetUp();
        Find(child)->SetLocked(isLocked);
        const std::vector<uint32_t> picture = Picture();
        const std::string text = Text();
        document->ChangeParent(*Find(child), Find(parent), false);
        EXPECT_EQ(Find(child)->parent, Find(parent));
        EXPECT_LE(Difference(Picture(), picture), kHardly);

        const std::string changed = Text();
        Do(cmdUndo);
        EXPECT_EQ(Text(), text);
        Do(cmdUndo);
        EXPECT_EQ(Text(), changed);

        SaveAndOpen();
        ASSERT_TRUE(Find(child));
        EXPECT_EQ(Find(child)->parent, Find(parent));
        EXPECT_LE(Difference(Picture(), picture), kHardly) << "after opening";
    }
    document->ChangeParent(*Find("GROUND"), Find("lHand"), false);
    EXPECT_EQ(Find("GROUND")->parent, document->rootActor) << "which has no dials to keep its place with";
}

TEST_F(ChangeParent, ToTheSameOneIsNoChange) {
    document->animController->SetFrameCount(20, false, false);
    actor* const box = Find("Box_1");
    box->FindChannelById(kTranslateXId)->SetValueAtFrame(1, 9);
    for (const char* parent : {"UNIVERSE", "lHand"}) {
        document->ChangeParent(*box, Find(parent), false);
        const std::string text = Text();
        document->dirty = false;
        document->ChangeParent(*box, Find(parent), false);
        EXPECT_EQ(Text(), text) << parent;
        EXPECT_FALSE(document->dirty) << parent;
    }
}

TEST_F(ChangeParent, OutlivesTheFigureThatCarriedIt) {
    Do(cmdCreateBall);
    for (const auto& [child, parent] : {std::pair{"Ball_1", "Box_1"},
                                        {"Box_1", "lHand"},
                                        {"LIGHT1", "lHand"},
                                        {"MAIN_CAMERA", "lHand"},
                                        {"POSING_CAMERA", "head"}})
        document->ChangeParent(*Find(child), Find(parent), false);
    const Matrix4 place = Find("Ball_1")->displayMatrix, view = document->mainCamera->WorldMatrix();
    Do(cmdDeleteFigure);
    EXPECT_EQ(document->figures.GetCount(), 0);
    EXPECT_FALSE(Find("hair")) << "its own";
    ASSERT_TRUE(Find("Ball_1") && Find("LIGHT1") && Find("POSING_CAMERA") && document->currentCamera);
    EXPECT_EQ(Find("Ball_1")->parent, Find("Box_1"));
    for (size_t i = 0; i < 16; ++i) {
        EXPECT_NEAR(Find("Ball_1")->displayMatrix[i], place[i], 1e-4f);
        EXPECT_NEAR(document->mainCamera->WorldMatrix()[i], view[i], 1e-4f);
    }
    SaveAndOpen();
    EXPECT_TRUE(Find("Ball_1") && Find("LIGHT1") && document->mainCamera);
}

TEST_F(ChangeParent, AHandKeepsItsGripOnWhateverSizeItRests) {
    document->ChangeParent(*Find("Box_1"), Find("lHand"), false);
    const auto grip = [&] {
        document->UpdateAndSolve();
        const actor& held = *Find("Box_1");
        return AffineProduct(held.displayMatrix, held.parent->inverseDisplayMatrix);
    };
    const Matrix4 before = grip();
    const auto switchArm = [&] {
        figure& person = *Find("Box_1")->parent->figure;
        const inkyChain* const arm = Find("Box_1")->parent->goalOfChain;
        const auto place = std::ranges::find(person.chains, arm, &std::unique_ptr<inkyChain>::get);
        person.BakeChainRange(int(place - person.chains.begin()), -1, -1);
    };
    switchArm();
    AddFigureFile(*document, ":Runtime:libraries:figure:People:Small Figure.cr2");
    Do(cmdHeight5);

    const std::pair<const char*, std::function<void()>> steps[] = {
        {"on a child",
         [&] { document->ChangeParent(*Find("Box_1")->parent, document->currentFigure->PartNamed("chest"), false); }},
        {"whose place an adult takes",
         [&] {
             host::HostScript("wait\nkey return\nwait\nkey return");
             ApplyLibraryEntry(*document, {LibraryKind::Figure, "People", "Standard Figure"});
         }},
        {"who shrinks", [&] { Do(cmdHeight5); }},
        {"saved and opened", [&] { SaveAndOpen(); }},
        {"off", switchArm},
        {"on", switchArm},
    };
    for (const auto& [step, take] : steps) {
        const std::string text = Text();
        take();
        const Matrix4 now = grip();
        for (size_t i = 0; i < 16; ++i) ASSERT_NEAR(now[i], before[i], 1e-3f) << step << ", element " << i;
        if (step != std::string_view("on a child")) continue;
        Do(cmdUndo);
        EXPECT_EQ(Text(), text);
        Do(cmdUndo);
    }
    const Matrix4 place = Find("Box_1")->displayMatrix;
    document->ChangeParent(*Find("Box_1"), document->currentFigure->PartNamed("rHand"), false);
    document->UpdateAndSolve();
    for (size_t i = 0; i < 16; ++i) EXPECT_NEAR(Find("Box_1")->displayMatrix[i], place[i], 1e-3f) << "taken by another";
}

// As on a lamp post, which is a stretched cylinder.
TEST_F(ChangeParent, ALightShinesOnTheSamePlace) {
    actor& post = *Find("Box_1");
    post.SetForGood(kScaleXId, 0.2f);
    post.SetForGood(kScaleYId, 10);
    Do(cmdCreateSpotLight);
    auto& lamp = dynamic_cast<light&>(*gCurrentActor);
    lamp.SetForGood(kRotateXId, -45);
    lamp.SetForGood(kRotateYId, 60);
    document->UpdateAndSolve();
    const Vector3 way = lamp.GetDirection(false), place = lamp.worldMatrix.Translation();
    for (actor* parent : {&post, document->rootActor.Get()}) {
        document->ChangeParent(lamp, parent, false);
        document->UpdateAndSolve();
        EXPECT_GT(Dot(lamp.GetDirection(false), way), 0.9999f);
        EXPECT_LT(Length(lamp.worldMatrix.Translation() - place), 1e-3f);
    }
}

// As on a car that is made of a stretched box: the view is the same at each key, goes along, and is not stretched.
TEST_F(ChangeParent, ACameraKeepsItsShot) {
    constexpr int kLast = 4;
    document->animController->SetFrameCount(kLast + 1, false, false);
    Find("Box_1")->SetForGood(kScaleXId, 0.2f);
    Find("Box_1")->SetForGood(kScaleYId, 10);
    for (const auto& [id, first, last] :
         {std::tuple{kRotateXId, -20, 10}, {kRotateYId, 60, 120}, {kRotateZId, 15, 5}}) {
        CChannel* const turn = Find("MAIN_CAMERA")->FindChannelById(id);
        turn->SetValueAtFrame(float(first), 0);
        turn->SetValueAtFrame(float(last), kLast);
    }
    const auto shots = [&](bool ofBox) {
        std::vector<Matrix4> views;
        for (const int frame : {0, kLast}) {
            document->animController->GoToFrame(frame);
            document->UpdateAndSolve();
            const Matrix4 subject = ofBox ? Find("Box_1")->displayMatrix : Matrix4{};
            views.emplace_back();
            MatrixMultiply(subject, document->mainCamera->ComputeViewMatrix(), views.back());
        }
        return views;
    };
    const auto expectSame = [](const std::vector<Matrix4>& now, const std::vector<Matrix4>& before, const char* step) {
        for (size_t key = 0; key < now.size(); ++key)
            for (size_t i = 0; i < 16; ++i) EXPECT_NEAR(now[key][i], before[key][i], 2e-3f) << step << ", key " << key;
    };
    const std::vector<Matrix4> ofScene = shots(false), ofBox = shots(true);
    document->ChangeParent(*Find("MAIN_CAMERA"), Find("Box_1"), false);
    expectSame(shots(false), ofScene, "hung on the box");
    document->animController->GoToFrame(kLast / 2);
    document->UpdateAndSolve();
    const Vector3 size = MatrixGetScale(document->mainCamera->WorldMatrix());
    EXPECT_NEAR(size.x / size.z, 1, 1e-4f);
    EXPECT_NEAR(size.y / size.z, 1, 1e-4f);

    Find("Box_1")->SetForGood(kTranslateXId, -0.4f);
    Find("Box_1")->SetForGood(kRotateZId, 30);
    expectSame(shots(true), ofBox, "on its way");
    SaveAndOpen();
    expectSame(shots(true), ofBox, "opened");
    const std::vector<Matrix4> there = shots(false);
    document->ChangeParent(*Find("MAIN_CAMERA"), nullptr, false);
    expectSame(shots(false), there, "taken off");
}

// The knees bend without a dial of their own being turned.
TEST_F(ChangeParent, ReturnsToTheSamePlaceWhereInverseKinematicsHoldsTheCarrier) {
    actor* const box = gCurrentActor;
    Do(cmdCreateBox);
    actor* const tray = gCurrentActor;
    document->ChangeParent(*tray, Part("lHand"), false);
    SetValue("hip", kTranslateYId, -0.08f);
    const auto restored = [&] {
        Do(cmdRestoreAll);
        document->UpdateAndSolve();
        const Matrix4 place = box->displayMatrix;
        Do(cmdUndo);
        return MatrixTransformPoint({0.1f, 0.1f, 0.1f}, place);
    };
    box->SetForGood(kTranslateYId, 0.3f);
    box->FindChannelById(kRotateZId)->SetValue(30);
    const Vector3 before = restored();
    for (actor* parent : {Part("rShin"), Part("lThigh"), tray, document->rootActor.Get()}) {
        document->ChangeParent(*box, parent, false);
        EXPECT_LT(Length(restored() - before), 0.0005f) << parent->displayName;
    }
}

// Two boxes make a hat: each keeps the name that it was given, and nobody is asked for another.
TEST_F(ChangeParent, KeepsNames) {
    for (const char* name : {"Crown", "Brim"}) {
        Do(cmdCreateBox);
        gCurrentActor->SetDisplayName(name);
        gCurrentActor->SetParent(
            Find("head"),
            {.keepsPlace = true, .joinsFigure = true, .rename = [](actor*, std::string&) { ADD_FAILURE(); }});
        EXPECT_EQ(gCurrentActor->displayName, name);
    }
}

TEST_F(ChangeParent, WhatWasDeletedDoesNotComeBack) {
    for (const char* name : {"LIGHT1", "LEFT_CAMERA", "GROUND"}) {
        document->SelectActor(Find(name));
        document->DeleteCurrentActor(false);
    }
    SaveAndOpen();
    EXPECT_FALSE(Find("LIGHT1") || Find("LEFT_CAMERA"));
    EXPECT_TRUE(Find("LIGHT2") && Find("SIDE_CAMERA") && Find("GROUND"));
    Find("GROUND")->SetVisible(false);
    SaveAndOpen();
    EXPECT_TRUE(Find("GROUND")->HasFlag(kActorOff));
}

}  // namespace
