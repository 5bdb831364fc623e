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
    void MakeOpaque();
    void Multiply(const Colour& tint);
    void Multiply(const Picture& pattern);
};

std::string TgaOf(const Picture& picture);
void SavePng(const std::filesystem::path& path, const Picture& picture);

// Calls visit(x, y, shares of the corners) for the texels whose middles lie in a triangle.
template <typename Visit>
void ForEachTexel(const std::array<Vec, 3>& corners, int width, int height, const Visit& visit) {
    const auto& [a, b, c] = corners;
    const double area = Cross(b - a, c - a).z;
    if (std::abs(area) < 1e-9) return;
    const auto [left, right] = std::minmax({a.x, b.x, c.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y});
    for (int y = std::max(0, int(top)); y < std::min<double>(height, bottom); ++y) {
        for (int x = std::max(0, int(left)); x < std::min<double>(width, right); ++x) {
            const Vec p = {x + 0.5, y + 0.5};
            const double first = Cross(b - p, c - p).z / area, second = Cross(c - p, a - p).z / area;
            if (std::min({first, second, 1 - first - second}) > -1e-9)
                visit(x, y, std::array{first, second, 1 - first - second});
        }
    }
}
