#include "tavex/render/context/triangle_list.h"

#include "tavex/render/context/testing/render_fixture.h"

// What is left out and handed over in one piece gives the same pixels as one triangle after the other.
TEST(TriangleList, LookLikeAllTriangles) {
    const struct {
        const char* what;
        int columns;
        Vector3 place;
        bool isParallel;
    } cases[] = {
        {"large triangles", 12, {}, false},
        {"triangles of a pixel", 160, {}, false},
        {"partly outside of the picture", 60, {1.4f, -1, 0}, false},
        {"reaching behind the viewer", 40, {1.2f, 0, 3.6f}, false},
        {"in a parallel view", 60, {}, true},
    };
    TestPicture texture(64, 64);
    for (int i = 0; i < 64 * 64; ++i) texture.pixels[i] = 0x102030u * (i / 5 % 13);
    const TVLPixelMap map = texture.Map();
    for (const int mode : {kModeSmooth, kModeFlat, kModeLitTexture, kModeCartoon}) {
        for (const auto& each : cases) {
            const TestMesh ball = Sphere(each.columns);
            TestPicture pictures[2] = {{0, 0}, {0, 0}};
            for (const bool inOnePiece : {false, true}) {
                RenderFixture fixture(160, 120);
                TVLRenderContext& context = fixture.context;
                context.SetTexture(&map);
                context.SetDisplayMode(mode);
                fixture.Begin();
                fixture.SetMesh(ball, 0.4f, 0.3f, each.place);
                const float parallel[16] = {50, 5, 9, 0, 0, 50, 20, 0, 9, 20, -50, 0, 80, 60, 200, 1};
                if (each.isParallel) context.TransformMesh(parallel, {1, 1, 1}, {});
                TVLPrimitiveDrawer& drawer = *context.ActiveDrawerForMode();
                const Vector3 colour = {0.8f, 0.4f, 0.2f};
                const bool hasNormals = mode == kModeFlat;
                if (inOnePiece) {
                    TriangleList all, seen;
                    all.Start(true, hasNormals);
                    all.MakeRoom(ball.triangles.size());
                    for (const auto& triangle : ball.triangles)
                        all.Add(triangle, triangle.data(), ball.normals[triangle[0]]);
                    seen.TakeSeen(context, all, 0, all.count);
                    context.cullingOff = !context.ClipNear();
                    context.cornerTexCoordIndices = seen.texCorners[0].data();
                    drawer.faceNormals = hasNormals ? seen.normals.data() : nullptr;
                    drawer.DrawTriangles(seen.corners[0].data(), 3 * int(seen.count), &colour);
                } else {
                    for (const auto& triangle : ball.triangles) {
                        drawer.faceNormalCursor = hasNormals ? &ball.normals[triangle[0]] : nullptr;
                        drawer.DrawPolygon(triangle.data(), 3, &colour);
                    }
                }
                pictures[inOnePiece] = fixture.picture;
            }
            EXPECT_EQ(pictures[0].pixels, pictures[1].pixels) << each.what << " in mode " << mode;
            EXPECT_NE(std::ranges::count(pictures[0].pixels, pictures[0].pixels[0]), 160 * 120) << each.what;
        }
    }
}
