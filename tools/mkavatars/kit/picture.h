// Pictures with colours from 0 to 1, and their files.
#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "tools/mkcontent/vectors.h"

using Colour = Vec;  // red, green, blue
constexpr Colour kWhite = {1, 1, 1};
Colour ColourOf(const std::string& hexadecimal);  // rrggbb

struct Texel {
    Colour colour;
    double alpha = 1;
};

struct Picture {
    int width = 0, height = 0;
    std::vector<Texel> texels;  // rows from the top

    Picture() = default;
    Picture(int width, int height, const Texel& fill = {});
    Picture(int width, int height, const std::function<Texel(int x, int y)>& paint);

    Texel& At(int x, int y) { return texels[size_t(y * width + x)]; }
    const Texel& At(int x, int y) const { return texels[size_t(y * width + x)]; }
    Colour Sample(double u, double v) const;  // 0 to 1 over the whole picture

    void Lay(const Picture& over, int left = 0, int top = 0);
    void Multiply(const Colour& tint);
    void Multiply(const Picture& pattern);
    Picture Reduced(int factor) const;
};

std::string TgaOf(const Picture& picture);
void SavePng(const std::filesystem::path& path, const Picture& picture);
