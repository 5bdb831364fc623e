#include "plugins/testing/test_host.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

using TextModelTest = PlugInTest;

TEST_F(TextModelTest, WritesAModelThatReadsAgain) {
    host.scene[1].displayName = "12\" plate ! square\\";
    ASSERT_EQ(host.Export(folder.Windows("scene.vtx")), 0);
    const std::string text = folder.Read("scene.vtx");
    EXPECT_THAT(text, testing::StartsWith("file \" Untitled\"\r\nviewport height 0 width 0\r\n"));
    EXPECT_THAT(text, HasSubstr("objects count 2\r\nobject 1 photometry 1 selected 1 extents_computed 0\r\n"));
    EXPECT_THAT(text, HasSubstr("\r\n  userstring \"12' plate ! square\\\"\r\nendobject 2\r\nphotometry_count 2\r\n"));
    EXPECT_THAT(text, HasSubstr("color (255, 255, 255)\r\nlighting count 1 ambient ( 0.01000,  0.01000,  0.01000)"));
    EXPECT_THAT(text, HasSubstr("max_map_index 5\r\nmesh tri 14 co 12 vn 12 tm 4\r\n  tri 0 obj 1 eb 7 co 0 1 5 vn"));
    EXPECT_THAT(text, HasSubstr("\r\n  coord 0 (-1.00000, -1.00000,  1.00000)\r\n"));

    ASSERT_EQ(host.Import(folder.Windows("scene.vtx")), 0);
    EXPECT_THAT(host.messages, ElementsAre());
    EXPECT_TRUE(host.isImported);
    ASSERT_EQ(host.triangles.size(), 14u);
    EXPECT_EQ(host.triangles[0].coordinates[2], (Vector3{1, 1, 1}));
    EXPECT_EQ(host.triangles[13].object, 2);
    EXPECT_STREQ(host.objects.at(1).name, "12' plate ! square\\");
    EXPECT_EQ(host.photometries.at(0).colour, 0xFFFFFFu);
}

TEST_F(TextModelTest, ReadsTriangleListsInAnyCase) {
    folder.Write("list.vtx",
                 "! a comment\n\nOBJECTS Count 1\nTriangle_List TRIANGLE_COUNT 0x1 ! one\ntriang 0 obj 1 eb 7\n"
                 "triang1 0 co0 (0, 0, 0)\ntriang2 0 co1 ( 1e0 ,0,0)\ntriang3 0 co2 (0, 1., 0)\ntriang4 0 vn0 (0,0,1)\n"
                 "triang5 0 vn1 (0,0,1)\ntriang6 0 vn2 (0,0,1)\ntriang7 0 tm0 (0,0)\ntriang8 0 tm1 (1,0)\n"
                 "texture 3 map 3 xw 1 yw 1 zw 1 acc 0.5\ntexture7 3 file \"a.bmp\"\ntexture 4 map 1\n"
                 "triang9 0 tm2 (0,1)\nunknown to us");
    ASSERT_EQ(host.Import(folder.Windows("list.vtx")), 0) << testing::PrintToString(host.messages);
    ASSERT_EQ(host.triangles.size(), 1u);
    EXPECT_EQ(host.triangles[0].coordinates[1], (Vector3{1, 0, 0}));
    EXPECT_EQ(host.triangles[0].textureCoordinates[2].v, 1);
}

TEST_F(TextModelTest, NamesTheLineThatIsWrong) {
    const struct {
        const char* text;
        const char* message;
    } cases[] = {
        {"\n! fine\nuserstring \"open\n", "\"bad.vtx\" cannot be read. Line 3: A text lacks its closing quote."},
        {"17 objects\n", "\"bad.vtx\" cannot be read. Line 1: The line does not begin with a word."},
        {"textures\n", "\"bad.vtx\" cannot be read. Line 1: Unknown keyword."},
        {"max_map_index 4\n", "\"bad.vtx\" cannot be read. Line 1: max_map_index has to be 5."},
        {"texture2 1 center (0,0,0)\n", "\"bad.vtx\" cannot be read. Line 1: texture2 stands outside a texture."},
        {"texture 1 map 1\ntexture 2 map 1\n", "\"bad.vtx\" cannot be read. Line 2: A texture begins inside another."},
        {"object x\n", "\"bad.vtx\" cannot be read. Line 1: The object number is wrong."},
        {"objects count 1\nobject 1 photometry 1 selected 0 extents_computed 0\nendobject 2\n",
         "\"bad.vtx\" cannot be read. Line 3: The object number or its attributes are wrong."},
        {"mesh tri 1 co 1 vn 0 tm 0\ncoord 5 (0,0,0)\n",
         "\"bad.vtx\" cannot be read. Line 2: The program refused this line."},
        {"coord 5 (0,0,0)\n", "\"bad.vtx\" cannot be read. Line 1: coord stands outside a mesh."},
        {"coord x\n", "\"bad.vtx\" cannot be read. Line 1: The values of coord are wrong."},
        {"light 1 brightness\n", "\"bad.vtx\" cannot be read. Line 1: The values of light are wrong."},
        {"view2 eye (0,0,0) more\n", "\"bad.vtx\" cannot be read. Line 1: The values of view2 are wrong."},
        {"view2 eye (0,0,0)\n", "\"bad.vtx\" holds no complete model."},
    };
    for (const auto& c : cases) {
        host.messages.clear();
        folder.Write("bad.vtx", c.text);
        EXPECT_EQ(host.Import(folder.Windows("bad.vtx")), kPlugInCancelled);
        EXPECT_THAT(host.messages, ElementsAre(c.message));
    }
    EXPECT_FALSE(host.isImported);
}

TEST_F(TextModelTest, StopsWhenTheUserWantsNoImport) {
    host.cancelsOptions = true;
    folder.Write("size.vtx", "viewport height 10 width 10\nnonsense\n");
    EXPECT_EQ(host.Import(folder.Windows("size.vtx")), kPlugInCancelled);
    EXPECT_TRUE(host.messages.empty());
    EXPECT_TRUE(host.isAborted);
}

TEST_F(TextModelTest, ExplainsWhyAnExportFails) {
    ExpectFailedExportsToBeExplained("scene.vtx");
}

}  // namespace
