// The default scene and the standard figure that come with the program, as far as they have been built.

#include <gtest/gtest.h>

#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/fileformat/testing/shipped_folder.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/props/camera.h"

namespace {

TEST(ShippedScenes, DefaultSceneAndFigureLoadWithoutAWord) {
    const FolderPlace folder = ShippedFolder();
    if (folder.directory == 0) GTEST_SKIP() << "build the target dist first";
    const Restoring place(gProgramFolder, folder);

    LoadedScene loaded;
    EXPECT_EQ(loaded.ReadFile(":Runtime:scripts:camerasAndLights"), 0);
    EXPECT_TRUE(loaded.scene.rootActor);
    EXPECT_TRUE(loaded.scene.currentCamera);
    EXPECT_EQ(loaded.scene.lights.GetCount(), 3);
    EXPECT_EQ(loaded.ReadFile(":Runtime:scripts:newScene"), 0);
    EXPECT_EQ(loaded.Complaints(), "");

    const figure* person = loaded.scene.currentFigure;
    ASSERT_TRUE(person);
    EXPECT_GT(person->actors.GetCount(), 40);
    const actor* chest = loaded.scene.FindActor("chest");
    ASSERT_TRUE(chest && chest->geometry);
    EXPECT_NEAR(person->boundsMax.y - person->boundsMin.y, 0.7f, 0.1f);

    LoadedScene again(loaded.Text());
    LoadedScene onceMore(again.Text());
    EXPECT_EQ(again.Complaints(), "");
    EXPECT_EQ(FirstDifference(again.Text(), onceMore.Text()), "");
}

}  // namespace
