#include "kelidra/avatar/paint/texture_engine.h"

#include "kelidra/engine/files/sectioned_file.h"
#include "kelidra/engine/files/testing/caught_messages.h"
#include "kelidra/engine/testing/soft_device.h"

namespace kelidra {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

struct Painting : ::testing::Test, SoftDevice {
    Painting() : SoftDevice(64, 64) {
        InitImageLibrary();
        for (const char* name : {"front", "face"}) {
            CMaterial* material = gMaterialTable.Allocate();
            material->name = name;
            material->SetTexture(PlainTexture(256, 256, {}));
            material->Set(kMaterialTextured, true);
        }
        CDPFile file = FileWith("[TEX-LIST]\r2,FACE\r1,front\r5,unknown\rVisageTextureIdx,2");
        EXPECT_TRUE(engine.ReadTextureList(file));

        CImage picture;
        picture.Create(256, 256, true, 255, 255, 255, 255);
        picture.SaveTga(logFolder.Windows("whole.tga"));
        std::fill_n(picture.Alpha(), 256 * 128, 0);
        picture.SaveTga(logFolder.Windows("lower.tga"));
    }
    CDPFile FileWith(const std::string& sections) {
        logFolder.Write("a.sap", "[TYPE]\rT\r" + sections);
        CDPFile file;
        file.Read(logFolder.Windows("a.sap"));
        return file;
    }
    CPatchLayer Layer(const std::string& lines, Rgb8 tint) {
        CPatchLayer layer(engine.Count());
        CDPFile file = FileWith("[QXJ]\r" + lines);
        EXPECT_TRUE(layer.Read(file));
        layer.tint = tint;
        return layer;
    }
    void Build(std::initializer_list<const CPatchLayer*> layers) {
        engine.Begin();
        for (const CPatchLayer* layer : layers) engine.Build(*layer);
        engine.EndBuild();
    }
    static int RedOf(int material, int y) {
        CTexture& texture = *gMaterialTable.At(material)->texture;
        const TextureLock lock(&texture);
        return UnpackPixel(kFormat565, texture.Row<uint16_t>(y)[9]).red;
    }

    CaughtMessages messages;
    TextureEngine engine;
};

TEST_F(Painting, LaterLayersLieOnTopAndOnlyMarkedTexturesChange) {
    CPatchLayer skin = Layer("1,whole.tga\r2,whole.tga\r3,whole.tga\r4,none.tga", {255, 0, 0});
    CPatchLayer vest = Layer("1,lower.tga", {0, 0, 255});
    engine.MarkLayer(vest);
    Build({&skin, &vest});
    EXPECT_EQ(RedOf(engine.MaterialOf(0), 9), 248);
    EXPECT_EQ(RedOf(engine.MaterialOf(0), 200), 8);
    EXPECT_EQ(RedOf(engine.FaceMaterial(), 9), 0);

    vest.opacity = 0.5f;
    engine.MarkLayer(skin);
    Build({&skin, &vest});
    EXPECT_NEAR(RedOf(engine.MaterialOf(0), 200), 132, 8);
    EXPECT_EQ(vest.CoverageAt(0, 0.5f, 0.4f), 0);
    EXPECT_EQ(vest.CoverageAt(0, 0.5f, 0.4f, 40), 255) << "there is paint close by";
    EXPECT_EQ(vest.CoverageAt(0, 1, 7), 255);

    const CImage atlas = engine.BuildAtlas();
    EXPECT_EQ(atlas.Red()[100 * 256 + 200], 255) << "the face";
    EXPECT_EQ(atlas.Red()[200 * 256], 0) << "the texture without a material";
    EXPECT_TRUE(messages.texts.empty());
}

TEST_F(Painting, AMissingPictureIsNamedOnceAndAMissingPatternIsNone) {
    CPatchLayer layer = Layer("1,gone.tga", {});
    layer.SetMask(logFolder.Windows("whole.tga"));
    layer.SetMask(logFolder.Windows("gone.tga"));
    EXPECT_EQ(layer.MaskPath(), "");
    for (int i = 0; i < 2; ++i) {
        engine.MarkAll();
        Build({&layer});
    }
    engine.EndBuild();
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("gone.tga"), HasSubstr("not in build mode")));
}

TEST_F(Painting, ThePreviewShowsOneLayerAlone) {
    CMesh mesh;
    mesh.faces = {{engine.MaterialOf(0)}, {engine.MaterialOf(1)}};
    const MeshPtr preview = engine.BuildPreviewMesh(mesh, Layer("1,lower.tga", {0, 255, 0}));
    EXPECT_TRUE(!preview->faces[0].hidden && preview->faces[1].hidden);
    const int material = preview->faces[0].material;
    EXPECT_TRUE(gMaterialTable.At(material)->Has(kMaterialColourKey));
    EXPECT_EQ(RedOf(material, 9), 248) << "the key";
    EXPECT_EQ(RedOf(material, 200), 8);
    EXPECT_EQ(RedOf(engine.MaterialOf(0), 9), 0) << "the avatar's own stays";
}

}  // namespace
}  // namespace kelidra
