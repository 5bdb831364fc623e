#include "tavex/scene/export_receiver.h"
#include "tavex/scene/geometry_enumerator.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

struct Counts : ExportReceiver {
    int AddExportCoords(int count, const Vector3*) override {
        points += count;
        return 0;
    }
    int AddExportTexCoords(int, const GeomTexVertex*) override { return 0; }
    int AddExportNormals(int count, const Vector3*) override {
        normals += count;
        return 0;
    }
    int AddExportTriangleTexIndices(int, const int32_t*, int) override { return 0; }
    int AddExportTriangle(int, const int32_t*, int) override { return ++triangles == refuseAt ? -7 : 0; }

    int points = 0, normals = 0, triangles = 0, refuseAt = -1;
};

}  // namespace

TEST(ActorExport, GivesMarkedMeshesAndTellsWhyNot) {
    SmallFigure test;
    actor* hand = test.Part("lHand");
    int triangles = 0, polygons = 0, vertices = 0, texVertices = 0, largest = 0;
    const auto count = [&](actor* part) {
        return part->CountExportGeometry(&triangles, &polygons, &vertices, &texVertices, &largest);
    };
    EXPECT_EQ(count(test.Part("BODY")), 1);
    EXPECT_EQ(count(hand), 3);
    hand->SetMarked(true);
    EXPECT_EQ(count(hand), 0);
    EXPECT_EQ(triangles, 64);
    EXPECT_EQ(polygons, 32);
    EXPECT_EQ(vertices, 40);
    EXPECT_EQ(largest, 4);

    Counts whole, points, refusing;
    EXPECT_EQ(hand->ExportGeometry(whole, 0, 0, true), 0);
    EXPECT_EQ(whole.triangles, 64);
    EXPECT_EQ(whole.normals, 40);
    EXPECT_EQ(hand->ExportGeometry(points, 0, 0, false), 0);
    EXPECT_EQ(points.triangles, 0);
    refusing.refuseAt = 3;
    EXPECT_EQ(hand->ExportGeometry(refusing, 0, 0, true), -7);
    EXPECT_EQ(refusing.triangles, 3);
}

// The neighbour across a seam may hold what it last showed on the screen.
TEST(ActorExport, FollowsOnlyNeighboursThatAreExported) {
    SmallFigure test;
    actor *hand = test.Part("lHand"), *arm = test.Part("lForeArm");
    struct Places : Counts {
        int AddExportCoords(int count, const Vector3* places) override {
            for (int i = 0; i < count; ++i) farthest = std::max(farthest, Length(places[i]));
            return 0;
        }
        float farthest = 0;
    } places;
    hand->SetMarked(true);
    test.scene.drawingState = 1;
    {
        const Restoring overlay(gOverlayDraw, true);
        Matrix4 toScreen;
        MatrixScale(500, 500, 500, toScreen);
        arm->UpdateDisplayGeometry(toScreen);
    }
    EXPECT_EQ(hand->ExportGeometry(places, 0, 0, true), 0);
    arm->SetMarked(true);
    EXPECT_EQ(hand->ExportGeometry(places, 0, 0, true), 0);
    EXPECT_LT(places.farthest, 1);
}

// Plug-ins get meshes in the world with normals, whatever the view shows.
TEST(ActorExport, ReportsPosedMeshes) {
    struct Report : TvxGeometryEnumerator {
        int32_t Enumerate(const char* name, const char*, GeomMesh* mesh, const Vector3* normals,
                          const Vector3*) override {
            names.push_back(name);
            for (int i = 0; i < mesh->numbVerts; ++i) {
                highest = std::max(highest, mesh->verts[i].y);
                EXPECT_NEAR(Length(normals[i]), 1, 1e-3);
            }
            return names.size() == refuseAt;
        }
        std::vector<std::string> names;
        float highest = 0;
        size_t refuseAt = 0;
    };
    SmallFigure test;
    test.Turn("lShldr", 2, 90);
    test.scene.displayStyle = kWireframe;
    Report report;
    test.scene.geometryEnumerator = &report;
    EXPECT_EQ(test.Part("lHand")->Draw({}), 0);
    test.Part("head")->SetVisible(false);
    EXPECT_EQ(test.Part("head")->Draw({}), 0);
    EXPECT_THAT(report.names, testing::ElementsAre("lHand:1", "head:1")) << "hidden parts too";
    EXPECT_NEAR(report.highest, 1.19, 0.01);
    report.refuseAt = 3;
    EXPECT_EQ(test.Part("hip")->Draw({}), -1);
    test.scene.geometryEnumerator = nullptr;
}

TEST(ActorExport, WritesRibOfWhatIsShown) {
    SmallFigure test;
    actor* hand = test.Part("lHand");
    const auto write = [&] {
        char* text = nullptr;
        size_t size = 0;
        std::FILE* file = open_memstream(&text, &size);
        hand->WriteRib(file);
        std::fclose(file);
        std::string result(text, size);
        free(text);
        return result;
    };
    const std::string text = write();
    EXPECT_THAT(text, testing::StartsWith("AttributeBegin\nAttribute \"identifier\" \"shadinggroup\" [\"lHand\"]\n"));
    EXPECT_THAT(text, testing::HasSubstr("PointsGeneralPolygons  [1 1 "));
    EXPECT_THAT(text, testing::EndsWith("]\nAttributeEnd\n"));
    hand->displayName = "5\" \\ hand";
    EXPECT_THAT(write(), testing::HasSubstr("[\"5\\\" \\\\ hand\"]\n")) << "a string as RIB wants it";
    hand->SetVisible(false);
    EXPECT_EQ(write(), "");
}

TEST(ActorExport, DropsToTheFloorAndHoldsStill) {
    SmallFigure test;
    actor* box = test.NewActor("box", test.root, kPropType);
    box->CreateStandardChannels();
    box->SetGeometry(NewTube({0, 0.3f, 0}, {0, 0.5f, 0}, 0.05f));
    box->DropToFloor(0);
    EXPECT_NEAR(box->FindChannelById(kTranslateYId)->GetValue(), -0.3, 1e-5);

    actor* const slope = test.NewActor("slope", test.root, kPropType);
    slope->CreateStandardChannels();
    slope->FindChannelById(kRotateZId)->SetValue(60);
    actor* const carried = test.NewActor("carried", slope, kPropType);
    carried->CreateStandardChannels();
    carried->SetGeometry(NewTube({0, 0.3f, 0}, {0, 0.5f, 0}, 0.05f));
    test.scene.UpdateAll();
    carried->DropToFloor(0);
    EXPECT_NEAR(carried->WorldBounds().minimum.y, 0, 1e-4);

    box->SetStatic(true);
    EXPECT_TRUE(box->IsStatic());
    test.scene.animController->SetCurrentFrame(9, false, false);
    EXPECT_NEAR(box->FindChannelById(kTranslateYId)->GetValue(), -0.3, 1e-5);
}
