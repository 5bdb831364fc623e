#include "tavex/render/spans/bmp_reader.h"

#include "platform/testing/temporary_folder.h"

namespace {

// Two pixels wide and high, with the given depth; rows from the bottom up unless the height is negative.
std::string Bitmap(int depth, int height, uint32_t compression = 0) {
    const host::BITMAPINFOHEADER header{.biWidth = 2,
                                        .biHeight = height,
                                        .biBitCount = host::WORD(depth),
                                        .biCompression = compression,
                                        .biClrUsed = depth == 8 ? 3u : 0u};
    const std::string colors = depth == 8 ? std::string("\x10\x20\x30\0\x40\x50\x60\0\x70\x80\x90\0", 12) : "";
    const uint32_t offset = uint32_t(14 + sizeof header + colors.size());
    std::string file = "BM" + std::string(8, '\0') + std::string(reinterpret_cast<const char*>(&offset), 4);
    file.append(reinterpret_cast<const char*>(&header), sizeof header).append(colors);
    file += depth == 8 ? std::string("\0\1\0\0\2\1\0\0", 8) : std::string("\1\2\3\4\5\6\0\0\7\10\11\12\13\14\0\0", 16);
    return file;
}

}  // namespace

TEST(BmpReader, ReadsUncompressedBitmaps) {
    const std::string cut = Bitmap(24, 2).substr(0, 62);
    const struct {
        const char* what;
        std::string bytes;
        int depth;  // 0: no image
        bool topDown;
    } cases[] = {
        {"8 bits", Bitmap(8, 2), 8, false},
        {"24 bits from the top down", Bitmap(24, -2), 24, true},
        {"32 bits with masks", Bitmap(32, 2, 3), 32, false},
        {"another kind of file", "GIF" + Bitmap(8, 2), 0, false},
        {"compressed", Bitmap(8, 2, 1), 0, false},
        {"cut short", cut, 0, false},
        {"without height", Bitmap(8, 0), 0, false},
        {"far too high", Bitmap(8, INT32_MIN), 0, false},
        {"an odd depth", Bitmap(7, 2), 0, false},
        {"empty", "", 0, false},
    };
    const host::TemporaryFolder folder;
    for (const auto& c : cases) {
        folder.Write("tile.bmp", c.bytes);
        const auto image = ReadBmpImage(TVLFilePath(folder.Windows("tile.bmp")));
        ASSERT_EQ(image != nullptr, c.depth != 0) << c.what;
        if (!image) continue;
        EXPECT_EQ(image->Depth(), c.depth) << c.what;
        EXPECT_EQ(image->PixelMap().topDown, c.topDown) << c.what;
        EXPECT_EQ(*image->PixelMap().Row(c.topDown ? 0 : 1), c.depth == 8 ? 0 : 1) << c.what;
    }
    EXPECT_FALSE(ReadBmpImage(TVLFilePath("C:\\no such\\tile.bmp")));
}
