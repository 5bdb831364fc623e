#include "cvkwriter/object_builder.h"

#include <gmock/gmock.h>

#include "cvkwriter/factory.h"
#include "cvkwriter/ref_counting.h"
#include "cvkwriter/testing/program_side.h"

using namespace kvo;
using testing::ElementsAre;

namespace {

struct ObjectBuilder : testing::Test {
    Ref<ICvkObjectBuilder> builder = StaticCvkFactory->CreateObjectBuilder();
    Ref<ICvkObject> Build() { return builder->Build(nullptr); }
};

// Two squares side by side: triangles 0 to 3.
const Sheet strip = [] {
    Sheet sheet(2);
    sheet.triangles.resize(4 * 3);
    return sheet;
}();

}  // namespace

TEST_F(ObjectBuilder, CountsReferencesOfWhatTheFactoryMakes) {
    EXPECT_EQ(StaticCvkFactory->AddRef(), 2);
    EXPECT_EQ(StaticCvkFactory->Release(), 1);
    EXPECT_EQ(StaticCvkFactory->CreateNothing(), nullptr);
    ICvkObject* object = StaticCvkFactory->CreateObject();
    EXPECT_EQ(object->AddRef(), 1);
    EXPECT_EQ(object->AddRef(), 2);
    EXPECT_EQ(object->GetTriangleCount(), 0);
    EXPECT_STREQ(object->GetName(), "");
    EXPECT_EQ(object->Release(), 1);
    EXPECT_EQ(object->Release(), 0);
}

TEST_F(ObjectBuilder, GivesBackThePlainMeshWithoutItsDegenerateTriangles) {
    Sheet sheet = strip;
    sheet.triangles.insert(sheet.triangles.begin(), {4, 4, 5});
    sheet.triangles.insert(sheet.triangles.end(), {0, 1, 99});
    sheet.Give(*builder);
    const CvkTransform placed = {{1, 2, 3}, 4, {0, 1, 0}, 0.5f};
    builder->SetTransform(&placed);
    const Ref<ICvkObject> object = Build();
    ASSERT_TRUE(object);
    ASSERT_EQ(object->GetTriangleCount(), 4);
    std::vector<int32_t> triangles(12);
    object->GetTriangles(triangles.data());
    EXPECT_EQ(triangles, strip.triangles);
    EXPECT_EQ(std::vector(object->GetPositions(), object->GetPositions() + 9),
              std::vector(strip.positions.begin(), strip.positions.begin() + 9));
    CvkTransform transform;
    EXPECT_EQ(object->GetTransform(&transform)->scale, 4);
    EXPECT_NEAR(transform.angle, 0.5f, 1e-6f);

    EXPECT_FALSE(Build()) << "the builder is empty again";
    sheet.positions[4] = INFINITY;
    sheet.Give(*builder);
    EXPECT_FALSE(Build()) << "a place that is nowhere";
    builder->SetTriangles(strip.triangles.data(), 4);
    EXPECT_FALSE(Build()) << "no positions";
}

TEST_F(ObjectBuilder, SortsTrianglesIntoGroupsWithTexturesAndMaterials) {
    strip.Give(*builder);
    builder->SetTextureCoords(strip.texCoords.data(), strip.Vertices());
    builder->SetGroupCount(2);
    const int32_t first[] = {2, 0}, second[] = {3, 700}, corners[] = {1, 2, 3, 4, 5, 99};
    ProgramTexture texture;
    texture.name.clear();
    ProgramMaterial material, plain;
    material.shininess = 200, plain.hasColours = false;
    builder->SetGroupTriangles(0, first, 2);
    builder->SetGroupTexCoordIndices(0, corners);
    builder->SetGroupTexture(0, &texture);
    builder->SetGroupMaterial(0, &material);
    builder->SetGroupTriangles(1, second, 2);
    builder->SetGroupMaterial(1, &plain);
    builder->SetGroupTriangles(2, first, 2);
    builder->SetGroupMaterial(-1, &plain);
    const Ref<ICvkObject> object = Build();

    ASSERT_EQ(object->GetGroupCount(), 3) << "triangle 1 is in no group";
    ASSERT_EQ(object->GetGroupTriangleCount(0), 2);
    int32_t triangles[2], triples[6], only = 0;
    object->GetGroupTriangles(0, triangles);
    EXPECT_THAT(triangles, ElementsAre(0, 2));
    object->GetGroupTexCoordIndices(0, triples);
    EXPECT_THAT(triples, ElementsAre(4, 5, 0, 1, 2, 3));
    ASSERT_EQ(object->GetGroupTriangleCount(1), 1);
    ASSERT_EQ(object->GetGroupTriangleCount(2), 1);
    object->GetGroupTriangles(2, &only);
    EXPECT_EQ(only, 1);
    EXPECT_FALSE(object->HasTexCoords());

    ICvkTexture* shown = object->GetGroupTexture(0);
    ASSERT_TRUE(shown);
    EXPECT_STREQ(shown->GetName(), "_1");
    EXPECT_EQ(static_cast<const uint8_t*>(shown->GetRow(7))[23], 70);
    EXPECT_EQ(object->GetGroupTexture(1), nullptr);
    EXPECT_EQ(object->GetGroupMaterial(2), nullptr);
    EXPECT_EQ(object->GetGroupMaterial(3), nullptr);

    float rgb[3];
    int32_t shininess;
    EXPECT_TRUE(object->GetGroupMaterial(0)->GetDiffuse(rgb));
    EXPECT_THAT(rgb, ElementsAre(1, 127 / 255.0f, 1));
    EXPECT_TRUE(object->GetGroupMaterial(0)->GetInt(&shininess));
    EXPECT_EQ(shininess, 128);
    EXPECT_TRUE(object->GetGroupMaterial(1)->GetDiffuse(rgb)) << "defaults";
    EXPECT_FLOAT_EQ(rgb[0], 0.8f);
    EXPECT_TRUE(object->GetGroupMaterial(1)->GetInt(&shininess));
    EXPECT_EQ(shininess, 25);
}

TEST_F(ObjectBuilder, TakesNormalsByVertexByCornerOrFromSmoothingGroups) {
    const std::vector<float> normals(strip.positions.size(), 0.5f);
    strip.Give(*builder);
    builder->SetNormals(normals.data(), strip.Vertices());
    builder->SetTriangleNormalIndices(strip.triangles.data());
    builder->SetFlag7();
    Ref<ICvkObject> object = Build();
    EXPECT_TRUE(object->HasVertexNormals());
    EXPECT_EQ(object->GetNormalCount(), strip.Vertices());

    strip.Give(*builder);
    builder->SetNormals(normals.data(), 3);
    const int32_t indices[12] = {0, 1, 2, 2, 1, 0, 5, -1, 1};
    builder->SetTriangleNormalIndices(indices);
    object = Build();
    EXPECT_FALSE(object->HasVertexNormals());
    EXPECT_FALSE(object->HasCreaseAngle());
    int32_t read[12];
    object->GetTriangleNormalIndices(read);
    EXPECT_THAT(read, ElementsAre(0, 1, 2, 2, 1, 0, 0, 0, 1, 0, 0, 0));

    strip.Give(*builder);
    const uint32_t groups[] = {1, 1, 2, 2};
    builder->SetSmoothingGroups(groups);
    builder->SetCreaseAngle(30);
    object = Build();
    EXPECT_TRUE(object->HasSmoothingGroups());
    EXPECT_FALSE(object->HasCreaseAngle());
    uint32_t words[4];
    object->GetSmoothingGroups(words);
    EXPECT_THAT(words, ElementsAre(1, 1, 2, 2));
    EXPECT_GT(object->GetNormalCount(), 1);
}

TEST_F(ObjectBuilder, MakesMeshesWhoseDetailCanBeChanged) {
    struct : ICvkCallback {
        std::vector<float> fractions;
        void Progress(float fraction) override { fractions.push_back(fraction); }
    } progress;
    const Sheet sheet(10);
    sheet.Give(*builder);
    builder->SetFlag21();
    const Ref<ICvkObject> object = builder->Build(&progress);
    ASSERT_TRUE(object);
    EXPECT_FALSE(progress.fractions.empty());
    EXPECT_TRUE(std::ranges::is_sorted(progress.fractions));

    ICvkDynaRes& detail = *object->GetDynaRes();
    EXPECT_EQ(detail.GetMaxFaceCount(), 200);
    EXPECT_LT(detail.GetMinFaceCount(), 20);
    const int32_t reached = detail.SetFaceCount(100);
    EXPECT_NEAR(reached, 100, 2);
    EXPECT_EQ(object->GetTriangleCount(), reached);
    std::vector<int32_t> triangles(reached * 3, -1);
    object->GetTriangles(triangles.data());
    EXPECT_TRUE(std::ranges::all_of(triangles, [&](int32_t v) { return v >= 0 && v < object->GetVertexCount(); }));
}

TEST_F(ObjectBuilder, FacesThatAreTurnedKeepTheTextureAndTheNormalsOfTheirCorners) {
    const int32_t mixed[] = {0, 1, 4, 0, 4, 3, 1, 2, 5, 1, 4, 5}, all[] = {0, 1, 2, 3};  // the last runs the other way
    for (int first = 0; first < 4; ++first) {
        std::vector<int32_t> triangles(12), found(12);
        std::rotate_copy(mixed, mixed + 3 * first, mixed + 12, triangles.begin());
        ProgramTexture texture;
        strip.Give(*builder);
        builder->SetTriangles(triangles.data(), 4);
        builder->SetNormals(strip.positions.data(), strip.Vertices());
        builder->SetTriangleNormalIndices(triangles.data());
        builder->SetTextureCoords(strip.texCoords.data(), strip.Vertices());
        builder->SetGroupCount(1);
        builder->SetGroupTriangles(0, all, 4);
        builder->SetGroupTexCoordIndices(0, triangles.data());
        builder->SetGroupTexture(0, &texture);
        const Ref<ICvkObject> object = Build();
        object->GetTriangles(triangles.data());
        object->GetGroupTexCoordIndices(0, found.data());
        EXPECT_EQ(found, triangles);
        object->GetTriangleNormalIndices(found.data());
        EXPECT_EQ(found, triangles);
    }
}
