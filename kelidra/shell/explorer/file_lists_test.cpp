#include "kelidra/shell/explorer/file_lists.h"

#include <gmock/gmock.h>

#include "kelidra/engine/files/testing/caught_messages.h"
#include "kelidra/engine/testing/data_folder.h"
#include "kelidra/engine/testing/soft_device.h"
#include "kelidra/shell/explorer/icon_carousel.h"
#include "kelidra/shell/explorer/scene_objects_loader.h"

namespace kelidra {
namespace {

using testing::ElementsAre;

struct Browsing : testing::Test {
    Browsing() {
        device.scene.dataFolder = folder.Path();
        folder.WriteModel("tile.3ds", {{"tile", "", {}, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}}});
    }

    DataFolder folder;
    SoftDevice device{64, 40};
};

TEST_F(Browsing, ListsFilesOrFoldersWithTheirIcons) {
    for (const char* name : {"b", "A"}) std::filesystem::create_directory(folder.Host(name));
    folder.WritePicture("b.tga", {1, 2, 3}, 255, 8);

    CFileList folders(9, CFileList::kFolders | CFileList::kWithIcons);
    folders.List(folder.Path("A\\.."), "*.*");
    EXPECT_THAT(folders.names, ElementsAre("A", "b"));
    EXPECT_TRUE(!folders.Icon(0) && folders.Icon(1));

    CFileList files(2, CFileList::kFiles);
    files.List(folder.Windows(), "*.*");
    EXPECT_THAT(files.names, ElementsAre("b.tga", "skin.tga"));
    files.List(folder.Path("none"), "*.*");
    EXPECT_EQ(files.Count(), 0);
    EXPECT_EQ(NormalizeFolderPath("C:\\A\\..\\B"), "C:\\B");
    EXPECT_EQ(NormalizeFolderPath("C:\\..\\..\\B"), "C:\\B");
}

TEST_F(Browsing, FindsTheZonesOfPages) {
    folder.WriteText("1.brz",
                     "[TYPE]|PAGE|[ZAZEZA]|zone,9,0,0,9,9,early|size,100,200|default,all"
                     "|zone,1,0,0,50,100,first|zone,2,25,50,25,50,over");
    folder.WriteText("2.brz", "[TYPE]|PAGE|[ZAZEZA-1]|default,second|[ZAZEZA-3]|default,unreached");
    folder.Write("3.brz", "damaged");
    CPageList pages(9);
    pages.List(folder.Windows(), "*.brz");
    EXPECT_EQ(pages.Count(), 2);
    EXPECT_EQ(pages.ZoneAt(0, 0.1f, 0.1f), "first");
    EXPECT_EQ(pages.ZoneAt(0, 0.3f, 0.3f), "over");
    EXPECT_EQ(pages.ZoneAt(0, 0.5f, 0.3f), "all");
    EXPECT_EQ(pages.ZoneAt(1, 0.5f, 0.5f), "second");
    EXPECT_EQ(pages.ZoneAt(2, 0.5f, 0.5f), "");
}

TEST_F(Browsing, ACarouselStopsAtBothEndsOfItsList) {
    CFileList list(99, CFileList::kFiles);
    list.names.resize(10);
    CIconCarousel carousel(list);
    carousel.itemCount = 6;
    carousel.SetArc(70, 20);
    CSceneObject* model = device.scene.LoadObject("tile.3ds");
    device.scene.HideObject(model);
    ASSERT_TRUE(carousel.Build(device.scene, model, "skin"));
    carousel.Rewind();

    const auto scroll = [&](int direction, int frames) {
        for (int frame = 0; frame < frames; ++frame) carousel.Scroll(direction, 16);
    };
    for (const int frames : {1, 1, 45}) {
        scroll(-1, frames);
        scroll(0, 1);
    }
    EXPECT_NE(carousel.FirstEntry(), std::floor(carousel.FirstEntry()));
    scroll(0, 60);
    EXPECT_EQ(carousel.FirstEntry(), 4) << "two clicks, and a press that lasts for more than one entry";

    scroll(-1, 300);
    EXPECT_EQ(carousel.FirstEntry(), 7);
    ASSERT_EQ(device.scene.DisplayList().size(), 3u);
    EXPECT_EQ(carousel.ItemAt(device.scene.DisplayList()[2]), 9);

    scroll(1, 900);
    EXPECT_EQ(carousel.FirstEntry(), 0);
}

TEST_F(Browsing, SectionsPlaceTheirObjects) {
    CaughtMessages messages;
    CDPFile file = folder.Sections(
        "[Things]|master scale,2|name,a|mesh,tile|pos,90,2,5,cyl|rot,0,3.1416,0,rad|name,gone"
        "|name,b|mesh,tile|hook,a|pos,1,0,0|nopick|name,c|mesh,tile|pos,1,0,0|link,a|hidden"
        "|[Objects]|scale,9|name,tile|pos,1,2,3|Hidden");
    CScene& scene = device.scene;
    EXPECT_FALSE(LoadObjectSection(scene, file, "things"));
    ASSERT_TRUE(LoadObjectSection(scene, file, "Things"));
    const auto isAt = [&](const char* name, const CVector& place) {
        scene.FindObject(name)->Root().UpdateWorld();
        return scene.FindObject(name)->Root().world.Translation().IsWithin(place, 0.01f);
    };
    EXPECT_TRUE(isAt("a", {0, 5, 2}));
    EXPECT_TRUE(isAt("b", {-1, 5, 2}));
    EXPECT_TRUE(isAt("c", {1, 0, 0}));
    EXPECT_EQ(scene.FindObject("a")->mesh->scale, 2);
    EXPECT_TRUE(scene.FindObject("b")->notPickable && scene.FindObject("c")->hidden);
    EXPECT_THAT(messages.texts, testing::Contains(testing::HasSubstr("gone")));

    LoadWorldObjects(file, scene);
    EXPECT_TRUE(isAt("tile", {1, 2, 3}) && scene.FindObject("tile")->hidden);
}

TEST_F(Browsing, ObjectsPlayTheMotionOfTheirModelFile) {
    Database3ds model = ReadDatabase3ds(folder.Read("tile.3ds")).value();
    model.nodes[0].positions.push_back({10, {4, 0, 0}});
    std::vector<std::string> errors;
    folder.Write("tile.3ds", WriteDatabase3ds(model, errors));

    CDPFile file = folder.Sections("[Objects]|name,tile|anim,10,loop");
    LoadWorldObjects(file, device.scene);
    device.scene.clock += 499;  // half a second: the first step begins a millisecond early
    device.scene.AnimStep();
    EXPECT_NEAR(device.scene.FindObject("tile")->Root().position.x, 2, 0.001f);
}

}  // namespace
}  // namespace kelidra
