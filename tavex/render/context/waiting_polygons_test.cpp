#include "tavex/render/context/testing/render_fixture.h"
#include "tavex/render/lines/line_renderer.h"

#include <gtest/gtest.h>

namespace {

// Whatever can change between two polygons, and what else draws in between.
TestPicture DrawOneAfterTheOther(int processors) {
    RenderFixture fixture(320, 240);
    TVLRenderContext& context = fixture.context;
    context.processors = processors;
    const TestMesh ball = Sphere(60);
    TestPicture texture(64, 64), other(32, 16);
    for (int i = 0; i < 64 * 64; ++i) texture.pixels[i] = uint32_t(i) * 0x010307u;
    for (int i = 0; i < 32 * 16; ++i) other.pixels[i] = uint32_t(i) * 0x1F0B05u;
    const TVLPixelMap map = texture.Map(), otherMap = other.Map();
    context.MakeEnvironmentMap();
    fixture.Begin();
    {
        const TVLRenderContext::Together together(&context);
        int balls = 0;
        const auto draw = [&](int mode) {
            context.SetDisplayMode(mode);
            fixture.SetMesh(ball, float(balls), 0.3f, {float(balls % 5) * 0.4f - 0.8f, float(balls % 3) * 0.4f - 0.4f});
            fixture.DrawMesh(ball, {0.8f, 0.1f * float(balls % 10), 0.2f});
            ++balls;
        };
        context.SetTexture(&map);
        for (const int mode : {kModeSmooth, kModeLitTexture, kModeFlat, kModeCartoon, kModeLitTexture, kModeWire,
                               kModeSmooth, kModeEnvMap, kModeTexture, kModeRamp, kModeDots})
            draw(mode);
        context.SetOpacity(0.4f), draw(kModeSmooth), draw(kModeFlat);
        context.SetSpanOptions(0x1E), draw(kModeLitTexture);
        context.SetTexture(&otherMap), draw(kModeLitTexture);
        context.SetBilinearTextures(true), draw(kModeLitTexture);
        context.SetPerspectiveTextures(false), draw(kModeLitTexture);
        context.SetOpacity(1), context.SetClipRect(31, 17, 250, 201), draw(kModeSmooth);
        context.SetZEnabled(false), draw(kModeFlat);
        const TVLRect hole = {100, 80, 140, 120};
        context.ClearRect(&hole), draw(kModeSmooth);
        context.LineRenderer()->DrawLine({0, 0, 1}, {320, 240, 1});
        context.SetClip(nullptr), context.SetZEnabled(true), draw(kModeSmooth);
    }
    return fixture.picture;
}

}  // namespace

TEST(WaitingPolygons, GiveTheSamePictureOnAnyNumberOfProcessors) {
    const TestPicture one = DrawOneAfterTheOther(1);
    one.Save("waiting_polygons");
    for (const int processors : {5, 8}) EXPECT_EQ(DrawOneAfterTheOther(processors).pixels, one.pixels) << processors;
}
