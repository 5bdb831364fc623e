// What the Render command costs, on all processors.
#include <benchmark/benchmark.h>

#include "tavex/render/image/testing/image_fixture.h"
#include "tavex/scene/services.h"

static void RenderFigure(benchmark::State& state) {
    struct : ImageReceiver {
        bool Begin(int, int) override { return true; }
        void StoreRow(int, std::span<const uint32_t> pixels) override { benchmark::DoNotOptimize(pixels[0]); }
        void End(bool) override {}
    } receiver;
    gServices.cancelled = [] { return false; };
    FigureScene scene(1024, 768);
    const ImageFrame frame{.width = 1024, .height = 768, .antialiasing = state.range(0) != 0};
    for (auto _ : state) MakeImage(scene.meshes, scene.Setup(), frame, receiver);
}

BENCHMARK(RenderFigure)->ArgName("antialiasing")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();
