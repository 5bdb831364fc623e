#include "tavex/base/dib_holder.h"

#include <gtest/gtest.h>

#include "platform/clipboard.h"
#include "platform/memory.h"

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

}  // namespace
