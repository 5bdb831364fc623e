#include "kelidra/engine/mesh/materials.h"

#include "kelidra/engine/images/planar_image.h"
#include "kelidra/engine/testing/soft_device.h"

namespace kelidra {
namespace {

CImage Plain(int width, int height, Rgb8 colour) {
    CImage image;
    image.Create(width, height, true, colour.red, colour.green, colour.blue, 255);
    return image;
}

Rgb8 LastPixelOf(CTexture& texture) {
    CImage image = Plain(texture.width, texture.height, {});
    CopyTextureToImage(image, texture);
    const size_t last = image.PixelCount() - 1;
    return {image.Red()[last], image.Green()[last], image.Blue()[last]};
}

TEST(Materials, ShareATextureUntilOneIsPaintedAndFreeItWithTheLast) {
    SoftDevice device;
    host::TemporaryFolder folder;
    Plain(4, 2, {255, 0, 0}).SaveTga(folder.Windows("cloth.tga"));
    gMaterialTable.textureFolder = folder.Windows() + "\\";
    const MaterialValues textured{.flags = kMaterialTextured};
    const int one = gMaterialTable.Add("one", textured, "CLOTH.BMP"),
              two = gMaterialTable.Add("two", textured, "cloth.bmp");
    const std::weak_ptr<CTexture> shared = gMaterialTable.At(one)->texture;
    EXPECT_EQ(gMaterialTable.At(two)->texture, shared.lock());
    EXPECT_EQ(gMaterialTable.Add("ONE", {}, ""), one);
    EXPECT_FALSE(gMaterialTable.At(gMaterialTable.Add("bare", textured, "none.tga"))->Has(kMaterialTextured));
    EXPECT_THAT(gMaterialTable.Report(), testing::StartsWith("Material 0,Tex : CLOTH.BMP\n\n\nMaterial 1"));

    CMaterial* copy = gMaterialTable.Duplicate(*gMaterialTable.At(one));
    ASSERT_TRUE(copy->MakeTextureUnique());
    EXPECT_THAT(copy->texture->name, testing::StartsWith("CLOTH.BMP#"));
    CopyImageToMaterialTexture(gMaterialTable.IndexOf(copy), Plain(9, 9, {0x17, 0x17, 0xFF}));
    EXPECT_EQ(LastPixelOf(*copy->texture), (Rgb8{0x10, 0x14, 0xF8}));
    EXPECT_EQ(LastPixelOf(*shared.lock()), (Rgb8{0xF8, 0, 0}));

    EXPECT_TRUE(gMaterialTable.Free(one));
    EXPECT_FALSE(shared.expired());
    EXPECT_TRUE(gMaterialTable.Free(two));
    EXPECT_TRUE(shared.expired());
    EXPECT_FALSE(gMaterialTable.Free(two));
}

TEST(Materials, AFullTableRefuses) {
    CMaterialTable table(1);
    const CMaterial* only = table.Allocate();
    EXPECT_EQ(table.Add("more", {}, ""), -1);
    EXPECT_EQ(table.Duplicate(*only), nullptr);
}

TEST(Textures, ArePaintedInTheFormatsOfOtherDrivers) {
    struct OneTexture : R3DDriver {
        R3DHandle R3DcreateTexture(R3DSource, const void*, const char*, R3DFormat, int, int) override { return 0; }
        bool R3DlockTexture(R3DHandle, R3DLockInfo* info) override {
            *info = {format, 2, 2, format == kFormatIndexed ? 2 : 8, pixels, palette};
            return ++locks;
        }
        void R3DunlockTexture(R3DHandle) override { --locks; }

        R3DFormat format = kFormatNone;
        uint16_t pixels[8] = {};
        uint32_t palette[256] = {};
        int locks = 0;
    } driver;
    gDriver = &driver;
    for (const auto& [format, readBack] :
         {std::pair{kFormatIndexed, Rgb8{0x17, 0x87, 0xFF}}, {kFormat555, {0x10, 0x80, 0xF8}}}) {
        driver.format = format;
        CTexture texture;
        ASSERT_TRUE(texture.CreateFromFile("any"));
        CopyImageToTexture(texture, Plain(2, 2, {0x17, 0x87, 0xFF}));
        EXPECT_EQ(LastPixelOf(texture), readBack);
        EXPECT_TRUE(texture.Unlock());
        EXPECT_EQ(driver.locks, 0);
        CTexture::FreeAllTextures();
    }
    gDriver = nullptr;
}

}  // namespace

}  // namespace kelidra
