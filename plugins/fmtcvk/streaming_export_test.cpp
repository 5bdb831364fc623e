#include "plugins/fmtcvk/streaming_export.h"
#include "cvkwriter/factory.h"
#include "cvkwriter/testing/mesh_reader.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/testing/test_host.h"

namespace {

using kvo::MeshReader;
using kvo::ReadRecord;
using testing::ElementsAre;

struct StreamingExportTest : PlugInTest {
    StreamingExportTest() {
        host::PlugModule("CvkWriter.dll", {{"StaticCvkFactory", 0, const_cast<ICvkFactory**>(&StaticCvkFactory)}});
    }
    ~StreamingExportTest() override { host::UnplugModule("CvkWriter.dll"); }

    // The meshes and textures of a file, in their order.
    std::vector<ReadRecord> Records(const std::string& name) {
        const std::string bytes = folder.Read(name);
        kvo::MemBitStream stream;
        stream.Reset(kvo::BitStream::kWrite);
        stream.PutFrom(reinterpret_cast<const uint8_t*>(bytes.data()), 0, bytes.size() * 8);
        stream.Reset(kvo::BitStream::kRead);
        const auto body = kvo::ReadFramed(stream).Open();
        body->GetVarUInt(), body->GetVarUInt();  // version
        return kvo::ReadFramed(*body).children.at(2).children;
    }
};

std::vector<std::string> Names(const std::vector<ReadRecord>& records) {
    std::vector<std::string> names;
    for (const ReadRecord& record : records) names.push_back(record.name);
    return names;
}

float LargestX(const MeshReader& mesh) {
    return std::ranges::max(mesh.positions, {}, &kvo::Vec3::x).x;
}

TEST_F(StreamingExportTest, WritesAnObjectForEachFigure) {
    TestMesh prop = host.scene[1];
    prop.internalName = "ball";
    prop.faces.push_back({{0, 1}, {}});  // a line
    host.scene.push_back(prop);
    for (MaterialRecord& material : host.scene[0].materials) material.textureIndex = 3;
    ASSERT_EQ(host.Export(folder.Windows("scene.cvk")), 0);

    const std::vector<ReadRecord> records = Records("scene.cvk");
    ASSERT_THAT(Names(records), ElementsAre("umf", "umf", "txm", "txm")) << "each material brings its own";
    const MeshReader ball(records[0]), figure(records[1]);
    EXPECT_EQ(ball.triangles.size(), 2u);
    EXPECT_EQ(ball.positions.size(), 4u);
    EXPECT_EQ(figure.triangles.size(), 14u) << "the cube and the plate of figure 1";
    EXPECT_EQ(figure.positions.size(), 12u);
    EXPECT_NEAR(LargestX(figure), 3, 0.01);
    std::map<int, int> trianglesOfGroup;
    for (const int group : figure.groupOfFace) ++trianglesOfGroup[group];
    EXPECT_THAT(trianglesOfGroup, ElementsAre(std::pair(0, 10), std::pair(1, 2), std::pair(2, 2)))
        << "red, green, and what has no texture coordinates";
    EXPECT_EQ(host.largestProgress, 10000);
}

TEST_F(StreamingExportTest, WritesAFileForEachFrame) {
    host.scene[1].moveWithFrame = 1;
    host.lastFrame = 2;
    ASSERT_EQ(host.Export(folder.Windows("my_walk_0003.cvk")), 0);
    for (const int frame : {0, 1, 2})
        EXPECT_NEAR(LargestX(MeshReader(Records("my_walk_000" + std::to_string(frame) + ".cvk")[0])), 3 + frame, 0.01);
    EXPECT_EQ(folder.Read("my_walk_0003.cvk"), "");

    EXPECT_EQ(CorviskFramePath("C:\\a_1\\walk.cvk", 12345), "C:\\a_1\\walk_12345.cvk");
    EXPECT_EQ(CorviskFramePath("C:\\take2.cvk", 7), "C:\\take2_0007.cvk");
}

TEST_F(StreamingExportTest, AsksBeforeASeriesReplacesFiles) {
    host.lastFrame = 2;
    folder.Write("walk_0002.cvk", "mine");
    EXPECT_EQ(ExportAnswering("walk_1.cvk", "key escape"), kPlugInCancelled);
    EXPECT_EQ(folder.Read("walk_0000.cvk") + folder.Read("walk_0002.cvk"), "mine");
    EXPECT_EQ(ExportAnswering("walk_1.cvk", "press Replace"), 0);
    EXPECT_NE(folder.Read("walk_0002.cvk"), "mine");
}

TEST_F(StreamingExportTest, LeavesTheOldFileWhenItFails) {
    folder.Write("old.cvk", "old");
    host.cancelled = true;
    EXPECT_EQ(host.Export(folder.Windows("old.cvk")), kPlugInCancelled);
    host.cancelled = false;
    host.cancelsBeyond = 3000;
    EXPECT_EQ(host.Export(folder.Windows("old.cvk")), kPlugInCancelled);
    EXPECT_LT(host.largestProgress, 5000) << "in the middle of the first mesh";
    host.cancelsBeyond = INT32_MAX;
    for (TestMesh& mesh : host.scene) mesh.isMarked = false;
    EXPECT_EQ(host.Export(folder.Windows("old.cvk")), kPlugInCancelled);
    host.scene = TestScene();
    EXPECT_EQ(host.Export(folder.Windows("missing") + "\\a.cvk"), kPlugInCancelled);
    EXPECT_THAT(host.messages, ElementsAre(testing::HasSubstr("nothing that was chosen has faces"),
                                           testing::HasSubstr("cannot be written")));
    host::UnplugModule("CvkWriter.dll");
    EXPECT_EQ(host.Export(folder.Windows("old.cvk")), kPlugInBadParameter);
    EXPECT_EQ(folder.Read("old.cvk"), "old");
}

TEST_F(StreamingExportTest, ShowsTexturesFromBelow) {
    ASSERT_EQ(AcquireSuites(host.head.basicSuite), 0);
    SceneAccessInfo scene;
    gSuite3D->OpenSceneAccess(&scene);
    CorviskTexture texture(*scene.access, 3);
    EXPECT_STREQ(texture.GetName(), "map.png");
    const auto* lowest = static_cast<const uint8_t*>(texture.GetRow(0));
    EXPECT_THAT(std::vector(lowest, lowest + 3), ElementsAre(0, 0, 255));
    ReleaseSuites(host.head.basicSuite);
}

TEST_F(StreamingExportTest, ExplainsWhyAnExportFails) {
    ExpectFailedExportsToBeExplained("scene.cvk");
}

TEST_F(StreamingExportTest, BeginsNoSeriesThatHasAnEmptyFrame) {
    for (TestMesh& mesh : host.scene) mesh.lastFrameShown = 1;
    host.lastFrame = 2;
    EXPECT_EQ(host.Export(folder.Windows("walk.cvk")), kPlugInCancelled);
    EXPECT_TRUE(std::filesystem::is_empty(folder.Host()));
}

}  // namespace
