#include "plugins/fmt3ds/smoothing_groups.h"
#include "plugins/fmt3ds/writer.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/testing/test_host.h"

namespace {

using testing::ElementsAre;

// ---- Files ----

struct StudioFileTest : PlugInTest {
    // What the program gives out, triangle by triangle.
    std::vector<ResolvedTriangle> Exported() {
        std::vector<ResolvedTriangle> triangles;
        for (const TestMesh& mesh : host.scene)
            for (const TestFace& face : mesh.faces)
                for (size_t i = 2; i < face.corners.size(); ++i) {
                    ResolvedTriangle& triangle = triangles.emplace_back();
                    triangle.photometry = int16_t(face.material + 1);
                    const size_t corners[] = {0, i - 1, i};
                    for (int c = 0; c < 3; ++c) {
                        triangle.coordinates[c] = mesh.vertices[size_t(face.corners[corners[c]])];
                        if (face.textureCorners.empty()) continue;
                        const GeomTexVertex texture = mesh.textureVertices[size_t(face.textureCorners[corners[c]])];
                        triangle.textureCoordinates[c] = {texture.u, 1 - texture.v};
                    }
                }
        return triangles;
    }
    void ExpectTheSameTriangles(bool withTexture) {
        const std::vector<ResolvedTriangle> exported = Exported();
        ASSERT_EQ(host.triangles.size(), exported.size());
        for (size_t i = 0; i < exported.size(); ++i) {
            EXPECT_EQ(host.triangles[i].photometry, exported[i].photometry) << i;
            for (int c = 0; c < 3; ++c) {
                EXPECT_EQ(host.triangles[i].coordinates[c], exported[i].coordinates[c]) << i;
                if (!withTexture) continue;
                EXPECT_EQ(host.triangles[i].textureCoordinates[c].u, exported[i].textureCoordinates[c].u) << i;
                EXPECT_EQ(host.triangles[i].textureCoordinates[c].v, exported[i].textureCoordinates[c].v) << i;
            }
        }
    }
};

TEST_F(StudioFileTest, WhatIsExportedComesBackTheSame) {
    for (const bool sharesVertices : {true, false}) {
        host.meshForms = sharesVertices ? kSharesVertices : 0;
        ASSERT_EQ(host.Export(folder.Windows("scene.3ds")), 0);
        ASSERT_EQ(host.Import(folder.Windows("scene.3ds")), 0) << testing::PrintToString(host.messages);
        ExpectTheSameTriangles(sharesVertices);  // welded ones repeat their texture
        ASSERT_EQ(host.photometries.size(), 2u);
        EXPECT_STREQ(host.photometries[1].name, "green");
        EXPECT_EQ(host.photometries[1].colour, 0x009900u) << "with its strength";
        EXPECT_FLOAT_EQ(host.photometries[1].specular, 0.4f);
    }
}

TEST_F(StudioFileTest, TakesAMeshInOneBlock) {
    host.meshForms = kPacksMesh;
    ASSERT_EQ(host.Export(folder.Windows("scene.3ds")), 0);
    ASSERT_EQ(host.Import(folder.Windows("scene.3ds")), 0);
    const std::vector<ResolvedTriangle> exported = Exported();
    ASSERT_EQ(host.triangles.size(), exported.size());
    for (size_t i = 0; i < exported.size(); ++i)
        for (int c = 0; c < 3; ++c) EXPECT_EQ(host.triangles[i].coordinates[c], exported[i].coordinates[c]) << i;

    host.packedBytesMissing = 1;
    EXPECT_EQ(host.Export(folder.Windows("short.3ds")), kPlugInBadParameter);
}

TEST_F(StudioFileTest, MaterialsThatLookDifferentKeepDifferentNames) {
    host.scene[1].materials[0].KdColor[2] = 1;  // "red", too
    ASSERT_EQ(host.Export(folder.Windows("scene.3ds")), 0);
    ASSERT_EQ(host.Import(folder.Windows("scene.3ds")), 0);
    ASSERT_EQ(host.photometries.size(), 3u);
    EXPECT_EQ(host.photometries[0].colour, 0x990000u);
    EXPECT_EQ(host.photometries[2].colour, 0x990099u);
}

// Other programs write colours as bytes or as floats, and some both.
TEST_F(StudioFileTest, TakesColoursInEveryForm) {
    const auto chunk = [](uint16_t kind, const std::string& contents) {
        const auto size = uint32_t(contents.size() + 6);
        std::string bytes(reinterpret_cast<const char*>(&kind), 2);
        return bytes.append(reinterpret_cast<const char*>(&size), 4) + contents;
    };
    const auto floats = [](std::initializer_list<float> numbers) {
        return std::string(reinterpret_cast<const char*>(numbers.begin()), 4 * numbers.size());
    };
    const std::string bytes = "\xFF\x80\x40", reals = floats({1, 0.503f, 0.252f}), name("paint\0", 6);
    const std::string mesh =
        chunk(0x4110, std::string("\3\0", 2) + floats({0, 0, 0, 1, 0, 0, 0, 1, 0})) +
        chunk(0x4120, std::string("\1\0\0\0\1\0\2\0\0\0", 10) + chunk(0x4130, name + std::string("\1\0\0\0", 4)));
    for (const std::string& colour : {chunk(0x0010, reals), chunk(0x0013, reals), chunk(0x0011, bytes),
                                      chunk(0x0012, bytes), chunk(0x0010, reals) + chunk(0x0013, reals)}) {
        const std::string shine =
            chunk(0xA041, colour[0] == 0x11 ? chunk(0x0030, {25, 0}) : chunk(0x0031, floats({0.25f})));
        const std::string material = chunk(0xAFFF, chunk(0xA000, name) + chunk(0xA020, colour) + shine);
        folder.Write(
            "a.3ds",
            chunk(0x4D4D, chunk(0x3D3D, material + chunk(0x4000, "a" + std::string(1, '\0') + chunk(0x4100, mesh)))));
        ASSERT_EQ(host.Import(folder.Windows("a.3ds")), 0);
        ASSERT_EQ(host.photometries.size(), 1u);
        EXPECT_EQ(host.photometries[0].colour, 0xFF8040u);
        EXPECT_EQ(host.photometries[0].specular, 0.25f);
    }
}

// A file that others may have written: whatever comes at its end, or in place of a byte.
TEST_F(StudioFileTest, DamagedFilesChangeNothing) {
    ASSERT_EQ(host.Export(folder.Windows("scene.3ds")), 0);
    const std::string whole = folder.Read("scene.3ds");
    for (size_t length = 0; length < whole.size(); length += 97) {
        folder.Write("cut.3ds", whole.substr(0, length));
        host.messages.clear();
        EXPECT_EQ(host.Import(folder.Windows("cut.3ds")), kPlugInCancelled) << length;
        EXPECT_THAT(host.messages, ElementsAre(testing::HasSubstr("damaged")));
    }
    EXPECT_FALSE(host.isImported);
    for (size_t place = 0; place < whole.size(); place += 5) {
        std::string other = whole;
        other[place] = char(0xFF);
        folder.Write("other.3ds", other);
        host.Import(folder.Windows("other.3ds"));  // must end, and stay within the file
    }

    const struct {
        std::string bytes;
        const char* message;
    } cases[] = {
        {{"\x4D\x4D\x10\0\0\0\2\0\x0A\0\0\0\2\0\0\0", 16}, "\"bad.3ds\" comes from too old a version."},
        {{"\x4D\x4D\x06\0\0\0", 6}, "\"bad.3ds\" holds no meshes."},
        {{"\x4D\x4D\x0C\0\0\0\2\0\0\0\0\0", 12}, "\"bad.3ds\" is damaged: a part of it reaches beyond its end."},
        {{"\x4D\x4D\x12\0\0\0\0\xB0\x0C\0\0\0\2\xB0\x40\0\0\0", 18},  // within the keyframes
         "\"bad.3ds\" is damaged: a part of it reaches beyond its end."},
    };
    for (const auto& c : cases) {
        host.messages.clear();
        folder.Write("bad.3ds", c.bytes);
        EXPECT_EQ(host.Import(folder.Windows("bad.3ds")), kPlugInCancelled);
        EXPECT_THAT(host.messages, ElementsAre(c.message));
    }
}

TEST(StudioMesh, IsCutWhenItIsTooLarge) {
    StudioMesh strip;
    for (int i = 0; i < 10; ++i) strip.vertices.push_back({{float(i), 0, 0}, {}});
    for (int i = 0; i < 8; ++i) strip.faces.push_back({{i, i + 1, i + 2}});
    const std::vector<StudioMesh> parts = CutIntoParts(strip, 6);
    EXPECT_GT(parts.size(), 1u);
    int face = 0;
    for (const StudioMesh& part : parts) {
        EXPECT_LE(part.vertices.size(), 6u);
        for (const StudioMesh::Face& cut : part.faces)
            EXPECT_EQ(part.vertices[size_t(cut.corners[0])].place.x, float(face++));
    }
    EXPECT_EQ(face, 8);
}

// ---- Welding and smoothing ----

ResolvedTriangle Triangle(std::array<Vector3, 3> places, Vector3 normal = {0, 0, 1}) {
    ResolvedTriangle triangle;
    for (int i = 0; i < 3; ++i) {
        triangle.coordinates[i] = places[size_t(i)];
        triangle.normals[i] = normal;
    }
    return triangle;
}

constexpr Vector3 kA{0, 0, 0}, kB{1, 0, 0}, kC{1, 1, 0}, kD{0, 1, 0};

TEST(CornerWelding, JoinsWhatLooksTheSame) {
    const struct {
        float u0, u1;  // of the two triangles at their common corners
        size_t vertices;
    } cases[] = {{0.2f, 0.2f, 4}, {0.2f, 1.2f, 4}, {0.999995f, 1, 4}, {0.9995f, 1, 6}, {NAN, 0, 4}};
    for (const auto& c : cases) {
        ResolvedTriangle pair[] = {Triangle({kA, kB, kC}), Triangle({kA, kC, kD})};
        for (int i = 0; i < 3; ++i) pair[0].textureCoordinates[i].u = c.u0, pair[1].textureCoordinates[i].u = c.u1;
        EXPECT_EQ(BuildWeldedMesh(pair).vertices.size(), c.vertices) << c.u0 << " " << c.u1;
    }
    const ResolvedTriangle bent[] = {Triangle({kA, kB, kC}), Triangle({kA, kC, kD}, {1, 0, 0})};
    EXPECT_EQ(BuildWeldedMesh(bent).vertices.size(), 6u);

    ResolvedTriangle seam = Triangle({kA, kB, kC});
    seam.textureCoordinates[0].u = 0.05f, seam.textureCoordinates[2].u = 0.95f;
    const WeldedMesh mesh = BuildWeldedMesh({&seam, 1});
    EXPECT_TRUE(mesh.triangles[0].wrapsInU);
    EXPECT_FALSE(mesh.triangles[0].wrapsInV);
}

TEST_F(StudioFileTest, SmoothingGroupsEndAtCreasesAndGaps) {
    std::vector<ResolvedTriangle> triangles = {Triangle({kA, kB, kC}), Triangle({kA, kC, kD}),
                                               Triangle({kB, kA, {0, 0, -1}}, {0, -1, 0})};
    for (int i = 1; i <= 31; ++i) {
        const Vector3 away{0, 0, float(10 * i)};
        triangles.push_back(Triangle({kA + away, kB + away, kC + away}));
    }
    WeldedMesh mesh = BuildWeldedMesh(triangles);
    AcquireSuites(host.head.basicSuite);
    AssignSmoothingGroups(mesh);
    ReleaseSuites(host.head.basicSuite);
    std::vector<int> groups;
    for (const auto& triangle : mesh.triangles) groups.push_back(triangle.smoothingGroup);
    EXPECT_THAT(std::vector(groups.begin(), groups.begin() + 4), ElementsAre(0, 0, 1, 2));
    EXPECT_EQ(groups.back(), 0) << "the 33rd piece";

    // Three triangles on one edge: two hang together.
    const ResolvedTriangle fan[] = {Triangle({kA, kB, kC}), Triangle({kB, kA, kD}), Triangle({kA, kB, {0, 0, 1}})};
    const std::vector<TriangleLinks> links = BuildTriangleLinks(BuildWeldedMesh(fan));
    EXPECT_THAT(links[0], ElementsAre(1, -1, -1));
    EXPECT_THAT(links[1], ElementsAre(0, -1, -1));
    EXPECT_THAT(links[2], ElementsAre(-1, -1, -1));
}

TEST_F(StudioFileTest, ExplainsWhyAnExportFails) {
    ExpectFailedExportsToBeExplained("scene.3ds");
}

}  // namespace
