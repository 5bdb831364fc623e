#include <random>

#include "kelidra/outside/image_library/formats.h"
#include "platform/testing/temporary_folder.h"

namespace kelidra::img {
namespace {

using ::testing::ElementsAre;
using Bytes = std::vector<uint8_t>;

Picture Gradient(int width, int height) {
    Picture picture = *NewPicture(width, height, ImageKind::Bgra);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            std::ranges::copy(Bytes{uint8_t(8 * x), uint8_t(8 * y), 200, 255}, picture.Row(y) + 4 * x);
        }
    }
    return picture;
}

TEST(ImageLibrary, ReadsWhatItWrote) {
    const struct {
        const char* name;
        ImageKind kind;
        int tolerance;
    } cases[] = {{"a.tga", ImageKind::Bgra, 0},
                 {"a.PCX", ImageKind::Rgb, 0},
                 {"a.bmp", ImageKind::Rgb, 0},
                 {"a.png", ImageKind::Bgra, 0},
                 {"a.JPG", ImageKind::Rgb, 6}};
    const host::TemporaryFolder folder;
    const Picture original = Gradient(13, 7);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        ImageRecord* record = nullptr;
        ASSERT_EQ(IMGcreate(&record, 13, 7, ImageKind::Bgra, 0, 0), 0);
        const ImageFile written(record);
        std::ranges::copy(original.bytes, record->channel[0]);
        EXPECT_NE(IMGopen(&record, folder.Windows("a.gif").c_str(), ImageMode::Write), 0);
        EXPECT_NE(IMGopen(&record, folder.Windows("no\\a.tga").c_str(), ImageMode::Write), 0);
        ASSERT_EQ(IMGopen(&record, folder.Windows(c.name).c_str(), ImageMode::Write), 0);
        ASSERT_EQ(record->write(record), 0);

        const ImageFile read = ReadImageFile(folder.Windows(c.name));
        ASSERT_TRUE(read && read->width == 13 && read->height == 7);
        EXPECT_EQ(read->kind, c.kind);
        ASSERT_EQ(read->convert(read.get(), ImageKind::Bgra), 0);
        for (size_t i = 0; i < original.bytes.size(); ++i)
            ASSERT_NEAR(read->channel[0][i], original.bytes[i], c.tolerance);
    }
}

// 2 x 2, indexed, in runs, the bottom row first.
const Bytes kMappedTga = {0, 1, 9, 0, 0, 2, 0, 24, 0, 0, 0, 0, 2, 0, 2, 0, 8, 0, 1, 2, 3, 4, 5, 6, 0x81, 1, 0x01, 0, 1};

Bytes EightBitPcx(uint8_t redOfFirstColour) {
    Bytes file = EncodePcx(Gradient(2, 1));
    file.resize(128);
    file[65] = 1;
    file.insert(file.end(), {0xC2, 7, 12});
    for (int i = 0; i < 256; ++i) file.insert(file.end(), 3, i);
    file[131] = redOfFirstColour;
    return file;
}

TEST(ImageLibrary, EightBitFilesStayEightBit) {
    const Picture tga = DecodeTga(kMappedTga).value();
    EXPECT_EQ(tga.kind, ImageKind::Indexed);
    EXPECT_THAT(tga.bytes, ElementsAre(0, 1, 1, 1));
    EXPECT_EQ(tga.palette[1], 0x060504u);

    EXPECT_EQ(DecodePcx(EightBitPcx(0)).value().kind, ImageKind::Grey);
    EXPECT_EQ(DecodePcx(EightBitPcx(9)).value().kind, ImageKind::Indexed);
    EXPECT_THAT(DecodePcx(EightBitPcx(9)).value().bytes, ElementsAre(7, 7));
}

TEST(ImageLibrary, ShrinkingCountsEveryPixelAndEnlargingInterpolates) {
    Picture stripes = *NewPicture(64, 1, ImageKind::Grey);
    for (int x = 0; x < 64; x += 4) stripes.bytes[x] = 200;
    EXPECT_NEAR(Resized(stripes, 8, 1)->bytes[3], 50, 1);

    Picture two = *NewPicture(2, 1, ImageKind::Grey);
    two.bytes = {0, 100};
    EXPECT_THAT(Resized(two, 4, 1)->bytes, ElementsAre(0, 25, 75, 100));
    EXPECT_FALSE(Resized(two, 0, 1));
}

TEST(ImageLibrary, DamagedFilesAreRefusedOrReadButNeverCrash) {
    const Picture picture = Gradient(9, 5);
    const struct {
        Bytes file;
        std::optional<Picture> (*decode)(FileBytes);
    } cases[] = {{EncodeTga(picture), DecodeTga},  {kMappedTga, DecodeTga},         {EncodePcx(picture), DecodePcx},
                 {EightBitPcx(9), DecodePcx},      {EncodeBmp(picture), DecodeBmp}, {EncodePng(picture), DecodePng},
                 {EncodeJpeg(picture), DecodeJpeg}};
    std::mt19937 random(1);
    for (const auto& c : cases) {
        EXPECT_FALSE(c.decode(FileBytes(c.file).first(std::min<size_t>(c.file.size() / 2, 100))));
        for (size_t size = 0; size < c.file.size(); ++size) c.decode(Bytes(c.file.begin(), c.file.begin() + size));
        for (int round = 0; round < 400; ++round) {
            Bytes file = c.file;
            for (int i = 0; i < 2; ++i) file[random() % std::min<size_t>(file.size(), 70)] = random() >> random() % 32;
            if (const auto read = c.decode(file)) AsBgra(*read);
        }
    }
}

}  // namespace
}  // namespace kelidra::img
