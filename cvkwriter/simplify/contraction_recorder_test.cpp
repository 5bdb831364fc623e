#include "cvkwriter/simplify/contraction_recorder.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "cvkwriter/simplify/quadric_simplifier.h"

namespace kvo {
namespace {

// A sheet of squares with two materials and a seam: left and right of the middle the texture does not fit.
IMESH Sheet(int squares) {
    IMESH mesh;
    const int side = squares + 1;
    for (int y = 0; y < side; ++y) {
        for (int x = 0; x < side; ++x) {
            mesh.vertices.push_back({float(x), float(y), float(x * y % 5) / 4});
            mesh.normals.push_back(Normalised({float(x % 3) - 1, float(y % 3) - 1, 2}));
            mesh.texCoords.push_back({float(x), float(y)});
        }
    }
    const std::vector<Vec2> left = mesh.texCoords;
    for (const Vec2& p : left) mesh.texCoords.push_back({p.u + 100, p.v});
    for (int y = 0; y < squares; ++y) {
        for (int x = 0; x < squares; ++x) {
            const int32_t a = y * side + x, b = a + side, seam = x < squares / 2 ? 0 : side * side;
            for (const std::array<int32_t, 3>& t : {std::array{a, a + 1, b}, std::array{a + 1, b + 1, b}}) {
                ImeshFaceAttributes& attributes = mesh.faceAttributes.emplace_back();
                attributes.material = y < squares / 3;
                attributes.smoothingGroup = 1 + x % 2;
                for (size_t k = 0; k < 3; ++k) attributes.normals[k] = t[k], attributes.texCoords[k] = t[k] + seam;
                mesh.faces.push_back(t);
            }
        }
    }
    return mesh;
}

TEST(ContractionHistory, EveryLevelIsTheBeginningOfTheLists) {
    const IMESH source = Sheet(9);
    auto simplified = SimplifyMesh(source, {});
    ASSERT_TRUE(simplified);
    auto& [mesh, history] = *simplified;
    EXPECT_EQ(history.size(), source.vertices.size());
    EXPECT_EQ(mesh.faceCount, int(source.faces.size()));
    const std::vector<std::array<int32_t, 3>> full = mesh.faces;

    for (int level = int(history.size()); level >= 0; --level) {
        SetMeshLevel(history, mesh, level);
        ASSERT_EQ(mesh.vertexCount, level);
        for (size_t f = 0; f < size_t(mesh.faceCount); ++f) {
            const ImeshFaceAttributes& attributes = mesh.faceAttributes[f];
            for (size_t k = 0; k < 3; ++k) {
                ASSERT_LT(mesh.faces[f][k], mesh.vertexCount);
                ASSERT_LT(attributes.normals[k], mesh.normalCount);
                ASSERT_LT(attributes.texCoords[k], mesh.texCoordCount);
                // No corner takes a coordinate from beyond the seam.
                ASSERT_EQ(mesh.texCoords[size_t(attributes.texCoords[k])].u >= 100,
                          mesh.texCoords[size_t(attributes.texCoords[(k + 1) % 3])].u >= 100);
            }
        }
    }
    EXPECT_EQ(mesh.faceCount + mesh.normalCount + mesh.texCoordCount, 0);
    SetMeshLevel(history, mesh, 1000);
    EXPECT_EQ(mesh.faces, full);
}

TEST(ContractionHistory, OfATriangle) {
    const IMESH triangle = {.vertices = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, .faces = {{0, 1, 2}}};
    const auto simplified = SimplifyMesh(triangle, {});
    ASSERT_TRUE(simplified);
    const ContractionHistory& history = simplified->history;
    ASSERT_EQ(history.size(), 3u);
    EXPECT_EQ(history[0].sourceVertex, 0);  // stands alone
    EXPECT_EQ(history[1].facesAdded, 0);
    EXPECT_EQ(history[2].facesAdded, 1);
}

// Neither may take time that grows with the square of its size.
TEST(SimplifyMesh, GetsThroughTinyFacesAndCrowdedVertices) {
    IMESH tiny = Sheet(100);
    for (Vec3& vertex : tiny.vertices) vertex = vertex * 1e-4f;
    const clock_t start = clock();
    for (const float proximity : {-1.0f, 1.0f})
        EXPECT_EQ(SimplifyMesh(tiny, {.proximity = proximity})->history.size(), tiny.vertices.size());
    EXPECT_LT(clock() - start, 60 * CLOCKS_PER_SEC);
}

TEST(SimplifyMesh, JoinsPartsThatLieCloseTogetherAndGivesTheSameEveryTime) {
    IMESH mesh;
    for (const float x : {0.0f, 1.001f, 9.0f}) {
        const int32_t first = int32_t(mesh.vertices.size());
        for (const Vec3& p : {Vec3{x, 0, 0}, Vec3{x + 1, 0, 0}, Vec3{x, 1, 0}}) mesh.vertices.push_back(p);
        mesh.faces.push_back({first, first + 1, first + 2});
    }
    const auto roots = [&](float proximity) {
        const auto simplified = SimplifyMesh(mesh, {.proximity = proximity});
        return std::ranges::count_if(simplified->history, [](auto& r) { return r.newVertex == r.sourceVertex; });
    };
    EXPECT_EQ(roots(-1), 3);
    EXPECT_EQ(roots(0.01f), 2);

    const IMESH sheet = Sheet(12);
    const auto first = SimplifyMesh(sheet, {.proximity = 0.5f}), second = SimplifyMesh(sheet, {.proximity = 0.5f});
    EXPECT_EQ(first->mesh.faces, second->mesh.faces);
    EXPECT_EQ(first->mesh.vertices, second->mesh.vertices);
    EXPECT_FALSE(SimplifyMesh({.vertices = {{0, 0, 0}, {1, 0, 0}}}, {}));
}

TEST(SimplifyMesh, KeepsTheOutlineOfAFlatSheetToTheEnd) {
    IMESH sheet = Sheet(10);
    sheet.faceAttributes.clear();
    for (Vec3& p : sheet.vertices) p.z = 0;
    auto simplified = SimplifyMesh(sheet, {});
    ASSERT_TRUE(simplified);
    SetMeshLevel(simplified->history, simplified->mesh, 4);
    const IMESH& mesh = simplified->mesh;
    float area = 0;
    for (size_t f = 0; f < size_t(mesh.faceCount); ++f) {
        const auto& [a, b, c] = mesh.faces[f];
        const Vec3& p = mesh.vertices[size_t(a)];
        area += Cross(mesh.vertices[size_t(b)] - p, mesh.vertices[size_t(c)] - p).z / 2;
    }
    EXPECT_EQ(area, 100);  // its four corners are left
}

TEST(NormalGrid, FindsTheNearestNormal) {
    std::vector<Vec3> normals;
    for (int i = 0; i < 400; ++i) {
        const float z = float(i) / 200 - 1, r = std::sqrt(1 - z * z), turn = float(i) * 2.4f;
        normals.push_back({r * std::cos(turn), r * std::sin(turn), z});
    }
    const NormalGrid grid(normals);
    for (int i = 0; i < 400; ++i) EXPECT_EQ(grid.FindNearest(normals[size_t(i)]), i);
    EXPECT_EQ(NormalGrid({{0, 0, 1}, {0, 0, -1}}).FindNearest({0, 0, -1.01f}), 1);
    EXPECT_EQ(NormalGrid({{0.31f, -0.95f, 0}, {-0.81f, -0.59f, 0}}).FindNearest({0, 1, 0}), 1)
        << "all is empty around it";
    EXPECT_EQ(NormalGrid({{0, 0, 1}}).FindNearest({NAN, 0, 0}), -1);
    EXPECT_EQ(NormalGrid({}).FindNearest({0, 0, 1}), -1);
}

}  // namespace
}  // namespace kvo
