#include "tavex/scene/geometry/image_maps.h"

#include <gtest/gtest.h>

#include "tavex/base/alert_hook.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/services.h"

namespace {

// Red grows to the right and green upwards. The file name tells the size.
TVLImage* ReadTestImage(const std::string& path) {
    int width = 0, height = 0;
    if (std::sscanf(path.c_str(), "%dx%d", &width, &height) != 2) return nullptr;
    auto* image = new TVLImage(width, height, 32, false, VLImageMemory::Plain);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            *image->PixelMap().At<uint32_t>(x, y) =
                uint32_t(255 * x / (width - 1)) << 16 | uint32_t(255 - 255 * y / (height - 1)) << 8;
    return image;
}

class ImageMaps : public testing::Test {
  protected:
    ImageMaps() { gServices.readImage = ReadTestImage; }
    ~ImageMaps() override { gServices.readImage = nullptr; }

    CImageMapRegistry maps;
};

}  // namespace

TEST_F(ImageMaps, AreKnownByTheirPathsAndReadWhenNeeded) {
    EXPECT_EQ(maps.AddTextureMap("skin", "300x200"), 2);
    EXPECT_EQ(maps.AddTextureMap("lost", "nowhere"), 3);
    EXPECT_EQ(maps.AddTextureMap("skin", "C:\\b\\skin"), 4);
    EXPECT_EQ(maps.AddTextureMap("skin", "300x200"), 2);
    EXPECT_EQ(maps.TextureMapNames(), (std::vector<std::string>{"skin", "lost", "skin - b"}));
    EXPECT_FALSE(maps.TextureMapAt(0) || maps.TextureMapAt(5));

    MaterialRecord lost, skin;
    lost.textureIndex = 3;
    skin.textureIndex = 2;
    lost.next = &skin;
    lost.bumpIndex = maps.AddBumpMap("dents", "nowhere");
    static struct : AlertHook {
        int32_t ShowAlert(AlertKind, int32_t, int32_t, int32_t) override { return 0; }
        int32_t ShowWarningText(const std::string& text) override { return texts.push_back(text), 0; }
        std::vector<std::string> texts;
    } alerts;
    SetAlertHook(&alerts);
    maps.LoadMaterialImages(&lost, true, true);
    ASSERT_EQ(alerts.texts.size(), 1u) << "one message for all";
    for (const char* name : {"\"lost\": The file was not found.", "\"dents\""})
        EXPECT_NE(alerts.texts[0].find(name), std::string::npos) << alerts.texts[0];
    EXPECT_FALSE(maps.TextureMapAt(3)->hasFile);
    maps.AddTextureMap("lost", "nowhere");
    EXPECT_TRUE(maps.TextureMapAt(3)->hasFile) << "it may be there again";
    ASSERT_TRUE(maps.TextureMapAt(2)->IsLoaded());
    EXPECT_EQ(maps.PreviewTexture(2)->width, 256);
    EXPECT_EQ(maps.PreviewTexture(2)->height, 128);
    EXPECT_EQ(maps.PreviewTexture(1), nullptr);
    maps.ReleaseImages();
    EXPECT_FALSE(maps.TextureMapAt(2)->IsLoaded());
}

TEST_F(ImageMaps, AreCutOnlyWhileThereIsALimit) {
    MaterialRecord skin;
    skin.textureIndex = maps.AddTextureMap("skin", "300x100");
    skin.bumpIndex = maps.AddBumpMap("skin", "300x100");
    const struct { int32_t limit, width, height; } cases[] = {{0, 300, 100}, {200, 128, 64}, {0, 300, 100}};
    for (const auto& c : cases) {
        maps.SetSizeLimit(c.limit);
        maps.LoadMaterialImages(&skin, true, true);
        EXPECT_EQ(maps.TextureMapAt(2)->image->Width(), c.width);
        EXPECT_EQ(maps.TextureMapAt(2)->image->Height(), c.height);
        EXPECT_EQ(maps.BumpMapAt(2)->image->Width(), 300);
    }
}

TEST_F(ImageMaps, AreSampledSmoothly) {
    MaterialRecord material;
    material.textureIndex = maps.AddTextureMap("ramp", "5x5");
    material.bumpIndex = maps.AddBumpMap("ramp", "5x5");
    maps.LoadMaterialImages(&material, true, true);

    struct {
        float u, v, red, green;
    } cases[] = {{0, 0, 0, 0}, {1, 1, 1, 1}, {0.6f, 0.3f, 0.6f, 0.3f}, {1.25f, -0.25f, 0.25f, 0.75f}};
    for (auto& c : cases) {
        Vector3 colour;
        EXPECT_TRUE(maps.SampleTexture(2, c.u, c.v, &colour));
        EXPECT_NEAR(colour.x, c.red, 0.01f) << c.u;
        EXPECT_NEAR(colour.y, c.green, 0.01f) << c.v;
    }
    Vector3 white;
    EXPECT_FALSE(maps.SampleTexture(1, 0, 0, &white));
    EXPECT_EQ(white, (Vector3{1, 1, 1}));

    const Vector3 up = {0, 0, 1};
    const TextureBasis basis = {{1, 0, 0}, {0, 1, 0}};
    EXPECT_LT(Length(maps.PerturbNormal(2, 0.5f, 0.5f, up, 1, &basis) - up), 0.02f) << "half is flat";
    EXPECT_LT(maps.PerturbNormal(2, 1, 0.5f, up, 1, &basis).x, -0.8f) << "rising along u turns it back";
    EXPECT_LT(maps.PerturbNormal(2, 0.5f, 1, up, 1, &basis).y, -0.8f);
}
