#include "cvkwriter/simplify/mesh_compaction.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/mesh/triangle_mesh.h"
#include "cvkwriter/testing/mesh_checks.h"
#include "cvkwriter/umf/mesh_context.h"

namespace kvo {
namespace {

using Triangles = std::vector<std::array<int32_t, 3>>;

// The triangles of a mesh by their numbers, each beginning with its smallest index.
Triangles In(const DuTriang& mesh) {
    Triangles triangles(size_t(mesh.FaceIndexEnd()), {-1, -1, -1});
    for (const Face* face : mesh.Faces()) {
        std::array<int32_t, 3>& t = triangles[size_t(face->index)];
        std::transform(face->vertices, face->vertices + 3, t.begin(), [](const Vertex* v) { return v->index; });
        std::rotate(t.begin(), std::min_element(t.begin(), t.end()), t.end());
    }
    return triangles;
}

TEST(BuildTriangleMesh, TurnsTheFacesOfAPieceOneWayAndClosesEveryFan) {
    const std::array<int32_t, 3> none = {-1, -1, -1};
    const struct {
        const char* what;
        Triangles given, built;
    } cases[] = {
        {"a tie: the last triangle stays", {{0, 1, 2}, {0, 1, 3}}, {{0, 2, 1}, {0, 1, 3}}},
        {"most decide", {{0, 1, 2}, {0, 2, 3}, {0, 1, 4}}, {{0, 1, 2}, {0, 2, 3}, {0, 4, 1}}},
        {"what names no triangle is skipped",
         {{4, 4, 5}, {-1, 0, 1}, {0, 1, 9}, {2, 1, 0}},
         {none, none, none, {0, 2, 1}}},
        {"three on an edge: the first two are joined",
         {{0, 1, 2}, {1, 0, 3}, {0, 1, 4}},
         {{0, 1, 2}, {0, 3, 1}, {0, 1, 4}}},
        {"two cones that touch at their tips",
         {{0, 1, 2}, {0, 2, 3}, {0, 3, 1}, {0, 4, 5}, {0, 5, 6}, {0, 6, 4}},
         {{0, 1, 2}, {0, 2, 3}, {0, 3, 1}, {0, 4, 5}, {0, 5, 6}, {0, 6, 4}}},
        {"a band with a twist", {{0, 1, 2}, {1, 2, 3}, {2, 3, 4}, {3, 4, 0}, {4, 0, 1}}, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        DuTriang mesh;
        BuildTriangleMesh(c.given, mesh, 9);
        if (!c.built.empty()) {
            EXPECT_EQ(In(mesh), c.built);
        }
        CheckFans(mesh);
    }
}

TEST(CompactDuTrans, NumbersWithoutGapsAndTakesTheArraysAlong) {
    DuTrans object;
    for (int i = 0; i < 8; ++i) {
        object.positions.push_back({float(i), 0, 0});
        object.texCoords.push_back({0, float(i)});
        object.normals.push_back({0, 0, float(i)});
    }
    object.SetTriangles({{7, 7, 1}, {7, 3, 5}, {3, 2, 5}});
    object.Mesh()->AddVertex(6);  // in no triangle
    CompactDuTrans(object);

    EXPECT_EQ(object.FaceCount(), 2);
    EXPECT_EQ(object.VertexCount(), 4);
    EXPECT_EQ(object.Mesh()->FaceIndexEnd(), 2);
    ASSERT_EQ(object.positions.size(), 4u);
    std::vector<float> seen;
    for (const Vertex* vertex : object.Mesh()->Vertices()) {
        const size_t i = size_t(vertex->index);
        EXPECT_EQ(object.texCoords.at(i).v, object.positions.at(i).x);
        EXPECT_EQ(object.normals.at(i).z, object.positions.at(i).x);
        seen.push_back(object.positions[i].x);
    }
    std::sort(seen.begin(), seen.end());
    EXPECT_EQ(seen, (std::vector<float>{2, 3, 5, 7}));
}

TEST(TriangleMesh, LosesInvalidElementsAndLetsGoOfAFace) {
    DuTriang mesh;
    BuildTriangleMesh({{0, 1, 2}, {0, 2, 3}, {0, 3, 4}}, mesh, 5);
    const auto [invalid, first, second] = mesh.AddSplitRecords(-1);
    for (Face* face : {first, second})
        std::ranges::copy(std::array{invalid, mesh.AddVertex(9), invalid->next}, face->vertices);
    UMFMeshContext context;
    context.SetMesh(&mesh);
    context.BuildMeshAdjacency();
    EXPECT_EQ(In(mesh), (Triangles{{0, 1, 2}, {0, 2, 3}, {0, 3, 4}}));
    EXPECT_EQ(mesh.faceCount, 3);
    EXPECT_EQ(mesh.vertexCount, 5);

    const Corner aroundFirstVertex = Corner(mesh.firstFace, 0).Prev();
    EXPECT_EQ(FanSize(aroundFirstVertex), 3);
    mesh.UnlinkFace(mesh.firstFace->next);
    EXPECT_EQ(FanSize(aroundFirstVertex), 2);
}

}  // namespace
}  // namespace kvo
