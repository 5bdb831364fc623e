// The default scene and the standard figure that come with the program, as far as they have been built.

#include <gtest/gtest.h>

#include "macshim/files/paths_and_volumes.h"
#include "platform/files.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/props/camera.h"

namespace {

// The finished program folder, beside the tests.
FolderPlace ShippedFolder() {
    const std::string program = host::ProgramPath();
    const std::string folder = program.substr(0, program.find_last_of('\\') + 1) + "dist\\";
    FolderPlace place;
    int16_t workingDirectory = 0;
    if (host::FileExists((folder + "Runtime\\scripts\\newScene").c_str()))
        place.directory = MSH_DirIDFromPath(folder.c_str(), &place.volume, &workingDirectory);
    return place;
}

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
