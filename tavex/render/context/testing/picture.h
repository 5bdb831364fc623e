// Pixels for tests to draw into and for people to look at.
#pragma once

#include <png.h>

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

struct TestPicture {
    TestPicture(int width, int height) : width(width), height(height), pixels(size_t(width) * height) {}

    uint32_t& At(int x, int y) { return pixels[size_t(y) * width + x]; }

    TVLPixelMap Map() {
        return TVLPixelMap({.base = pixels.data(), .rowBytes = width * 4, .width = width, .height = height});
    }

    void Insert(const TestPicture& part, int x, int y) {
        for (int row = 0; row < part.height; ++row) {
            std::copy_n(&part.pixels[size_t(row) * part.width], part.width, &At(x, y + row));
        }
    }

    // Into build/pictures.
    void Save(const std::string& name) const {
        const std::filesystem::path folder = "build/pictures";
        std::filesystem::create_directories(folder);
        std::vector<uint8_t> bytes;
        for (const uint32_t pixel : pixels) {
            bytes.insert(bytes.end(), {uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel)});
        }
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        image.width = unsigned(width);
        image.height = unsigned(height);
        image.format = PNG_FORMAT_RGB;
        png_image_write_to_file(&image, (folder / (name + ".png")).c_str(), 0, bytes.data(), 0, nullptr);
    }

    int width, height;
    std::vector<uint32_t> pixels;
};
