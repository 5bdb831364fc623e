#include "kelidra/engine/images/planar_image.h"
#include "kelidra/shell/widgets/testing/widget_bench.h"

namespace kelidra {
namespace {

struct TextureBrush : ::testing::Test, WidgetBench {
    // The painted pixels, as "x,y".
    std::string Painted(CTexture& texture) {
        const TextureLock lock(&texture);
        std::string places;
        for (int y = 0; y < texture.height; ++y) {
            for (int x = 0; x < texture.width; ++x) {
                if (texture.Row<uint16_t>(y)[x]) places += std::to_string(x) + "," + std::to_string(y) + " ";
            }
        }
        return places;
    }

    // One pixel for "A" and one for the code 200.
    void LoadFont() {
        const auto save = [&](const char* name, int x, int y) {
            CImage picture = CImage::CImageSized(512, 256);
            picture.Red()[y * 512 + x] = picture.Blue()[y * 512 + x] = 255;
            picture.SaveTga(logFolder.Windows(name));
            return logFolder.Windows(name);
        };
        ASSERT_TRUE(LoadInterfaceFont(save("low.tga", 32 + 1, 4 * 32), save("high.tga", 8 * 32 + 2, 4 * 32 + 3)));
    }

    WidgetStyle style = Template({{"plate", 0, 0, 64, 40}});
    CTextureBrush brush{style.templateObject, style.materialSlot, kBrushForWidgets};
};

TEST_F(TextureBrush, PaintsOnItsOwnTextureOnly) {
    LoadFont();
    const struct {
        std::function<void()> paint;
        const char* painted;
    } cases[] = {
        {[&] { brush.DrawCaption("A\xC8"); }, "31,4 32,7 "},
        {[&] { brush.DrawHalves("A   A"); }, "16,4 48,4 "},
        {[&] { brush.DrawHalves("A"); }, "31,4 "},
        {[&] { brush.DrawTextAt(8, "A\nA"); }, "8,4 8,12 "},
        {[&] { brush.DrawTextAt(900, "A"); }, ""},
        {[&] { brush.Dot(0, -1); }, "1,1 2,1 "},
        {[&] { brush.Line(3, 3, 3, 3); }, ""},
        {[&] { brush.Line(3, 3, 1, 3); }, "2,3 3,3 "},
        {[&] { brush.Line(0, 0, 4, 2); }, "1,0 2,1 3,1 4,2 "},
        {[&] { brush.Line(63, 38, 63, 300); }, "63,38 63,39 "},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(brush.RestoreBackground());
        c.paint();
        EXPECT_EQ(Painted(*brush.Target()), c.painted);
    }
    EXPECT_EQ(Painted(*gMaterialTable.At(style.materialSlot)->texture), "");
}

TEST_F(TextureBrush, WithoutATemplateOrAFontNothingHappens) {
    CTextureBrush idle(nullptr, 0, kBrushForWidgets);
    idle.DrawCaption("A");
    idle.Line(0, 0, 5, 5);
    EXPECT_FALSE(idle.RestoreBackground());
    CImage::CImageSized(8, 8).SaveTga(logFolder.Windows("small.tga"));
    EXPECT_FALSE(LoadInterfaceFont(logFolder.Windows("small.tga"), logFolder.Windows("missing.tga")));
}

}  // namespace
}  // namespace kelidra
