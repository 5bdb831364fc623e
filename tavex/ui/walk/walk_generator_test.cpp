// The shipped walks on the standard figure.
#include "tavex/ui/walk/walk_generator.h"

#include "platform/testing/temporary_folder.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/figure/figure.h"

namespace {

TEST(WalkStyle, KeepsWhatItsFileDoesNotSet) {
    const host::TemporaryFolder folder;
    const auto read = [&](WalkStyle& style, const std::string& text) {
        std::ofstream(folder.Host("style.twk"), std::ios::binary) << text;
        FILE* file = std::fopen(folder.Host("style.twk").c_str(), "r");
        const int status = style.ReadStyle(file);
        std::fclose(file);
        return status;
    };
    WalkStyle style{.armSwing = 0.5f, .stride = 0.25f, .levels = {{"Run", 0.1f}, {"Sneak", 0.2f}}};
    FILE* file = std::fopen(folder.Host("saved.twk").c_str(), "w");
    EXPECT_EQ(style.WriteStyle(file), 0);
    std::fclose(file);
    std::ifstream saved(folder.Host("saved.twk"));
    const std::string text{std::istreambuf_iterator<char>(saved), {}};

    WalkStyle other{.hipSwing = 1, .levels = {{"Sneak", 1}, {"Run", 1}}};
    EXPECT_EQ(read(other, text), 0);
    EXPECT_EQ(other.hipSwing, 0);
    EXPECT_EQ(other.armSwing, 0.5f);
    EXPECT_EQ(other.levels[0].weight, 0.2f);
    EXPECT_EQ(other.levels[1].weight, 0.1f);

    EXPECT_EQ(read(style, "walkstyle_version 1\nStride 1\n"), -1);
    EXPECT_EQ(read(style,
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
        generator.range.path.SetPoints(points, CPathCurve::kOpen);
    }

    figure* walker = nullptr;
    CWalkGenerator generator;
};

TEST_F(Walking, FeetStayWhereTheyTouchTheGround) {
    ASSERT_TRUE(generator.AddStyleLevel("Run", 0));
    ASSERT_TRUE(generator.AddStyleLevel("Slouch", 0));
    EXPECT_FALSE(generator.AddStyleLevel("Fly", 0));
    MakePath();
    for (const auto& [run, slouch] : {std::pair{0.0f, 0.0f}, {1.0f, 0.0f}, {0.2f, 0.5f}}) {
        generator.style.levels[0].weight = run;
        generator.style.levels[1].weight = slouch;
        generator.range.lastFrame = run == 1 ? 39 : 79;
        ASSERT_TRUE(generator.Generate());
        std::map<std::pair<const actor*, int>, Vector3> before;
        float slip = 0, depth = 0;
        double way = 0;
        Vector3 hip;
        for (int frame = 0; frame <= generator.range.lastFrame; ++frame) {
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
                EXPECT_GT(Dot(Joint((side + "Shin").c_str()) - (thigh + foot) * 0.5f, ahead), -0.005f) << frame;
            }
            if (frame > 0) way += Length(Joint("hip") - hip);
            hip = Joint("hip");
        }
        EXPECT_LT(slip, 0.012f) << run;
        EXPECT_GT(depth, -0.001f) << run;
        EXPECT_NEAR(hip.x, 1, 0.08f) << run;
        EXPECT_NEAR(hip.z, 1, 0.08f) << run;
        EXPECT_GT(way, 1.4) << run;
    }
}

TEST_F(Walking, BlendsFromThePoseBeforeAndWalksBackwards) {
    MakePath();
    CChannel* shoulder = walker->PartNamed("lShldr")->FindChannelById(kRotateZId);
    generator.range.lastFrame = 59;
    generator.range.blendIn = true;
    generator.range.blendInFrames = 10;
    shoulder->KeyAllWithValue(30);
    ASSERT_TRUE(generator.Generate());
    EXPECT_FLOAT_EQ(shoulder->ValueAtFrame(0), 30);
    EXPECT_GT(shoulder->ValueAtFrame(5), shoulder->ValueAtFrame(12) + 20);

    generator.range.blendIn = false;
    std::swap(generator.range.firstFrame, generator.range.lastFrame);
    ASSERT_TRUE(generator.Generate());
    GoTo(5);
    const Vector3 start = Joint("hip");
    GoTo(50);
    const Vector3 ahead = MatrixTransformDirection({0, 0, 1}, walker->root->displayMatrix);
    EXPECT_GT(Joint("hip").x, start.x + 0.5f);
    EXPECT_LT(Dot(Joint("hip") - start, ahead), -0.5f);
}

TEST_F(Walking, StaysOnTheSpot) {
    generator.range.onTheSpot = true;
    generator.range.cycleCount = 2;
    generator.range.lastFrame = 60;
    walker->root->FindChannelById(kTranslateXId)->KeyAllWithValue(0.5f);
    ASSERT_TRUE(generator.Generate());
    GoTo(0);
    const float start = Joint("lFoot").z;
    GoTo(15);
    EXPECT_LT(Joint("lFoot").z, start - 0.1f);
    EXPECT_NEAR(Joint("hip").x, 0.5f, 0.02f);
    GoTo(30);
    EXPECT_NEAR(Joint("lFoot").z, start, 0.005f);
}

}  // namespace
