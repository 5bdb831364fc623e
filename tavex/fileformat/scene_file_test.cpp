// Whole scenes go through a file and back.

#include <gtest/gtest.h>

#include <sstream>

#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/fileformat/testing/program_folder.h"
#include "tavex/fileformat/testing/rich_scene.h"
#include "tavex/scene/props/camera.h"

namespace {

int DifferentLines(const std::string& a, const std::string& b) {
    std::istringstream first(a), second(b);
    int count = 0;
    for (std::string lineA, lineB; std::getline(first, lineA);) count += !std::getline(second, lineB) || lineA != lineB;
    return count;
}

TEST(SceneFile, GoesRoundWithoutLoss) {
    const std::string first = RichScene();
    LoadedScene once(first);
    EXPECT_EQ(once.Complaints(), "");
    const std::string second = once.Text();
    // The focal length of the shadow camera is calculated.
    EXPECT_LE(DifferentLines(first, second), 2) << FirstDifference(first, second);
    EXPECT_EQ(std::ranges::count(first, '\n'), std::ranges::count(second, '\n'));

    LoadedScene twice(second);
    const std::string difference = FirstDifference(second, twice.Text());
    EXPECT_TRUE(difference.empty()) << difference;
}

TEST(SceneFile, CanHoldThePresentPoseOnly) {
    const TestProgramFolder folder;
    SmallFigure small;
    CChannel* bend = small.Part("head")->FindChannelById(kRotateXId);
    for (const int frame : {0, 10, 20}) bend->SetValueAtFrame(float(frame), frame);
    small.scene.animController->SetCurrentFrame(10, false, false);
    ASSERT_TRUE(small.scene.WriteFile(":still.tv3", true));
    EXPECT_EQ(gSceneIOFlags, uint32_t(kNormalIO));

    LoadedScene loaded;
    EXPECT_EQ(loaded.ReadFile(":still.tv3"), 0);
    const CKeyTrack& track = *loaded.scene.FindActor("head")->FindChannelById(kRotateXId)->track;
    EXPECT_EQ(track.KeyCount(), 1);
    EXPECT_EQ(track.ValueAt(0), 10);
}

TEST(SceneFile, LeavesOutTheHandlesOfEditors) {
    SmallFigure small;
    const auto text = [&] {
        SceneWriter out;
        small.scene.Write(out);
        return out.Text();
    };
    const std::string before = text();
    auto* handle = NewObject<actor>(kMatSphereType, &small.scene);
    handle->SetFlag(kActorNeverWritten, true);
    handle->SetParent(small.Part("head"));
    small.body->AddActor(handle);
    EXPECT_EQ(FirstDifference(before, text()), "");
}

TEST(SceneFile, RotationsGoTheShortestWayAgain) {
    const TestProgramFolder folder;
    const Restoring shortestWay(gQuatInterpolation, true);
    SmallFigure small;
    ASSERT_TRUE(small.scene.WriteFile(":turns.tv3", false));
    gQuatInterpolation = false;
    LoadedScene loaded;
    EXPECT_EQ(loaded.ReadFile(":turns.tv3"), 0);
    EXPECT_TRUE(loaded.scene.FindActor("head")->FindChannelById(kRotateXId)->track->flags & kQuaternionTrack);
}

// As in a document, the window knows how large the view is.
class SceneInWindow : public CUniverse {
  public:
    SceneInWindow() : CUniverse(nullptr, nullptr) {}
    void GetViewRect(ViewRect* out) override { *out = {0, 0, 300, 400}; }
};

TEST(SceneFile, LimitsDontBindTheGoalOfAChain) {
    const Restoring limits(gUseLimits, true);
    SmallFigure small;
    inkyChain* leg = small.body->ChainAt(small.body->NewInkyChain());
    leg->SetInternalName("leg");
    for (const char* part : {"lThigh", "lShin", "lFoot"}) small.body->AddToChain(leg, small.Part(part), true);
    small.body->BakeChainFromOff(leg, false);
    CChannel* bend = small.Part("lFoot")->FindChannelById(kRotateXId);
    bend->SetMax(30);
    bend->SetValue(70);
    SceneWriter out;
    small.scene.Write(out);
    LoadedScene loaded(out.Text());
    EXPECT_EQ(loaded.scene.FindActor("lFoot")->FindChannelById(kRotateXId)->GetValue(), 70);
}

TEST(SceneFile, TheViewIsTheOneInTheWindow) {
    SceneInWindow scene;
    SceneWriter out;
    scene.Write(out);
    EXPECT_NE(out.Text().find("\tdimensions 400 300\n"), std::string::npos);

    auto* eye = NewObject<camera>(kCameraType, &scene);
    eye->Init(2, 2);
    eye->CreateTransformChannels();
    scene.AddActor(eye, false);
    scene.currentCamera = eye;
    scene.UpdateActor(eye);
    eye->Trackball({150, 150, 0}, {250, 150, 0});
    EXPECT_GT(std::abs(eye->FindChannelById(kRotateYId)->GetValue()), 45);
    EXPECT_NEAR(eye->FindChannelById(kRotateZId)->GetValue(), 0, 0.1f) << "a level drag through the middle";
}

TEST(SceneFile, OpensWithItsView) {
    LoadedScene loaded;
    for (const char* name : {"main", "side"}) {
        auto* eye = NewObject<camera>(kCameraType, &loaded.scene);
        eye->internalName = name;
        loaded.scene.AddActor(eye, false);
        if (!loaded.scene.currentCamera) loaded.scene.currentCamera = eye;
    }
    loaded.scene.SelectActor(loaded.scene.FindActor("side"));  // its dials are shown, not what it sees
    const LoadedScene again(loaded.Text());
    ASSERT_TRUE(again.scene.currentCamera);
    EXPECT_EQ(again.scene.currentCamera->internalName, "main");
}

TEST(SceneFile, IsNotReplacedByHalfOfOne) {
    const TestProgramFolder folder;
    LoadedScene loaded;
    ASSERT_TRUE(loaded.scene.WriteFile(":kept.tv3"));
    SceneWriter out;
    loaded.scene.Write(out);
    gSceneWriteError = true;
    EXPECT_FALSE(out.Save(ProgramFilePath(":kept.tv3")));
    EXPECT_NE(loaded.Complaints().find("kept.tv3"), std::string::npos);
    EXPECT_EQ(loaded.ReadFile(":kept.tv3"), 0);
}

// A new scene has lights already when the file is read into it.
TEST(SceneFile, KeepsTheNameOfALightThatWasDeleted) {
    LoadedScene loaded("{\ncamera MAIN_CAMERA\n{\n}\nlight lamp\n{\nname Light 1\n}\n}\n");
    loaded.scene.mainCamera = static_cast<camera*>(loaded.scene.FindActor("MAIN_CAMERA"));
    const Restoring opening(gOpeningDocument, true);
    loaded.Read(
        "{\nversion\n{\nnumber 4\n}\ncamera MAIN_CAMERA\n{\n}\nprop box\n{\nname Light 1\n}\n"
        "illustrationParms\n{\n}\n}\n");
    EXPECT_FALSE(loaded.scene.FindActor("lamp"));
    ASSERT_TRUE(loaded.scene.FindActor("box"));
    EXPECT_EQ(loaded.scene.FindActor("box")->displayName, "Light 1");
}

TEST(SceneFile, WritesBesideNoModelOfAnotherFolder) {
    const TestProgramFolder program;
    host::TemporaryFolder own, others;
    for (host::TemporaryFolder* folder : {&own, &others}) {
        folder->Write("model.obj", "g head\nv 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n");
        own.Write("scene.tv3", "{\nfigureResFile " + folder->Windows("model.obj") + "\n}\n");
        LoadedScene loaded;
        EXPECT_EQ(loaded.ReadFile(own.Windows("scene.tv3")), 0);
        EXPECT_EQ(loaded.Complaints(), "");
        EXPECT_NE(gFigureResFile.reference, -1);
        EXPECT_EQ(std::filesystem::exists(folder->Host("model.rsr")), folder == &own);
    }
}

TEST(SceneFile, KeepsTheFigureWhoseModelIsMissing) {
    const TestProgramFolder program;
    host::TemporaryFolder models;
    models.Write("man.obj", "g head\nv 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n");
    const auto sceneOf = [&](const char* model) {
        return "{\nversion\n{\nnumber 4\n}\nfigureResFile " + models.Windows(model) +
               "\nactor head:1\n{\ngeomHandlerGeom 13 head\n}\nfigure\n{\nroot head:1\n}\n}\n";
    };
    LoadedScene before(sceneOf("man.obj")), horse(sceneOf("horse.obj"));
    ASSERT_TRUE(before.scene.figures.GetFirst()->root->geometry);
    EXPECT_FALSE(horse.scene.figures.GetFirst()->root->geometry) << "it took the head of the figure before";
    EXPECT_NE(horse.Complaints().find("horse.obj"), std::string::npos);
    EXPECT_EQ(std::ranges::count(horse.Complaints(), '\n'), 1);
    models.Write("horse.obj", "g head\nv 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n");
    EXPECT_TRUE(LoadedScene(horse.Text()).scene.figures.GetFirst()->root->geometry);

    host::TemporaryFolder moved;
    moved.Write("scene.tv3", horse.Text());
    std::filesystem::rename(models.Host("horse.obj"), moved.Host("horse.obj"));
    std::filesystem::remove(models.Host("horse.rsr"));
    LoadedScene beside;
    EXPECT_EQ(beside.ReadFile(moved.Windows("scene.tv3")), 0);
    EXPECT_TRUE(beside.scene.figures.GetFirst()->root->geometry);
    EXPECT_NE(beside.Text().find("figureResFile " + moved.Windows("horse.obj")), std::string::npos);
}

TEST(SceneFile, AFigureWithoutAModelLeavesThatOfTheOneBefore) {
    const TestProgramFolder program;
    host::TemporaryFolder models;
    models.Write("man.obj", "g head\nv 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n");
    LoadedScene loaded("{\nversion\n{\nnumber 4\n}\nfigureResFile " + models.Windows("man.obj") +
                       "\nactor head:1\n{\ngeomHandlerGeom 13 head\n}\nfigure\n{\nroot head:1\n}\n"
                       "actor cape:2\n{\n}\nfigure\n{\nroot cape:2\n}\n}\n");
    ASSERT_EQ(loaded.scene.figures.GetCount(), 2);
    loaded.scene.figures.ForEach(
        [](figure* object) { EXPECT_EQ(object->resourceFile.empty(), !object->PartNamed("head")); });
}

// Old scenes name pictures that have been converted since; the program itself saves those that have not.
TEST(SceneFile, FindsPicturesUnderBothTheirNames) {
    const TestProgramFolder program;
    host::TemporaryFolder pictures;
    const std::string map = "textureMap \"" + pictures.Windows("wood.");
    const auto saved = [&] {
        return LoadedScene("{\nprop box\n{\nmaterial wood\n{\n" + map + "pict\"\n0 0\n}\n}\n}\n").Text();
    };
    pictures.Write("wood.tif", "");
    EXPECT_NE(saved().find(map + "tif\""), std::string::npos);
    pictures.Write("wood.pict", "");
    EXPECT_NE(saved().find(map + "pict\""), std::string::npos);
}

TEST(SceneFile, IsImportedIntoAnother) {
    const std::string text = RichScene();
    LoadedScene loaded(text);
    loaded.scene.displayStyle = kShaded;
    const int actors = loaded.scene.CountAllActors(), lights = loaded.scene.lights.GetCount();
    const Restoring importing(gImportingScene, true);
    EXPECT_EQ(loaded.Read(text), 0);
    EXPECT_EQ(loaded.scene.figures.GetCount(), 4);
    EXPECT_EQ(loaded.scene.displayStyle, kShaded);
    EXPECT_EQ(loaded.scene.lights.GetCount(), lights);
    // UNIVERSE, the lamp and the cameras are there already; the second box gets a name of its own.
    EXPECT_EQ(loaded.scene.CountAllActors(), 2 * actors - 4);
    EXPECT_TRUE(loaded.scene.FindActor("box 1"));

    const ObjectRef<camera> view(loaded.scene.currentCamera);
    ASSERT_TRUE(view);
    loaded.Read("{\ncamera other\n{\n}\ndoc\n{\naddCamera other\nuseCamera other\nmainCamera other\n}\n}\n");
    EXPECT_EQ(loaded.scene.currentCamera, view) << "the camera that it names has gone again";

    gImportingScene = false;
    loaded.Read("{\nprop GROUND\n{\n}\ndoc\n{\naddActor GROUND\nbackgroundFile sky.png\n}\n}\n");
    gImportingScene = true;
    loaded.Read("{\nprop GROUND\n{\noff\n}\ndoc\n{\naddActor GROUND\nbackgroundFile wall.png\n}\n}\n");
    EXPECT_FALSE(loaded.scene.FindActor("GROUND")->HasFlag(kActorOff));
    EXPECT_EQ(loaded.scene.backgroundFile, "sky.png");
}

TEST(SceneFile, FiguresWithoutPartsLeaveTheChosenOne) {
    LoadedScene loaded(RichScene());
    figure* const chosen = loaded.scene.figures.GetAt(2);
    loaded.scene.SetCurrentFigure(chosen);
    loaded.Read("{\nfigure\n{\n}\nfigure\n{\n}\n}\n");
    EXPECT_EQ(loaded.scene.figures.GetCount(), 2);
    EXPECT_EQ(loaded.scene.currentFigure, chosen);
}

}  // namespace
