// The program's side of the plug-ins: how they are loaded and called, their suites, and models on the way in and out.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "macshim/files/paths_and_volumes.h"
#include "platform/modules.h"
#include "platform/testing/temporary_folder.h"
#include "tavex/interchange/host_suites.h"
#include "tavex/interchange/image_engine.h"
#include "tavex/interchange/plugin_host.h"
#include "tavex/interchange/suite3d_export.h"
#include "tavex/interchange/suite3d_import.h"
#include "tavex/interchange/suite3d_table.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/geometry/mesh_measures.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/services.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

using testing::ElementsAre;

// ---- Loading and calling ----

struct {
    std::vector<std::string> selectors;
    int32_t parametersResult = 0;
    int formats = 1;
    FileFormatMessage go;
} fake;

int32_t FakeEntry(const char* selector, PlugInMessage* message) {
    fake.selectors.push_back(selector);
    if (fake.selectors.back() == kSelectStartup) {
        const void* suite = nullptr;
        if (message->basicSuite->AcquireSuite(QnfFileFormatSuite::kName, 1, &suite)) return kPlugInNoSuite;
        const uint8_t title[] = "\4Fake";
        for (int i = 0; i < fake.formats; ++i) {
            QnfFileFormatRecord record{.title = title, .fileType = 'FAKE', .extension = {3, 'f', 'a', 'k'}};
            static_cast<const QnfFileFormatSuite*>(suite)->AddFileFormat(7, "Fake", &record, kWritesFormat, nullptr);
        }
        message->globals = &fake;
    }
    if (fake.selectors.back() == kSelectGetParameters) return fake.parametersResult;
    if (fake.selectors.back() == kSelectGo) fake.go = static_cast<FileFormatMessage&>(*message);
    return kPlugInDone;
}

// Two properties: the entry's name and the version.
constexpr uint8_t kFakeProperties[] =
    "\1\0\0\0\0\0\2\0\0\0"
    "MIB868xw\0\0\0\0\5\0\0\0Fake\0\0\0\0"
    "MIB8srev\0\0\0\0\4\0\0\0\0\0\1";
const host::ModuleResource kFakeResources[] = {
    {"PIPL", kPropertyListId, nullptr, kFakeProperties, sizeof kFakeProperties}, {}};

struct PlugInHost : testing::Test {
    PlugInHost() {
        fake = {};
        for (const char* name : {"fake.ARP", "~off.ARP"}) {
            folder.Write(name);
            host::PlugModule(name, {{"Fake", 0, reinterpret_cast<void*>(FakeEntry)},
                                    {"kModuleResources", 0, const_cast<host::ModuleResource*>(kFakeResources)}});
        }
        gPlugInServices.alertWithCode = [this](int16_t, OSType code, const std::string&) { alerts.push_back(code); };
    }
    ~PlugInHost() override {
        host::UnplugModule("fake.ARP");
        host::UnplugModule("~off.ARP");
        gPlugInServices = {};
    }
    PlugInRecord& Load() {
        const size_t before = ExportFormats().size();
        LoadPlugIns(folder.Windows());
        EXPECT_GT(ExportFormats().size(), before);
        return *ExportFormats()[before];
    }
    host::TemporaryFolder folder;
    std::vector<OSType> alerts;
};

TEST_F(PlugInHost, StartsEachPlugInOnceAndRunsItsFormats) {
    PlugInRecord& format = Load();
    EXPECT_THAT(fake.selectors, ElementsAre(kSelectStartup, kSelectUnload));
    EXPECT_EQ(format.title, "Fake");
    EXPECT_EQ(format.extension, "fak");
    EXPECT_EQ(format.globals, &fake);

    fake.selectors.clear();
    const std::string path = folder.Windows("out.fak");
    EXPECT_EQ(RunPlugIn(format, FormatTask::Export, path), 0);
    EXPECT_THAT(fake.selectors, ElementsAre(kSelectReload, kSelectGetParameters, kSelectGo, kSelectUnload));
    EXPECT_EQ(fake.go.globals, &fake);
    EXPECT_EQ(fake.go.format, 7);
    EXPECT_EQ(fake.go.file.name[0], 7);
    EXPECT_EQ(format.loadCount, 0);
    EXPECT_TRUE(alerts.empty());
}

TEST_F(PlugInHost, ReportsFailuresButNotWhatTheUserStopped) {
    PlugInRecord& format = Load();
    const struct {
        int32_t result;
        std::vector<OSType> alerts;
    } cases[] = {{kPlugInCancelled, {}}, {kPlugInNoMemory, {'!MEM'}}};
    for (const auto& c : cases) {
        fake.selectors.clear();
        alerts.clear();
        fake.parametersResult = c.result;
        EXPECT_EQ(RunPlugIn(format, FormatTask::Export, folder.Windows("out.fak")), c.result);
        EXPECT_THAT(fake.selectors, ElementsAre(kSelectReload, kSelectGetParameters, kSelectUnload));
        EXPECT_EQ(alerts, c.alerts);
    }
    // A library that has gone can be there again next time.
    host::UnplugModule("fake.ARP");
    alerts.clear();
    EXPECT_EQ(RunPlugIn(format, FormatTask::Export, folder.Windows("out.fak")), kPlugInNotLoaded);
    EXPECT_THAT(alerts, ElementsAre(OSType('NAM?')));
    EXPECT_EQ(format.loadCount, 0);
}

TEST_F(PlugInHost, HasRoomFor24FormatsOfOnePlugIn) {
    fake.formats = 25;
    const size_t before = ExportFormats().size();
    Load();
    EXPECT_EQ(ExportFormats().size(), before + 24);
    EXPECT_THAT(alerts, ElementsAre(OSType('INIT')));
}

TEST(PlugInProperties, DamagedListsAreRefused) {
    const std::span<const uint8_t> whole(kFakeProperties);
    ASSERT_TRUE(ParsePipl(whole));
    EXPECT_EQ(ParsePipl(whole)->entryName, "Fake");
    EXPECT_EQ(ParsePipl(whole)->version, 0x10000);
    for (size_t length = 0; length < whole.size(); ++length) EXPECT_FALSE(ParsePipl(whole.first(length))) << length;
}

// ---- Suites ----

TEST(HostSuites, AreFoundByNameAndVersion) {
    const struct {
        const char* name;
        int32_t version;
        bool isThere;
    } cases[] = {{"AI 3D File Format Suite", 3, false},
                 {"AI 3D File Format Suite", 5, true},
                 {"AI File Format Suite", 4, true},
                 {"AI File Format Suite", 5, false},
                 {"QNF File Format Suite", 2, false},
                 {"AI Plugin Suite", 1, true},
                 {"ai user suite", 2, false}};
    for (const auto& c : cases) {
        const void* suite = &suite;
        EXPECT_EQ(kBasicSuite.AcquireSuite(c.name, c.version, &suite), c.isThere ? 0 : kPlugInNoSuite) << c.name;
        EXPECT_EQ(suite != nullptr, c.isThere);
    }
}

TEST(HostSuites, BlocksKeepTheirContentWhenTheyGrow) {
    void* block = nullptr;
    int32_t size = 0;
    ASSERT_EQ(kBlockSuite.Reallocate(nullptr, 10, &block), 0);
    EXPECT_EQ(uintptr_t(block) % 16, 0u);
    memcpy(block, "123456789", 10);
    void* same = nullptr;
    kBlockSuite.Reallocate(block, 10, &same);
    EXPECT_EQ(same, block);
    kBlockSuite.Reallocate(block, 100000, &block);
    kBlockSuite.GetSize(block, &size);
    EXPECT_EQ(size, 100000);
    EXPECT_STREQ(static_cast<char*>(block), "123456789");
    EXPECT_EQ(kBlockSuite.GetSize(nullptr, &size), kPlugInBadParameter);
    kBlockSuite.Free(block);
}

TEST(HostSuites, WritesFixedNumbersAsTexts) {
    uint8_t text[256] = {};
    kUserSuite.FixedToTextWithUnit(0x18000, text);
    EXPECT_EQ(TextOf(text), "2 pt");
    Fixed value = 0;
    kUserSuite.TextToFixed(reinterpret_cast<const uint8_t*>("\4-12a"), &value);
    EXPECT_EQ(value, -12 * 65536);
}

// ---- Models that leave ----

struct Export : testing::Test {
    Export() {
        test.scene.MarkAllActors(true);
        gPlugInServices.askOnePerPart = [this](bool& answer) { return answer = onePerPart, true; };
    }
    ~Export() override {
        k3DSuite.EndExport();
        gPlugInServices = {};
    }
    int Objects() {
        int16_t count = 0;
        k3DSuite.CountObjects(&count);
        return count;
    }
    SmallFigure test;
    bool onePerPart = false;
};

TEST_F(Export, AFigureIsOneConnectedObject) {
    ASSERT_EQ(k3DSuite.BeginExport(nullptr), 0);
    EXPECT_EQ(Objects(), 1);
    MeshCountsRecord counts;
    k3DSuite.GetMeshCounts(0, &counts);
    EXPECT_EQ(counts.triangles, 16 * 4 * 8 * 2);
    EXPECT_EQ(counts.coordinates, 16 * 5 * 8);

    // Parts share the rings where they meet, so fewer points are in use.
    std::set<int32_t> used;
    for (int32_t i = 0; i < counts.triangles; ++i) {
        IndexedTriangle triangle;
        ASSERT_EQ(k3DSuite.GetTri(i, &triangle), 0);
        used.insert(std::begin(triangle.coordinates), std::end(triangle.coordinates));
        EXPECT_EQ(triangle.photometry, 1);
    }
    EXPECT_LT(int32_t(used.size()), counts.coordinates);

    for (int time = 0; time < 2; ++time) {  // looking changes nothing
        ObjectMeshView* view = nullptr;
        ASSERT_EQ(k3DSuite.GetObjectMeshView(1, &view), 0);
        EXPECT_NEAR(view->extents.yhi, 1, 0.01);
        EXPECT_EQ(view->numFaces, counts.triangles);
        ResolvedTriangle triangle;
        k3DSuite.GetTriangle(77, &triangle);
        EXPECT_EQ(view->vertices[view->faces[77].coordinates[2]], triangle.coordinates[2]);
        k3DSuite.FreeObjectMeshView(view);
    }
    ObjectMeshView* view = nullptr;
    EXPECT_EQ(k3DSuite.GetObjectMeshView(2, &view), kPlugInBadParameter);
    k3DSuite.EndExport();
    EXPECT_EQ(k3DSuite.GetObjectMeshView(1, &view), kPlugInCannot);
}

TEST_F(Export, PartsCanBeObjectsWithTheirMaterials) {
    onePerPart = true;
    test.Part("head")->SetFlag(kActorMarked, false);
    MaterialRecord *skin = nullptr, *preset = nullptr;
    ASSERT_TRUE(test.body->FindMaterial("skin", &skin, &preset));
    std::ranges::copy(std::initializer_list<float>{1, 0.5f, 0, 1}, skin->KdColor);
    std::ranges::copy(std::initializer_list<float>{0.25f, 0.5f, 0, 0.5f}, skin->KsColor);
    ExportHeader header{.layout = kPolygonLayout, .useMaterials = 1};
    ASSERT_EQ(k3DSuite.BeginExport(&header), 0);
    EXPECT_EQ(Objects(), 15);
    int16_t photometries = 0;
    k3DSuite.CountPhotometries(&photometries);
    EXPECT_EQ(photometries, 1);  // all parts are of the same skin
    PhotometryRecord photometry;
    k3DSuite.GetPhotometry(1, &photometry);
    EXPECT_STREQ(photometry.name, "skin:1");
    EXPECT_EQ(photometry.colour, 0xFF7F00);
    EXPECT_EQ(photometry.specular, 0.25f);
    EXPECT_FALSE(test.Part("chest")->materials) << "the parts got materials of their own";

    int32_t corners[16], normals[16], textures[16];
    PolygonRecord polygon{.coordinates = corners, .normals = normals, .textureCoordinates = textures};
    int count = 0;
    while (k3DSuite.GetPolygon(count ? 1 : 0, &polygon) == 0) {
        EXPECT_EQ(polygon.count, 4);
        EXPECT_EQ(polygon.object, count++ / 32 + 1);
    }
    EXPECT_EQ(count, 15 * 32);
}

// Two props in place of body parts bring materials of one name.
TEST_F(Export, ReplacedPartsKeepTheirColours) {
    MaterialRecord red, blue;
    red.KdColor[1] = red.KdColor[2] = blue.KdColor[0] = blue.KdColor[1] = 0;
    for (const auto& [name, look] : {std::pair("lHand", &red), {"head", &blue}}) {
        actor* part = test.Part(name);
        part->SetFlag(kActorCustomMaterial, true);
        MaterialRecord *material = nullptr, *preset = nullptr;
        part->AddMaterial(&part->geometry->materials[0]);
        ASSERT_TRUE(part->FindMaterial("skin", &material, &preset));
        std::ranges::copy(look->KdColor, material->KdColor);
    }
    onePerPart = true;
    ExportHeader header{.useMaterials = 1};
    ASSERT_EQ(k3DSuite.BeginExport(&header), 0);
    std::set<uint32_t> colours;
    for (int32_t i = 0; i < 16 * 64; ++i) {
        IndexedTriangle triangle;
        PhotometryRecord photometry;
        ASSERT_EQ(k3DSuite.GetTri(i, &triangle), 0);
        k3DSuite.GetPhotometry(triangle.photometry, &photometry);
        colours.insert(photometry.colour);
    }
    EXPECT_THAT(colours, testing::IsSupersetOf({0xFF0000u, 0x0000FFu}));
    EXPECT_EQ(colours.size(), 3u);
}

TEST_F(Export, TheUserHearsOfMaterialsThatFindNoRoom) {
    int told = 0;
    gPlugInServices.showMessage = [&](const std::string&) { ++told; };
    for (int i = 0; i < 250; ++i) GeomAddMaterial(test.Part("head")->geometry, std::to_string(i).c_str());
    ExportHeader header{.useMaterials = 1};
    for (const bool isFirst : {true, false}) {
        SetExportFirstFrame(isFirst);
        ASSERT_EQ(k3DSuite.BeginExport(&header), 0);
    }
    SetExportFirstFrame(true);
    EXPECT_EQ(told, 1) << "for all frames";
}

TEST_F(Export, NothingChosenIsNothingToWrite) {
    test.scene.MarkAllActors(false);
    EXPECT_EQ(k3DSuite.BeginExport(nullptr), kPlugInCannot);
}

TEST_F(Export, PlugInsWalkThroughTheSceneAndItsFrames) {
    SceneAccessInfo info;
    SetExportFrameRange({3, 9});
    ASSERT_EQ(k3DSuite.OpenSceneAccess(&info), 0);
    EXPECT_EQ(GetExportMode(), ExportMode::Scene);
    EXPECT_EQ(info.lastFrame, 9);
    EXPECT_EQ(info.access->NewScene(0), -1);
    EXPECT_EQ(info.access->GetFrameCount(), 30);
    info.access->SetFrame(100);
    EXPECT_EQ(test.scene.animController->CurrentFrame(), 29);

    struct : PlugInVisitor {
        int32_t StartBodyPart(const ActorVisit* visit) override {
            names.push_back(visit->displayName);
            return names.size() == 3 ? 5 : 0;
        }
        std::vector<std::string> names;
    } visitor;
    EXPECT_EQ(info.access->WalkHierarchy(&visitor), 5);
    int32_t width = 0, height = 0;
    uint8_t pixels[25] = {};
    ASSERT_EQ(info.access->SelectTexture(1, &width, &height), 0);
    EXPECT_EQ(info.access->ReadTextureRows(0, 0, 4, 2, pixels), 0);  // no image: white
    EXPECT_EQ(pixels[23], 255);
    EXPECT_EQ(pixels[24], 0);
    k3DSuite.CloseSceneAccess();
}

TEST_F(Export, TheSceneGetsItsWholeTexturesBack) {
    const Restoring<decltype(gServices.readImage)> reading(gServices.readImage, [](const std::string&) {
        return new TVLImage(300, 100, 32, false, VLImageMemory::Plain);
    });
    MaterialRecord skin;
    skin.textureIndex = gImageMaps.AddTextureMap("wide", "wide.png");
    const auto loadedWidth = [&] {
        gImageMaps.LoadMaterialImages(&skin, true, false);
        return gImageMaps.TextureMapAt(skin.textureIndex)->image->Width();
    };
    SceneAccessInfo info;
    ASSERT_EQ(k3DSuite.OpenSceneAccess(&info), 0);
    info.access->SetMaxTextureSize(64);
    EXPECT_EQ(loadedWidth(), 64);
    k3DSuite.CloseSceneAccess();
    EXPECT_EQ(loadedWidth(), 300);
    gImageMaps.ReleaseImages();
}

// ---- Models that arrive ----

struct Import : testing::Test {
    Import() {
        gImportOptions = {};
        ResetImportCounter();
        SetImportedFile("C:\\models\\box.obj");
    }
    const GeomMesh* Newest() {
        return test.scene.actors.GetCount() > 1 ? test.scene.actors.GetAt(1)->geometry : nullptr;
    }

    // A square over the floor around (5, 5, 5), as two triangles.
    int32_t SendSquare(int32_t lastCorner = 3) {
        const MeshCountsRecord counts{2, 4, 4, 0, 3};
        k3DSuite.BeginImport(nullptr);
        k3DSuite.BeginMesh(&counts);
        for (int i = 0; i < 4; ++i) {
            const Vector3 place{i == 1 || i == 2 ? 6.0f : 4.0f, 5, i < 2 ? 6.0f : 4.0f}, up{0, 1, 0};
            EXPECT_EQ(k3DSuite.SetCoord(i, &place), 0);
            EXPECT_EQ(k3DSuite.SetVertexNormal(i, &up), 0);
        }
        const IndexedTriangle first{.object = 1, .coordinates = {0, 1, 2}, .normals = {0, 1, 2}};
        const IndexedTriangle turned{.object = 1, .coordinates = {lastCorner, 2, 0}, .normals = {3, 2, 0}};
        EXPECT_EQ(k3DSuite.SetTri(0, &first), 0);
        EXPECT_EQ(k3DSuite.SetTri(1, &turned), 0);
        return k3DSuite.EndImport();
    }
    SmallFigure test;
};

TEST_F(Import, ModelsAreCentredScaledAndTurnedToTheirNormals) {
    ASSERT_EQ(SendSquare(), 0);
    const GeomMesh* mesh = Newest();
    ASSERT_TRUE(mesh);
    Vector3 minimum, maximum, centre;
    GeomBounds(mesh, &minimum, &maximum, &centre);
    EXPECT_LT(Length(centre), 1e-5f);
    EXPECT_NEAR(maximum.x - minimum.x, 0.6975f, 1e-5f);
    std::vector<Vector3> normals(size_t(mesh->numbElems));
    GeomElementNormals(mesh, normals.data());
    EXPECT_GT(normals[0].y, 0);
    EXPECT_GT(normals[1].y, 0);

    gImportOptions = {.centre = false, .normalize = false, .offset = {1, 0, 0}};
    ASSERT_EQ(SendSquare(), 0);
    GeomBounds(Newest(), &minimum, &maximum, &centre);
    EXPECT_LT(Length(centre - Vector3{6, 5, 5}), 1e-5f);
    const actor* prop = test.scene.actors.GetAt(1);
    EXPECT_EQ(prop->origin, Vector3()) << "the model turns about the origin of its file";
    EXPECT_TRUE(prop->showOrigin);
}

TEST_F(Import, CallsAtTheWrongTimeAndWrongIndicesAreRefused) {
    const ResolvedTriangle triangle;
    const Vector3 place;
    k3DSuite.BeginImport(nullptr);
    EXPECT_EQ(k3DSuite.EndImport(), kPlugInCannot);
    EXPECT_EQ(k3DSuite.AddTriangle(&triangle), kPlugInCannot);

    k3DSuite.BeginImport(nullptr);
    EXPECT_EQ(k3DSuite.SetObjectCount(241), kPlugInBadParameter);
    EXPECT_EQ(k3DSuite.SetObject(1, nullptr), kPlugInCannot);
    EXPECT_EQ(k3DSuite.BeginTriangles(), 0);
    EXPECT_EQ(k3DSuite.SetTriangleCount(3), kPlugInCannot);
    k3DSuite.AbortImport();

    k3DSuite.BeginImport(nullptr);
    const MeshCountsRecord tooMany{INT32_MAX, INT32_MAX, 0, 0, 3}, one{1, 1, 0, 0, 3};
    EXPECT_EQ(k3DSuite.BeginMesh(&tooMany), kPlugInNoMemory);
    EXPECT_EQ(k3DSuite.BeginMesh(&one), 0);
    EXPECT_EQ(k3DSuite.SetCoord(1, &place), kPlugInBadParameter);
    EXPECT_EQ(k3DSuite.EndImport(), kPlugInCannot);  // its triangle has not come
    k3DSuite.BeginImport(nullptr);
    k3DSuite.BeginPolygons();
    const MeshCountsRecord two{2, 4, 0, 0, 4};
    k3DSuite.BeginMesh(&two);
    int32_t corners[] = {0, 1, 2, 3};
    const PolygonRecord square{.object = 1, .count = 4, .coordinates = corners};
    EXPECT_EQ(k3DSuite.AddPolygon(&square), 0);
    EXPECT_EQ(k3DSuite.EndImport(), kPlugInCannot);  // nor the second polygon
    EXPECT_EQ(test.scene.actors.GetCount(), 1);

    EXPECT_EQ(SendSquare(4711), 0);  // a corner that is not there
    EXPECT_EQ(Newest()->numbElems, 1);
}

// With materials of its own, and grey without any.
TEST_F(Import, WholeMeshesBringTheirMaterials) {
    ImportReceivers receivers;
    ASSERT_EQ(k3DSuite.OpenImportReceivers(&receivers), 0);
    const GeomMeshPtr tube(NewTube({0, 0, 0}, {0, 1, 0}, 0.1f));
    ImportedMaterial red;
    red.KdColor[1] = red.KdColor[2] = 0;
    red.textureFile = "C:\\pictures\\bricks.png";
    tube->materials[0].material = &red;
    for (const float green : {0.0f, 0.8f}) {
        EXPECT_EQ(receivers.geometry->Enumerate("tube", "tube", tube.get(), nullptr, nullptr), kPlugInDone);
        actor* prop = test.scene.actors.GetAt(1);
        prop->BindGeometryMaterials();
        const MaterialRecord* material = prop->geometry->materials[0].material;
        EXPECT_EQ(material->KdColor[1], green);
        EXPECT_EQ(material->textureIndex > 1, green == 0);
        tube->numbMaterials = 0;
    }
    for (int32_t& corner : std::span(tube->sets, size_t(tube->numbSets))) corner += tube->numbVerts;
    EXPECT_EQ(receivers.geometry->Enumerate("tube", "tube", tube.get(), nullptr, nullptr), kPlugInCannot)
        << "no face can be used";
    k3DSuite.CloseImportReceivers();
}

// Only a name without a folder stands for an image that the scene shows, and for no other when it shows two.
TEST_F(Import, AMissingTextureTakesNoOtherModelsImage) {
    const Restoring<decltype(gServices.readImage)> reading(
        gServices.readImage, [](const std::string&) { return new TVLImage(2, 2, 32, false, VLImageMemory::Plain); });
    const auto show = [](const char* path) {
        MaterialRecord material;
        material.textureIndex = gImageMaps.AddTextureMap("hide.png", path);
        gImageMaps.LoadMaterialImages(&material, true, false);
        return material.textureIndex;
    };
    const GeomMeshPtr tube(NewTube({0, 0, 0}, {0, 1, 0}, 0.1f));
    const auto textureOf = [&](const char* file) {
        ImportReceivers receivers;
        k3DSuite.OpenImportReceivers(&receivers);
        ImportedMaterial material;
        material.textureFile = file;
        tube->materials[0].material = &material;
        EXPECT_EQ(receivers.geometry->Enumerate("tube", "tube", tube.get(), nullptr, nullptr), kPlugInDone);
        k3DSuite.CloseImportReceivers();
        actor* prop = test.scene.actors.GetAt(1);
        prop->BindGeometryMaterials();
        return prop->geometry->materials[0].material->textureIndex;
    };
    const int shown = show("C:\\a\\hide.png");
    EXPECT_EQ(textureOf("hide.png"), shown);
    EXPECT_EQ(gImageMaps.TextureMapAt(textureOf("C:\\b\\hide.png"))->path, "C:\\b\\hide.png");
    show("C:\\c\\hide.png");
    EXPECT_EQ(gImageMaps.TextureMapAt(textureOf("hide.png"))->path, "C:\\models\\hide.png");

    const host::TemporaryFolder shipped;
    shipped.Write("own.png");
    AddFavoriteFolder(shipped.Windows(""));
    EXPECT_EQ(gImageMaps.TextureMapAt(textureOf("own.png"))->path, shipped.Windows("own.png"));
    gImageMaps.ReleaseImages();
}

TEST_F(Import, TrianglesBecomeFacesWithTheirColours) {
    k3DSuite.BeginImport(nullptr);
    k3DSuite.SetPhotometryCount(2);
    const PhotometryRecord red{.diffuse = 1, .colour = 0xFF0000, .name = "paint"},
        blue{.diffuse = 0.5f, .colour = 0x0000FF, .name = "paint"};
    k3DSuite.SetPhotometry(1, &red);
    k3DSuite.SetPhotometry(2, &blue);
    k3DSuite.BeginTriangles();
    ResolvedTriangle triangle{.object = 1, .coordinates = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, .photometry = 1};
    EXPECT_EQ(k3DSuite.AddTriangle(&triangle), 0);
    triangle.photometry = 2;
    EXPECT_EQ(k3DSuite.AddTriangle(&triangle), 0);
    ASSERT_EQ(k3DSuite.EndImport(), 0);
    actor* prop = test.scene.actors.GetAt(1);
    prop->BindGeometryMaterials();
    const GeomMesh* mesh = prop->geometry;
    ASSERT_EQ(mesh->numbElems, 2);
    EXPECT_EQ(mesh->materials[mesh->elems[0].material].material->KdColor[0], 1);
    EXPECT_EQ(mesh->materials[mesh->elems[1].material].material->KdColor[2], 0.5f);
    EXPECT_EQ(mesh->elems[0].kind, kFaceElement);
}

}  // namespace
