#include "cvkwriter/umf/history.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "cvkwriter/mesh/material_groups.h"
#include "cvkwriter/simplify/mesh_compaction.h"
#include "cvkwriter/testing/mesh_checks.h"
#include "cvkwriter/umf/mesh_context.h"

namespace kvo {
namespace {

// An octahedron. Its vertex 3 and the last two faces, between 2 and 3, can be taken out again.
const std::vector<std::array<int32_t, 3>> kOctahedron = {{0, 4, 5}, {0, 5, 2}, {1, 5, 4}, {1, 2, 5},
                                                         {0, 3, 4}, {1, 4, 3}, {2, 1, 3}, {2, 3, 0}};

// Faces with the words of their corners
using Row = std::array<std::pair<int, int>, 3>;
std::vector<Row> Rows(const DuTriang& mesh, int slot) {
    std::vector<Row> rows;
    for (Face* face : mesh.Faces()) {
        Row& row = rows.emplace_back();
        for (int k = 0; k < 3; ++k) row[size_t(k)] = {face->vertices[k]->index, slot ? face->Words(slot)[k] : 0};
        std::rotate(row.begin(), std::min_element(row.begin(), row.end()), row.end());
    }
    std::sort(rows.begin(), rows.end());
    return rows;
}

TEST(FlipEdge, JoinsTheVerticesAcrossTheEdgeAndGoesBack) {
    DuTriang mesh;
    BuildTriangleMesh(kOctahedron, mesh, 6);
    const std::vector<Row> before = Rows(mesh, 0);
    for (Face* face : mesh.Faces()) {
        for (int k = 0; k < 3; ++k) {
            const Corner corner(face, k), across = corner.O();
            const Vertex *one = corner.V(), *other = across.V();
            FlipEdge(corner);
            CheckFans(mesh);
            EXPECT_EQ(corner.V(), one);
            EXPECT_EQ(corner.Prev().V(), other);
            UnflipEdge(corner);
            CheckFans(mesh);
            EXPECT_EQ(Rows(mesh, 0), before);
        }
    }
    // Across an open edge nothing can be flipped.
    DuTriang single;
    BuildTriangleMesh({{0, 1, 2}}, single, 3);
    EXPECT_ANY_THROW(FlipEdge(Corner(single.firstFace, 0)));
}

class OneSplit : public testing::Test {
  protected:
    OneSplit() {
        normals.Attach(&mesh);
        materials.textured = true;
        materials.Attach(&mesh);
        BuildTriangleMesh(kOctahedron, mesh, 6);
        for (Face* face : mesh.Faces()) {
            for (int k = 0; k < 3; ++k) {
                face->Words(normals.normalSlot)[k] = 100 + face->vertices[k]->index;
                face->Words(materials.cornerSlot)[k] = 200 + face->vertices[k]->index;
            }
        }
        fine = Rows(mesh, 0);
        fineNormals = Rows(mesh, normals.normalSlot);
        fineTexCoords = Rows(mesh, materials.cornerSlot);
        vertex = mesh.firstVertex;
        second = mesh.firstFace;
        first = second->next;
        mesh.firstVertex = vertex->next;
        mesh.firstFace = first->next;
        mesh.vertexCount -= 1;
        mesh.faceCount -= 2;
        mesh.SetHistory(std::make_unique<UMFHistory>(mesh));
        history = mesh.History();
        history->creaseNormals = &normals;
        history->materialGroups = &materials;
    }

    void Prepend(const HistorySplit& split) {
        history->PrependSplit(split, std::vector<Vertex*>{vertex}, std::vector<Face*>{first, second});
    }
    // A corner of the fan of a vertex, in the given face
    Corner InFan(int faceIndex, int vertexIndex) {
        for (Face* face : mesh.Faces())
            for (int k = 0; k < 3; ++k)
                if (face->index == faceIndex && face->vertices[k]->index == vertexIndex) return Corner(face, k).Prev();
        return {};
    }

    DuTriang mesh;
    CreaseNormalSet normals;
    MaterialGroupSet materials;
    UMFHistory* history;
    Vertex* vertex;
    Face *first, *second;
    std::vector<Row> fine, fineNormals, fineTexCoords;
};

TEST_F(OneSplit, CarriesFlipsNormalsAndTextureCoordinates) {
    std::vector<Corner> flips = {InFan(0, 0)};  // in the coarse mesh the edge between 4 and 5 joins 0 and 1
    ASSERT_EQ(flips[0].V()->index, 5);
    // Vertex 5 has one normal in the coarse mesh, vertex 2 two.
    std::vector<NormalChange> changes = {{InFan(3, 5), 7, 1}, {InFan(1, 2), 8, 2}, {InFan(3, 2), 9, 0}};
    std::vector<int32_t> texCoords = {31, 32};  // of the corners of vertex 3 that stay
    Prepend(
        {.flags = HistorySplit::kManifold | HistorySplit::kFlips | HistorySplit::kNormals | HistorySplit::kAttributes,
         .flips = flips,
         .attributes = texCoords,
         .normals = changes});

    EXPECT_EQ(mesh.faceCount, 6);
    EXPECT_EQ(mesh.vertexCount, 5);
    CheckFans(mesh);
    int joined = 0, ofFive = 0, ofTwo = 0;
    for (Face* face : mesh.Faces()) {
        bool top = false, bottom = false;
        for (int k = 0; k < 3; ++k) {
            const int index = face->vertices[k]->index, normal = face->Words(normals.normalSlot)[k];
            top |= index == 0, bottom |= index == 1;
            ofFive += index == 5 && normal == 7;
            ofTwo += index == 2 && (normal == 8 || normal == 9);
        }
        joined += top && bottom;
    }
    EXPECT_EQ(joined, 2);
    EXPECT_EQ(ofFive, 3);
    EXPECT_EQ(ofTwo, 2);
    const std::vector<Row> coarse = Rows(mesh, normals.normalSlot);
    const std::vector<Row> coarseTexCoords = Rows(mesh, materials.cornerSlot);
    EXPECT_NE(coarseTexCoords, Rows(mesh, 0));

    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(history->SetFaceCount(7), 8) << "no fewer than asked for";
        CheckFans(mesh);
        EXPECT_EQ(Rows(mesh, 0), fine);
        EXPECT_EQ(Rows(mesh, normals.normalSlot), fineNormals);
        EXPECT_EQ(Rows(mesh, materials.cornerSlot), fineTexCoords);
        EXPECT_EQ(history->SetVertexCount(0), 5);
        EXPECT_EQ(Rows(mesh, normals.normalSlot), coarse);
        EXPECT_EQ(Rows(mesh, materials.cornerSlot), coarseTexCoords);
    }
}

TEST_F(OneSplit, LosesWhatIsStrippedOrCutOff) {
    std::vector<int32_t> texCoords = {31, 32};
    Prepend({.flags = HistorySplit::kManifold | HistorySplit::kAttributes, .attributes = texCoords});
    const std::vector<Row> coarse = Rows(mesh, materials.cornerSlot);
    history->StripAttributeData(false, true);
    EXPECT_EQ(history->Split(0).flags, uint32_t(HistorySplit::kManifold));
    history->SetSplitPosition(1);
    EXPECT_EQ(Rows(mesh, 0), fine);
    history->SetSplitPosition(0);
    EXPECT_EQ(Rows(mesh, materials.cornerSlot), coarse);

    history->Truncate();
    EXPECT_EQ(history->SplitCount(), 0);
    EXPECT_EQ(history->MaxFaceCount(), 6);
    EXPECT_EQ(history->SetFaceCount(8), 6);
}

TEST_F(OneSplit, MayHaveOneWordForAllCornersThatMove) {
    const auto count = [&](int word) {
        ptrdiff_t found = 0;
        for (const Row& row : Rows(mesh, materials.cornerSlot))
            found += std::ranges::count(row, word, &Row::value_type::second);
        return found;
    };
    std::vector<int32_t> word = {77};
    Prepend({.flags = HistorySplit::kManifold | HistorySplit::kOneAttribute, .attributes = word});
    EXPECT_EQ(count(77), 2);
    history->SetSplitPosition(1);
    EXPECT_EQ(count(77), 0);
}

}  // namespace
}  // namespace kvo
