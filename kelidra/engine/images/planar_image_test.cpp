#include "kelidra/engine/images/planar_image.h"

#include <numeric>

#include "kelidra/engine/images/image_cache.h"
#include "platform/testing/temporary_folder.h"

namespace kelidra {
namespace {

using ::testing::ElementsAre;

CImage Plain(uint8_t grey, uint8_t alpha, int width = 1, int height = 1) {
    CImage image;
    image.Create(width, height, true, grey, grey, grey, alpha);
    return image;
}

// Red counts the pixels from 1.
CImage Counting(int width, int height) {
    CImage image = Plain(0, 0, width, height);
    std::iota(image.Red(), image.Green(), 1);
    return image;
}

std::vector<int> Reds(const CImage& image) {
    return {image.Red(), image.Green()};
}

TEST(PlanarImage, MixesColours) {
    const struct {
        const char* what;
        std::function<void(CImage&)> change;  // of grey 100 with alpha 9
        int grey, alpha;
    } cases[] = {
        {"opaque", [](CImage& i) { i.BlendOver(Plain(200, 255)); }, 200, 255},
        {"half", [](CImage& i) { i.BlendOver(Plain(200, 128)); }, 149, 128},
        {"clear", [](CImage& i) { i.BlendOver(Plain(200, 0)); }, 100, 0},
        {"never fades away", [](CImage& i) { i.BlendOverFaded(Plain(200, 255), 0); }, 116, 9},
        {"pasted", [](CImage& i) { i.PasteMasked(Plain(200, 1)); }, 200, 9},
        {"white tint", [](CImage& i) { i.Tint(255, 255, 255); }, 100, 9},
        {"black tint", [](CImage& i) { i.Tint(0, 0, 0); }, 5, 9},
        {"pattern", [](CImage& i) { i.Modulate(Plain(255, 0)); }, 107, 9},
        {"another size", [](CImage& i) { i.BlendOver(Plain(200, 255, 2, 1)); }, 100, 9},
    };
    for (const auto& c : cases) {
        CImage image = Plain(100, 9);
        c.change(image);
        EXPECT_EQ(image.Blue()[0], c.grey) << c.what;
        EXPECT_EQ(image.Alpha()[0], c.alpha) << c.what;
    }
}

TEST(PlanarImage, WhiteTintChangesNoByte) {
    CImage image = Counting(16, 16);
    image.Tint(255, 255, 255);
    EXPECT_EQ(Reds(image), Reds(Counting(16, 16)));
}

TEST(PlanarImage, CopiesClippedRectangles) {
    const struct {
        int sx, sy, dx, dy, w, h;
        std::vector<int> reds;
    } cases[] = {{1, 1, 0, 0, 9, 9, {5, 6, 8, 9}},
                 {0, 0, -2, 1, 3, 3, {0, 0, 3, 0}},
                 {-1, 2, 1, 0, 1, 1, {0, 1, 0, 0}},
                 {0, 0, 2, 0, 3, 3, {0, 0, 0, 0}},
                 {0, 0, -5, 0, 9, 9, {0, 0, 0, 0}}};
    for (const auto& c : cases) {
        CImage image = Plain(0, 0, 2, 2);
        EXPECT_EQ(image.CopyRect(Counting(3, 3), c.sx, c.sy, c.dx, c.dy, c.w, c.h), c.reds != std::vector<int>(4));
        EXPECT_EQ(Reds(image), c.reds);
    }
}

TEST(PlanarImage, HalvesAndMirrors) {
    CImage half = Plain(0, 0), left = Counting(5, 1), right = Counting(4, 1);
    half.HalveFrom(Counting(2, 2));
    left.MirrorLeftToRight();
    right.MirrorRightToLeft();
    EXPECT_THAT(Reds(half), ElementsAre(2));
    EXPECT_THAT(Reds(left), ElementsAre(1, 2, 3, 2, 1));
    EXPECT_THAT(Reds(right), ElementsAre(4, 3, 3, 4));
}

struct ImageFiles : ::testing::Test {
    ImageFiles() { InitImageLibrary(); }
    void WriteGrey(const std::string& name, char grey, char width = 1) {
        folder.Write(name,
                     std::string{0, 0, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, width, 0, 1, 0, 8, 0} + std::string(width, grey));
    }
    std::pair<int, int> Loaded(const std::string& name) {
        CImage image;
        return image.LoadFile(folder.Windows(name)) ? std::pair<int, int>(*image.Red(), *image.Alpha())
                                                    : std::pair(-1, -1);
    }

    host::TemporaryFolder folder;
};

TEST_F(ImageFiles, CompanionsComeFirstWhenTheyFit) {
    for (const std::string title : {"pair", "opaque", "misfit"}) {
        WriteGrey(title + ".tga", 1);
        WriteGrey(title + "-g.tga", 2);
    }
    WriteGrey("pair-a.tga", 3);
    WriteGrey("misfit-a.tga", 3, 2);
    EXPECT_EQ(Loaded("pair.tga"), std::pair(2, 3));
    EXPECT_EQ(Loaded("opaque"), std::pair(2, 255));
    EXPECT_EQ(Loaded("misfit.tga"), std::pair(1, 255));
    EXPECT_EQ(Loaded("missing.tga"), std::pair(-1, -1));
}

TEST_F(ImageFiles, TheCacheKeepsTheLastUsedAndNothingThatWasWrittenAnew) {
    const auto name = [](int i) { return "image" + std::to_string(i) + ".tga"; };
    for (int i = 0; i <= 32; ++i) {
        WriteGrey(name(i), 1);
        Loaded(name(i));
        Loaded("IMAGE0.TGA");
        WriteGrey(name(i), 2);
    }
    EXPECT_EQ(Loaded(name(0)).first, 1);
    EXPECT_EQ(Loaded(name(1)).first, 2);

    CImage image;
    image.Create(1, 1, true, 10, 20, 30, 40);
    ASSERT_TRUE(image.SaveTga(folder.Windows(name(0))));
    EXPECT_EQ(folder.Read(name(0)),
              (std::string{0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 32, 0x28, 30, 20, 10, 40}));
    EXPECT_EQ(Loaded(name(0)), std::pair(10, 40));
}

}  // namespace
}  // namespace kelidra
