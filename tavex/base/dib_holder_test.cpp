#include "tavex/base/dib_holder.h"

#include <gtest/gtest.h>

#include "platform/clipboard.h"
#include "platform/memory.h"
#include "platform/movies.h"
#include "platform/testing/picture.h"
#include "platform/testing/temporary_folder.h"

namespace {

host::BITMAPINFOHEADER HeaderOf(std::span<const uint8_t> dib) {
    host::BITMAPINFOHEADER header;
    std::memcpy(&header, dib.data(), sizeof header);
    return header;
}

TEST(DibHolder, PutsThePictureOnTheClipboard) {
    std::vector<uint32_t> pixels(5 * 3);
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = 0x80000000 + i;
    const TVLPixelMap map({.base = pixels.data(), .rowBytes = 20, .width = 5, .height = 3});

    CDibHolder holder;
    ASSERT_TRUE(holder.FromPixMap(map, map.Bounds(), false));
    EXPECT_EQ(holder.Bytes().size(), 40u + 3 * 16) << "five pixels and a byte to fill up";
    EXPECT_EQ(holder.Bytes()[40], 10) << "the bottom row first";
    EXPECT_EQ(HeaderOf(holder.Bytes()).biXPelsPerMeter, 2833);

    ASSERT_TRUE(holder.FromPixMap(map, {1, 1, 3, 9}, true));
    EXPECT_EQ(holder.Height(), 2);
    ASSERT_TRUE(holder.CopyToClipboard());
    holder.Release();
    EXPECT_FALSE(holder.CopyToClipboard());

    ASSERT_TRUE(host::OpenClipboard(nullptr));
    const host::HGLOBAL block = host::GetClipboardData(host::CF_DIB);
    ASSERT_TRUE(block);
    const auto* dib = static_cast<const uint8_t*>(host::GlobalLock(block));
    EXPECT_EQ(host::GlobalSize(block), 40u + 2 * 8);
    EXPECT_EQ(dib[40], 11);
    EXPECT_EQ(dib[43], 0x80);
    host::CloseClipboard();
}

TEST(DibHolder, IsFilledRowByRow) {
    const uint32_t row[] = {0xFF112233, 0x00445566};
    CDibHolder holder;
    ASSERT_TRUE(holder.CreateEmpty(2, 2));
    EXPECT_EQ(holder.Depth(), 24);
    holder.SetRow(row, 0, true);
    holder.SetRow(row, 2, true);
    EXPECT_EQ(HeaderOf(holder.Bytes()).biBitCount, 32);
    const std::span top = holder.Bytes().subspan(40 + 8);
    EXPECT_EQ(top[0], 0x33);
    EXPECT_EQ(top[3], 0);
    EXPECT_EQ(top[7], 255);
}

TEST(BackgroundMovie, DrawsSingleFrames) {
    const host::TemporaryFolder folder;
    const std::string path = folder.Windows("walk.avi");
    const auto writer = host::MovieWriter::Create(path.c_str(), {.width = 16, .height = 8, .rate = 25});
    for (const uint32_t colour : {0xC00000u, 0x00C000u}) {
        ASSERT_TRUE(writer->WriteFrame(std::vector<uint32_t>(16 * 8, colour).data()));
    }
    ASSERT_TRUE(writer->Close());

    AviMovie movie;
    host::testing::TestCanvas canvas(40, 40);
    EXPECT_FALSE(DrawAviFrame(0, canvas.dc, {0, 0, 40, 40})) << "no movie";
    ASSERT_TRUE(OpenAviReader(path, movie));
    EXPECT_EQ(movie.frames, 2);
    EXPECT_EQ(movie.framesPerSecond, 25);
    ASSERT_TRUE(DrawAviFrame(1, canvas.dc, {4, 12, 36, 28}));
    EXPECT_EQ(canvas.At(20, 11), 0xFFFFFFu);
    EXPECT_NEAR(canvas.At(20, 20) >> 8 & 255, 0xC0, 4);
    EXPECT_FALSE(DrawAviFrame(2, canvas.dc, {0, 0, 40, 40}));
    EXPECT_FALSE(OpenAviReader(folder.Windows("missing.avi"), movie));
    EXPECT_EQ(movie.width, 0);
    CloseAviReader();
}

}  // namespace
