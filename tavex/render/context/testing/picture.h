// Pixels for tests to draw into and for people to look at.
#pragma once

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include "platform/testing/picture.h"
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
    void Save(const std::string& name) const { host::testing::SavePicture(name, pixels.data(), width, height, width); }

    int width, height;
    std::vector<uint32_t> pixels;
};
