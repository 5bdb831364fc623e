// What the user waits for in the scene that comes with the program: a step of a drag with its picture, opening, and the
// final image. The first is the time of one frame: below 10 ms the view follows the mouse without a lag.
#include "benchmarks/shipped_scene.h"

namespace {

void PoseAndDraw(benchmark::State& state, const char* part, int style) {
    if (!IsShippedSceneReady(state)) return;
    ShippedView view(1024, 768);
    view.Open();
    view.scene.displayStyle = style;
    view.scene.InvalidateAllForDisplay();
    view.Redraw();
    CChannel* turn = view.Part(part)->FindChannelById(kRotateXId);
    float angle = 0;
    for (auto _ : state) {
        turn->SetValue(angle = angle < 40 ? angle + 1 : 0);
        view.Part(part)->RefreshAfterPose();  // as a drag does: only what moves is made anew
        view.Draw();
    }
}
BENCHMARK_CAPTURE(PoseAndDraw, hip_smooth, "hip", kShaded)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(PoseAndDraw, forearm_smooth, "lForeArm", kShaded)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(PoseAndDraw, hip_textured, "hip", kTextureShaded)->Unit(benchmark::kMillisecond)->UseRealTime();

void OpenStandardScene(benchmark::State& state) {
    if (!IsShippedSceneReady(state)) return;
    for (auto _ : state) ShippedView(1024, 768).Open();
}
BENCHMARK(OpenStandardScene)->Unit(benchmark::kMillisecond)->UseRealTime();

void FinalImageWithShadows(benchmark::State& state) {
    if (!IsShippedSceneReady(state)) return;
    ShippedView view(1024, 768);
    view.Open();
    for (auto _ : state) benchmark::DoNotOptimize(view.FinalImage(1024, 768).pixels.data());
}
BENCHMARK(FinalImageWithShadows)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
