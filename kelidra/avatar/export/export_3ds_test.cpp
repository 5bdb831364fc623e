#include "kelidra/avatar/export/export_3ds.h"

#include "kelidra/engine/files/testing/caught_messages.h"
#include "kelidra/engine/mesh/import_3ds.h"
#include "kelidra/engine/testing/soft_device.h"
#include "platform/files.h"

namespace kelidra {
namespace {

using testing::ElementsAre;

struct Export3ds : testing::Test {
    Export3ds() { host::SetCurrentDirectoryA(folder.Windows().c_str()); }
    ~Export3ds() override { host::SetCurrentDirectoryA(before.c_str()); }

    int Textured(int width, int height) {
        CMaterial* material = gMaterialTable.Allocate();
        material->name = std::to_string(gMaterialTable.IndexOf(material));
        material->SetTexture(PlainTexture(width, height, {}));
        return gMaterialTable.IndexOf(material);
    }

    SoftDevice device;
    std::string before = host::CurrentDirectory();
    host::TemporaryFolder folder;
    CExportAtlas atlas;
};

TEST_F(Export3ds, TheAtlasFillsColumnsWithTheLargeFirstAndLeavesOutWhatHasNoRoom) {
    CMesh mesh;
    for (const int size : {256, 64, 256, 256, 256, 600}) mesh.faces.push_back({Textured(size, size)});
    EXPECT_FALSE(atlas.Build(mesh, 512, 512));
    std::vector<std::array<float, 3>> places;
    for (const CAtlasEntry& entry : atlas.entries) places.push_back({entry.x, entry.y, entry.placedWidth});
    using Place = std::array<float, 3>;
    EXPECT_THAT(places, ElementsAre(Place{0, 0, 128}, Place{0, 128, 128}, Place{0, 256, 128}, Place{0, 384, 128},
                                    Place{128, 0, 64}));

    mesh.faces[1].uv[1] = mesh.faces[5].uv[1] = {1, 1};
    atlas.RemapTexCoords(mesh);
    // Corners show the last pixel of their own texture, and nothing of the next one.
    EXPECT_EQ(mesh.faces[1].uv[0].u * 512, 128.5f);
    EXPECT_EQ(mesh.faces[1].uv[0].v * 512, 511.5f);
    EXPECT_EQ(mesh.faces[1].uv[1].v * 512, 448.5f);
    EXPECT_EQ(mesh.faces[5].uv[1].u * 512, 127.5f);
}

TEST_F(Export3ds, TheSidesOfAFoldShareNoCorner) {
    auto mesh = std::make_shared<CMesh>();
    const int cloth = Textured(256, 256);
    mesh->vertices = {{0, 0, 0}, {1, 0, 0}, {0, 2, 0}, {0, 2, 0.1f}, {1, -2, 0}};
    mesh->faces = {{cloth, 0, false, {0, 1, 2}}, {cloth, 0, false, {1, 0, 3}}, {cloth, 0, false, {1, 0, 4}}};
    mesh->parts = {{.name = "hem", .vertexCount = 5, .faceCount = 3}};
    mesh->LinkParts();
    host::FileReplacement output;
    ASSERT_TRUE(
        C3dsExporter().Export3DS(*CSceneObject::Create(mesh), "hem.3ds", "hem.jpg", {}, 512, 512, atlas, output));
    ASSERT_TRUE(output.Commit());
    const Database3ds file = ReadDatabase3ds(folder.Read("hem.3ds")).value();
    EXPECT_EQ(file.meshes.at(0).vertices.size(), 7u);
}

TEST_F(Export3ds, HandsGoOutAsTheyRest) {
    auto mesh = std::make_shared<CMesh>();
    mesh->vertices = {{0, 0, 0}, {1, 0, 0}, {0, 2, 0}};
    mesh->faces = {{Textured(256, 256), 0, false, {0, 1, 2}}};
    mesh->parts = {{.name = "main-d", .position = {-5, 10, 1}, .vertexCount = 3, .faceCount = 1}};
    mesh->LinkParts();
    host::FileReplacement output;
    ASSERT_TRUE(
        C3dsExporter().Export3DS(*CSceneObject::Create(mesh), "hand.3ds", "hand.jpg", {}, 512, 512, atlas, output));
    ASSERT_TRUE(output.Commit());
    const Point3ds thumb = ReadDatabase3ds(folder.Read("hand.3ds")).value().meshes.at(0).vertices.at(2);
    EXPECT_THAT((std::array{thumb.x, thumb.y, thumb.z}), ElementsAre(-5, 3, 10)) << "it was above the wrist";
}

TEST_F(Export3ds, WritesWhatReadsBackAsTheSameFigure) {
    auto mesh = std::make_shared<CMesh>();
    const int skin = Textured(256, 256);
    mesh->vertices = {{0, 0, 0}, {1, 0, 0}, {0, 2, 0}, {1, 2, 2}};
    mesh->faces = {{skin, 1, false, {0, 1, 2}}, {skin, 1, false, {2, 1, 3}, {{{0, 0}, {1, 1}, {0, 0}}}}};
    mesh->parts = {{.name = "avatar", .position = {0, 10, 0}},
                   {.name = "epaul-g", .position = {5, 0, 1}, .vertexCount = 4, .faceCount = 2, .parent = 0}};
    mesh->LinkParts();
    PartNameMap names;
    InitPartNameMap(names);
    C3dsExporter exporter;
    exporter.SetMemberNames(&names);
    const auto object = CSceneObject::Create(mesh);
    host::FileReplacement output;
    ASSERT_TRUE(exporter.Export3DS(*object, "a long avatar name.3ds", "x\\a long avatar name.jpg", {}, 512, 512, atlas,
                                   output));
    ASSERT_TRUE(output.Commit());

    const Database3ds file = ReadDatabase3ds(folder.Read("a long avatar name.3ds")).value();
    EXPECT_EQ(file.materials.at(0).texture, "a long avatar name.jpg");
    EXPECT_EQ(file.meshes.at(0).vertices.size(), 5u) << "one place has two texture coordinates";
    EXPECT_EQ(file.nodes.at(1).name, "l_shouldr2");
    EXPECT_EQ(file.nodes[1].parent, "$$$DUMMY.a long ava");
    const CaughtMessages messages;
    const MeshPtr read = ImportSceneMesh3DS("a long avatar name.3ds", false);
    EXPECT_THAT(messages.texts, ElementsAre("CANNOT LOAD\na long avatar name.jpg\n")) << "it has not been painted";
    EXPECT_EQ(read->vertices, mesh->vertices);
    EXPECT_EQ(read->parts[1].position, mesh->parts[1].position);
    EXPECT_EQ(folder.Read("3DSLog.txt"), "");

    EXPECT_FALSE(exporter.Export3DS(*object, "no\\folder.3ds", "a.jpg", {}, 512, 512, atlas, output));
    EXPECT_THAT(folder.Read("3DSLog.txt"), testing::HasSubstr("folder.3ds"));
}

}  // namespace

}  // namespace kelidra
