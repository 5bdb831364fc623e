#include "tavex/scene/geometry/mesh.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tavex/base/arrays.h"
#include "tavex/scene/geometry/branch_growth.h"
#include "tavex/scene/geometry/display_mesh.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/geometry/mesh_editing.h"
#include "tavex/scene/geometry/mesh_measures.h"
#include "tavex/scene/geometry/testing/test_meshes.h"

using testing::ElementsAre;

namespace {

// Two squares side by side that share an edge; the right one has texture coordinates of its own.
GeomMeshPtr TwoSquares() {
    return MeshFromObj(
        "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nv 2 0 0\nv 2 1 0\nv 9 9 9\n"
        "vt 0 0\nvt 1 0\nvt 1 1\nvt 0 1\nvt 0.5 0.5\n"
        "g left\nusemtl red\nf 1/1 2/2 3/3 4/4\ng right\nusemtl blue\nf 2/1 5/2 6/3 3/5\n");
}

float Area(const GeomMeshPtr& mesh) {
    float area = 0;
    for (const GeomElement& element : mesh->Elements()) {
        if (element.IsHidden()) continue;
        EXPECT_EQ(element.count, 3);
        const auto c = mesh->Corners(element);
        area += Cross(mesh->verts[c[1]] - mesh->verts[c[0]], mesh->verts[c[2]] - mesh->verts[c[0]]).z / 2;
    }
    return area;
}

}  // namespace

TEST(Mesh, GroupsGrowAndKeepTheirMembers) {
    const GeomMeshPtr mesh = TwoSquares();
    int word = 0;
    EXPECT_EQ(GeomGroupBit(mesh.get(), "l e\tft", &word), 1u) << "white space does not count";
    EXPECT_EQ(GeomFindGroup(mesh.get(), "Left"), -1);
    for (int i = 2; i < 33; ++i) GeomGroupBit(mesh.get(), ("part" + std::to_string(i)).c_str(), &word);
    EXPECT_EQ(word, 1);
    EXPECT_EQ(mesh->groupCapacity, 64);
    GeomAddElementToGroup(mesh.get(), "part32", 1);
    EXPECT_TRUE(mesh->IsInGroup(1, 32) && mesh->IsInGroup(1, 1) && mesh->IsInGroup(0, 0) && !mesh->IsInGroup(0, 32));

    GeomGroupBit(mesh.get(), "a name of more than fifteen", &word);
    EXPECT_GE(GeomFindGroup(mesh.get(), "anameofmorethan"), 0);
}

TEST(Mesh, MaterialsAreFoundByNameAndCompacted) {
    const GeomMeshPtr mesh = TwoSquares();
    const std::string longName(40, 'x');
    EXPECT_EQ(GeomAddMaterial(mesh.get(), "blue"), 1);
    EXPECT_EQ(GeomAddMaterial(mesh.get(), longName.c_str()), 2);
    EXPECT_EQ(GeomAddMaterial(mesh.get(), longName.c_str()), 2);
    GeomSetGroupMaterial(mesh.get(), "blue", "left");
    GeomCompactMaterials(mesh.get());
    ASSERT_EQ(mesh->numbMaterials, 1);
    EXPECT_STREQ(mesh->materials[0].name, "blue");
    EXPECT_EQ(mesh->elems[1].material, 0);
}

TEST(Mesh, CopiesStandOnTheirOwn) {
    const GeomMeshPtr mesh = TwoSquares();
    MaterialRecord red;
    red.KdColor[1] = 0.25f;
    mesh->materials[0].material = &red;
    const GeomMeshPtr copy(CopyGeomMesh(mesh.get()));
    EXPECT_EQ(copy->materials[0].material, nullptr);
    EXPECT_TRUE(std::ranges::equal(copy->Vertices(), mesh->Vertices()));
    EXPECT_TRUE(copy->IsInGroup(1, GeomFindGroup(copy.get(), "right")));
    EXPECT_EQ(copy->TexCorners(1)[3], 4);

    const GeomMeshPtr withMaterials(CopyGeomMeshWithMaterials(mesh.get()));
    EXPECT_EQ(withMaterials->materials[0].material->KdColor[1], 0.25f);
    for (GeomMaterial& material : withMaterials->Materials()) {
        delete material.material;
        delete material.presetMaterial;
    }
}

TEST(MeshEditing, CutsAGroupOutWithJustItsVertices) {
    const GeomMeshPtr right(GeomExtractGroup(TwoSquares().get(), "right"));
    ASSERT_TRUE(right);
    EXPECT_THAT(right->Vertices(), ElementsAre(Vector3{1, 0, 0}, Vector3{1, 1, 0}, Vector3{2, 0, 0}, Vector3{2, 1, 0}));
    EXPECT_THAT(right->Corners(right->elems[0]), ElementsAre(0, 2, 3, 1));
    EXPECT_EQ(right->texture->numbTVerts, 4);
    EXPECT_EQ(right->texture->tverts[right->TexCorners(0)[3]].u, 0.5f);
    EXPECT_THAT(right->Groups(0), ElementsAre(0u));
    EXPECT_FALSE(GeomExtractGroup(TwoSquares().get(), "middle"));
}

TEST(MeshEditing, RemovesOrHidesWhatCannotBeDrawn) {
    const GeomMeshPtr mesh = TwoSquares();
    auto add = [&](std::vector<int32_t> corners, int material = 0) {
        GeomAddElement(mesh.get(), corners.data(), int(corners.size()), nullptr, 0, kFaceElement, nullptr, material);
        return mesh->numbElems - 1;
    };
    GeomAddElementToGroup(mesh.get(), "right", add({0, 1, 7}));
    add({});
    const int doubled = add({5, 5, 4}) - 2, closed = add({0, 1, 0}, 77) - 2;
    mesh->texture->tsets[0] = 99;
    GeomValidateElements(mesh.get());
    ASSERT_EQ(mesh->numbElems, closed + 1) << "without the two that have no such corners";
    EXPECT_THAT(mesh->Corners(mesh->elems[doubled]), ElementsAre(5, 4));
    EXPECT_TRUE(mesh->elems[doubled].IsHidden());
    EXPECT_FALSE(mesh->IsInGroup(doubled, GeomFindGroup(mesh.get(), "right")));
    EXPECT_FALSE(mesh->elems[closed].IsHidden() || mesh->elems[0].IsHidden());
    EXPECT_EQ(mesh->elems[closed].material, 0);
    EXPECT_TRUE(mesh->TexCorners(0).empty());
    EXPECT_EQ(mesh->TexCorners(1).size(), 4u);

    GeomClassifyGroupMembership(mesh.get());
    EXPECT_TRUE(mesh->elems[closed].elemFlags & kElementNoGroup);
    GeomAddGroupToGroup(mesh.get(), "left", "right");
    GeomClassifyGroupMembership(mesh.get());
    EXPECT_TRUE(mesh->elems[0].elemFlags & kElementManyGroups);
}

// As at the poles of a sphere whose points have been welded.
TEST(MeshEditing, AFaceOfFourWithTwoCornersInOneIsATriangle) {
    const GeomMeshPtr mesh =
        MeshFromObj("v 0 0 0\nv 1 0 0\nv 1 1 0\nvt 0 0\nvt 1 0\nvt 1 1\nvt 0 1\nf 1/1 2/2 2/3 3/4\n");
    GeomValidateElements(mesh.get());
    EXPECT_THAT(mesh->Corners(mesh->elems[0]), ElementsAre(0, 1, 2));
    EXPECT_THAT(mesh->TexCorners(0), ElementsAre(0, 1, 3));
    EXPECT_FALSE(mesh->elems[0].IsHidden());
}

TEST(MeshEditing, WeldsVerticesAtTheSamePlace) {
    const GeomMeshPtr mesh(NewGeomMeshDefault());
    const Vector3 a{0, 0, 0}, b{1, 0, 0}, c{1, 1, 0}, d{0, 1, std::nextafter(0.0f, 1.0f)};
    const GeomTexVertex uv[3] = {{0, 0}, {1, 0}, {1, 2}};
    const Vector3 first[3] = {a, b, c}, second[3] = {{-0.0f, 0, 0}, c, d};
    ASSERT_TRUE(GeomAddTriangle(mesh.get(), first, uv, 0) && GeomAddTriangle(mesh.get(), second, uv, 0));
    EXPECT_TRUE(GeomWeldVertices(mesh.get()));
    EXPECT_EQ(mesh->numbVerts, 4);
    EXPECT_EQ(mesh->Corners(mesh->elems[0])[2], mesh->Corners(mesh->elems[1])[1]);
    GeomFlipTextureCoords(mesh.get(), false, true);
    EXPECT_EQ(mesh->texture->tverts[0].v, 2);

    // The first triangle agrees with its normals, the second does not.
    const Vector3 normals[2] = {{0, 0, 1}, {0, 0, -1}};
    const int32_t indices[6] = {0, 0, 0, 1, 1, 1};
    const int firstCorner = mesh->sets[0], secondCorner = mesh->sets[3];
    GeomOrientToNormals(mesh.get(), false, normals, indices);
    EXPECT_EQ(mesh->sets[0], firstCorner);
    EXPECT_EQ(mesh->sets[5], secondCorner);
}

TEST(MeshEditing, AClothAndItsLiningAreNotWelded) {
    const GeomMeshPtr mesh(NewGeomMeshDefault());
    const Vector3 a{0, 0, 0}, b{1, 0, 0}, c{1, 1, 0}, d{0, 1, 0};
    const GeomTexVertex uv[3] = {};
    const Vector3 cloth[3] = {a, b, c}, lining[3] = {a, c, b}, nextCloth[3] = {a, c, d}, nextLining[3] = {a, d, c};
    for (const Vector3* corners : {cloth, lining, nextCloth, nextLining})
        ASSERT_TRUE(GeomAddTriangle(mesh.get(), corners, uv, 0));
    EXPECT_TRUE(GeomWeldVertices(mesh.get()));
    EXPECT_EQ(mesh->numbVerts, 8);
    EXPECT_EQ(mesh->Corners(mesh->elems[0])[2], mesh->Corners(mesh->elems[2])[1]);
    EXPECT_EQ(mesh->Corners(mesh->elems[1])[1], mesh->Corners(mesh->elems[3])[2]);
}

TEST(MeshEditing, ABoxOfSixSidesIsWeldedToOnePiece) {
    std::string text;
    for (int side = 0; side < 6; ++side) {
        const int axis = side / 2, first = (axis + 1 + side % 2) % 3, second = (axis + 2 - side % 2) % 3;
        for (const auto& [a, b] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
            int place[3] = {};
            place[axis] = side % 2 ? 0 : 1, place[first] = a, place[second] = b;
            text += "v " + std::to_string(place[0]) + " " + std::to_string(place[1]) + " " + std::to_string(place[2]) +
                    "\n";
        }
        text += "f -4 -3 -2 -1\n";
    }
    const GeomMeshPtr mesh = MeshFromObj(text.c_str());
    EXPECT_TRUE(GeomWeldVertices(mesh.get()));
    EXPECT_EQ(mesh->numbVerts, 8);
}

// Two sides of its wall, which is round, and one of its ends.
TEST(MeshEditing, ACylinderIsWeldedToItsCaps) {
    const GeomMeshPtr mesh = MeshFromObj(
        "v 0 0 1\nv 0 1 1\nv 0.9 1 0.4\nv 0.9 0 0.4\nv 0.9 1 -0.4\nv 0.9 0 -0.4\n"
        "v 0 1 1\nv 0.9 1 0.4\nv 0.9 1 -0.4\nf 1 4 3 2\nf 4 6 5 3\nf 7 8 9\n");
    EXPECT_TRUE(GeomWeldVertices(mesh.get()));
    EXPECT_EQ(mesh->numbVerts, 6);
}

TEST(MeshEditing, LinesThatMeetAreWelded) {
    const GeomMeshPtr mesh = MeshFromObj("v 0 0 0\nv 1 0 0\nv 1 0 0\nv 1 1 0\nl 1 2\nl 3 4\n");
    EXPECT_TRUE(GeomWeldVertices(mesh.get()));
    EXPECT_EQ(mesh->numbVerts, 3);
}

TEST(MeshMeasures, NormalsBoundsAndSizes) {
    const GeomMeshPtr mesh = TwoSquares();
    Vector3 low, high, centre;
    GeomFaceBounds(mesh.get(), &low, &high, &centre);
    EXPECT_EQ(high, (Vector3{2, 1, 0}));
    GeomBounds(mesh.get(), &low, &high, &centre);
    EXPECT_EQ(centre, (Vector3{4.5f, 4.5f, 4.5f}));

    for (float z : {0.0f, 2.0f}) {
        GeomRemoveUnused(mesh.get(), true, true);
        GeomTranslate(mesh.get(), 0, 0, z);
        Vector3 normals[2];
        GeomElementNormalsFacing(mesh.get(), normals);
        EXPECT_EQ(normals[0], (Vector3{0, 0, 1}));
        EXPECT_EQ(bool(mesh->elems[0].elemFlags & kElementFacesAway), z == 2);
    }
    TextureBasis* basis = GeomTextureBasis(mesh.get());
    EXPECT_GT(basis[0].u.x, 0.7f);
    EXPECT_GT(basis[0].v.y, 0.7f);
    FreeArray(basis);

    GeomNormalizeSize(mesh.get());
    GeomSetFloor(mesh.get(), 3);
    GeomBounds(mesh.get(), &low, &high, &centre);
    EXPECT_FLOAT_EQ(high.x - low.x, 0.75f);
    EXPECT_FLOAT_EQ(low.y, 3);
}

TEST(MeshMeasures, PolygonsBecomeTrianglesOfTheSameShape) {
    struct {
        const char* what;
        std::string obj;
        float area;
        int triangles;
    } cases[] = {
        {"square", "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nf 1 2 3 4\n", 1, 2},
        {"L", "v 0 0 0\nv 2 0 0\nv 2 1 0\nv 1 1 0\nv 1 3 0\nv 0 3 0\nf 1 2 3 4 5 6\n", 4, 4},
        {"arrow head", "v 0 0 0\nv 2 1 0\nv 0 2 0\nv 1 1 0\nf 4 1 2 3\n", 1, 2},
        {"comb",
         "v 0 0 0\nv 5 0 0\nv 5 3 0\nv 4 3 0\nv 4 1 0\nv 3 1 0\nv 3 3 0\nv 2 3 0\nv 2 1 0\nv 1 1 0\nv 1 3 0\nv 0 3 0\n"
         "f 1 2 3 4 5 6 7 8 9 10 11 12\n",
         11, 10},
    };
    for (auto& c : cases) {
        const GeomMeshPtr mesh = MeshFromObj(c.obj);
        GeomTriangulate(mesh.get());
        EXPECT_FLOAT_EQ(Area(mesh), c.area) << c.what;
        EXPECT_EQ(mesh->numbElems, 1 + c.triangles) << c.what;
    }

    // Around a hexagon every other corner goes first: no corner collects all edges.
    const GeomMeshPtr hexagon =
        MeshFromObj("v 2 0 0\nv 1 2 0\nv -1 2 0\nv -2 0 0\nv -1 -2 0\nv 1 -2 0\nf 1 2 3 4 5 6\n");
    GeomTriangulate(hexagon.get());
    const std::span<int32_t> corners(hexagon->sets + 6, size_t(hexagon->numbSets - 6));
    EXPECT_THAT(corners, testing::ElementsAre(0, 1, 2, 2, 3, 4, 4, 5, 0, 0, 2, 4));
}

TEST(DisplayMesh, EdgesKnowTheirNeighbours) {
    const GeomMeshPtr mesh = MeshFromObj("v 0 0 0\nv 1 0 0\nv 0 1 0\nv 1 1 0\nf 2 3 1\nf 3 2 4\nl 1 2 4 3\np 1\n");
    const GeomDisplayMeshPtr display(NewDisplayMesh(mesh.get()));
    ASSERT_TRUE(display);
    ASSERT_EQ(display->numbEdges, 9);
    EXPECT_EQ(display->edges[0].opposite, &display->edges[3]) << "also the very first edge";
    EXPECT_EQ(display->edges[3].oppositeIndex, 0);
    EXPECT_EQ(display->edges[8].next, nullptr);
    int count = 0;
    for (const DisplayEdge* edge = display->edges; edge; edge = edge->next) ++count;
    EXPECT_EQ(count, 9);
    EXPECT_EQ(display->vertexNormals[1], (Vector3{0, 0, 1}));
}

TEST(BranchGrowth, GrowsTheSameBranchesLevelByLevel) {
    const GeomMeshPtr guides = MeshFromObj("v 0 0 0\nv 0 1 0\nv 1 0 0\nv 1 1 0\nl 1 2\ng hack\nl 3 4\n");
    CBranchGrower grower;
    grower.SetSourceMesh(guides.get());
    grower.parameters.Density = 3;
    grower.parameters.subLevels = 2;
    grower.Regrow();
    const GeomMeshPtr first(CopyGeomMesh(grower.Output()));
    EXPECT_EQ(first->numbElems, 3 + 9) << "three on the guide line of the group, three on each of them";
    EXPECT_EQ(first->elems[0].count, 7);
    EXPECT_EQ(GeomFindGroup(first.get(), "level_1"), -1);
    EXPECT_GE(GeomFindGroup(first.get(), "level_3"), 0);
    grower.Regrow();
    EXPECT_TRUE(std::ranges::equal(first->Vertices(), grower.Output()->Vertices()));

    grower.parameters.Density = 0;
    grower.includeGuideLines = true;
    grower.Regrow();
    EXPECT_EQ(grower.Output()->numbElems, 1);
}

TEST(BranchGrowth, BendsInAFrameThatLeansWithTheBranch) {
    const GeomMeshPtr guide = MeshFromObj("v 0 0 0\nv 0 0 1\nl 1 2\n");
    CBranchGrower grower;
    grower.SetSourceMesh(guide.get());
    grower.parameters = {.PtsPerSec = 2,
                         .LengthScale = 1,
                         .SpiralMin = 90,
                         .SpiralMax = 90,
                         .SwerveMin = 0,
                         .SwerveMax = 0,
                         .Upfactor = 0,
                         .Stray = 0,
                         .Shrink = 1,
                         .Density = 1,
                         .SubPosMax = 0};
    grower.Regrow();
    ASSERT_EQ(grower.Output()->numbVerts, 2);
    const Vector3 expected = {std::sqrt(0.5f), 0, std::sqrt(0.5f)};
    EXPECT_LT(Length(grower.Output()->verts[1] - expected), 1e-5f) << "half of the spiral at the second of two points";
}
