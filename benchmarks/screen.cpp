// What it costs to show the user what has been drawn.
#include <benchmark/benchmark.h>

#include "platform/ui/paint.h"

using namespace host;

namespace {

struct ShownScreen {
    ShownScreen() {
        setenv("HOST_BACKEND", "memory", 0);
        WNDCLASSA description{.lpfnWndProc = DefWindowProc, .lpszClassName = "BenchmarkWindow"};
        RegisterClassA(&description);
        const HWND frame = CreateWindowExA(0, "BenchmarkWindow", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 0, 0,
                                           nullptr, nullptr, nullptr, nullptr);
        SizeScreen(1920, 1080);
        for (int i = 0; i < 5; ++i) {
            CreateWindowExA(0, "BenchmarkWindow", "Palette", WS_POPUP | WS_CAPTION | WS_VISIBLE, 1400 + 40 * i,
                            60 + 60 * i, 300, 500, frame, nullptr, nullptr, nullptr);
        }
    }
};

}  // namespace

// A frame of the 3D view, under five palettes.
static void PresentAFrameOfTheView(benchmark::State& state) {
    static const ShownScreen screen;
    for (auto _ : state) {
        AddScreenDamage({174, 66, 1769, 1008});
        PresentScreen(true);
    }
}
BENCHMARK(PresentAFrameOfTheView)->Unit(benchmark::kMicrosecond);
