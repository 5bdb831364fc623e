#include "tavex/app/testing/open_program.h"
#include "tavex/render/sketch/scene_pictures.h"
#include "tavex/render/sketch/sketch_renderer.h"
#include "tavex/scene/figure/figure.h"

namespace {

struct SketchDesigner : OpenProgram {
    CSketchRenderer TakenPictures() {
        CSketchRenderer sketch;
        EXPECT_TRUE(TakeSketchPictures(*document, 320, 240, sketch));
        return sketch;
    }
};

TEST_F(SketchDesigner, KeepsTheStyleThatAnOpenedSceneBrought) {
    constexpr float kOwnDensity = 0.07f;
    document->illustrationParms.foreground.density = kOwnDensity;
    Do(cmdSketchDesigner);
    EXPECT_EQ(document->illustrationParms.foreground.density, kOwnDensity);
}

TEST_F(SketchDesigner, FindsEdgesInEveryStyle) {
    const auto edges = [&] {
        const CSketchRenderer sketch = TakenPictures();
        const TVLPixelMap& map = sketch.EdgeSourceImage()->PixelMap();
        return std::vector(map.At<uint32_t>(0, 0), map.At<uint32_t>(0, 0) + 320 * 240);
    };
    const std::vector<uint32_t> before = edges();
    Do(cmdFigureHiddenLine);
    EXPECT_TRUE(edges() == before);
}

// They would shine through what is transparent, and lie across the floor.
TEST_F(SketchDesigner, LeavesOutTheLinesOnTheFloor) {
    const size_t lines = TakenPictures().outlines.size();
    document->FindActor("GROUND")->SetVisible(false);
    constexpr size_t kRim = 2;
    EXPECT_LE(lines, TakenPictures().outlines.size() + kRim);
}

TEST_F(SketchDesigner, DrawsTheCutBesideAReplacedPart) {
    const host::TemporaryFolder folder;
    Do(cmdCreateBall);
    actor* ball = gCurrentActor;
    document->SelectActor(Part("head"));
    TakenPictures();  // has looked for the seams
    ASSERT_TRUE(document->ReplacePartWith(*ball));
    const size_t lines = TakenPictures().outlines.size();
    ASSERT_TRUE(document->WriteFile(folder.Windows("ball.tv3").c_str()));
    OpenScene(folder.Windows("ball.tv3"));
    EXPECT_EQ(TakenPictures().outlines.size(), lines) << "as after opening";
}

}  // namespace
