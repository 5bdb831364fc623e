#include "plugins/fmtobj/obj_reader.h"
#include "plugins/testing/test_host.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

using ObjTest = PlugInTest;

std::string Unix(std::string text) {
    std::erase(text, '\r');
    return text;
}

TEST_F(ObjTest, WritesObjectsThatCanBeReadAgain) {
    host.scene[0].groupNames = {"lid", "Big_Box"};
    host.scene[0].faces[5].groups = {0, 1};
    host.scene[0].materials[1].textureIndex = 3;
    host.scene[0].materialNames[1] = "light green";
    host.scene[1].faces[0].kind = kOutlineElement;
    ASSERT_EQ(host.Export(folder.Windows("two.obj")), 0);

    const std::string text = Unix(folder.Read("two.obj"));
    EXPECT_THAT(text, HasSubstr("#  InternalName: box:1\n#  ExternalName: Big Box\n"));
    EXPECT_THAT(text, HasSubstr("\nmtllib\ttwo.mtl\n"));
    EXPECT_THAT(text, HasSubstr("\nusemtl red\nf 1/1/1 2/2/2 6/3/6 5/4/5\n"));
    EXPECT_THAT(text, HasSubstr("\ng lid Big_Box\nusemtl light_green\n"));
    EXPECT_THAT(text, HasSubstr("\ng Plate\nusemtl red\nfo 9//9 10//10 11//11 12//12\n"));
    const std::string materials = Unix(folder.Read("two.mtl"));
    EXPECT_THAT(materials, HasSubstr("newmtl light_green\nNs 30\nKa 0 0 0\nKd 0 1 0\nKs 1 1 1\nmap_Kd  map3.png\n"));
    EXPECT_EQ(materials.find("newmtl red"), materials.rfind("newmtl red"));

    ASSERT_EQ(host.Import(folder.Windows("two.obj")), 0);
    ASSERT_EQ(host.meshes.size(), 1u);
    const TestMesh& mesh = host.meshes[0];
    EXPECT_EQ(mesh.displayName, "two");
    ASSERT_EQ(mesh.vertices.size(), 12u);
    EXPECT_TRUE(std::equal(mesh.vertices.begin(), mesh.vertices.begin() + 8, host.scene[0].vertices.begin()));
    ASSERT_EQ(mesh.faces.size(), 7u);
    for (size_t i = 0; i < 6; ++i) {
        EXPECT_EQ(mesh.faces[i].corners, host.scene[0].faces[i].corners);
        EXPECT_EQ(mesh.faces[i].textureCorners, host.scene[0].faces[i].textureCorners);
        EXPECT_EQ(mesh.faces[i].material, host.scene[0].faces[i].material);
    }
    EXPECT_THAT(mesh.faces[6].corners, ElementsAre(8, 9, 10, 11));
    EXPECT_THAT(mesh.faces[6].textureCorners, ElementsAre());
    EXPECT_THAT(mesh.materialNames, ElementsAre("red", "light_green"));
    EXPECT_EQ(mesh.materials[1].KdColor[1], 1);
    EXPECT_EQ(mesh.textureFiles[1], "map3.png") << "which the program may still show";
}

TEST_F(ObjTest, TexturesBelowTheModelAreFoundFromThere) {
    host.textureFolder = folder.Windows("tex");
    host.scene[0].materials[1].textureIndex = 3;
    ASSERT_EQ(host.Export(folder.Windows("two.obj")), 0);
    EXPECT_THAT(folder.Read("two.mtl"), HasSubstr("map_Kd  tex/map3.png\r\n"));
    ASSERT_EQ(host.Import(folder.Windows("two.obj")), 0);
    EXPECT_EQ(host.meshes.at(0).textureFiles[1], folder.Windows("tex\\map3.png"));
}

// Many models have a texture.png.
TEST_F(ObjTest, TexturesOfOneNameStayApart) {
    host.scene[0].materials[0].textureIndex = 3;
    host.scene[0].materials[1].textureIndex = 13;
    ASSERT_EQ(host.Export(folder.Windows("two.obj")), 0);
    EXPECT_THAT(folder.Read("two.mtl"),
                AllOf(HasSubstr("map_Kd  map3.png\r\n"), HasSubstr("map_Kd  /textures/more/map3.png\r\n")));

    folder.Write("map3.png", "the picture of another model");
    ASSERT_EQ(host.Export(folder.Windows("one.obj")), 0);
    EXPECT_THAT(folder.Read("one.mtl"), HasSubstr("map_Kd  /textures/map3.png\r\n"));
}

// The parts of a figure share their groups, two figures do not.
TEST_F(ObjTest, FiguresOfOneBuildKeepTheirGroupsApart) {
    for (TestMesh& part : host.scene) {
        part.displayName = "Head";
        part.groupNames = {"nose"};
        part.faces[0].groups = {0};
    }
    host.scene[0].internalName = "head:1", host.scene[1].internalName = "head:2";
    ASSERT_EQ(host.Export(folder.Windows("two.obj")), 0);
    EXPECT_THAT(Unix(folder.Read("two.obj")), AllOf(HasSubstr("\ng nose Head\n"), HasSubstr("\ng nose_2 Head_2\n")));
}

TEST_F(ObjTest, GroupsThatBeginAlikeStayApart) {
    const auto mesh = ParseObj(
        "v 0 0 0\ng Chair_leg_front_left\nf 1 1 1\ng Chair_leg_front_right\nf 1 1 1\ng Chair_leg_front_left\nf 1 1 1\n",
        "", nullptr);
    ASSERT_TRUE(mesh);
    EXPECT_STREQ(mesh->groupNames[0].text, "Chair_leg_front");
    EXPECT_STREQ(mesh->groupNames[1].text, "Chair_leg_fro_2");
    EXPECT_THAT(mesh->groupBits, ElementsAre(1u, 2u, 1u));
}

TEST_F(ObjTest, MaterialsOfOneNameKeepTheirColours) {
    host.scene[1].materials[0].KdColor[2] = 1;
    ASSERT_EQ(host.Export(folder.Windows("two.obj")), 0);
    ASSERT_EQ(host.Import(folder.Windows("two.obj")), 0);
    const TestMesh& mesh = host.meshes.at(0);
    EXPECT_THAT(mesh.materialNames, ElementsAre("red", "green", "red_2"));
    EXPECT_EQ(mesh.faces.back().material, 2);
    EXPECT_EQ(mesh.materials[0].KdColor[2], 0);
    EXPECT_EQ(mesh.materials[2].KdColor[2], 1);
}

TEST_F(ObjTest, WritesAFileForEachFrame) {
    host.scene[0].isMarked = false;
    host.scene[1].moveWithFrame = 1;
    host.firstFrame = 5;
    host.lastFrame = 7;
    ASSERT_EQ(host.Export(folder.Windows("my_walk_6.obj")), 0);  // as the program names the first frame
    for (const int frame : {5, 6, 7}) {
        const std::string text = Unix(folder.Read("my_walk_" + std::to_string(frame) + ".obj"));
        EXPECT_THAT(text, HasSubstr("mtllib\tmy_walk.mtl\n"));
        EXPECT_THAT(text, HasSubstr("\nv " + std::to_string(2 + frame) + " 0 0\n"));
        EXPECT_THAT(text, Not(HasSubstr("Box")));
    }
    EXPECT_THAT(folder.Read("my_walk.mtl"), HasSubstr("newmtl red"));
}

TEST_F(ObjTest, NamesKeepTheirLettersInEveryProgram) {
    host.scene[0].groupNames = {"Fu\xDF"};
    host.scene[0].faces[5].groups = {0};
    ASSERT_EQ(host.Export(folder.Windows("b\xFCro.obj")), 0);
    EXPECT_THAT(Unix(folder.Read("büro.obj")), AllOf(HasSubstr("mtllib\tbüro.mtl\n"), HasSubstr("\ng Fuß ")));

    std::filesystem::create_directory(folder.Host("Карты"));
    folder.Write("Дуб.mtl", "newmtl Größe 2\nKd 0 1 0\nmap_Kd Карты/Дуб.png\n");
    folder.Write("a.obj", "mtllib Дуб.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\nusemtl Größe 2\nf 1 2 3\n");
    ASSERT_EQ(host.Import(folder.Windows("a.obj")), 0);
    EXPECT_THAT(host.meshes[0].materialNames, ElementsAre("Gr\xF6\xDF"
                                                          "e 2"));
    EXPECT_EQ(host::HostPath(host.meshes[0].textureFiles[0]), folder.Host("Карты/Дуб.png"));
}

TEST_F(ObjTest, SaysWhatIsWrong) {
    folder.Write("empty.obj", "# nothing\nv 1 2 3\n");
    EXPECT_EQ(host.Import(folder.Windows("empty.obj")), kPlugInCancelled);
    EXPECT_EQ(host.Import(folder.Windows("missing.obj")), kPlugInCancelled);
    folder.Write("strays.obj", "v 0 0 0\nv 1 0 0\nf 5 6 7\n");
    EXPECT_EQ(host.Import(folder.Windows("strays.obj")), kPlugInCancelled);
    EXPECT_EQ(host.Export(folder.Windows("missing") + "\\a.obj"), kPlugInCancelled);
    EXPECT_THAT(host.messages, ElementsAre(HasSubstr("\"empty.obj\" holds no faces"),
                                           "\"missing.obj\" cannot be read. The file was not found.",
                                           HasSubstr("\"strays.obj\" holds no faces"), HasSubstr("cannot be written")));
    EXPECT_TRUE(host.meshes.empty());

    host.scene.clear();
    EXPECT_EQ(host.Export(folder.Windows("nothing.obj")), kPlugInCancelled);
    EXPECT_THAT(host.messages.back(), HasSubstr("has not been written"));
    EXPECT_FALSE(std::filesystem::exists(folder.Host("nothing.obj")));
}

// Small files as other programs write them: all show one red triangle.
TEST_F(ObjTest, ReadsWhatOtherProgramsWrite) {
    const std::string points = "v 0 0 0\nv 1 0 0\nv 0 1 0\n", red = "newmtl red\nKd 1 0 0\n", mark = "\xEF\xBB\xBF";
    const struct {
        const char* what;
        std::string model, library;
    } cases[] = {
        {"plain", "mtllib a.mtl\n" + points + "usemtl red\nf 1 2 3\n", red},
        {"byte order marks", mark + points + "mtllib a.mtl\nusemtl red\nf 1 2 3\n", mark + red},
        {"lines that go on", "mtllib a.mtl\nv 0 0 \\\n0\nv 1 \\\r\n 0 0\nv 0 1 0\nusemtl red\nf 1 2\\\n 3\n",
         "newmtl red\nKd 1 \\\n0 0\n"},
        {"remarks", "# of C:\\models\\\nmtllib a.mtl\n" + points + "usemtl red # or so\nf 1 2 3 # face 12\n", red},
        {"the library on another machine", "mtllib C:\\Users\\me\\a.mtl\n" + points + "usemtl red\nf 1 2 3", red},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        host.meshes.clear();
        folder.Write("a.obj", c.model);
        folder.Write("a.mtl", c.library);
        ASSERT_EQ(host.Import(folder.Windows("a.obj")), 0);
        const TestMesh& mesh = host.meshes.at(0);
        EXPECT_THAT(mesh.vertices, ElementsAre(Vector3{}, Vector3{1, 0, 0}, Vector3{0, 1, 0}));
        ASSERT_EQ(mesh.faces.size(), 1u);
        EXPECT_THAT(mesh.faces[0].corners, ElementsAre(0, 1, 2));
        EXPECT_THAT(mesh.materialNames, ElementsAre("red"));
        EXPECT_THAT(mesh.materials.at(0).KdColor, ElementsAre(1, 0, 0, 1));
    }
}

TEST_F(ObjTest, FindsPicturesWhereverTheModelNamesThem) {
    std::filesystem::create_directory(folder.Host("maps"));
    for (const char* name : {"skin.png", "maps/skin.png", "-mm 1 skin.png"}) folder.Write(name, "");
    const std::pair<const char*, const char*> cases[] = {
        {"skin.png", "skin.png"},
        {"-mm 1 skin.png", "-mm 1 skin.png"},
        {"-bm 1.000000 skin.png", "skin.png"},
        {"-s 1 1 1 -clamp on -imfchan l maps\\skin.png", "maps/skin.png"},
        {"C:\\Users\\me\\model\\skin.png", "skin.png"},
        {"/home/me/maps/skin.png", "maps/skin.png"},
        {"gone.png", "gone.png"},
        {"-bm 1.0", ""},
    };
    for (const auto& [value, file] : cases) {
        folder.Write("a.mtl", std::string("newmtl a\nmap_Kd ") + value + "\nmap_Bump " + value + "\n");
        const auto mesh = ParseObj("mtllib a.mtl\nusemtl a\nv 0 0 0\nf 1 1 1\n", folder.Windows("") + "\\", nullptr);
        ASSERT_TRUE(mesh);
        const std::string expected = *file ? folder.Host(file) : "";
        for (const std::string& path : {mesh->records.at(0)->texturePath, mesh->records.at(0)->bumpPath})
            EXPECT_EQ(path.empty() ? "" : host::HostPath(path), expected) << value;
    }

    const auto textureOf = [&](const std::string& value, const std::string& head = "") {
        folder.Write("a.mtl", "newmtl a\nmap_Kd " + value + "\n");
        const auto mesh =
            ParseObj(head + "mtllib a.mtl\nusemtl a\nv 0 0 0\nf 1 1 1\n", folder.Windows("") + "\\", nullptr);
        return mesh->records.at(0)->texturePath;
    };
    EXPECT_EQ(textureOf(folder.Host("skin.png")), folder.Windows("skin.png")) << "with its drive";
    // The program may still show what its own exports name without a folder.
    const std::string ours = "#  -----\n#  InternalName: box\n";
    EXPECT_EQ(textureOf("gone.png", ours), "gone.png");
    EXPECT_EQ(textureOf("maps/gone.png", ours), folder.Windows("maps\\gone.png"));
    EXPECT_EQ(textureOf("skin.png", ours), folder.Windows("skin.png"));
}

TEST_F(ObjTest, EveryMaterialKeepsItsColourAsLongAsThereIsRoom) {
    std::string model = "mtllib a.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\n", library;
    for (const char* side : {"Left", "Right"}) {
        const std::string name = std::string("Character_Clothes_Jacket_Sleeves_") + side;
        model += "usemtl " + name + "\nf 1 2 3\n";
        library += "newmtl " + name + "\nKd " + (*side == 'L' ? "1 0 0\n" : "0 0 1\n");
    }
    folder.Write("a.obj", model);
    folder.Write("a.mtl", library);
    ASSERT_EQ(host.Import(folder.Windows("a.obj")), 0);
    EXPECT_THAT(host.messages, ElementsAre());
    EXPECT_THAT(host.meshes[0].materialNames,
                ElementsAre("Character_Clothes_Jacket_Sleeve", "Character_Clothes_Jacket_Slee_2"));
    EXPECT_EQ(host.meshes[0].materials[0].KdColor[0], 1);
    EXPECT_EQ(host.meshes[0].materials[1].KdColor[2], 1);

    for (int i = 0; i < 300; ++i) model += "usemtl m" + std::to_string(i) + "\nf 1 2 3\n";
    folder.Write("a.obj", model);
    ASSERT_EQ(host.Import(folder.Windows("a.obj")), 0);
    EXPECT_THAT(host.messages, ElementsAre(HasSubstr("more than 256 materials")));
    EXPECT_EQ(host.meshes[1].faces.back().material, 255);
}

TEST_F(ObjTest, AsksBeforeItReplacesAnotherLibrary) {
    folder.Write("a.mtl", "mine");
    EXPECT_EQ(ExportAnswering("a.obj", "key escape"), kPlugInCancelled);
    EXPECT_EQ(folder.Read("a.mtl") + folder.Read("a.obj"), "mine");
    EXPECT_EQ(ExportAnswering("a.obj", "press Replace"), 0);
    EXPECT_THAT(folder.Read("a.mtl"), HasSubstr("newmtl red"));
    EXPECT_EQ(host.Export(folder.Windows("a.obj")), 0) << "the same again needs no question";
}

TEST_F(ObjTest, CommonMaterialsDoNotComeInWhite) {
    folder.Write("a.mtl", "newmtl a\nNs 0\nKa 1 1 1\nKd 1 0 0\nKs 1 1 1\nnewmtl b\nNs 9\nKa 1 1 0.5\nKs 1 1 1\n");
    folder.Write("a.obj", "mtllib a.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\nusemtl a\nf 1 2 3\nusemtl b\nf 3 2 1\n");
    ASSERT_EQ(host.Import(folder.Windows("a.obj")), 0);
    const std::vector<ImportedMaterial>& materials = host.meshes.at(0).materials;
    EXPECT_THAT(materials[0].KaColor, ElementsAre(0, 0, 0, 1));
    EXPECT_THAT(materials[0].KsColor, ElementsAre(0, 0, 0, 1));
    EXPECT_THAT(materials[0].TextureColor, ElementsAre(0.8f, 0.8f, 0.8f, 1));
    EXPECT_THAT(materials[1].KaColor, ElementsAre(1, 1, 0.5f, 1));
    EXPECT_THAT(materials[1].KsColor, ElementsAre(1, 1, 1, 1));
}

const std::string kThreePoints = "v 0 0 0\nv 1 0 0\nv 0 1 0\nvt 0 0\nvt 1 0\nvt 0 1\n";

TEST(ObjReader, UnderstandsEveryWayToWriteAFace) {
    const struct {
        const char* line;
        GeomElementKind kind;
        std::vector<int32_t> corners, textureCorners;
    } cases[] = {
        {"f 1 2 3", kFaceElement, {0, 1, 2}, {}},
        {"  f\t1/3 2/2 3/1  ", kFaceElement, {0, 1, 2}, {2, 1, 0}},
        {"f 1//1 2//2 3//3", kFaceElement, {0, 1, 2}, {}},
        {"f 1/1/7 2/2/8 3/3/9", kFaceElement, {0, 1, 2}, {0, 1, 2}},
        {"f -3/-3 -2/-2 -1/-1", kFaceElement, {0, 1, 2}, {0, 1, 2}},
        {"f 1,2,3", kFaceElement, {0, 1, 2}, {}},
        {"fo 3 2 1", kOutlineElement, {2, 1, 0}, {}},
        {"l 1 2", kLineElement, {0, 1}, {}},
        {"p 1", kPointElement, {0}, {}},
    };
    for (const auto& c : cases) {
        const auto mesh = ParseObj(kThreePoints + c.line, "C:\\", nullptr);
        ASSERT_TRUE(mesh) << c.line;
        ASSERT_EQ(mesh->elements.size(), 1u) << c.line;
        EXPECT_EQ(mesh->elements[0].kind, c.kind) << c.line;
        EXPECT_EQ(mesh->corners, c.corners) << c.line;
        EXPECT_EQ(mesh->textureCorners, c.textureCorners) << c.line;
    }
}

TEST(ObjReader, LivesWithDamagedLines) {
    const std::string text =
        "v 1 2\r\nv x y z\rv nan 0 0\n\rv +1 2e1 -.5\nf 99999999999 /// - 4\ng\ng a_very_long_group_name b\n"
        "usemtl no such\nf 1 2 7\nf\nf 1/9999 2/-9999 3/0";
    const auto mesh = ParseObj(text, "C:\\", nullptr);
    ASSERT_TRUE(mesh);
    EXPECT_THAT(mesh->vertices, ElementsAre(Vector3{}, Vector3{}, Vector3{}, Vector3{1, 20, -0.5f}));
    EXPECT_EQ(mesh->elements.size(), 3u);
    EXPECT_STREQ(mesh->groupNames[0].text, "a_very_long_gro");
    EXPECT_THAT(mesh->groupBits, ElementsAre(0u, 3u, 3u));
    EXPECT_STREQ(mesh->materials[0].name, "no such");
    EXPECT_FALSE(ParseObj(text, "C:\\", [](int32_t, int32_t) { return true; }) == nullptr);  // too short to be asked
}

TEST_F(ObjTest, ExplainsWhyAnExportFails) {
    ExpectFailedExportsToBeExplained("scene.obj");
}

}  // namespace
