// What a frame of the view costs, on one core.
#include <benchmark/benchmark.h>

#include "tavex/render/context/testing/render_fixture.h"

static void DrawBall(benchmark::State& state, int columns, int mode) {
    RenderFixture fixture(1024, 768, 2.6f);
    const TestMesh ball = Sphere(columns);
    TestPicture texture(256, 256);
    for (int i = 0; i < 256 * 256; ++i) texture.pixels[i] = uint32_t(i) * 0x010307u;
    const TVLPixelMap map = texture.Map();
    fixture.context.MakeEnvironmentMap();
    fixture.context.SetTexture(&map);
    fixture.context.SetDisplayMode(mode);
    float turn = 0;
    for (auto _ : state) {
        fixture.Begin();
        fixture.SetMesh(ball, turn += 0.01f, 0.3f);
        fixture.DrawMesh(ball, {0.8f, 0.4f, 0.2f});
    }
    state.counters["triangles"] = double(ball.triangles.size());
}

BENCHMARK_CAPTURE(DrawBall, smooth_65000, 256, kModeSmooth)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawBall, smooth_6000, 78, kModeSmooth)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawBall, flat_6000, 78, kModeFlat)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawBall, lit_texture_6000, 78, kModeLitTexture)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawBall, cartoon_6000, 78, kModeCartoon)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawBall, wire_6000, 78, kModeWire)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawBall, environment_6000, 78, kModeEnvMap)->Unit(benchmark::kMillisecond);
