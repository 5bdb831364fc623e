// For tests of what is drawn: pixels with a render context, simple meshes, and pictures to look at.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "tavex/render/context/render_context.h"
#include "tavex/render/context/testing/picture.h"

struct TestMesh {
    std::vector<Vector3> points, normals;
    std::vector<float> texCoords;  // u, v
    std::vector<std::array<int, 3>> triangles;
};

// Counted so that the rows are half the columns: 2 * columns * (columns / 2 - 1) triangles.
TestMesh Sphere(int columns, float radius = 1);
TestMesh Box(float side);

// A context with a depth buffer over a picture, and a camera that looks along the z axis at the origin.
struct RenderFixture {
    RenderFixture(int width, int height, float distance = 4);

    void Begin(const Vector3& background = {0.3f, 0.3f, 0.3f});
    // Row by row a matrix for row vectors: turned about y, then about x.
    void SetMesh(const TestMesh& mesh, float turnY = 0, float turnX = 0, const Vector3& place = {});
    void DrawMesh(const TestMesh& mesh, const Vector3& color);

    TestPicture picture;
    TVLRenderContext context;
    float distance;
};
