#include "tavex/fileformat/rendered_image_file.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/paths.h"
#include "tavex/fileformat/testing/program_folder.h"

TEST(RenderedImageFile, KeepsRowsInWhateverOrderTheyCome) {
    const TestProgramFolder folder;
    RenderedImageFile file, other;
    EXPECT_FALSE(file.BeginImage(0, 3));
    EXPECT_FALSE(file.OpenForReading()) << "there is no image";
    std::vector<uint32_t> row(4);
    EXPECT_FALSE(file.ReadRowAt(0, row));

    ASSERT_TRUE(file.BeginImage(4, 3));
    ASSERT_TRUE(other.BeginImage(4, 3)) << "two windows at the same time";
    for (const int y : {2, 0, 1}) {
        const uint32_t pixels[] = {uint32_t(y), 0xFF000000, 3, uint32_t(y) << 24};
        EXPECT_TRUE(file.StoreRow(y, pixels));
    }
    EXPECT_FALSE(file.StoreRow(3, row));
    EXPECT_FALSE(file.StoreRow(-1, row));

    ASSERT_TRUE(file.OpenForReading());
    EXPECT_FALSE(file.StoreRow(0, row)) << "the image is finished";
    for (uint32_t y = 0; y < 3; ++y) {
        ASSERT_TRUE(file.ReadRowAt(int(y), row));
        EXPECT_EQ(row, (std::vector<uint32_t>{y, 0xFF000000, 3, y << 24}));
    }
    file.Close();
    EXPECT_FALSE(file.ReadRowAt(0, row));

    ASSERT_TRUE(file.BeginImage(2, 1)) << "the next image in its place";
    ASSERT_TRUE(file.ReadRowAt(0, row));
    EXPECT_EQ(row[0], 0u);
    EXPECT_TRUE(std::filesystem::is_empty(host::HostPath(folder.Windows()))) << "what a crash would leave behind";
}
