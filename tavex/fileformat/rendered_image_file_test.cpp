#include "tavex/fileformat/rendered_image_file.h"

#include <gtest/gtest.h>

TEST(RenderedImageFile, KeepsRowsInWhateverOrderTheyCome) {
    RenderedImageFile file;
    EXPECT_FALSE(file.Begin(0, 3));
    std::vector<uint32_t> row(4);
    EXPECT_FALSE(file.ReadRow(0, row)) << "there is no image";

    ASSERT_TRUE(file.Begin(4, 3));
    for (const int y : {2, 0, 1}) {
        const uint32_t pixels[] = {uint32_t(y), 0xFF000000, 3, uint32_t(y) << 24};
        EXPECT_TRUE(file.StoreRow(y, pixels));
    }
    EXPECT_FALSE(file.StoreRow(3, row));
    EXPECT_FALSE(file.StoreRow(-1, row));
    for (uint32_t y = 0; y < 3; ++y) {
        ASSERT_TRUE(file.ReadRow(int(y), row));
        EXPECT_EQ(row, (std::vector<uint32_t>{y, 0xFF000000, 3, y << 24}));
    }

    ASSERT_TRUE(file.Begin(2, 1)) << "the next image in its place";
    ASSERT_TRUE(file.ReadRow(0, row));
    EXPECT_EQ(row[0], 0u);
}
