#include "tavex/app/shell/clipboard_bridge.h"

#include <gtest/gtest.h>

#include "macshim/memory/memory_manager.h"
#include "platform/clipboard.h"
#include "platform/gdi.h"

// Another program has put a bitmap on the clipboard: 10 x 2 pixels, of which the lower right one is white.
TEST(ClipboardBridge, MakesPicturesOfBitmaps) {
    const host::HDC screen = host::GetDC(nullptr), memory = host::CreateCompatibleDC(screen);
    const host::HBITMAP bitmap = host::CreateCompatibleBitmap(screen, 10, 2);
    const auto before = host::SelectObject(memory, bitmap);
    host::PatBlt(memory, 9, 1, 1, 1, host::WHITENESS);
    host::SelectObject(memory, before);
    host::DeleteDC(memory);
    ASSERT_TRUE(host::OpenClipboard(nullptr));
    host::EmptyClipboard();
    host::SetClipboardData(host::CF_BITMAP, bitmap);
    host::CloseClipboard();

    int32_t length = 0;
    const Handle picture = NewHandle(0);
    const auto get = [&](Handle destination) {
        return ClipboardBridge(ClipboardOperation::Get, host::CF_BITMAP, screen, destination, 'PICT', nullptr, &length);
    };
    constexpr int kRow = 32, kHeaders = 50;
    EXPECT_TRUE(get(nullptr));
    EXPECT_EQ(length, 2 * kRow + kHeaders);
    EXPECT_TRUE(get(picture));
    ASSERT_EQ(GetHandleSize(picture), length);
    const auto* pixels = reinterpret_cast<const uint8_t*>(*picture) + kHeaders;  // the lower row comes first
    EXPECT_EQ(pixels[9 * 3], 255);
    EXPECT_EQ(pixels[8 * 3], 0);
    EXPECT_EQ(pixels[kRow + 9 * 3], 0);
    DisposeHandle(picture);
    host::OpenClipboard(nullptr);
    host::EmptyClipboard();
    host::CloseClipboard();
    host::ReleaseDC(nullptr, screen);
}
