// Pictures that tests leave in build/pictures/ to be looked at.
#pragma once

#include <png.h>

#include <filesystem>
#include <string>

#include "platform/gdi.h"

namespace host::testing {

// Pixels 0x??RRGGBB, top row first; enlarged so many times.
inline void SavePicture(const std::string& name, const uint32_t* pixels, int width, int height, ptrdiff_t rowPixels,
                        int scale = 1) {
    std::vector<uint8_t> rgb;
    for (int y = 0; y < height * scale; ++y) {
        for (int x = 0; x < width * scale; ++x) {
            const uint32_t pixel = pixels[y / scale * rowPixels + x / scale];
            rgb.insert(rgb.end(), {uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel)});
        }
    }
    std::filesystem::create_directories("build/pictures");
    png_image image = {};
    image.version = PNG_IMAGE_VERSION, image.format = PNG_FORMAT_RGB;
    image.width = png_uint_32(width * scale), image.height = png_uint_32(height * scale);
    png_image_write_to_file(&image, ("build/pictures/" + name + ".png").c_str(), 0, rgb.data(), 0, nullptr);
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
