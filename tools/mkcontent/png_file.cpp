#include "tools/mkcontent/png_file.h"

#include <png.h>

#include <stdexcept>

void SavePng(const std::string& path, int width, int height, const std::function<Vec(int x, int y)>& colourAt) {
    std::vector<uint8_t> bytes;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const Vec colour = colourAt(x, y);
            for (size_t i = 0; i < 3; ++i) bytes.push_back(uint8_t(std::clamp(colour[i], 0.0, 1.0) * 255 + 0.5));
        }
    }
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    image.width = uint32_t(width);
    image.height = uint32_t(height);
    image.format = PNG_FORMAT_RGB;
    if (!png_image_write_to_file(&image, path.c_str(), 0, bytes.data(), 0, nullptr))
        throw std::runtime_error("cannot write " + path);
}
