// The shipped walks on the standard figure.
#include "tavex/ui/walk/walk_generator.h"

#include "classlib/popup.h"
#include "platform/testing/temporary_folder.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/deform/curve.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/switched_limbs.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/library/library_items.h"
#include "tavex/ui/support/popup_menus.h"
#include "tavex/ui/walk/walk_apply_dialog.h"

namespace {

TEST(WalkStyle, KeepsWhatItsFileDoesNotSet) {
    const host::TemporaryFolder folder;
    const auto read = [&](CWalkGenerator& generator, const std::string& text) {
        std::ofstream(folder.Host("style.twk"), std::ios::binary) << text;
        FILE* file = std::fopen(folder.Host("style.twk").c_str(), "r");
        const int status = generator.ReadStyle(file);
        std::fclose(file);
        return status;
    };
    CWalkGenerator first, second;
    WalkStyle &style = first.style, &other = second.style;
    style = {.armSwing = 0.5f, .stride = 0.25f, .levels = {{"Run", 0.1f}, {"Sneak", 0.2f}}};
    FILE* file = std::fopen(folder.Host("saved.twk").c_str(), "w");
    EXPECT_EQ(first.WriteStyle(file), 0);
    std::fclose(file);
    std::ifstream saved(folder.Host("saved.twk"));
    const std::string text{std::istreambuf_iterator<char>(saved), {}};

    other = {.hipSwing = 1, .levels = {{"Sneak", 1}, {"Run", 1}}};
    EXPECT_EQ(read(second, text), 0);
    EXPECT_EQ(other.hipSwing, 0);
    EXPECT_EQ(other.armSwing, 0.5f);
    EXPECT_EQ(other.levels[0].weight, 0.2f);
    EXPECT_EQ(other.levels[1].weight, 0.1f);

    EXPECT_EQ(read(first, "walkstyle_version 1\nStride 1\n"), -1);
    EXPECT_EQ(read(first,
                   "\n WALKSTYLE_VERSION 7\nStride\nHeadTilt 3\nSTYLE_LEVEL 0.5\n \"Run\" \nSTYLE_LEVEL 1\nHop\n"
                   "STYLE_LEVEL 1"),
              0);
    EXPECT_EQ(style.stride, 0.25f);
    EXPECT_EQ(style.levels[0].weight, 0.5f);
    EXPECT_EQ(style.levels[1].weight, 0.2f);
}

TEST(PhaseCurve, PassesThroughItsPoints) {
    const PhaseCurve line{{{0, 1}, {1, 3}}}, bend{{{0, 0}, {0.25, 4}, {0.5, 0}, {1, 0}}};
    EXPECT_EQ(EvalPhaseCurve({}, 0.5), 0);
    EXPECT_EQ(EvalPhaseCurve({{{7, 5}}}, 0.5), 5);
    EXPECT_DOUBLE_EQ(EvalPhaseCurve(line, 0.25), 1.5);
    for (const PhaseCurve::Point& point : bend.points)
        EXPECT_NEAR(EvalPhaseCurve(bend, point.phase), point.value, 1e-9) << point.phase;
    EXPECT_GT(EvalPhaseCurve(bend, 0.2), 3.5);
}

struct Walking : OpenProgram {
    void SetUp() override {
        OpenProgram::SetUp();
        if (!document) return;
        walker = document->currentFigure;
        generator.AttachFigure(walker);
        ASSERT_TRUE(generator.LoadBaseWalk());
    }
    Vector3 Joint(const char* part) {
        const actor* object = walker->PartNamed(part);
        return MatrixTransformPoint(object->origin, object->displayMatrix);
    }
    void GoTo(int frame) {
        document->animController->SetCurrentFrame(float(frame), false, false);
        document->UpdateAndSolve();
    }
    // A turn to the left, from (0, 0, 0) on.
    void MakePath() {
        const Vector3d points[] = {{0, 0, 0}, {0.1, 0, 0.5}, {0.5, 0, 0.9}, {1, 0, 1}};
        generator.options.path.SetPoints(points, CPathCurve::kOpen);
    }

    figure* walker = nullptr;
    CWalkGenerator generator;
};

TEST_F(Walking, FeetStayWhereTheyTouchTheGroundAndTheHipGoesOnEvenly) {
    for (const char* name : {"Run", "Sneak", "Strut", "Slouch"}) ASSERT_TRUE(generator.AddStyleLevel(name, 0));
    EXPECT_FALSE(generator.AddStyleLevel("Fly", 0));
    const Vector3d points[] = {{0, 0, 0}, {0, 0, 0.5}, {0.05, 0, 1}, {0.2, 0, 1.5}};
    generator.options.path.SetPoints(points, CPathCurve::kOpen);
    const struct {
        const char* what;
        size_t level;
        float weight;
        int lastFrame;
    } cases[] = {
        {"walk", 0, 0, 105}, {"run", 0, 1, 48}, {"sneak", 1, 1, 160}, {"strut", 2, 1, 100}, {"slouch", 3, 1, 170}};
    for (const auto& c : cases) {
        generator.ClearLevelWeights();
        generator.style.levels[c.level].weight = c.weight;
        generator.SetFrameRange(0, c.lastFrame, 30);
        ASSERT_TRUE(generator.Generate());
        EXPECT_EQ(generator.ComputeCycleStats().isRun, c.what == std::string("run")) << c.what;
        std::map<std::pair<const actor*, int>, Vector3> before;
        float slip = 0, depth = 0, slowest = 1, fastest = 0;
        Vector3 hip;
        for (int frame = 0; frame <= c.lastFrame; ++frame) {
            GoTo(frame);
            std::map<std::pair<const actor*, int>, Vector3> touching;
            for (const char* name : {"lFoot", "rFoot", "lToe", "rToe"}) {
                const actor* part = walker->PartNamed(name);
                for (int i = 0; i < part->geometry->numbVerts; ++i) {
                    const Vector3 place = MatrixTransformPoint(part->geometry->verts[i], part->displayMatrix);
                    depth = std::min(depth, place.y);
                    if (place.y > 0.0005f) continue;
                    touching[{part, i}] = place;
                    if (const auto old = before.find({part, i}); old != before.end())
                        slip = std::max(slip, std::hypot(place.x - old->second.x, place.z - old->second.z));
                }
            }
            before = std::move(touching);

            // Knees point where the figure goes.
            const Vector3 ahead = MatrixTransformDirection({0, 0, 1}, walker->root->displayMatrix);
            for (const std::string side : {"l", "r"}) {
                const Vector3 thigh = Joint((side + "Thigh").c_str()), foot = Joint((side + "Foot").c_str());
                EXPECT_GT(Dot(Joint((side + "Shin").c_str()) - (thigh + foot) * 0.5f, ahead), -0.005f) << c.what;
            }
            const float way = Dot(Joint("hip") - hip, ahead);
            if (frame > 0) slowest = std::min(slowest, way), fastest = std::max(fastest, way);
            hip = Joint("hip");
        }
        EXPECT_LT(slip, c.what == std::string("run") ? 0.012f : 0.008f) << c.what;  // as the foot leaves or lands
        EXPECT_GT(depth, -0.006f) << c.what;
        EXPECT_GT(slowest, fastest * 0.4f) << c.what;
        EXPECT_NEAR(hip.z, 1.5f, 0.04f) << c.what;
    }
}

TEST_F(Walking, LegsSwingThroughBelowTheHipInTheStrongestRun) {
    ASSERT_TRUE(generator.AddStyleLevel("Run", 2));
    generator.options.onTheSpot = true;
    generator.options.cycleCount = 4;
    generator.SetFrameRange(0, 60, 30);
    ASSERT_TRUE(generator.Generate());
    for (int frame = 0; frame <= 60; ++frame) {
        GoTo(frame);
        for (const std::string side : {"l", "r"}) {
            const Vector3 thigh = Joint((side + "Thigh").c_str()), knee = Joint((side + "Shin").c_str());
            EXPECT_LT(std::abs(knee.x - thigh.x), 0.1f) << side << " in frame " << frame;
            EXPECT_LT(knee.y, thigh.y + 0.02f) << side << " in frame " << frame;
        }
    }
}

// What a style file says in place of its numbers, and a path without points.
TEST_F(Walking, WildStylesAndMissingPathsDoNoHarm) {
    const host::TemporaryFolder folder;
    MakePath();
    generator.SetFrameRange(0, 10, 30);
    for (const std::string number : {"nan", "inf", "-3e38", "1e39"}) {
        std::ofstream(folder.Host("wild.twk"))
            << "WALKSTYLE_VERSION 1\nLegLift " << number << "\nStride " << number << "\nArmSwing " << number << "\n";
        FILE* file = std::fopen(folder.Host("wild.twk").c_str(), "r");
        EXPECT_EQ(generator.ReadStyle(file), 0);
        std::fclose(file);
        generator.Generate();
        GoTo(5);
        EXPECT_TRUE(std::isfinite(Joint("lFoot").y)) << number;
    }

    auto* path = dynamic_cast<curveProp*>(document->CreateCurveProp());
    ASSERT_TRUE(path);
    path->ClearCurve();
    const auto apply = [&] {
        CWalkApplyDialog dialog;
        dialog.Init(document, generator);
        host::HostScript("wait\nkey return\nwait\nkey return\nwait\nkey escape");
        return dialog.RunModal();
    };
    EXPECT_EQ(apply(), cmdCancel) << "there is no path";
    path->AddControlPoint({});
    questions = 0;
    EXPECT_EQ(apply(), cmdOK);
    EXPECT_EQ(questions, 1) << "a single point leads nowhere, and the user is told";
}

TEST_F(Walking, WhoWearsTheChosenShoesIsProposed) {
    constexpr int32_t kFigures = 288 * 256 + 7;
    AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Woman"});
    figure* const woman = document->currentFigure;
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Woman's Shoes"});
    document->currentFigure->ConformTo(woman);
    CWalkApplyDialog dialog;
    dialog.Init(document, generator);
    const auto* figures = dialog.Window()->Find<CPopupPane>(kFigures);
    EXPECT_EQ(PopupPaneGetText(figures), woman->displayName);
    EXPECT_EQ(PopupPaneFindText(figures, document->currentFigure->displayName), 0) << "shoes don't walk alone";
}

TEST_F(Walking, StrideAndLegLiftChangeBothFeetAlike) {
    const auto highest = [this](const char* foot) {
        float lift = 0;
        for (int k = 0; k < 30; ++k) {
            generator.PosePreview(k / 30.0);
            lift = std::max(lift, walker->PartNamed(foot)->FindChannelById(kTranslateYId)->GetValue());
        }
        return lift;
    };
    generator.style.legLift = 1;
    for (const char* foot : {"lFoot", "rFoot"}) EXPECT_NEAR(highest(foot), 0.25f, 0.02f) << foot;

    const CWalkGenerator::CycleStats plain = generator.ComputeCycleStats();
    EXPECT_NEAR(plain.step[0], plain.step[1], 0.005);
    generator.style.stride = 0.5f;
    EXPECT_NEAR(generator.ComputeCycleStats().travel, plain.travel * 1.5, 1e-6);
    generator.style.stride = -1;
    MakePath();
    ASSERT_TRUE(generator.Generate());
    GoTo(generator.EndFrame());
    EXPECT_NEAR(Joint("hip").z, 0, 0.05f);
}

TEST_F(Walking, RefusesFeetWithoutVertices) {
    MakePath();
    const int frames = document->animController->FrameCount();
    const Restoring empty(walker->PartNamed("rFoot")->geometry->numbVerts, 0);
    EXPECT_FALSE(generator.Generate());
    EXPECT_EQ(document->animController->FrameCount(), frames);
}

TEST_F(Walking, BlendsFromThePoseBeforeAndWalksBackwards) {
    MakePath();
    CChannel* shoulder = walker->PartNamed("lShldr")->FindChannelById(kRotateZId);
    generator.SetFrameRange(0, 59, 30);
    generator.options.blendIn = true;
    generator.options.blendInFrames = 10;
    shoulder->KeyAllWithValue(30);
    ASSERT_TRUE(generator.Generate());
    EXPECT_FLOAT_EQ(shoulder->ValueAtFrame(0), 30);
    EXPECT_GT(shoulder->ValueAtFrame(5), shoulder->ValueAtFrame(12) + 20);

    generator.options.blendIn = false;
    generator.SetFrameRange(59, 0, 30);
    ASSERT_TRUE(generator.Generate());
    GoTo(5);
    const Vector3 start = Joint("hip");
    GoTo(50);
    const Vector3 ahead = MatrixTransformDirection({0, 0, 1}, walker->root->displayMatrix);
    EXPECT_GT(Joint("hip").x, start.x + 0.5f);
    EXPECT_LT(Dot(Joint("hip") - start, ahead), -0.5f);
}

TEST_F(Walking, ArmsSwingWhoseHandsInverseKinematicsHolds) {
    inkyChain* const arm = walker->PartNamed("lHand")->goalOfChain;
    walker->BakeChainFromOff(arm, false);
    generator.options.onTheSpot = true;
    generator.SetFrameRange(0, 30, 30);
    ASSERT_TRUE(generator.Generate());
    EXPECT_TRUE(arm->IsOn());
    GoTo(0);
    const Vector3 hand = Joint("lHand");
    EXPECT_LT(hand.y, Joint("lShldr").y - 0.15f) << "it stayed stretched out";
    GoTo(15);
    EXPECT_GT(std::abs(Joint("lHand").z - hand.z), 0.05f);
}

TEST_F(Walking, WhatHangsOnSomethingStaysThereOrGoesWithItsFreeLimb) {
    for (const char* const name : {"lHand", "lFoot"}) {
        for (const bool isHeld : {false, true}) {
            TearDown();
            SetUp();
            actor *const box = document->AddBuiltinProp(cmdCreateBox), *const end = walker->PartNamed(name);
            for (const int id : {kScaleYId, kRotateYId}) box->SetForGood(id, 0.4f);
            if (end->goalOfChain->IsOn() != isHeld)
                isHeld ? walker->BakeChainFromOff(end->goalOfChain, false) : walker->BakeChain(end->goalOfChain, false);
            generator.options.onTheSpot = true;
            generator.SetFrameRange(0, 20, 30);
            const auto places = [&] {
                std::vector<Vector3> all;
                for (const int frame : {0, 7, 15, 20}) {
                    GoTo(frame);
                    for (const Vector3& point : {end->origin, end->endPoint, Vector3{}})
                        all.push_back(MatrixTransformPoint(point, end->displayMatrix));
                }
                return all;
            };
            std::vector<Vector3> wanted = places();
            if (!isHeld) {
                document->BeginUndoStep();
                ASSERT_TRUE(generator.Generate());
                wanted = places();
                Do(cmdUndo);
            }
            document->ChangeParent(*end, box, false);
            ASSERT_TRUE(generator.Generate());
            EXPECT_TRUE(end->parent == box && end->goalOfChain->IsOn() == isHeld) << name << isHeld;
            const std::vector<Vector3> now = places();
            for (size_t i = 0; i < now.size(); ++i)
                EXPECT_LT(Length(now[i] - wanted[i]), 0.001f) << name << isHeld << i;
        }
    }
}

TEST_F(Walking, FreeLegsGetKeysOnlyWhereTheyWalk) {
    actor *const foot = walker->PartNamed("lFoot"), *const box = document->AddBuiltinProp(cmdCreateBox);
    inkyChain* const leg = foot->goalOfChain;
    box->SetForGood(kTranslateXId, 1);
    document->ChangeParent(*foot, box, false);
    walker->BakeChain(leg, false);
    document->animController->SetFrameCount(60, false, false);
    walker->PartNamed("head")->FindChannelById(kRotateYId)->SetValueAtFrame(20, 50);
    generator.options.onTheSpot = true;
    generator.SetFrameRange(10, 30, 30);
    ASSERT_TRUE(generator.Generate());
    EXPECT_FALSE(leg->IsOn());
    EXPECT_TRUE(StaysAtLimb(*foot, 10, 30)) << "it goes to the box on which it hung";
    EXPECT_EQ(foot->inkyParent, box);
    const CKeyTrack& knee = *walker->PartNamed("lShin")->FindChannelById(kRotateXId)->track;
    EXPECT_EQ(knee.Keys().back().frame, 30);
    const auto [least, most] = std::ranges::minmax(knee.Keys(), {}, &KeyRecord::value);
    EXPECT_GT(most.value - least.value, 30) << "it does not bend";
}

TEST_F(Walking, TheFramesBeforeAndBehindDoNotSwingWithItsSteps) {
    document->animController->SetFrameCount(120, false, false);
    CChannel* forward = walker->PartNamed("lFoot")->FindChannelById(kTranslateZId);
    for (const int frame : {20, 100}) forward->SetValueAtFrame(0, frame);
    const CKeyTrack& foot = *forward->track;
    generator.options.onTheSpot = true;
    generator.SetFrameRange(40, 72, 30);
    ASSERT_TRUE(generator.Generate());
    const auto staysBetween = [&](int first, int last) {
        const float from = foot.ValueAt(float(first)), to = foot.ValueAt(float(last));
        for (int frame = first; frame <= last; ++frame) {
            EXPECT_GT(foot.ValueAt(float(frame)), std::min(from, to) - 0.01f) << frame;
            EXPECT_LT(foot.ValueAt(float(frame)), std::max(from, to) + 0.01f) << frame;
        }
    };
    staysBetween(20, 40);
    staysBetween(72, 100);

    generator.SetFrameRange(0, 32, 30);
    ASSERT_TRUE(generator.Generate());
    forward->track->MoveKeys(0, 32, 40, false, 120);
    staysBetween(0, 40);
}

TEST_F(Walking, StaysOnTheSpot) {
    const Restoring shortestWay(gQuatInterpolation, true);
    generator.options.onTheSpot = true;
    generator.options.cycleCount = 2;
    generator.SetFrameRange(0, 60, 30);
    walker->root->FindChannelById(kTranslateXId)->KeyAllWithValue(0.5f);
    ASSERT_TRUE(generator.Generate());
    EXPECT_TRUE(walker->PartNamed("hip")->HasFlag(kActorQuaternions)) << "as the rest of the scene";
    GoTo(0);
    const float start = Joint("lFoot").z;
    GoTo(9);
    EXPECT_LT(Joint("lFoot").z, start - 0.1f);
    EXPECT_NEAR(Joint("hip").x, 0.5f, 0.02f);
    GoTo(30);
    EXPECT_NEAR(Joint("lFoot").z, start, 0.005f);
}

TEST_F(Walking, IsOnTheFloorWhoHangsOnAFlatStage) {
    actor* const stage = document->AddBuiltinProp(cmdCreateBox);
    stage->SetForGood(kScaleYId, 0.2f);
    walker->root->SetForGood(kTranslateYId, 0.06f);
    document->UpdateAndSolve();
    document->ChangeParent(*walker->root, stage, false);
    generator.options.onTheSpot = true;
    generator.options.cycleCount = 2;
    generator.SetFrameRange(0, 60, 30);
    ASSERT_TRUE(generator.Generate());
    for (const int frame : {0, 10, 20, 30}) {
        GoTo(frame);
        EXPECT_NEAR(walker->LowestPoint(), 0, 0.006f) << frame;
    }
}

}  // namespace
