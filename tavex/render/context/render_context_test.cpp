#include "tavex/render/context/render_context.h"

#include "tavex/render/context/mesh_edges.h"
#include "tavex/render/context/testing/render_fixture.h"

// A checkered picture of 64 x 64 with two colours that are easy to tell apart.
static Picture Checkers() {
    Picture texture(64, 64);
    for (int y = 0; y < 64; ++y) {
        for (int x = 0; x < 64; ++x) texture.At(x, y) = (x / 8 + y / 8) % 2 ? 0xE0C080 : 0x4060A0;
    }
    return texture;
}

// One row for each display mode: a ball and a box that cut into each other.
TEST(RenderContext, ShowsEveryDisplayMode) {
    const TestMesh ball = Sphere(40), box = Box(1.4f);
    Picture texture = Checkers();
    const TVLPixelMap map = texture.Map();
    Picture sheet(4 * 300, 3 * 240);
    for (int mode = 0; mode < kModeCount; ++mode) {
        RenderFixture fixture(300, 240);
        TVLRenderContext& context = fixture.context;
        context.MakeEnvironmentMap();
        context.SetTexture(&map);
        fixture.Begin();
        context.SetDisplayMode(mode);
        fixture.SetMesh(ball, 0.4f, 0.3f, {-0.4f, 0, 0});
        fixture.DrawMesh(ball, {0.8f, 0.4f, 0.2f});
        fixture.SetMesh(box, 0.5f, 0.4f, {0.6f, 0, 0});
        fixture.DrawMesh(box, {0.3f, 0.6f, 0.4f});
        for (int y = 0; y < 240; ++y)
            std::copy_n(&fixture.picture.At(0, y), 300, &sheet.At(mode % 4 * 300, mode / 4 * 240 + y));
    }
    sheet.Save("display_modes");
}
