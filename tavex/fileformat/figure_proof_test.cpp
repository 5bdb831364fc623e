// What the program is for, from one end to the other: the figure that comes with it is shown in every style, posed,
// held by IK, animated, saved and opened again. All pictures go to build/pictures/figure_proof.png.
#include "macshim/toolboxui/testing/program.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/fileformat/testing/shipped_view.h"

namespace {

constexpr int kWidth = 400, kHeight = 300, kColumns = 6;

int DifferentPixels(const TestPicture& a, const TestPicture& b) {
    int count = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i) count += a.pixels[i] != b.pixels[i];
    return count;
}

class FigureProof : public ProgramTest {
  protected:
    void SetUp() override {
        ASSERT_NE(ShippedFolder().directory, 0) << "build the target dist first";
        view = std::make_unique<ShippedView>(kWidth, kHeight);
        view->Open();
        ASSERT_TRUE(view->scene.currentFigure);
    }
    void TearDown() override {
        TestPicture sheet(kWidth * kColumns, kHeight * ((int(pictures.size()) + kColumns - 1) / kColumns));
        for (int i = 0; i < int(pictures.size()); ++i)
            sheet.Insert(pictures[i], i % kColumns * kWidth, i / kColumns * kHeight);
        if (!pictures.empty()) sheet.Save("figure_proof");
        view.reset();
    }

    const TestPicture& Keep() { return pictures.emplace_back(view->Shown()); }

    // Each step of the proof shows something else than the one before.
    void ExpectChange(const char* what) {
        const TestPicture before = pictures.back();
        EXPECT_GT(DifferentPixels(before, Keep()), kWidth * kHeight / 500) << what;
    }

    void Turn(std::string_view part, int channelId, float degrees) {
        view->Part(part)->FindChannelById(channelId)->SetValue(degrees);
        view->scene.UpdateActor(view->Part(part));
    }

    std::unique_ptr<ShippedView> view;
    std::deque<TestPicture> pictures;
};

Vector3 JointPlace(const actor* part) {
    return MatrixTransformPoint(part->origin, part->displayMatrix);
}

TEST_F(FigureProof, IsShownPosedAnimatedAndSaved) {
    CUniverse& scene = view->scene;
    figure* person = scene.currentFigure;

    constexpr int kStyles[] = {kWireframe,    kEdgesOnly,  kSilhouette,  kHiddenLine, kShaded,        kShadedOutline,
                               kSketchShaded, kFlatShaded, kSmoothLined, kFlatLined,  kCartoonNoLine, kTextureShaded};
    const auto showStyle = [&](int style) {
        scene.displayStyle = style;
        scene.InvalidateAllForDisplay();
        view->Redraw();
    };
    for (const int style : kStyles) {
        showStyle(style);
        pictures.empty() ? void(Keep()) : ExpectChange(("style " + std::to_string(style)).c_str());
    }
    for (int i = int(std::size(kStyles)) - 1; i >= 0; --i) {
        showStyle(kStyles[i]);
        EXPECT_EQ(DifferentPixels(pictures[i], view->Shown()), 0)
            << "style " << kStyles[i] << " depends on what was shown before";
    }
    showStyle(kTextureShaded);

    const Vector3 handAtRest = JointPlace(view->Part("lHand")), headAtRest = JointPlace(view->Part("head"));
    Turn("lForeArm", kRotateYId, -80);
    view->Redraw();
    ExpectChange("a bent arm");
    EXPECT_GT(Length(JointPlace(view->Part("lHand")) - handAtRest), 0.05f);
    Turn("head", kRotateYId, 60);
    view->Redraw();
    ExpectChange("a turned head");
    EXPECT_LT(Length(JointPlace(view->Part("head")) - headAtRest), 1e-4f) << "it turns on the neck";

    ASSERT_TRUE(person->ReadPoseFile(ProgramFilePath(":Runtime:libraries:pose:Seated and Kneeling:Sitting.tv2").c_str(),
                                     nullptr, {.pathAsGiven = true, .warn = true}));
    view->Redraw();
    ExpectChange("sitting");
    EXPECT_LT(JointPlace(view->Part("head")).y, headAtRest.y - 0.1f);

    inkyChain* arm = person->FindInkyChain("Left Arm");
    ASSERT_TRUE(arm);
    person->BakeChainFromOff(arm, false);
    view->Redraw();
    actor* hand = view->Part("lHand");
    const Vector3 wanted = JointPlace(view->Part("lShldr")) + Vector3{0.05f, 0.12f, 0.06f};
    const Vector3 way = wanted - JointPlace(hand);
    for (int axis = 0; axis < 3; ++axis) {
        CChannel* channel = hand->FindChannelById(kTranslateXId + axis);
        channel->SetValue(channel->GetValue() + way[axis]);
    }
    view->Redraw();
    ExpectChange("a hand that IK holds");
    EXPECT_LT(Length(JointPlace(hand) - wanted), 0.002f);
    const actor* forearm = view->Part("lForeArm");
    EXPECT_LT(Length(MatrixTransformPoint(forearm->endPoint, forearm->displayMatrix) - wanted), 0.005f);

    // It looks round while time passes.
    CAnimController& time = *scene.animController;
    time.SetFrameCount(31, false, false);
    time.GoToFrame(30);
    for (const char* part : {"abdomen", "chest", "head"}) Turn(part, kRotateYId, 25);
    for (const int frame : {0, 15, 30}) {
        time.GoToFrame(frame);
        frame ? ExpectChange("a frame of the animation") : void(Keep());
    }
    EXPECT_NEAR(view->Part("chest")->FindChannelById(kRotateYId)->ValueAtFrame(30), 25, 0.01f);

    time.GoToFrame(15);
    const TestPicture halfWay = view->Shown();
    const std::string text = view->loaded.Text();
    EXPECT_EQ(view->loaded.Complaints(), "");
    view.reset();
    view = std::make_unique<ShippedView>(kWidth, kHeight);
    view->Open(text);
    EXPECT_EQ(view->loaded.Complaints(), "");
    for (const int frame : {30, 15}) {
        view->scene.animController->GoToFrame(frame);
        const TestPicture& before = frame == 15 ? halfWay : pictures.back();
        const TestPicture after = view->Shown();
        EXPECT_LT(DifferentPixels(before, after), kWidth * kHeight / 1000) << "frame " << frame;
        pictures.push_back(after);
    }
}

TEST_F(FigureProof, DepthCueingOnlyFades) {
    const TestPicture plain = view->FinalImage(kWidth, kHeight);
    const Restoring cue(gDepthCue, true);
    const TestPicture cued = pictures.emplace_back(view->FinalImage(kWidth, kHeight));
    const auto contrast = [](const TestPicture& picture) {
        const auto red = [&](int x) { return int(picture.pixels[size_t(kHeight / 3 * kWidth + x)] >> 16 & 255); };
        return std::abs(red(kWidth / 2) - red(0));
    };
    EXPECT_GT(contrast(cued), contrast(plain) / 2) << "the ground passes the eye, and must not make all else far";

    view->scene.AddDeformer(view->Part("chest"), "Mag", kMagnetPropType, kSphereZonePropType);
    view->scene.UpdateAndSolve();
    EXPECT_LT(DifferentPixels(cued, pictures.emplace_back(view->FinalImage(kWidth, kHeight))), 50) << "helpers show";
}

TEST_F(FigureProof, DepthCueingLeavesFiguresThatShareTheirMeshesTheirColours) {
    const figure* first = view->scene.currentFigure;
    view->Open();
    figure* second = view->scene.currentFigure;
    ASSERT_NE(first, second);
    for (MaterialRecord* material = second->materials; material; material = material->next)
        std::ranges::copy(std::array<float, 4>{0.1f, 0.1f, 1, 1}, material->KdColor);
    second->root->FindChannelById(kTranslateXId)->SetValue(0.4f);

    const Restoring cue(gDepthCue, true);
    view->Redraw();
    const auto count = [picture = Keep()](int brighter, int darker) {
        return std::ranges::count_if(picture.pixels, [&](uint32_t pixel) {
            return int(pixel >> brighter & 255) > int(pixel >> darker & 255) + 40;
        });
    };
    constexpr int kRed = 16, kBlue = 0, kLeast = kWidth * kHeight / 200;
    EXPECT_GT(count(kRed, kBlue), kLeast) << "the skin of the first";
    EXPECT_GT(count(kBlue, kRed), kLeast);
}

}  // namespace
