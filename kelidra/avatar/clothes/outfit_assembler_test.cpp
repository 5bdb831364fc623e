#include "kelidra/avatar/clothes/outfit_assembler.h"

#include "kelidra/avatar/clothes/seam_welder.h"
#include "kelidra/avatar/testing/small_wardrobe.h"

namespace kelidra {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(SeamWelder, GivesASeamToTheParentAlsoAcrossTheBorderOfACube) {
    CMesh mesh;
    mesh.vertices = {{0.996f, 0, 0}, {1.004f, 0, 0}, {5, 5, 5}, {7, 0, 0}, {5, 5, 5}, {8, 0, 0}, {8.02f, 0, 0}};
    mesh.faces = {{.vertices = {1, 2, 3}}, {.vertices = {4, 5, 6}}};
    mesh.parts = {{.name = "hip", .vertexCount = 1},
                  {.name = "left", .firstVertex = 1, .vertexCount = 3, .faceCount = 1, .parent = 0},
                  {.name = "right", .firstVertex = 4, .vertexCount = 3, .firstFace = 1, .faceCount = 1, .parent = 0}};
    const MemberSource sources[] = {{&mesh, 0}, {&mesh, 1}, {&mesh, 2}};
    const MeshPtr welded = WeldMembers(mesh, sources);

    EXPECT_EQ(welded->parts[0].vertexCount, 2);
    EXPECT_EQ(welded->vertices.size(), 5u);
    EXPECT_THAT(welded->faces[0].vertices, ElementsAre(0, 1, 2));
    EXPECT_THAT(welded->faces[1].vertices, ElementsAre(1, 3, 4));
    EXPECT_EQ(welded->faces[1].part, 2);
}

using OutfitAssembler = SmallWardrobe;

TEST_F(OutfitAssembler, ShowsTheItemWornLastAndForgetsThoseNotSeen) {
    Start();
    COutfitAssembler& outfit = maker->assembler;
    const int trunk = outfit.Assembled()->FindPart("trunk");
    const int tee = maker->fileMan->WearItem(folder.Path("tee.3ds"));
    EXPECT_EQ(TrunkTip(), 22);
    EXPECT_EQ(outfit.Assembled()->vertices.size(), 7u) << "the legs still hang on the trunk";
    EXPECT_EQ(outfit.Import(folder.Path("TEE.3DS")), tee);

    const int coat = maker->fileMan->WearItem(folder.Path("coat.3ds"));
    EXPECT_EQ(TrunkTip(), 24);
    EXPECT_EQ(outfit.SourceOf(trunk), coat);
    EXPECT_EQ(outfit.Entry(tee), nullptr);

    const MeshPtr alone = outfit.TakeOff(coat);
    EXPECT_FALSE(alone->faces.at(0).hidden);
    EXPECT_EQ(TrunkTip(), 20);
    EXPECT_EQ(outfit.SourceOf(trunk), COutfitAssembler::kNoEntry);

    EXPECT_EQ(outfit.Entry(maker->fileMan->WearItem(folder.Path("podium.3ds"))), nullptr) << "fits no member";
    EXPECT_EQ(outfit.Import(folder.Path("none.3ds")), COutfitAssembler::kNoEntry);
    EXPECT_THAT(messages.texts.back(), HasSubstr("none.3ds"));
}

TEST_F(OutfitAssembler, MultipliesTintAndPatternIntoTheCloth) {
    Start();
    COutfitAssembler& outfit = maker->assembler;
    const int tee = maker->fileMan->WearItem(folder.Path("tee.3ds"));
    outfit.SetTint(tee, {8, 255, 255});
    EXPECT_EQ(ColourOf("tee-1"), 0x00C0C0u);
    outfit.ApplyPattern(tee, folder.Path("yellow.tga"));
    EXPECT_EQ(ColourOf("tee-1"), 0x00C000u);
    outfit.ApplyPattern(tee, folder.Path("none.tga"));
    EXPECT_EQ(ColourOf("tee-1"), 0x00C0C0u);
    outfit.SetTint(tee, kNoTint);
    EXPECT_EQ(ColourOf("tee-1"), 0xC0C0C0u);
}

}  // namespace
}  // namespace kelidra
