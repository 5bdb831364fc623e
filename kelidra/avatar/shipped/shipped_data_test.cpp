// The data that comes with the program, in the program.
#include <fstream>

#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/avatar/clothes/clothing_packages.h"
#include "kelidra/avatar/export/export_atlas.h"
#include "kelidra/avatar/keyframer/keyframer.h"
#include "kelidra/avatar/shape/presets.h"
#include "kelidra/engine/files/testing/caught_messages.h"
#include "kelidra/engine/testing/data_folder.h"
#include "kelidra/shell/app/application.h"

namespace kelidra {
namespace {

namespace fs = std::filesystem;

// The save files that the pages of a collection name.
std::vector<std::string> CellsOf(const std::string& collection) {
    std::set<fs::path> pages;
    for (const auto& entry : fs::recursive_directory_iterator(KELIDRA_FOLDER "/Data/Collections/" + collection))
        if (entry.path().extension() == ".brz") pages.insert(entry.path());
    std::vector<std::string> cells;
    for (const fs::path& page : pages) {
        std::ifstream file(page);
        for (std::string line; std::getline(file >> std::ws, line, '\r');)
            if (line.starts_with("zone,")) cells.push_back(line.substr(line.rfind(',') + 1));
    }
    return cells;
}

// How many vertices the members on both sides of each border between items have in common.
std::vector<size_t> JoinedVertices(const CMesh& mesh) {
    const auto usedBy = [&](const char* member) {
        std::set<int> used;
        for (const MeshFace& face : mesh.FacesOf(mesh.parts.at(mesh.FindPart(member))))
            used.insert(face.vertices.begin(), face.vertices.end());
        return used;
    };
    std::vector<size_t> counts;
    for (const auto& [one, other] : {std::pair{"bassin", "ventre"},
                                     {"dos", "cou"},
                                     {"jambe-g", "pied-g"},
                                     {"jambe-d", "pied-d"},
                                     {"avbras-g", "main-g"},
                                     {"avbras-d", "main-d"}}) {
        const std::set<int> first = usedBy(one);
        counts.push_back(std::ranges::count_if(usedBy(other), [&](int vertex) { return first.contains(vertex); }));
    }
    return counts;
}

struct ShippedData : testing::TestWithParam<std::tuple<std::string, bool>> {
    void SetUp() override {
        setenv("TAVEX_SETTINGS", folder.Host().c_str(), 1);
        setenv("SDL_AUDIODRIVER", "dummy", 1);
        setenv("HOST_SCREEN", "1280x800", 1);
        fs::copy(KELIDRA_FOLDER "/Data", folder.Host(), fs::copy_options::recursive);
        host::SetCurrentDirectoryA(folder.Windows().c_str());
        ASSERT_TRUE(application.InitInstance());
        maker = application.world.Gadgets().Find<CAvatarMakerGadget>();
        ASSERT_TRUE(maker);
    }
    ~ShippedData() override {
        application.ExitInstance();
        host::SetCurrentDirectoryA(before.c_str());
    }

    void Wear(const std::string& saveFile) { maker->LoadByExtension(maker->scene->dataFolder + saveFile); }

    // The user's part, frame by frame.
    void Play(const std::string& script) {
        host::HostScript(script);
        while (!host::HostScriptDone()) {
            for (host::MSG message; host::PeekMessage(&message, nullptr, 0, 0, host::PM_REMOVE | host::PM_ASIS);) {
                application.PreTranslateMessage(message);
                host::DispatchMessage(&message);
            }
            application.OnIdle();
            host::Sleep(16);
            host::CollectInput();
        }
        ASSERT_EQ(host::HostScriptFailure(), "");
    }
    void Command(EditorCommand command, const std::string& fileName = "") {
        if (!fileName.empty()) host::HostScript("file \"" + std::string(folder.Host(fileName)) + '"');
        host::SendMessage(application.world.MainWindow(), host::WM_COMMAND, command, 0);
        maker = application.world.Gadgets().Find<CAvatarMakerGadget>();
    }

    std::string before = host::CurrentDirectory();
    DataFolder folder;
    CaughtMessages messages;
    CEditorApp application;
    CAvatarMakerGadget* maker = nullptr;
};

TEST_P(ShippedData, EveryCellCanBeWornAndExported) {
    const auto [collection, isFine] = GetParam();
    maker->SwitchModel(isFine);
    Wear(collection + "\\start.SAV");
    const std::vector<size_t> rings =
        isFine ? std::vector<size_t>{24, 24, 20, 20, 16, 16} : std::vector<size_t>{12, 12, 10, 10, 8, 8};

    std::vector<std::string> cells = CellsOf(collection);
    ASSERT_GT(cells.size(), 90u);
    // Over all that is worn by then, these have the most textures; and they are cut for the other body.
    const std::string other = collection == "Man" ? "Woman\\" : "Man\\";
    for (const char* file : {"trousers1", "laceups1", "jacket1", "look1", "look2", "look3"})
        cells.push_back(other + file + ".SAV");

    for (const std::string& cell : cells) {
        SCOPED_TRACE(cell);
        std::string path = cell;
        std::ranges::replace(path, '\\', '/');
        ASSERT_TRUE(fs::exists(folder.Host(path)));
        Wear(cell);
        ASSERT_THAT(messages.texts, testing::IsEmpty());
        const CMesh& mesh = *maker->assembler.Assembled();
        ASSERT_EQ(JoinedVertices(mesh), rings);
        ASSERT_TRUE(std::ranges::all_of(mesh.faces, [&](const MeshFace& face) {
            const CMaterial& material = *gMaterialTable.At(face.material);
            return material.texture || (isFine && material.Has(kMaterialTransparent));
        }));
        ASSERT_TRUE(CExportAtlas().Build(mesh, 512, 512));
    }
}
INSTANTIATE_TEST_SUITE_P(BothBodiesAndModels, ShippedData,
                         testing::Combine(testing::Values("Woman", "Man"), testing::Bool()));

TEST_F(ShippedData, TheInterfaceLiesOnWholePixels) {
    CView3D& view = *application.world.View();
    for (int frame = 0; frame < 30; ++frame) application.OnIdle();
    const struct {
        const char* object;
        float left, top, width, height;
    } cases[] = {{"Button-Bank", 868, 8, 400, 40},
                 {"But-Menu-Name", 520, 16, 136, 48},
                 {"But-Menu-Left", 472, 20, 40, 40},
                 {"Intro-A", 868, 8, 400, 784}};
    for (const auto& c : cases) {
        const CSceneObject& object = *maker->scene->FindObject(c.object);
        const CTransformNode& plate = object.nodes.at(object.mesh->FindPart("plate"));
        std::array<ScreenVertex, 4> corners;
        view.TransformVertices(plate.world, object.mesh->VerticesOf(plate.Part()), corners.data());
        CBox3 box;
        for (const ScreenVertex& corner : corners) box.Add({corner.x, corner.y, 0});
        EXPECT_THAT((std::array{box.minX, box.minY, box.maxX - box.minX, box.maxY - box.minY}),
                    testing::Pointwise(testing::FloatNear(0.1f), {c.left, c.top, c.width, c.height}))
            << c.object;
    }
}

TEST_F(ShippedData, TheWindowsCommandsSaveLoadAndMergeAvatarsAndOpenScenes) {
    const size_t dressed = maker->assembler.Assembled()->faces.size();
    Command(kCommandSaveAvatar, "me.Mib");
    Wear("Woman\\hat1.SAV");
    ASSERT_NE(maker->assembler.Assembled()->faces.size(), dressed);
    Command(kCommandLoadAvatar, "me.Mib");
    EXPECT_EQ(maker->model->mesh->faces.size(), dressed);

    folder.WriteText("hat.Mib", "[TYPE]|VARNEL|[BANK]|Woman\\what");
    Command(kCommandMergeAvatar, "hat.Mib");
    EXPECT_GT(maker->model->mesh->faces.size(), dressed);

    Command(kCommandOpenScene, "Mibu.scn");
    Play("press Intro-A.begin\npress Figure\nwait dialog Height");
    EXPECT_EQ(maker->model->mesh->faces.size(), dressed);
    Command(kCommandAbout);
    EXPECT_THAT(messages.texts, testing::ElementsAre(testing::HasSubstr("Kelidra")));
}

TEST_F(ShippedData, AChangedDeformationGetsAFileOfItsOwnWithTheAvatar) {
    maker->michu->FirstSlot()->deformations.front()->changed = true;
    host::HostScript("file \"" + std::string(folder.Host("own, wide.dfm")) + '"');
    ASSERT_TRUE(application.world.SaveAvatar(folder.Path("me.mib")));
    EXPECT_TRUE(CDeformation().Read(folder.Path("own, wide.dfm"), maker->assembler.Assembled()));
    ASSERT_TRUE(application.world.LoadAvatar(folder.Path("me.mib")));
    EXPECT_EQ(GetFileName(maker->michu->FirstSlot()->deformations.front()->path), "own, wide.dfm");
    EXPECT_THAT(messages.texts, testing::IsEmpty());
}

TEST_F(ShippedData, TheHandleMovesTheOriginOfADeformationInTheFirstSlot) {
    folder.WriteText("free.dfm", "[TYPE]|DEFORMATION|[Settings]|ref,avatar,OFF|pos,0,30,60");
    ASSERT_TRUE(
        application.world.MergeAvatar(folder.WriteText("a.mib", "[TYPE]|VARNEL|[DEFORMATIONS]|Menu,0,FIRST|free.dfm")));
    maker->scene->ShowObject(maker->scene->FindObject("Matrix"));
    const CDeformation* edited = maker->michu->CheckSlot(0, nullptr);
    ASSERT_TRUE(edited);
    Play("wait ms 1000\norigin Matrix\ndrag 0 0 80 0\nwait ms 100");
    EXPECT_LT(edited->Frame().Translation().Distance({-27, 30, 60}), 5);
}

TEST_F(ShippedData, AGarmentIsWornWithoutItsOneDamagedPicture) {
    folder.Write("Woman/wsleeves_2.tga", "cut");
    Wear("Woman\\sleeves.SAP");
    EXPECT_EQ(std::ranges::count(maker->fileMan->Packages(), "Long sleeves", &CSappe::name), 1);
    EXPECT_THAT(messages.texts, testing::ElementsAre(testing::HasSubstr("wsleeves_2.tga")));
}

TEST_F(ShippedData, NewGesturesTakeTheFreeSlotsInTurn) {
    const std::string whole = folder.Read("Woman/start.SAV");
    folder.Write("Woman/start.SAV", whole.substr(0, whole.find("[GESTURES]")));
    Command(kCommandOpenScene, "Mibu.scn");
    Play("press Intro-A.begin\nwait ms 900\npress Gestures\nwait ms 1000");
    for (int slot = 0; slot < 2; ++slot) maker->keyFramer->HandleEvent(kEventNewGesture, nullptr, nullptr);
    Play("wait ms 600\nkey pad4\npress Board.B1\nwait ms 600\nkey return\nwait ms 600");
    EXPECT_TRUE(fs::exists(folder.Host("Anims/Gesture2.GsQ")));
}

TEST_F(ShippedData, AStudioAnimationPlaysFromAGestureSlot) {
    Database3ds nod{.nodes = {{.name = kDummyName3ds, .instance = "dummy-tet"}}, .keyframes = {.length = 20}};
    nod.nodes[0].rotations = {{}, {1, 0}, {20, 1}};
    std::vector<std::string> errors;
    folder.Write("nod.3ds", WriteDatabase3ds(nod, errors));
    CDPFile file = folder.Sections("[GESTURES]|nod.3ds|nod.3ds,0,LOOP");
    maker->ReadSaveExtras(file);
    Play("key return\nkey 1\nwait ms 2000");
    EXPECT_NEAR(std::abs(maker->model->FindNode("dummy-tet")->rotation.x), std::sin(0.5f), 0.01f);
    EXPECT_FALSE(maker->keyFramer->gestureSet.IsAnyPlaying());
    Play("key 2\nwait ms 2000");
    EXPECT_TRUE(maker->keyFramer->gestureSet.IsAnyPlaying());
    EXPECT_THAT(messages.texts, testing::IsEmpty());
}

struct ShippedDataOnTheFullScreen : ShippedData {
    ShippedDataOnTheFullScreen() { application.world.fullScreen = true; }
};

TEST_F(ShippedDataOnTheFullScreen, CanBeUsedAlsoAfterAPause) {
    ASSERT_FALSE(application.world.View()->windowed);
    Play(
        "press Intro-A.man\nwait ms 300\nremember man 0 0 640 480\nfocus 0\nwait ms 100\nfocus 1\nwait ms 300\n"
        "expect same man\npress Intro-A.begin\npress Figure\nwait dialog Height");
}

TEST_F(ShippedData, ASaveThatFailsLeavesTheGesturesOfTheOldOne) {
    fs::create_directory(folder.Host("Saves/me.SAV"));
    folder.Write("Anims/me.G1.GsQ", "old");
    EXPECT_FALSE(maker->fileMan->SaveWork(folder.Path("Saves\\me")));
    EXPECT_EQ(folder.Read("Anims/me.G1.GsQ"), "old");
    EXPECT_FALSE(fs::exists(folder.Host("Anims/me.G2.GsQ")));
}

}  // namespace
}  // namespace kelidra
