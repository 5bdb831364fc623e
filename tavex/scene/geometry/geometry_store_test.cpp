#include "tavex/scene/geometry/geometry_store.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "macshim/resources/resource_manager.h"
#include "platform/testing/temporary_folder.h"
#include "tavex/base/arrays.h"
#include "tavex/fileformat/testing/program_folder.h"
#include "tavex/scene/geometry/geometry_record.h"
#include "tavex/scene/geometry/testing/test_meshes.h"
#include "tavex/scene/services.h"

using testing::HasSubstr;

namespace {

constexpr char kTwoGroups[] = "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\ng left\nusemtl skin\nf 1 2 3\ng right\nf 1 3 4\n";

class GeometryStore : public testing::Test {
  protected:
    GeometryStore() {
        folder.Write("prop.obj", kTwoGroups);
        gServices.showAlert = [this](const std::string& text, int32_t) { return alerts.push_back(text), 1; };
    }
    ~GeometryStore() override { gServices.showAlert = nullptr; }

    TestProgramFolder folder;
    std::vector<std::string> alerts;
    CGeometryCache cache;
};

}  // namespace

TEST_F(GeometryStore, ObjFilesComeFromTheirResourceFileUntilTheyChange) {
    const std::string path = folder.Windows("prop.obj");
    const GeomMeshPtr first(LoadObjThroughResourceCache(path, 0, 0));
    ASSERT_TRUE(first);
    EXPECT_TRUE(std::filesystem::exists(folder.Host("prop.rsr")));

    std::filesystem::remove(folder.Host("prop.obj"));
    const GeomMeshPtr second(LoadObjThroughResourceCache(path, 0, 0));
    ASSERT_TRUE(second);
    EXPECT_TRUE(second->IsInGroup(1, GeomFindGroup(second.get(), "right"))) << "with the names of its groups";
    EXPECT_STREQ(second->materials[0].name, "skin");

    folder.Write("prop.obj", "v 0 0 0\nv 1 0 0\nv 1 1 0\nf 1 2 3\n");
    std::filesystem::last_write_time(folder.Host("prop.obj"),
                                     std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_EQ(GeomMeshPtr(LoadObjThroughResourceCache(path, 0, 0))->numbElems, 1);

    const host::TemporaryFolder elsewhere;
    elsewhere.Write("prop.obj", kTwoGroups);
    EXPECT_TRUE(GeomMeshPtr(LoadObjThroughResourceCache(elsewhere.Windows("prop.obj"), 0, 0)));
    EXPECT_FALSE(std::filesystem::exists(elsewhere.Host("prop.rsr"))) << "a scene does not write where it likes";

    folder.Write("bad.obj", "v 0 0 0\nf 1 2 3\n");
    EXPECT_TRUE(alerts.empty());
    EXPECT_TRUE(GeomMeshPtr(LoadObjThroughResourceCache(folder.Windows("bad.obj"), 0, 0))) << "without its face";
    EXPECT_FALSE(LoadObjThroughResourceCache(folder.Windows("none.obj"), 0, 0));
    ASSERT_EQ(alerts.size(), 2u);
    EXPECT_THAT(alerts[0], testing::AllOf(HasSubstr("bad.obj"), HasSubstr("Line 2")));
    EXPECT_THAT(alerts[1], HasSubstr("none.obj"));
}

TEST_F(GeometryStore, AFigureGetsTheMeshThatItsObjFileHasNow) {
    const auto meshOfFigure = [&] {
        constexpr int kMeshOfObj = 13;
        return gGeometryCache.Find("left", kMeshOfObj, OpenGeometryOfObj(folder.Windows("prop.obj")), true, true);
    };
    GeomMesh* const before = meshOfFigure();
    ASSERT_TRUE(before);
    EXPECT_EQ(meshOfFigure(), before) << "figures share it";
    folder.Write("prop.obj", "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\ng left\nf 1 2 3\nf 1 3 4\n");
    std::filesystem::last_write_time(folder.Host("prop.obj"),
                                     std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    GeomMesh* const after = meshOfFigure();
    ASSERT_TRUE(after);
    EXPECT_EQ(after->numbElems, 2);
    EXPECT_EQ(before->numbElems, 1) << "the figure that is there keeps its own";
    for (GeomMesh* mesh : {before, before, after}) EXPECT_TRUE(gGeometryCache.Release(mesh));
}

TEST_F(GeometryStore, SharesMeshesAndGivesMemoryBack) {
    const std::string path = folder.Windows("prop.obj");
    ASSERT_TRUE(ConvertObjToResourceGeom(path, path, 20, true, 0, 0));
    const int file = OpenGeometryCompanion(path);
    ASSERT_NE(file, -1);

    GeomMesh* left = cache.Find("left", 20, file, true, true);
    ASSERT_TRUE(left);
    EXPECT_EQ(left->numbVerts, 3);
    EXPECT_EQ(cache.Find("left", 20, file, true, true), left);
    EXPECT_EQ(cache.Find("middle", 20, file, true, true), nullptr);
    EXPECT_TRUE(cache.Release(left));
    EXPECT_TRUE(cache.Holds(left));
    EXPECT_TRUE(cache.Release(left));
    EXPECT_FALSE(cache.Holds(left));
    EXPECT_FALSE(cache.Release(left));

    EXPECT_TRUE(cache.LoadActorResource(20, file, false));
    EXPECT_TRUE(cache.Find("left", 20, file, false, false));
    GeomMesh* right = cache.Find("right", 20, file, false, true);
    cache.PurgeUnused();
    EXPECT_FALSE(cache.Find("left", 20, file, false, false));
    EXPECT_TRUE(cache.Holds(right));
    CloseResFile(int16_t(file));
}

TEST_F(GeometryStore, ReadsGeometryFiles) {
    GeometryRecord record{"hand", MeshFromObj(kTwoGroups)};
    const std::vector<uint8_t> data = WriteGeometryRecords({&record, 1});
    folder.Write("parts.geo", {data.begin(), data.end()});
    folder.Write("cut.geo", {data.begin(), data.end() - 9});
    const std::string path = folder.Windows("parts.geo");

    EXPECT_FALSE(cache.LoadGeomFile(0, 0, folder.Windows("none.geo"), true));
    EXPECT_TRUE(alerts.empty());
    EXPECT_FALSE(cache.LoadGeomFile(0, 0, folder.Windows("cut.geo"), true));
    EXPECT_THAT(alerts, testing::ElementsAre(HasSubstr("cut.geo")));
    EXPECT_TRUE(cache.LoadGeomFile(0, 0, path, true));
    EXPECT_TRUE(cache.Find("hand", 0, 0, false, false, path));
}
