#include <gtest/gtest.h>

#include "platform/standins/other_screens.h"
#include "platform/testing/picture.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/base/vlcore/PublicAPI/interface_resources.h"

namespace {

using enum VLImageMemory;

// A different colour for each pixel.
void Paint(const TVLImage& image) {
    for (int y = 0; y < image.Height(); ++y) {
        for (int x = 0; x < image.Width(); ++x) *image.PixelMap().At<uint32_t>(x, y) = 0x010101 * (y * 16 + x);
    }
}

TEST(PixelMap, RowsCountFromTheTop) {
    uint8_t pixels[40] = {};
    const TVLPixelMap bottomUp({.base = pixels, .rowBytes = 4, .width = 1, .height = -10, .topDown = false});
    EXPECT_EQ(bottomUp.height, 10);
    EXPECT_EQ(bottomUp.firstRow, pixels + 36);
    EXPECT_EQ(bottomUp.Row(9), pixels);
    const TVLPixelMap topDown({.base = pixels, .rowBytes = 4, .width = 1, .height = 10});
    EXPECT_EQ(topDown.Row(9), pixels + 36);
}

TEST(CoreImage, DrawsPartsOfItselfWhateverItsMemory) {
    for (const VLImageMemory memory : {Plain, DibSection}) {
        for (const bool topDown : {false, true}) {
            const TVLImage image(8, 6, 32, topDown, memory);
            ASSERT_TRUE(image.IsValid());
            Paint(image);
            const TVLImage copy(&image);
            ASSERT_TRUE(copy.IsValid());
            TVLImage whole(8, 6, 32, true, DibSection);
            ASSERT_TRUE(copy.DrawInto(whole));
            EXPECT_EQ(*whole.PixelMap().At<uint32_t>(3, 5) & 0xFFFFFF, 0x010101u * 83);

            host::testing::TestCanvas canvas(20, 20);
            ASSERT_TRUE(image.DrawPart(canvas.dc, {10, 10, 12, 12}, {3, 1, 5, 3}));
            EXPECT_EQ(canvas.At(10, 10), 0x010101u * 19) << "memory " << int(memory) << " top-down " << topDown;
            EXPECT_EQ(canvas.At(11, 11), 0x010101u * 36);
            EXPECT_EQ(canvas.At(12, 12), 0xFFFFFFu);
        }
    }
}

TEST(CoreImage, OnlyDibSectionsAreDrawnInto) {
    TVLImage plain(4, 4, 32, true, Plain), section(4, 4, 32, true, DibSection);
    EXPECT_EQ(plain.GetDC(), nullptr);
    EXPECT_FALSE(plain.ReleaseDC());
    EXPECT_FALSE(section.DrawInto(plain));

    const host::HDC dc = section.GetDC();
    EXPECT_EQ(section.GetDC(), dc);
    TVLImage other(4, 4, 32, true, DibSection);
    EXPECT_TRUE(section.DrawInto(other)) << "also while somebody draws into it";
    EXPECT_TRUE(section.ReleaseDC());
    EXPECT_TRUE(section.ReleaseDC());
    EXPECT_FALSE(section.ReleaseDC());

    EXPECT_FALSE(section.SetDrawMode(VLDrawMode::DrawDib)) << "no such library here";
    EXPECT_FALSE(TVLImage(0, 4, 32, true, Plain).IsValid());
    EXPECT_FALSE(TVLImage(100000, 100000, 32, true, Plain).IsValid());
}

TEST(CoreImage, TakesTheLayoutOfA16BitScreen) {
    for (const int greenBits : {5, 6}) {
        host::SetScreenDepth(16, greenBits);
        VLSetPixelFormat16(5, greenBits, 5);
        TVLImage image(8, 8, 0, false, VLImageMemory::DibSection);
        ASSERT_TRUE(image.IsValid());
        EXPECT_EQ(image.PixelMap().depth, 16);
        EXPECT_EQ(image.PixelMap().pixelFormat, greenBits == 6 ? kPixelFormat565 : kPixelFormat555);
        EXPECT_EQ(TVLImage(8, 8, 16, false, VLImageMemory::Plain).PixelMap().pixelFormat, kPixelFormatNone)
            << "when the program names the depth, the screen is not asked";

        *image.PixelMap().At<uint16_t>(3, 2) = gPixelLayout16.greenMask;
        host::testing::TestCanvas canvas(8, 8);
        EXPECT_TRUE(image.Draw(canvas.dc, {0, 0, 8, 8}));
        EXPECT_EQ(canvas.At(3, 2), 0x00FF00u);
    }
    host::SetScreenDepth(32);
    VLSetPixelFormat16(5, 5, 5);
}

TEST(CoreImage, PicturesBecomeImages) {
    static const uint8_t pixels[] = {1, 2, 3, 4, 5, 6, 0, 0, 7, 8, 9, 10, 11, 12, 0, 0};  // Two rows of two.
    gPictureSource.load = [](int id, const host::BITMAPINFOHEADER** header, const void** bits) {
        static host::BITMAPINFOHEADER info;
        info.biWidth = info.biHeight = 2;
        info.biBitCount = 24;
        *header = &info;
        *bits = pixels;
        return id == 128 ? 0 : -3;
    };
    gPictureSource.release = [] {};
    const TVLImage image(128, 32, true, Plain), missing(129, 32, true, Plain), odd(128, 8, true, Plain);
    ASSERT_TRUE(image.IsValid());
    EXPECT_EQ(*image.PixelMap().At<uint32_t>(0, 0), 0xFF090807u) << "the upper row, opaque";
    EXPECT_EQ(*image.PixelMap().At<uint32_t>(1, 1), 0xFF060504u);
    EXPECT_FALSE(missing.IsValid());
    EXPECT_FALSE(odd.IsValid());
    gPictureSource = {};
}

TEST(CoreImage, SixteenBitLayouts) {
    VLSetPixelFormat16(5, 6, 5);
    EXPECT_EQ(gPixelLayout16.redMask, 0xF800u);
    EXPECT_EQ(gPixelLayout16.greenMask, 0x07E0u);
    EXPECT_EQ(gPixelLayout16.greenShift, 6);
    EXPECT_EQ(gPixelLayout16.averagingMask, ~0x0841u);
    VLSetPixelFormat16(0, 0, 0);
    EXPECT_EQ(gPixelLayout16.redBlueMask, 0x7C1Fu);
}

}  // namespace
