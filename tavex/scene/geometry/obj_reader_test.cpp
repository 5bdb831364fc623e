#include "tavex/scene/geometry/obj_reader.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <ctime>
#include <random>

#include "tavex/scene/geometry/mesh_measures.h"
#include "tavex/scene/geometry/testing/test_meshes.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

std::vector<int> Corners(const GeomMeshPtr& mesh, int element) {
    const auto corners = mesh->Corners(mesh->elems[element]);
    return {corners.begin(), corners.end()};
}

std::vector<int> TexCorners(const GeomMeshPtr& mesh, int element) {
    const auto corners = mesh->TexCorners(element);
    return {corners.begin(), corners.end()};
}

constexpr char kSquare[] = "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\n";

}  // namespace

TEST(ObjReader, ReadsWhatModellingProgramsWrite) {
    struct {
        const char* what;
        std::string text;
    } cases[] = {
        {"plain", "v 0 0 0\nv 1 0 0\nv 1 1 0\nf 1 2 3\n"},
        {"old Mac line ends", "v 0 0 0\rv 1 0 0\rv 1 1 0\rf 1 2 3\r"},
        {"Windows line ends, tabs, no last line end", "v\t0 0 0\r\nv 1  0 0\r\nv 1 1 0\r\n\r\nf 1 2 3"},
        {"joined lines", "v 0 0 0\nv 1 \\\n0 0\nv 1 1 0\nf 1 \\\r\n 2 \\\n 3\n"},
        {"a comment that ends in a backslash", "# from C:\\models\\\nv 0 0 0\nv 1 0 0\nv 1 1 0\nf 1 2 3\n"},
        {"a DOS end mark", "v 0 0 0\nv 1 0 0\nv 1 1 0\nf 1 2 3\x1A"},
        {"a face before its vertices", "f 1 2 3\nv 0 0 0\nv 1 0 0\nv 1 1 0"},
        {"exponents, signs, colours, a byte order mark",
         "\xEF\xBB\xBF# made by\nv 0e0 +0 -0.0\nv 1.0E+00 0 1e-60 0.5 0.5 0.5\nv 10e-1 1 0\nvn 0 0 1\nf 1//1 2//1 "
         "3//1\n"},
        {"counted backwards, with texture indices but no texture",
         "o a b\nv 0 0 0\nv 1 0 0\nv 1 1 0\nf -3/1 -2/2/1 -1/3 # x\n"},
    };
    for (auto& c : cases) {
        std::string problem;
        const GeomMeshPtr mesh = MeshFromObj(c.text, &problem);
        ASSERT_TRUE(mesh) << c.what << ": " << problem;
        EXPECT_THAT(Corners(mesh, 0), ElementsAre(0, 1, 2)) << c.what;
        EXPECT_EQ(mesh->numbVerts, 3) << c.what;
        EXPECT_EQ(mesh->verts[1], (Vector3{1, 0, 0})) << c.what;
        EXPECT_FALSE(mesh->texture) << c.what;
    }
}

TEST(ObjReader, KeepsGroupsMaterialsKindsAndTextureCoordinates) {
    const GeomMeshPtr mesh =
        MeshFromObj(std::string(kSquare) +
                    "f 1 2 3\n"  // before any group, material or texture coordinate
                    "vt 0 0\nvt 1 0\nvt 1 1\n"
                    "g left hand\nusemtl skin # pale\nf 1/1 2/2/7 3/3\nf 1/1 2 3/3\nf 1/1 2/9 3/3\n"
                    "g\nusemtl steel\nl 1 2 3 4\nfo 4 3 2 1\np 2\n");
    ASSERT_TRUE(mesh);
    EXPECT_STREQ(mesh->materials[0].name, "skin");
    std::string problem;
    const GeomMeshPtr inScene(ReadObjText("usemtl Material #2\nv 0 0 0", 1, &problem));
    ASSERT_TRUE(inScene) << "vertices alone will do for a morph target";
    EXPECT_STREQ(inScene->materials[0].name, "Material #2");
    EXPECT_EQ(mesh->elems[0].material, 0);
    EXPECT_EQ(mesh->elems[4].material, 1);
    EXPECT_EQ(mesh->elems[4].kind, kLineElement);
    EXPECT_EQ(mesh->elems[5].kind, kOutlineElement);
    EXPECT_EQ(mesh->elems[6].kind, kPointElement);
    const int left = GeomFindGroup(mesh.get(), "left"), hand = GeomFindGroup(mesh.get(), "hand");
    EXPECT_TRUE(mesh->IsInGroup(1, left) && mesh->IsInGroup(1, hand));
    EXPECT_FALSE(mesh->IsInGroup(0, left) || mesh->IsInGroup(4, left));

    EXPECT_THAT(TexCorners(mesh, 0), ElementsAre());
    EXPECT_THAT(TexCorners(mesh, 1), ElementsAre(0, 1, 2));
    EXPECT_THAT(TexCorners(mesh, 2), ElementsAre()) << "a corner without one";
    EXPECT_THAT(TexCorners(mesh, 3), ElementsAre()) << "a missing one";
}

TEST(ObjReader, TakesPolygonsAndGroupsOfAnySize) {
    std::string text, face = "f", groups;
    for (int i = 1; i <= 3000; ++i) {
        text += "v " + std::to_string(i) + " 0 0\n";
        face += " " + std::to_string(i);
    }
    for (int i = 0; i < 70; ++i) groups += "g part" + std::to_string(i) + "\nf 1 2 3\n";
    const GeomMeshPtr mesh = MeshFromObj(text + face + "\n" + groups);
    ASSERT_TRUE(mesh);
    EXPECT_EQ(mesh->elems[0].count, 3000);
    EXPECT_EQ(mesh->groupCapacity, 96);
    EXPECT_TRUE(mesh->IsInGroup(70, GeomFindGroup(mesh.get(), "part69")));
}

TEST(ObjReader, LeavesOutFacesWithAWrongVertexAndSaysSo) {
    for (const std::string corner : {"9", "0", "-5", "99999999999999", "two"}) {
        std::string problem;
        const GeomMeshPtr mesh = MeshFromObj(
            kSquare + ("vt 0 0\nvt 1 0\nf 1 2 3\nf 1/1 2/1 " + corner + "/1\ng last\nf 4/2 3/1 2/2\n"), &problem);
        ASSERT_TRUE(mesh) << corner;
        EXPECT_THAT(problem, HasSubstr("Line 8: the face names a vertex that does not exist"));
        ASSERT_EQ(mesh->numbElems, 2);
        EXPECT_EQ(mesh->numbSets, 6);
        EXPECT_THAT(Corners(mesh, 1), ElementsAre(3, 2, 1));
        EXPECT_THAT(TexCorners(mesh, 1), ElementsAre(1, 0, 1));
        EXPECT_TRUE(mesh->IsInGroup(1, GeomFindGroup(mesh.get(), "last")));
    }
}

TEST(ObjReader, ReadsAFileThatWasCutOffAsFarAsItGoes) {
    const std::pair<const char*, const char*> cases[] = {
        {"f 1 2 3\nf 1 2", "Line 6: the file ends in the middle"},
        {"f 1 2 3\nv 1 0", "Line 6: the file ends in the middle"},
        {"f 1 2 3\nvt 0.5", ""},  // complete, for a texture that is a line
        {"f 1 2 3\nf 1 2\n", ""},
    };
    for (const auto& [end, expected] : cases) {
        std::string problem;
        const GeomMeshPtr mesh = MeshFromObj(std::string(kSquare) + end, &problem);
        ASSERT_TRUE(mesh) << end;
        EXPECT_GE(mesh->numbElems, 1) << end;
        EXPECT_THAT(problem, HasSubstr(expected)) << end;
        EXPECT_EQ(problem.empty(), !*expected) << problem;
    }
}

TEST(ObjReader, SaysWhatThereIsNoRoomFor) {
    const std::string sleeves =
        "usemtl Character_Clothes_Jacket_Sleeves_Left\nf 1 2 3\n"
        "usemtl Character_Clothes_Jacket_Sleeves_Right\nf 1 2 3\n";
    std::string materials, groups, problem;
    for (int i = 0; i < 300; ++i) materials += "usemtl m" + std::to_string(i) + "\nf 1 2 3\n";
    for (int i = 0; i < 60000; ++i) groups += "g g" + std::to_string(i) + "\nf 1 2 3\n";
    const GeomMeshPtr jacket = MeshFromObj(kSquare + sleeves, &problem);
    EXPECT_EQ(problem, "");
    ASSERT_EQ(jacket->numbMaterials, 2);
    EXPECT_STREQ(jacket->materials[1].name, "Character_Clothes_Jacket_Slee_2");
    EXPECT_EQ(jacket->elems[1].material, 1);

    const GeomMeshPtr colourful = MeshFromObj(kSquare + materials, &problem);
    EXPECT_THAT(problem, HasSubstr("Line 517: there are more than 256 materials"));
    EXPECT_EQ(colourful->elems[299].material, 255);

    const std::clock_t start = std::clock();
    const GeomMeshPtr splintered = MeshFromObj(kSquare + groups, &problem);
    EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 5) << "seconds of the processor";
    EXPECT_THAT(problem, HasSubstr("more than 10,000 groups"));
    EXPECT_TRUE(splintered->IsInGroup(9999, GeomFindGroup(splintered.get(), "g9999")));
}

TEST(ObjReader, ReadsTheStandardFigure) {
    std::vector<float> shares;
    std::string text = StandardFigureObj();
    std::FILE* file = fmemopen(text.data(), text.size(), "r");
    const GeomMeshPtr mesh(ReadObjStream(file, [&](float share) { return shares.push_back(share), 0; }));
    ASSERT_TRUE(mesh);
    EXPECT_EQ(mesh->numbElems, 24152);
    EXPECT_EQ(mesh->texture->numbTElems, mesh->numbElems);
    EXPECT_GE(GeomFindGroup(mesh.get(), "rToe"), 50);
    EXPECT_GT(shares.size(), 7u);
    EXPECT_LT(shares.size(), 12u);

    std::rewind(file);
    EXPECT_FALSE(ReadObjStream(file, [](float share) { return share > 0.5f; })) << "cancelled";
    std::fclose(file);
}

// Whatever is in a file: a sound mesh, or a reason why there is none.
TEST(ObjReader, SurvivesAnyInput) {
    const std::string seed =
        std::string(kSquare) +
        "vt 0 0\nvt 1 0.5\ng a b\nusemtl m\nf 1/1/1 2/2/1 3//1 -1\nl 1 2\np 3\ng\nfo 4 3 2 1\\\n 1\n";
    const char* tokens[] = {"-",          "/",     "\\\n", "\r", " ", "f ", "v ",
                            "9999999999", "1e999", "nan",  "g ", "#", "\0", "usemtl "};
    std::mt19937 random(1);
    for (int run = 0; run < 20000; ++run) {
        std::string text = seed;
        for (int changes = 1 + int(random() % 6); changes > 0 && !text.empty(); --changes) {
            const size_t at = random() % text.size();
            switch (random() % 4) {
                case 0: text[at] = char(random()); break;
                case 1: text.erase(at, random() % 9); break;
                case 2: text.insert(at, tokens[random() % std::size(tokens)]); break;
                case 3: text.resize(at); break;
            }
        }
        text += ' ';
        std::string problem;
        const GeomMeshPtr mesh = MeshFromObj(text, &problem);
        ASSERT_TRUE(mesh || !problem.empty()) << text;
        if (!mesh) continue;
        for (int i = 0; i < mesh->numbElems; ++i) {
            for (int corner : mesh->Corners(mesh->elems[i]))
                ASSERT_TRUE(corner >= 0 && corner < mesh->numbVerts) << text;
            for (int corner : mesh->TexCorners(i))
                ASSERT_TRUE(corner >= 0 && corner < mesh->texture->numbTVerts) << text;
        }
    }
}
