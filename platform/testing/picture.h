// Pictures that tests leave in build/pictures/ to be looked at, and their comparison with stored ones.
#pragma once

#include <string>

#include "platform/gdi.h"
#include "platform/ui/picture_comparison.h"

namespace host::testing {

// Pixels 0x??RRGGBB, top row first; enlarged so many times.
inline HostPicture PictureOf(const uint32_t* pixels, int width, int height, ptrdiff_t rowPixels, int scale = 1) {
    HostPicture picture{width * scale, height * scale, {}};
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) picture.pixels.push_back(pixels[y / scale * rowPixels + x / scale]);
    return picture;
}

inline void SavePicture(const std::string& name, const uint32_t* pixels, int width, int height, ptrdiff_t rowPixels,
                        int scale = 1) {
    PictureOf(pixels, width, height, rowPixels, scale).SavePng("build/pictures/" + name + ".png");
}

// Compares with tests/pictures/name.png: empty, or what differs.
inline std::string DifferenceFromStored(const std::string& name, const uint32_t* pixels, int width, int height,
                                        ptrdiff_t rowPixels) {
    return DifferenceFromStoredPicture(PictureOf(pixels, width, height, rowPixels), "tests/pictures/" + name + ".png");
}

// A 32-bit bitmap with a context to draw on it.
struct TestCanvas {
    TestCanvas(int width, int height, COLORREF background = RGB(255, 255, 255)) : width(width), height(height) {
        BITMAPINFO info{};
        info.bmiHeader.biWidth = width, info.bmiHeader.biHeight = -height, info.bmiHeader.biBitCount = 32;
        bitmap = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, reinterpret_cast<void**>(&pixels));
        SelectObject(dc, bitmap);
        const RECT all = {0, 0, width, height};
        const HBRUSH brush = CreateSolidBrush(background);
        FillRect(dc, &all, brush);
        DeleteObject(brush);
    }
    ~TestCanvas() {
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
    TestCanvas(const TestCanvas&) = delete;

    uint32_t At(int x, int y) const { return pixels[y * width + x] & 0xFFFFFF; }
    int Count(uint32_t colour) const {
        int count = 0;
        for (int i = 0; i < width * height; ++i) count += (pixels[i] & 0xFFFFFF) == colour;
        return count;
    }
    void Save(const std::string& name, int scale = 1) const { SavePicture(name, pixels, width, height, width, scale); }

    int width, height;
    HDC dc = CreateCompatibleDC(nullptr);
    HBITMAP bitmap;
    uint32_t* pixels = nullptr;
};

}  // namespace host::testing
