#include <gtest/gtest.h>

#include "platform/testing/picture.h"

using namespace host;
using host::testing::TestCanvas;

TEST(Cursors, AndSignsLookAsTheyShould) {
    TestCanvas canvas(260, 64, RGB(0x60, 0x62, 0x64));
    int x = 4;
    for (const auto id : {IDC_ARROW, IDC_IBEAM, IDC_CROSS, IDC_WAIT})
        DrawIcon(canvas.dc, x, 4, LoadSystemCursor(id)), x += 24;
    for (const char* name : {"PlusCursor", "DragSingleCursor", "DragMultipleCursor"}) {
        ASSERT_TRUE(LoadNamedCursor(name)) << name;
        DrawIcon(canvas.dc, x, 4, LoadNamedCursor(name)), x += 24;
    }
    x = 4;
    for (const auto id : {IDI_HAND, IDI_EXCLAMATION, IDI_ASTERISK})
        DrawIcon(canvas.dc, x, 28, LoadSystemIcon(id)), x += 40;
    canvas.Save("host_cursors", 4);
}

TEST(Cursors, MasksGiveBlackWhiteAndHoles) {
    const uint8_t andRows[4] = {0x30}, xorRows[4] = {0x50};  // and 0011, xor 0101
    HCURSOR cursor = CreateCursor(nullptr, 1, 0, 4, 1, andRows, xorRows);
    const std::vector<uint32_t> expected = {0xFF000000, 0xFFFFFFFF, 0, 0xFF000000};
    EXPECT_EQ(cursor->pixels, expected);
    DestroyCursor(cursor);
}
