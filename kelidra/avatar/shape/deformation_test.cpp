#include "kelidra/avatar/shape/deformation.h"

#include <gmock/gmock.h>

#include "kelidra/avatar/motion/gestures.h"
#include "kelidra/avatar/shape/presets.h"
#include "kelidra/engine/files/testing/caught_messages.h"
#include "kelidra/engine/testing/data_folder.h"

namespace kelidra {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// A trunk from y = 10 to 30 with a head on it and a hat on that; relative.
CMesh Doll() {
    CMesh mesh;
    mesh.vertices = {{4, 0, 2}, {-4, 10, -2}, {4, 20, 2}, {1, 1, 1}};
    mesh.parts = {{.name = "root"},
                  {.name = "trunk", .position = {0, 10, 0}, .vertexCount = 3, .parent = 0},
                  {.name = "head", .position = {0, 20, 0}, .firstVertex = 3, .vertexCount = 1, .parent = 1},
                  {.name = "hat", .position = {0, 5, 0}, .firstVertex = 4, .parent = 2}};
    mesh.LinkParts();
    return mesh;
}

// In its frame z is up. The curve has the same value all along, and acts from -1 to 1 times.
std::string DeformationOf(const std::string& settings, const std::string& curve) {
    return "[TYPE]|DEFORMATION|[Settings]|ref,trunk|rot,-90,180,0,deg|" + settings + "|[Members]|trunk|[" + curve +
           "]|Michu,ON,-1,1|Linear|scale,0.5|0,1|1,1";
}

MATCHER_P(IsNear, wanted, "") {
    *result_listener << arg.x << ", " << arg.y << ", " << arg.z;
    return arg.IsWithin(wanted, 0.1f);
}

TEST(DeformCurve, FollowsItsPoints) {
    const auto cubic = [](float x) { return x * x * x - x; };
    const struct {
        const char* what;
        CurveShape::Kind kind;
        std::vector<CVector2> points;
        float x, y;
    } cases[] = {
        {"a line", CurveShape::Kind::Linear, {{0, 0}, {0.5f, 1}, {1, 0}}, 0.75f, 0.5f},
        {"a spline is exact for a cubic",
         CurveShape::Kind::Spline,
         {{0, 0}, {0.2f, cubic(0.2f)}, {0.3f, cubic(0.3f)}, {0.8f, cubic(0.8f)}, {1, 0}},
         0.5f,
         cubic(0.5f)},
        {"three points make lines", CurveShape::Kind::Spline, {{0, 0}, {0.5f, 1}, {1, 0}}, 0.25f, 0.5f},
        {"so do two at one x", CurveShape::Kind::Spline, {{0, 0}, {0.5f, 1}, {0.5f, 3}, {1, 3}}, 0.75f, 3},
        {"points far outside", CurveShape::Kind::Linear, {{-9, 2}, {1e30f, 2}}, 0.5f, 2},
        {"no points", CurveShape::Kind::Spline, {}, 0.5f, 0},
    };
    for (const auto& c : cases) {
        CDeformCurve curve;
        curve.kind = c.kind, curve.points = c.points, curve.scale = 2;
        EXPECT_TRUE(curve.SampleIfDirty());
        EXPECT_NEAR(curve.scaledTable[int(c.x * CDeformCurve::kSampleCount)], 2 * c.y, 0.02f) << c.what;
        EXPECT_EQ(curve.rawTable.back(), curve.rawTable.end()[-2]) << c.what;
    }
}

TEST(Deformation, WidensAndStretchesItsMembersAndCarriesTheirChildren) {
    const struct {
        const char *settings, *curve;
        float weight;
        CVector lowest, middle, head;
    } cases[] = {
        {"AutoLg|LeftRight", "LeftCurve", 0.5f, {4, 0, 2}, {-4, 10, -2}, {0, 20, 0}},
        {"AutoLg|LeftRight", "LeftCurve", 1, {6, 0, 2}, {-6, 10, -2}, {0, 20, 0}},
        {"AutoLg", "LeftCurve", 0, {4, 0, 2}, {-2, 10, -2}, {0, 20, 0}},
        {"Length,5,15|FrontBack", "FrontCurve", 1, {4, 0, 2}, {-4, 10, -3}, {0, 20, 0}},
        {"Length,-0.01,20.01", "StretchCurve", 1, {4, 0, 2}, {-4, 15, -2}, {0, 30, 0}},
        {"Length,3,3", "StretchCurve", 1, {4, 0, 2}, {-4, 10, -2}, {0, 20, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.settings) + " " + c.curve);
        CMesh mesh = Doll();
        CDeformation deformation;
        const DataFolder folder;
        ASSERT_TRUE(deformation.Read(folder.WriteText("a.dfm", DeformationOf(c.settings, c.curve)), &mesh));
        deformation.SetWeight(c.weight);
        deformation.Apply(&mesh);
        EXPECT_THAT(mesh.vertices[0], IsNear(c.lowest));
        EXPECT_THAT(mesh.vertices[1], IsNear(c.middle));
        EXPECT_THAT(mesh.parts[2].position, IsNear(c.head));
        EXPECT_THAT(mesh.parts[3].position, IsNear(CVector{0, 5, 0}));
        EXPECT_EQ(mesh.vertices[3], (CVector{1, 1, 1}));
        EXPECT_FALSE(deformation.UpdateCurves());
    }
}

TEST(Deformation, IsWrittenAsItIsRead) {
    const DataFolder folder;
    CMesh first = Doll(), second = Doll();
    CDeformation original, copy;
    ASSERT_TRUE(original.Read(folder.WriteText("a.dfm", DeformationOf("AutoLg|LeftRight", "LeftCurve")), &first));
    ASSERT_TRUE(original.Write(folder.Path("b.dfm"), &first));
    EXPECT_THAT(folder.Read("b.dfm"), HasSubstr("   ref ,trunk\r\n"));
    EXPECT_THAT(folder.Read("b.dfm"), Not(HasSubstr("RightCurve")));
    EXPECT_FALSE(original.Write(folder.Path("missing\\b.dfm"), &first));

    ASSERT_TRUE(copy.Read(folder.Path("b.dfm"), &second));
    original.Apply(&first);
    copy.Apply(&second);
    for (size_t i = 0; i < first.vertices.size(); ++i) EXPECT_THAT(second.vertices[i], IsNear(first.vertices[i]));
    EXPECT_NE(second.vertices, Doll().vertices);
}

struct Presets : testing::Test {
    Presets() { folder.WriteText("wide.dfm", DeformationOf("AutoLg|LeftRight", "LeftCurve")); }

    std::vector<std::string> Names(CMichuGadget& gadget) {
        std::vector<std::string> names;
        for (const MichuSlot* slot = gadget.FirstSlot(); slot; slot = gadget.NextSlot(*slot)) {
            names.push_back(slot->menuName + "/" + slot->presetName);
        }
        return names;
    }
    void ReadSection(const std::string& lines) {
        CDPFile file = folder.Sections("[DEFORMATIONS]|" + lines);
        presets.ReadSection(file, folder.Path(), &mesh);
    }

    DataFolder folder;
    CaughtMessages messages;
    CMesh mesh = Doll();
    CMichuGadget presets{nullptr};
};

TEST_F(Presets, ComeInBlocksAndAreKeptInTheirOrder) {
    CDPFile file = folder.Sections(
        "[DEFORMATIONS]|MICHU,5,Trunk,Waist,1,0|wide.dfm|EndMICHU|MICHU,2,,Waist,0.5,0|wide.dfm|gone.dfm|EndMICHU");
    ASSERT_TRUE(CMichuGadget::HasSection(file));
    EXPECT_EQ(presets.ReadBlock(file, folder.Path(), &mesh, 10, "Shape"), 1);
    EXPECT_EQ(presets.ReadBlock(file, folder.Path(), &mesh, 10, "Shape"), 2);
    EXPECT_EQ(presets.ReadBlock(file, folder.Path(), &mesh, 10, "Shape"), CMichuGadget::kNoSlot);
    EXPECT_THAT(Names(presets), ElementsAre("Shape/Waist", "Trunk/Waist"));
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("gone.dfm")));

    presets.RefreshWeights();
    EXPECT_TRUE(presets.UpdateAll());
    presets.ApplyAll(&mesh);
    EXPECT_NEAR(mesh.vertices[0].x, 6, 0.01f);
    EXPECT_FALSE(presets.UpdateAll());

    presets.FreeSlot(1);
    EXPECT_TRUE(presets.UpdateAll());
    EXPECT_THAT(Names(presets), ElementsAre("Shape/Waist"));
}

TEST_F(Presets, GoThroughAnAvatarFile) {
    ReadSection("MICHU,2,,Waist,0.7,Menu,10,Trunk|wide.dfm,ON|wide.dfm,OFF|MICHU,1,,Hips,0.25|wide.dfm");
    CDPFile file;
    file.Create(folder.Path("a.mib"), "VARNEL", "1.0a", "Varnel");
    presets.WriteSection(file, folder.Path());
    ASSERT_TRUE(file.Write());
    EXPECT_THAT(folder.Read("a.mib"),
                HasSubstr("  MICHU, 2, ,Waist,0.70  ,Menu,10,Trunk\r\n   wide.dfm,ON  \r\n   wide.dfm,OFF \r\n;---"));

    CMichuGadget again(nullptr);
    ASSERT_TRUE(file.Read(folder.Path("a.mib")));
    again.ReadSection(file, folder.Path(), &mesh);
    EXPECT_THAT(Names(again), ElementsAre("Trunk/Hips", "Trunk/Waist"));
    EXPECT_EQ(again.Slot(again.FindSlot("trunk", "hips"))->weight, 0.25f);
}

TEST_F(Presets, BeyondTheLastSlotAreDropped) {
    std::string lines;
    for (int i = 0; i < 300; ++i) lines += "MICHU,1,,P" + std::to_string(i) + ",1|";
    ReadSection(lines + "wide.dfm");
    EXPECT_EQ(Names(presets).size(), 255u);
}

TEST_F(Presets, FollowTheCurvesOfAGesture) {
    ReadSection("MICHU,1,,Waist,0,Menu,10,Trunk|wide.dfm");
    CAnimation gesture;
    gesture.michuCurves = {{"Waist", "Trunk", -1, {{2, 1}, {4, 0.5f}}}, {"Other", "Trunk", -1, {{1, 1}}}};
    const struct { float from, to, weight; } steps[] = {{0, 1, 0.5f}, {1, 3, 0.75f}, {3, 9, 0.5f}, {9, 1, 0.75f}};
    for (const auto& step : steps) {
        presets.AnimateWeights(gesture, step.from, step.to);
        EXPECT_FLOAT_EQ(presets.Slot(1)->weight, step.weight) << step.to;
    }
}

}  // namespace
}  // namespace kelidra
