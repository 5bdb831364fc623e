// Drawings and paper textures as Toolbox pictures: one image of 32-bit pixels with real alpha.
#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

#include "tools/rezc/source.h"

namespace rezc {

struct Image {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;  // 0xAARRGGBB, colours not multiplied by alpha
};

Image RenderDrawing(const std::filesystem::path& svg, const Line& from);

// Grains of several sizes, added; the texture repeats without a seam.
struct PaperGrain {
    int width, height;
};
Image MakePaper(uint32_t seed, int darkest, const std::vector<PaperGrain>& grains);

std::vector<uint8_t> PictureOf(const Image& image);

}  // namespace rezc
