#include "platform/movies.h"

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/testing/full_disk.h"
#include "platform/testing/temporary_folder.h"

using namespace host;

namespace {

constexpr int kWidth = 32, kHeight = 18;

// A block that moves to the right, over a dark red ground; the bottom row first.
std::vector<uint32_t> Picture(int frame) {
    std::vector<uint32_t> pixels(kWidth * kHeight, 0x00600000);
    for (int y = 10; y < 18; ++y) std::fill_n(&pixels[y * kWidth + frame * 8], 8, 0x00E0E000);
    return pixels;
}

std::array<int, 3> PixelOf(const BITMAPINFO* dib, int x, int y) {
    const int bytes = dib->bmiHeader.biBitCount / 8, row = (kWidth * bytes + 3) / 4 * 4;
    const auto* pixel = static_cast<const uint8_t*>(PixelsOfDIB(dib)) + y * row + x * bytes;
    return {pixel[2], pixel[1], pixel[0]};
}

class Movies : public testing::Test {
  protected:
    void Write(const std::string& name, uint32_t codec) {
        const auto movie = MovieWriter::Create(folder.Windows(name).c_str(),
                                               {.width = kWidth, .height = kHeight, .rate = 15, .codec = codec});
        ASSERT_TRUE(movie);
        for (int frame = 0; frame < 4; ++frame) ASSERT_TRUE(movie->WriteFrame(Picture(frame).data()));
        ASSERT_TRUE(movie->Close());
    }
    void ExpectFrames(const std::string& name) {
        const auto movie = MovieReader::Open(folder.Windows(name).c_str());
        ASSERT_TRUE(movie);
        EXPECT_EQ(movie->Info().width, kWidth);
        EXPECT_EQ(movie->Info().height, kHeight);
        EXPECT_EQ(movie->Info().frames, 4);
        EXPECT_EQ(movie->Info().rate, 15u);
        for (int frame : {3, 0, 2}) {
            const BITMAPINFO* dib = movie->Frame(frame);
            ASSERT_TRUE(dib);
            EXPECT_NEAR(PixelOf(dib, frame * 8 + 4, 14)[1], 0xE0, 12) << "frame " << frame;
            EXPECT_NEAR(PixelOf(dib, frame * 8 + 4, 3)[0], 0x60, 12);
            EXPECT_NEAR(PixelOf(dib, frame * 8 + 4, 3)[1], 0, 12);
        }
        EXPECT_EQ(movie->Frame(4), nullptr);
        EXPECT_EQ(movie->Frame(-1), nullptr);
    }

    TemporaryFolder folder;
};

TEST_F(Movies, AreReadAsTheyWereWritten) {
    for (const uint32_t codec : {FourCC("DIB "), FourCC("MJPG")}) {
        Write("walk.avi", codec);
        ExpectFrames("walk.avi");
    }
    EXPECT_EQ(MovieWriter::Create(folder.Windows("x.avi").c_str(), {.width = 0, .height = 5}), nullptr);
    EXPECT_EQ(MovieWriter::Create(folder.Windows("missing\\x.avi").c_str(), {.width = 5, .height = 5}), nullptr);
}

// At whatever byte the disk becomes full: within a frame, or within the index behind the last one.
TEST_F(Movies, OnAFullDiskTheFramesSoFarAreAMovie) {
    constexpr int kFrameBytes = kWidth * kHeight * 4;
    const MovieFormat format = {.width = kWidth, .height = kHeight, .codec = FourCC("DIB ")};
    for (int room = 3 * kFrameBytes; room < 5 * kFrameBytes; room += 97) {
        int written = 0, kept = 0;
        {
            const FullDisk disk(room);
            const auto movie = MovieWriter::Create(folder.Windows("cut.avi").c_str(), format);
            while (movie->WriteFrame(Picture(written % 4).data())) ++written;
            kept = movie->Close();
            EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
        }
        const auto movie = MovieReader::Open(folder.Windows("cut.avi").c_str());
        ASSERT_TRUE(movie) << room;
        ASSERT_EQ(movie->Info().frames, kept) << room;
        ASSERT_GE(kept, std::max(written - 1, 2)) << room;
        ASSERT_EQ(PixelOf(movie->Frame(kept - 1), (kept - 1) % 4 * 8 + 4, 14)[1], 0xE0) << room;
        ASSERT_EQ(folder.Read("cut.avi").find("idx1") + 8 + 16 * kept, folder.Read("cut.avi").size()) << room;
    }
}

TEST_F(Movies, ThatCannotFitAreRefusedBeforeTheFirstFrame) {
    const std::string path = folder.Windows("long.avi");
    MovieFormat format = {.width = 1000, .height = 1000, .codec = FourCC("DIB "), .frames = 536};
    {
        const FullDisk disk(1'000'000);
        EXPECT_EQ(MovieWriter::Create(path.c_str(), format), nullptr);
        EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
    }
    format.soundBytes = 5'000'000;
    EXPECT_EQ(MovieWriter::Create(path.c_str(), format), nullptr);
    EXPECT_EQ(GetLastError(), ERROR_FILE_TOO_LARGE);
    format.codec = FourCC("MJPG");
    EXPECT_NE(MovieWriter::Create(path.c_str(), format), nullptr) << "nobody knows how large they become";
}

TEST_F(Movies, DamagedFilesDoNoHarm) {
    for (const uint32_t codec : {FourCC("DIB "), FourCC("MJPG")}) {
        Write("walk.avi", codec);
        const std::string whole = folder.Read("walk.avi");
        for (size_t i = 0; i < 150; ++i) {
            std::string damaged = whole;
            if (i % 2) damaged.resize(whole.size() * i / 150);
            if (i % 2 == 0) damaged[i * 2] = static_cast<char>(0xFF);
            folder.Write("damaged.avi", damaged);
            const auto movie = MovieReader::Open(folder.Windows("damaged.avi").c_str());
            for (int frame = 0; movie && frame < 4; ++frame) movie->Frame(frame);
        }
    }
    folder.Write("text.avi", "no movie");
    EXPECT_EQ(MovieReader::Open(folder.Windows("text.avi").c_str()), nullptr);
    EXPECT_EQ(MovieReader::Open(folder.Windows("missing.avi").c_str()), nullptr);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);

    // Lists in lists without end, and a movie of another kind of compression.
    Write("walk.avi", FourCC("MJPG"));
    std::string nested = folder.Read("walk.avi").substr(0, 12);
    for (int i = 0; i < 300000; ++i) nested += std::string("LIST\xFF\xFF\xFF\x0Fhdrl", 12);
    std::string foreign = folder.Read("walk.avi");
    for (size_t at; (at = foreign.find("MJPG")) != foreign.npos;) foreign.replace(at, 4, "cvid");
    const struct {
        std::string file;
        DWORD error;
    } cases[] = {{"no movie", ERROR_BAD_FORMAT}, {nested, ERROR_FILE_CORRUPT}, {foreign, ERROR_UNSUPPORTED_TYPE}};
    for (const auto& c : cases) {
        folder.Write("wrong.avi", c.file);
        EXPECT_EQ(MovieReader::Open(folder.Windows("wrong.avi").c_str()), nullptr);
        EXPECT_EQ(GetLastError(), c.error);
    }
}

TEST_F(Movies, GetSound) {
    Write("walk.avi", FourCC("MJPG"));
    std::string data(1500, '\x40');  // A second of 1500 samples.
    const auto number = [](uint32_t value, int bytes) {
        return std::string(reinterpret_cast<const char*>(&value), bytes);
    };
    const std::string body = "WAVEfmt " + number(16, 4) + number(1, 2) + number(1, 2) + number(1500, 4) +
                             number(1500, 4) + number(1, 2) + number(8, 2) + "data" + number(1500, 4) + data;
    folder.Write("steps.wav", "RIFF" + number(uint32_t(body.size()), 4) + body);

    ASSERT_TRUE(AddSoundToMovie(folder.Windows("walk.avi").c_str(), folder.Windows("steps.wav").c_str(), 150, 100, 200,
                                folder.Windows("loud.avi").c_str()));
    ExpectFrames("loud.avi");
    std::string sound;
    const std::string movie = folder.Read("loud.avi");
    const size_t end = movie.find("idx1");
    for (size_t at = movie.find("01wb"); at < end; at = movie.find("01wb", at + 4)) {
        uint32_t size;
        memcpy(&size, &movie[at + 4], 4);
        sound += movie.substr(at + 8, size);
    }
    EXPECT_EQ(sound, std::string(150, '\x80') + std::string(200, '\x40'));
    EXPECT_FALSE(AddSoundToMovie(folder.Windows("walk.avi").c_str(), folder.Windows("walk.avi").c_str(), 0, 0, -1,
                                 folder.Windows("x.avi").c_str()));
}

}  // namespace
