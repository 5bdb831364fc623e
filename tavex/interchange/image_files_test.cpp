#include <gtest/gtest.h>
#include <tiffio.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "platform/files.h"
#include "platform/testing/temporary_folder.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/interchange/image_engine.h"
#include "tavex/interchange/image_file_request.h"

namespace {

std::string TestPath(std::string_view name) {
    std::filesystem::create_directories("build/test-images");
    return host::WindowsPath((std::filesystem::absolute("build/test-images") / name).string());
}

// A soft picture with a clear corner: what a lossy format keeps, too.
std::vector<uint32_t> TestPicture(int width, int height) {
    std::vector<uint32_t> pixels;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            pixels.push_back((x + y < 8 ? 0u : 255u) << 24 | uint32_t(x * 255 / width) << 16 |
                             uint32_t(y * 255 / height) << 8 | 100);
    return pixels;
}

int Difference(uint32_t a, uint32_t b, bool withAlpha) {
    int largest = 0;
    for (int shift = 0; shift < (withAlpha ? 32 : 24); shift += 8)
        largest = std::max(largest, std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)));
    return largest;
}

struct Decoded {
    bool good = false;
    ImageVitals vitals;
    std::vector<uint32_t> pixels;
};
Decoded Decode(std::span<const uint8_t> file) {
    Decoded result;
    const ImageFormat* format = ImageFormatOfFile(file);
    result.good = format && format->read(file, result.vitals, [&](const ImageVitals& vitals) {
        result.pixels.resize(size_t(vitals.width) * vitals.height);
        return result.pixels.data();
    });
    return result;
}

void Append(std::vector<uint8_t>& out, std::initializer_list<int> bytes) {
    for (int byte : bytes) out.push_back(uint8_t(byte));
}

// The header of a bitmap of 4 x 2 pixels, with four colours: black, red, green, blue.
std::vector<uint8_t> SmallBmp(int depth, int compression) {
    std::vector<uint8_t> file;
    Append(file, {'B', 'M', 0, 0, 0, 0, 0, 0, 0, 0, 70, 0, 0, 0, 40, 0, 0, 0, 4, 0, 0, 0, 2, 0, 0, 0, 1, 0, depth, 0});
    Append(file, {compression, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 4, 0, 0, 0, 0, 0, 0, 0});
    Append(file, {0, 0, 0, 0, 0, 0, 255, 0, 0, 255, 0, 0, 255, 0, 0, 0});
    return file;
}

}  // namespace

TEST(ImageFiles, EveryFormatKeepsItsPictureAndResolution) {
    const int width = 61, height = 40;
    const std::vector<uint32_t> picture = TestPicture(width, height);
    for (const ImageFormat& format : ImageFormats()) {
        for (bool alpha : {false, true}) {
            const std::vector<uint8_t> file = format.write({picture.data(), width, height, 300, alpha});
            ASSERT_EQ(ImageFormatOfFile(file, "a." + format.extensions[0]), &format) << format.name;
            const Decoded read = Decode(file);
            ASSERT_TRUE(read.good) << format.name;
            EXPECT_EQ(read.vitals.width, width);
            EXPECT_EQ(read.vitals.height, height);
            EXPECT_NEAR(read.vitals.dotsPerInch, 300, 0.1) << format.name;
            const bool keepsAlpha = alpha && (format.type == 'PNGf' || format.type == 'TIFF');
            int worst = 0;
            for (size_t i = 0; i < picture.size(); ++i)
                worst = std::max(worst, Difference(picture[i] | (keepsAlpha ? 0 : 0xFF000000), read.pixels[i], true));
            EXPECT_LE(worst, format.type == 'JPEG' ? 8 : 0) << format.name << (alpha ? " with alpha" : "");
        }
    }
}

// Wide ones are cut into several bitmaps, and what is narrow is not packed.
TEST(ImageFiles, PicturesOfAnyWidth) {
    for (const int width : {1, 2, 63, 64, 4095, 4096, 4097}) {
        const std::vector<uint32_t> picture = TestPicture(width, 3);
        const Decoded read = Decode(WritePict({picture.data(), width, 3, 72, false}));
        ASSERT_TRUE(read.good) << width;
        int different = 0;
        for (size_t i = 0; i < picture.size(); ++i) different += read.pixels[i] != (picture[i] | 0xFF000000);
        EXPECT_EQ(different, 0) << width;
    }

    // The frame of one for print is smaller than the picture.
    constexpr size_t kFrame = 512 + 2;
    const std::vector<uint32_t> picture = TestPicture(100, 50);
    std::vector<uint8_t> file = WritePict({picture.data(), 100, 50, 300, false});
    const uint8_t inPoints[] = {0, 0, 0, 0, 0, 12, 0, 24};
    std::ranges::copy(inPoints, &file[kFrame]);
    const Decoded read = Decode(file);
    ASSERT_EQ(read.vitals.width, 100);
    ASSERT_EQ(read.vitals.height, 50);
    EXPECT_EQ(read.pixels[99 + 49 * 100], picture[99 + 49 * 100]);
}

TEST(ImageFiles, PhotosOfTurnedCamerasStandUpright) {
    const std::vector<uint32_t> picture = TestPicture(6, 4);
    const std::vector<uint8_t> stored = WriteTiff({picture.data(), 6, 4, 72, false});
    const std::string path = host::HostPath(TestPath("turned.tif"));
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(stored.data()), long(stored.size()));
    TIFF* tiff = TIFFOpen(path.c_str(), "r+");
    TIFFSetField(tiff, TIFFTAG_ORIENTATION, ORIENTATION_RIGHTTOP);
    TIFFRewriteDirectory(tiff);
    TIFFClose(tiff);
    std::ifstream in(path, std::ios::binary);
    const Decoded read = Decode(std::vector<uint8_t>(std::istreambuf_iterator<char>(in), {}));
    ASSERT_EQ(read.vitals.width, 4);
    ASSERT_EQ(read.vitals.height, 6);
    EXPECT_EQ(read.pixels[3], picture[0] | 0xFF000000) << "the first row stands at the right";
    EXPECT_EQ(read.pixels[5 * 4], picture[3 * 6 + 5] | 0xFF000000);
}

TEST(ImageFiles, BitmapsWithFewColoursAndRuns) {
    const uint32_t K = 0xFF000000, R = 0xFFFF0000, G = 0xFF00FF00, B = 0xFF0000FF;
    const std::vector<uint32_t> expected = {R, R, R, G, K, R, G, B};  // the bottom row comes first in the file
    struct {
        const char* what;
        int depth, compression;
        std::initializer_list<int> data;
    } cases[] = {
        {"16 colours", 4, 0, {0x01, 0x23, 0, 0, 0x11, 0x12, 0, 0}},
        {"256 colours", 8, 0, {0, 1, 2, 3, 1, 1, 1, 2}},
        {"runs of bytes", 8, 1, {0, 4, 0, 1, 2, 3, 0, 0, 3, 1, 1, 2, 0, 1}},
        {"runs of half bytes", 4, 2, {0, 4, 0x01, 0x23, 0, 0, 3, 0x11, 1, 0x22, 0, 1}},
    };
    for (const auto& c : cases) {
        std::vector<uint8_t> file = SmallBmp(c.depth, c.compression);
        Append(file, c.data);
        const Decoded read = Decode(file);
        EXPECT_TRUE(read.good) << c.what;
        EXPECT_EQ(read.pixels, expected) << c.what;
        file.resize(file.size() - 5);
        EXPECT_FALSE(Decode(file).good) << c.what << ", cut off";
    }
}

TEST(ImageFiles, DamagedFilesEndWithAMessageOrAPicture) {
    std::mt19937 random(7);
    const std::vector<uint32_t> picture = TestPicture(32, 24);
    for (const ImageFormat& format : ImageFormats()) {
        const std::vector<uint8_t> whole = format.write({picture.data(), 32, 24, 72, true});
        for (int round = 0; round < 400; ++round) {
            std::vector<uint8_t> file = whole;
            if (round % 4 == 0) file.resize(random() % file.size());
            for (unsigned i = 0; i < 1 + random() % 4 && !file.empty(); ++i)
                file[random() % std::min<size_t>(file.size(), round % 2 ? 80 : file.size())] = uint8_t(random());
            Decode(file);
        }
    }
}

TEST(ImageFiles, RequestsSaveAndLoadBuffersAndFindWhatWasMoved) {
    const std::string path = TestPath("buffer.png");
    CGWorldBuffer buffer;
    ASSERT_TRUE(buffer.Create(20, 10, CGWorldBuffer::kScreenDepth));
    *buffer.LockPixelMap()->At<uint32_t>(3, 2) = 0x00123456;  // opaque
    CImageFileRequest request(std::make_unique<COffscreenImageAdapter>(&buffer));
    request.background = 0;
    ASSERT_EQ(request.SaveTo(path), kImageDone);

    CGWorldBuffer again;
    CImageFileRequest reader(std::make_unique<COffscreenImageAdapter>(&again));
    CImageFileRequest::SetFolder(path);
    std::string wanted = "C:\\elsewhere\\buffer.png";
    ASSERT_EQ(reader.LocateAndReadInfo(wanted), kImageDone);
    EXPECT_EQ(wanted, path);
    EXPECT_EQ(reader.vitals.width, 20);
    ASSERT_EQ(reader.Load(), kImageDone);
    EXPECT_EQ(*again.LockPixelMap()->At<uint32_t>(3, 2), 0x00123456u);

    const std::string broken = TestPath("broken.png");
    std::ofstream(host::HostPath(broken)) << "no picture";
    EXPECT_EQ(reader.ReadInfo(broken), kImageUnreadable);
    EXPECT_EQ(request.SaveTo("C:\\no such folder\\a.png"), kImageNotWritten);
}

// While a scene is read as well as later.
TEST(ImageFiles, MissingImagesAreAskedForUntilTheUserRefuses) {
    const auto countQuestions = [](int goOnAsking) {
        std::string materials;
        for (const char* image : {"a", "b", "a"})
            materials += std::string("material ") + image + "\n{\ntextureMap \":no such:" + image + ".png\"\n0 0\n}\n";
        LoadedScene loaded;
        loaded.answer = goOnAsking;
        loaded.Read("{\nprop box\n{\n" + materials + "}\n}\n");
        EXPECT_EQ(ReadImageForScene("c.png"), nullptr);

        int count = 0;
        const std::string& shown = loaded.Complaints();
        for (size_t at = 0; (at = shown.find("alert 138 3", at)) != shown.npos; ++at) ++count;
        return count;
    };
    constexpr int kYes = 1, kNo = 2;
    gServices.locateImage = LocateImage;
    EXPECT_EQ(countQuestions(kNo), 1);
    EXPECT_EQ(countQuestions(kYes), 3) << "the next file asks again, once for each image";
    gServices.locateImage = nullptr;
}

// Two pictures of one name stay two, even where their folders were moved.
TEST(ImageFiles, OfOneNameAreToldApartByTheirFolders) {
    host::TemporaryFolder folder;
    const Restoring<decltype(gServices.locateImage)> locating(gServices.locateImage, LocateImage);
    const auto write = [&](const std::string& project) {
        for (const char* each : {"/a", "/b"}) {
            std::filesystem::create_directories(folder.Host(project + each));
            folder.Write(project + each + "/skin.png");
        }
    };
    const auto scene = [&](const std::string& project) {
        std::string materials;
        for (const char* each : {"a", "b"})
            materials += std::string("material ") + each + "\n{\ntextureMap \"" + folder.Windows(project) + "\\" +
                         each + "\\skin.png\"\n0 0\n}\n";
        return "{\nprop box\n{\n" + materials + "}\n}\n";
    };
    const auto expectBoth = [&](const std::string& text, const std::string& project) {
        for (const char* each : {"\\a\\skin.png", "\\b\\skin.png"})
            EXPECT_NE(text.find(folder.Windows(project) + each), text.npos) << text;
    };
    write("old");
    expectBoth(LoadedScene(scene("old")).Text(), "old");

    std::filesystem::rename(folder.Host("old"), folder.Host("new"));
    AddFavoriteFolder(folder.Windows("new"));
    expectBoth(LoadedScene(scene("old")).Text(), "new");
}

TEST(ImageFiles, ShortPathsCountFromTheProgram) {
    host::SetProgramPath("/opt/suite/tavex");
    struct {
        std::string path, resolved;
    } cases[] = {
        {"\\Textures\\a.JPG", "C:\\Textures\\a.jpg"},
        {"Textures\\b.Tif", "C:\\opt\\suite\\Textures\\b.tif"},
        {"D:\\c.bmp", "D:\\c.bmp"},
        {"a.folder\\picture", "C:\\opt\\suite\\a.folder\\picture"},
    };
    for (auto& c : cases) {
        EXPECT_TRUE(ResolveProgramPath(c.path));
        EXPECT_EQ(c.path, c.resolved);
    }
    std::string tooLong(300, 'x');
    EXPECT_FALSE(ResolveProgramPath(tooLong));
    EXPECT_EQ(MakeRelativeToProgramFolder("C:\\opt\\suite\\Textures\\a.jpg"), "Textures\\a.jpg");
    host::SetProgramPath("");
}
