// The default scene and the standard figure that come with the program, as far as they have been built.

#include <gtest/gtest.h>

#include <filesystem>

#include "tavex/fileformat/camera_light_blocks.h"
#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/fileformat/testing/shipped_folder.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"

namespace {

class ShippedScenes : public testing::Test {
  protected:
    ShippedScenes() : place(gProgramFolder, ShippedFolder()) {}
    void SetUp() override {
        ASSERT_NE(gProgramFolder.directory, 0) << "build the target dist first";
        EXPECT_EQ(loaded.ReadFile(":Runtime:scripts:camerasAndLights"), 0);
        EXPECT_EQ(loaded.ReadFile(":Runtime:scripts:newScene"), 0);
        EXPECT_EQ(loaded.Complaints(), "");
        ASSERT_TRUE(loaded.scene.currentFigure);
    }

    Restoring<FolderPlace> place;
    LoadedScene loaded;
};

TEST_F(ShippedScenes, DefaultSceneAndFigureGoRound) {
    CUniverse& scene = loaded.scene;
    EXPECT_TRUE(scene.rootActor);
    EXPECT_TRUE(scene.currentCamera);
    EXPECT_EQ(scene.lights.GetCount(), 3);
    EXPECT_GT(scene.currentFigure->actors.GetCount(), 40);
    EXPECT_NEAR(scene.currentFigure->boundsMax.y - scene.currentFigure->boundsMin.y, 0.7f, 0.1f);
    const actor* chest = scene.FindActor("chest");
    ASSERT_TRUE(chest && chest->geometry);

    // Deformers take their balls from the program's folder.
    host::SetProgramPath(host::HostPath(ProgramFilePath(":tavex")));
    for (const char* part : {"chest", "head"})
        scene.AddDeformer(scene.FindActor(part), part, kMagnetPropType, kSphereZonePropType);
    scene.FindActor("chest Zone 1")->storageOffset = {0, 1, 0};
    scene.FindActor("chest Zone 1")->materials->KdColor[0] = 0.75f;
    scene.FindActor("head Zone 1")->SetGeometrySource(kGeomCustom);

    // As the program opens files: into a scene that has the default cameras and lights.
    const std::string text = loaded.Text();
    LoadedScene opened;
    EXPECT_EQ(opened.ReadFile(":Runtime:scripts:camerasAndLights"), 0);
    EXPECT_EQ(opened.Read(text), 0);
    EXPECT_EQ(opened.Complaints(), "");
    EXPECT_EQ(FirstDifference(text, opened.Text()), "");
    host::SetProgramPath("");
}

TEST_F(ShippedScenes, EveryLibraryItemIsUnderstood) {
    const std::filesystem::path libraries = host::HostPath(ProgramFilePath(":Runtime:libraries"));
    loaded.scene.animController->SetFrameCount(60, false, false);  // walks ask for more than one frame
    int count = 0;
    for (const auto& item : std::filesystem::recursive_directory_iterator(libraries)) {
        const std::string kind = item.path().extension(), path = host::WindowsPath(item.path().string());
        figure* person = loaded.scene.currentFigure;
        const std::string before = loaded.Complaints();
        if (kind == ".tv2") {
            person->ReadPoseFile(path.c_str(), nullptr, {.pathAsGiven = true, .warn = true});
        } else if (kind == ".fc2") {
            person->ReadFaceFile(path.c_str(), nullptr);
        } else if (kind == ".hd2") {
            person->ReadHandFile(path.c_str(), nullptr, true);
        } else if (kind == ".cm2") {
            ReadCameraFile(loaded.scene, path);
        } else if (kind == ".lt2") {
            ReadLightFile(loaded.scene, path);
        } else if (kind == ".pp2" || kind == ".hr2" || kind == ".cr2") {
            EXPECT_EQ(loaded.ReadFile(path), 0);
        } else {
            continue;
        }
        ++count;
        EXPECT_EQ(loaded.Complaints().substr(before.size()), "") << path;
    }
    EXPECT_GT(count, 0);
}

TEST_F(ShippedScenes, LightsComeBackAsTheyWereSaved) {
    CUniverse& scene = loaded.scene;
    auto* spot = static_cast<light*>(scene.FindActor("LIGHT1"));
    spot->SetLightType(kSpotLight);
    spot->FindChannelById(kLiteFalloffEndId)->SetValue(20);
    spot->FindChannelById(kKdRedId)->SetValue(0.1f);
    auto* unwanted = static_cast<light*>(scene.FindActor("LIGHT2"));
    delete unwanted->depthCamera.Get();
    delete unwanted;
    scene.animController->SetFrameCount(30, false, false);
    scene.animController->SetCurrentFrame(15, false, false);
    const std::string text = loaded.Text();

    const Restoring opening(gOpeningDocument, true);
    LoadedScene opened;
    opened.ReadFile(":Runtime:scripts:camerasAndLights");
    opened.Read(text);
    EXPECT_EQ(opened.scene.lights.GetCount(), 2);
    EXPECT_EQ(opened.scene.actors.GetCount(), scene.actors.GetCount());
    for (const CChannel* channel : opened.scene.FindActor("LIGHT1")->channels)
        EXPECT_EQ(channel->track->KeyCount(), 1) << channel->internalName;

    opened.Read("{ prop box { } }");
    EXPECT_EQ(opened.scene.lights.GetCount(), 2) << "a file by hand needs no lights of its own";
}

}  // namespace
