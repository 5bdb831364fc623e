#include "cvkwriter/stream/jpeg_records.h"

#include <gtest/gtest.h>

#include "cvkwriter/stream/errors.h"
#include "platform/testing/temporary_folder.h"

using namespace kvo;

namespace {

// Red above, blue below; grey: bright above, dark below.
std::shared_ptr<Snap> TwoBands(int components) {
    auto image = std::make_shared<Snap>(33, 40, components);
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 33; ++x) image->Row(y)[x * components + (y < 20 ? components - 1 : 0)] = y < 20 ? 60 : 230;
    return image;
}

std::string Jpeg(std::shared_ptr<const Snap> image, int quality) {
    RFOJpegPlug record;
    record.SetImage(std::move(image));
    record.SetQuality(quality);
    MemBitStream stream;
    stream.Reset(BitStream::kWrite);
    record.WriteBody(stream);
    return {reinterpret_cast<const char*>(stream.Data()), stream.Position() / 8};
}

int Scans(const std::string& jpeg) {
    int scans = 0;
    for (size_t i = 0; i + 1 < jpeg.size(); ++i) scans += jpeg[i] == '\xFF' && jpeg[i + 1] == '\xDA';
    return scans;
}

}  // namespace

TEST(JpegRecords, HoldAnUprightPictureThatBecomesFiner) {
    struct {
        int components, quality, scans;
    } cases[] = {{3, 85, 13}, {3, 71, 13}, {3, 70, 11}, {3, 41, 11}, {3, 40, 9}, {1, 85, 6}};
    host::TemporaryFolder folder;
    for (const auto& c : cases) {
        const std::string jpeg = Jpeg(TwoBands(c.components), c.quality);
        EXPECT_EQ(Scans(jpeg), c.scans) << c.components << " components, quality " << c.quality;

        folder.Write("picture.jpg", jpeg);
        const auto read = OpenJpegFile(folder.Windows("picture.jpg").c_str());
        ASSERT_TRUE(read);
        EXPECT_EQ(read->components, c.components);
        EXPECT_NEAR(read->Row(0)[c.components - 1], 60, 12) << "the lowest row";
        EXPECT_NEAR(read->Row(39)[0], 230, 12) << "the highest row";
    }
    EXPECT_TRUE(Jpeg(TwoBands(4), 85).empty());
    folder.Write("damaged.jpg", "no picture");
    EXPECT_THROW(OpenJpegFile(folder.Windows("damaged.jpg").c_str()), ErrorX);
    EXPECT_FALSE(OpenJpegFile(folder.Windows("missing.jpg").c_str()));
}

TEST(BitmapFiles, AreReadRowByRow) {
    const auto bitmap = [](int width, int height, int bits, int compression, int dataBytes) {
        std::string file(54 + dataBytes, 0);
        file[0] = 'B', file[1] = 'M', file[10] = 54, file[14] = 40;
        file[18] = char(width), file[22] = char(height), file[28] = char(bits), file[30] = char(compression);
        for (int i = 0; i < dataBytes; ++i) file[54 + i] = char(i);
        return file;
    };
    struct {
        const char* what;
        std::string file;
        std::vector<uint8_t> secondRow;
    } cases[] = {
        {"rows of 9 bytes lie 12 apart; blue comes first",
         bitmap(3, 2, 24, 0, 24),
         {14, 13, 12, 17, 16, 15, 20, 19, 18}},
        {"the last row ends with its pixels", bitmap(3, 2, 24, 0, 21), {14, 13, 12, 17, 16, 15, 20, 19, 18}},
        {"32 bits stay as they are", bitmap(1, 2, 32, 0, 8), {4, 5, 6, 7}},
        {"pixels are missing", bitmap(3, 2, 24, 0, 20), {}},
        {"palette", bitmap(3, 2, 8, 0, 24), {}},
        {"compressed", bitmap(3, 2, 24, 1, 24), {}},
        {"shorter than its head", "BM", {}},
    };
    host::TemporaryFolder folder;
    for (const auto& c : cases) {
        folder.Write("picture.bmp", c.file);
        const auto image = ReadBmpFile(folder.Windows("picture.bmp").c_str());
        ASSERT_EQ(image != nullptr, !c.secondRow.empty()) << c.what;
        EXPECT_TRUE(!image || std::equal(c.secondRow.begin(), c.secondRow.end(), image->Row(1))) << c.what;
    }
}
