#include "kelidra/engine/images/triangle_fill.h"

#include <numeric>

namespace kelidra {
namespace {

TEST(TriangleFill, CoversTheRowsBetweenItsEdges) {
    const struct {
        const char* what;
        CTriVertex a, b, c;
        const char* rows;
    } cases[] = {
        {"pointed", {2, 0}, {0, 2}, {4, 2}, "..#.. .###. ..... ..... "},
        {"wound the other way", {2, 0}, {4, 2}, {0, 2}, "..#.. ..... ..... ..... "},
        {"flat top", {4, 0}, {0, 0}, {2, 2}, "##### .###. ..... ..... "},
        {"flat top from the left", {0, 0}, {2, 2}, {4, 0}, "##### .###. ..... ..... "},
        {"bent side", {4, 0}, {0, 2}, {4, 4}, "....# ..### ##### ..### "},
        {"one row", {0, 1}, {4, 1}, {2, 1}, "..... ..... ..... ..... "},
        {"beyond the plane", {2, -50}, {-90, 50}, {90, 50}, "##### ##### ##### ##### "},
    };
    for (const auto& c : cases) {
        std::vector<uint8_t> plane(20, '.');
        FillTriangle(plane, 5, '#', c.a, c.b, c.c);
        std::string rows;
        for (auto row = plane.begin(); row != plane.end(); row += 5) rows += std::string(row, row + 5) + ' ';
        EXPECT_EQ(rows, c.rows) << c.what;
    }
}

TEST(TriangleFill, TwoTexturedTrianglesCopyASquare) {
    CImage source = CImage::CImageSized(9, 9), target = CImage::CImageSized(9, 9);
    std::iota(source.Green(), source.Blue(), 1);
    const auto corner = [](float x, float y) { return CTriVertex{x, y, x, y}; };
    TextureTriangle(target, source, corner(8, 8), corner(8, 0), corner(0, 0));
    TextureTriangle(target, source, corner(0, 8), corner(8, 8), corner(0, 0));
    EXPECT_TRUE(std::equal(source.Green(), source.Green() + 8 * 9, target.Green()));
}

}  // namespace
}  // namespace kelidra
