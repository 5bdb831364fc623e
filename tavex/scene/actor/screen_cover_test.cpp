#include "tavex/scene/actor/screen_cover.h"

#include <gtest/gtest.h>

#include "tavex/scene/geometry/display_mesh.h"
#include "tavex/scene/geometry/mesh.h"

// Two squares that overlap, from 10 to 50 and from 30 to 70, as the picture of a mesh.
TEST(ScreenCover, KeepsOnlyTheLinesAroundTheMesh) {
    Vector3 pixels[] = {{10, 10, 0}, {50, 10, 0}, {50, 50, 0}, {10, 50, 0},
                        {30, 30, 0}, {70, 30, 0}, {70, 70, 0}, {30, 70, 0}};
    float w[std::size(pixels)];
    std::fill(std::begin(w), std::end(w), -2);
    for (Vector3& pixel : pixels) pixel = pixel * -2;
    GeomMesh* mesh = NewGeomMeshDefault();
    mesh->numbVerts = std::size(pixels);
    const int32_t corners[][4] = {{0, 1, 2, 3}, {4, 5, 6, 7}};
    for (const auto& square : corners) GeomAddElement(mesh, square, 4, nullptr, 0, kFaceElement, nullptr, 0);
    GeomDisplayMesh display;
    display.positions = pixels;
    display.vertexValues = w;

    const ScreenCover cover(*mesh, display, 60, 100);
    EXPECT_TRUE(cover.Covers(20, 20) && cover.Covers(40, 40) && cover.Covers(55, 65));
    EXPECT_FALSE(cover.Covers(20, 60) || cover.Covers(5, 5) || cover.Covers(65, 50)) << "the last is outside the view";

    const auto lengthAtRim = [&](const Vector3& from, const Vector3& to) {
        float length = 0;
        for (const auto& [start, end] : cover.AtRim(from, to)) length += std::hypot(end.x - start.x, end.y - start.y);
        return length;
    };
    EXPECT_NEAR(lengthAtRim({10, 10, 0}, {10, 50, 0}), 40, 0.01f) << "a free side";
    EXPECT_NEAR(lengthAtRim({50, 10, 0}, {50, 50, 0}), 20, 4) << "half of it lies on the other square";
    EXPECT_EQ(lengthAtRim({35, 35, 0}, {45, 45, 0}), 0) << "in the middle";
    EXPECT_EQ(cover.AtRim({12, 12, 0}, {12, 40, 0}).size(), 1u);
    EXPECT_TRUE(cover.AtRim({12, 12, 0}, {12, 40, 0}, 0).empty()) << "a line on the square, close to its side";
    DisposeGeomMesh(mesh);
}
