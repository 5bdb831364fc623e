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

// 4 x 2 pixels of 8 or 4 bits, in runs: a row of single pixels and a run, then a jump of one pixel and a run.
Bytes BmpInRuns(uint8_t bits, const Bytes& runs) {
    Bytes file = EncodeBmp(Gradient(4, 2));
    file.resize(54);
    file[28] = bits;
    file[30] = bits == 8 ? 1 : 2;
    file.insert(file.end(), runs.begin(), runs.end());
    return file;
}
const Bytes kRunsOf8Bits = {0, 3, 5, 6, 7, 0, 1, 8, 0, 0, 0, 2, 1, 0, 3, 9, 0, 1};
const Bytes kRunsOf4Bits = {0, 3, 0x56, 0x70, 1, 0x80, 0, 0, 0, 2, 1, 0, 3, 0x9A, 0, 1};

TEST(ImageLibrary, ReadsBmpFilesInRuns) {
    EXPECT_THAT(DecodeBmp(BmpInRuns(8, kRunsOf8Bits)).value().bytes, ElementsAre(0, 9, 9, 9, 5, 6, 7, 8));
    EXPECT_THAT(DecodeBmp(BmpInRuns(4, kRunsOf4Bits)).value().bytes, ElementsAre(0, 9, 10, 9, 5, 6, 7, 8));
    EXPECT_FALSE(DecodeBmp(BmpInRuns(8, {4, 1, 0, 0})));
}

// 3 x 1 pixels in two bytes a plane, with colour 5 in the header's palette.
Bytes SmallPcx(uint8_t bits, uint8_t planes, const Bytes& line) {
    Bytes file = EncodePcx(Gradient(3, 1));
    file.resize(128);
    file[2] = 0;
    file[3] = bits;
    file[65] = planes;
    file[66] = 2;
    std::ranges::copy(Bytes{1, 2, 3}, &file[16 + 5 * 3]);
    file.insert(file.end(), line.begin(), line.end());
    return file;
}

TEST(ImageLibrary, ReadsPcxFilesOfFewColours) {
    const struct {
        Bytes file;
        int middle;
        uint32_t colour;
    } cases[] = {{SmallPcx(1, 1, {0x40, 0}), 1, 0xFFFFFF},
                 {SmallPcx(4, 1, {0x05, 0}), 5, 0x010203},
                 {SmallPcx(1, 4, {0x40, 0, 0, 0, 0x40, 0, 0, 0}), 5, 0x010203}};
    for (const auto& c : cases) {
        const Picture picture = DecodePcx(c.file).value();
        EXPECT_THAT(picture.bytes, ElementsAre(0, c.middle, 0));
        EXPECT_EQ(picture.palette[c.middle], c.colour);
    }
}

// As a camera writes it that was held with the picture's top to the right or to the left, or upside down.
Bytes JpegOfTurnedCamera(uint8_t orientation, bool lowestByteFirst) {
    Bytes notes = {0xFF, 0xE1, 0, 34, 'E', 'x', 'i', 'f', 0, 0};
    const Bytes low = {'I', 'I', 42, 0, 8, 0, 0, 0, 1, 0, 0x12, 1, 3, 0, 1, 0, 0, 0, orientation, 0, 0, 0, 0, 0, 0, 0};
    const Bytes high = {'M', 'M', 0, 42, 0, 0, 0, 8, 0, 1, 1, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0};
    notes.insert(notes.end(), (lowestByteFirst ? low : high).begin(), (lowestByteFirst ? low : high).end());
    Picture picture = *NewPicture(32, 16, ImageKind::Bgra);  // white at the top left
    for (int y = 0; y < 8; ++y) std::fill_n(picture.Row(y), 8 * 4, 255);
    Bytes file = EncodeJpeg(picture);
    file.insert(file.begin() + 2, notes.begin(), notes.end());
    return file;
}

TEST(ImageLibrary, SetsPhotosOfTurnedCamerasUpright) {
    const struct {
        uint8_t orientation;
        int width, x, y;  // where the white corner goes
    } cases[] = {{1, 32, 2, 2},  {2, 32, 29, 2},  {3, 32, 29, 13}, {4, 32, 2, 13}, {5, 16, 2, 2},
                 {6, 16, 13, 2}, {7, 16, 13, 29}, {8, 16, 2, 29},  {9, 32, 2, 2}};
    for (const auto& c : cases) {
        SCOPED_TRACE(int{c.orientation});
        const Picture picture = DecodeJpeg(JpegOfTurnedCamera(c.orientation, c.orientation % 2)).value();
        ASSERT_EQ(picture.width, c.width);
        EXPECT_GT(picture.Row(c.y)[c.x * picture.PixelStep()], 200);
        EXPECT_LT(picture.Row(picture.height - 1 - c.y)[(picture.width - 1 - c.x) * picture.PixelStep()], 50);
    }
}

TEST(ImageLibrary, AJpegFileMayLackItsEndMarkButNoneOfItsPicture) {
    const Bytes file = EncodeJpeg(Gradient(90, 50));
    EXPECT_TRUE(DecodeJpeg(FileBytes(file).first(file.size() - 2)));
    EXPECT_FALSE(DecodeJpeg(FileBytes(file).first(file.size() * 3 / 4)));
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
    } cases[] = {{EncodeTga(picture), DecodeTga},       {kMappedTga, DecodeTga},
                 {EncodePcx(picture), DecodePcx},       {EightBitPcx(9), DecodePcx},
                 {EncodeBmp(picture), DecodeBmp},       {EncodePng(picture), DecodePng},
                 {EncodeJpeg(picture), DecodeJpeg},     {BmpInRuns(8, kRunsOf8Bits), DecodeBmp},
                 {SmallPcx(1, 4, Bytes(8)), DecodePcx}, {JpegOfTurnedCamera(6, true), DecodeJpeg}};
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
