#include "cvkwriter/mesh/mesh_object.h"

#include <gmock/gmock.h>

#include <numbers>

#include "cvkwriter/mesh/triangle_mesh.h"

using namespace kvo;
using testing::ElementsAre;

namespace {

std::vector<std::string> Keys(const PropertyDictionary& properties) {
    std::vector<std::string> keys;
    properties.ForEach([&](const auto& entry) { keys.push_back(entry.key); });
    return keys;
}

// Two triangles of a square in the plane z = 0, seen from above.
std::unique_ptr<DuTrans> Square(std::unique_ptr<MaterialGroupSet> groups = nullptr) {
    auto object = std::make_unique<DuTrans>();
    object->positions = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}};
    object->SetMesh(std::make_unique<DuTriang>());
    if (groups) {
        groups->Attach(object->Mesh());
        object->SetMaterialGroups(std::move(groups));
    }
    object->SetTriangles({{0, 1, 2}, {0, 2, 3}});
    return object;
}

}  // namespace

TEST(MeshObject, KeepsPropertiesInAnOrderThatDependsOnTheirNames) {
    PropertyDictionary properties;
    for (const char* key : {"b", "a", "name", "A", "`"}) properties.Set(key, "1");
    // "A" and "`" share a chain: the newer one comes first.
    EXPECT_THAT(Keys(properties), ElementsAre("`", "A", "a", "b", "name"));
    properties.Set("a", "2");
    properties.Set("b", nullptr);
    EXPECT_EQ(properties.Count(), 4);
    EXPECT_STREQ(properties.Find("a"), "2");
    EXPECT_EQ(properties.Find("b"), nullptr);

    for (int i = 0; i < 1000; ++i) properties.Set("key " + std::to_string(i), std::to_string(i).c_str());
    EXPECT_EQ(properties.Count(), 1004);
    EXPECT_STREQ(properties.Find("key 777"), "777");
    EXPECT_EQ(Keys(properties).size(), 1004u);
}

TEST(MeshObject, IsScaledTurnedAndMovedToItsPlace) {
    const float quarter = std::numbers::pi_v<float> / 2;
    const XFormRecord placed = XFormRecord::FromAxis(2, {0, 0, 5}, quarter, {10, 0, 0});
    const Vec3 p = placed.Place({1, 0, 3});
    EXPECT_NEAR(p.x, 10, 1e-5f);
    EXPECT_NEAR(p.y, -2, 1e-5f);
    EXPECT_NEAR(p.z, 6, 1e-5f);
    EXPECT_NEAR(placed.Angle(), quarter, 1e-6f);
    EXPECT_FALSE(placed.IsIdentity());
    EXPECT_TRUE((XFormRecord{.w = -1}.IsIdentity()));
}

TEST(MeshObject, HasOneLevelOfDetailWithoutHistory) {
    DuTrans empty;
    EXPECT_EQ(empty.MaxFaceCount(), 0);
    const auto square = Square();
    int least, current, most;
    square->FaceCountRange(least, current, most);
    EXPECT_THAT((std::vector{least, current, most}), ElementsAre(2, 2, 2));
    EXPECT_EQ(square->SetVertexCount(1), 4);
    square->SplitRange(least, current, most);
    EXPECT_THAT((std::vector{least, current, most}), ElementsAre(0, 0, 0));
}

TEST(MeshObject, ComputesBoundsAndNormalsWhenTheyAreAskedFor) {
    const auto square = Square();
    square->UpdateBounds(false);
    square->positions[2] = {3, 2, 0};
    square->UpdateBounds(false);
    EXPECT_EQ(square->Bounds().max, (Vec3{2, 2, 0}));
    square->UpdateBounds(true);
    EXPECT_EQ(square->Bounds().max, (Vec3{3, 2, 0}));

    square->ComputeNormals(false);
    EXPECT_THAT(square->normals, ElementsAre(Vec3{0, 0, 1}, Vec3{0, 0, 1}, Vec3{0, 0, 1}, Vec3{0, 0, 1}));
    EXPECT_TRUE(square->NormalsComputed());
    square->UpdateNormalsFlag();
    EXPECT_FALSE(square->NormalsComputed());
}

TEST(MeshObject, DropsTextureCoordinatesThatNoFaceUses) {
    auto groups = std::make_unique<MaterialGroupSet>();
    groups->textured = true;
    const auto square = Square(std::move(groups));
    MaterialGroupSet& set = *square->MaterialGroups();
    set.groups.resize(2);
    set.groups[1].texture = new TxtInfo;
    set.texCoords = {{0, 0}, {1, 1}, {2, 2}, {3, 3}};
    for (Face* face : square->Mesh()->Faces()) {
        *face->Words(set.groupSlot) = face->index;
        std::ranges::copy(std::array{3, 1, 3}, face->Words(set.cornerSlot));
    }
    set.Compact();
    EXPECT_THAT(set.texCoords, ElementsAre(Vec2{3, 3}, Vec2{1, 1}));
    set.RebuildFaceLists(false);
    ASSERT_EQ(set.groups[1].faces.size(), 1u);
    EXPECT_THAT(std::span(set.groups[1].faces[0]->Words(set.cornerSlot), 3), ElementsAre(0, 1, 0));
}
