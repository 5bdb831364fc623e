#include <gmock/gmock.h>

#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/engine/files/sectioned_file.h"
#include "kelidra/engine/files/testing/caught_messages.h"
#include "kelidra/engine/testing/soft_device.h"
#include "kelidra/shell/explorer/explorer_gadget.h"
#include "kelidra/shell/explorer/scene_objects_loader.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"

namespace kelidra {
namespace {

std::vector<std::string> NamesIn(const std::string& folder, const char* filter, int flags) {
    CFileList list(256, flags);
    list.List(folder, filter);
    return list.names;
}

// The save files that a collection's pages name.
std::vector<std::string> CellsOf(const std::string& collection) {
    std::vector<std::string> cells;
    for (const std::string& tab : NamesIn(collection, "*.*", CFileList::kFolders)) {
        for (const std::string& page : NamesIn(collection + "\\" + tab, CPageList::kPageFilter, CFileList::kFiles)) {
            CDPFile file;
            EXPECT_TRUE(file.Read(collection + "\\" + tab + "\\" + page));
            for (file.FindSection("ZAZEZA"); !file.EndOfSection(); file.NextLine()) {
                std::string last;
                if (file.ReadString() != "zone") continue;
                while (!file.EndOfLine()) last = file.ReadString();
                cells.push_back(last);
            }
        }
    }
    return cells;
}

TEST(ShippedWardrobe, EveryCellCanBeWornByBothModels) {
    CaughtMessages messages;
    SoftDevice device(64, 40);
    CScene& scene = device.scene;
    scene.dataFolder = host::WindowsPath(KELIDRA_FOLDER) + "\\Data\\";
    CDPFile sceneFile;
    ASSERT_TRUE(sceneFile.Read(scene.dataFolder + "Mibu.scn"));
    LoadWorldObjects(sceneFile, scene);

    CGadgetManager gadgets;
    CreatePointerGadget(gadgets, &scene, &sceneFile);
    ASSERT_TRUE(CreateExplorerGadget(gadgets, scene, sceneFile));
    CAvatarMakerGadget* maker = CreateAvatarMaker(gadgets, scene, sceneFile);
    ASSERT_TRUE(maker);

    for (const bool fine : {true, false}) {
        maker->SwitchModel(fine);
        for (const std::string body : {"Woman", "Man"}) {
            maker->LoadByExtension(scene.dataFolder + body + "\\start.SAV");
            const std::vector<std::string> cells = CellsOf(scene.dataFolder + "Collections\\" + body);
            EXPECT_FALSE(cells.empty());
            for (const std::string& cell : cells) {
                maker->LoadByExtension(scene.dataFolder + cell);
                maker->RefreshModel(false);
                const CBox3 bounds = maker->model->GetBounds();
                EXPECT_NEAR(bounds.minY, 0, 3) << cell;
                EXPECT_NEAR(bounds.maxY, 220, 30) << cell;
            }
        }
    }
    EXPECT_THAT(messages.texts, testing::IsEmpty());
}

}  // namespace
}  // namespace kelidra
