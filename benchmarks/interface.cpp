// A step of a drag in the whole program at 1920 x 1080, with live dials, up to the picture on the screen: processor
// time of a run with many steps, less that of a run with few. Below 16 ms the screen follows the mouse.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <fstream>

namespace {

double SecondsOfChildren() {
    rusage used;
    getrusage(RUSAGE_CHILDREN, &used);
    return double(used.ru_utime.tv_sec + used.ru_stime.tv_sec) +
           double(used.ru_utime.tv_usec + used.ru_stime.tv_usec) / 1e6;
}

// To and fro from the middle of the control. Negative when the program has failed.
double SecondsOfDrag(const char* control, int steps, bool isPressed) {
    std::ofstream script("build/benchmark_script.txt");
    script << "## composited\n## screens 1920x1080\nwait text \"View\"\nwait\n";
    script << "origin \"" << control << "\"\nmove 0 0\n" << (isPressed ? "down\n" : "");
    for (int step = 1; step <= steps; ++step)
        script << "move " << std::abs(step % 40 - 20) * (isPressed ? 1 : 9) << " 1\nwait ms 50\n";
    script << "up\nwait\norigin \"#200\"\ndrag 0 0 9 0\nwait\nkey ctrl+q\npress \"Don't Save\"\n";
    script.close();

    const double before = SecondsOfChildren();
    const bool hasRun = std::system("tests/run_script build/dist/tavex build/benchmark_script.txt") == 0;
    return hasRun ? SecondsOfChildren() - before : -1;
}

void InterfaceStep(benchmark::State& state, const char* control, bool isPressed) {
    constexpr int kFew = 10, kMany = 410;
    for (auto _ : state) {
        const double few = SecondsOfDrag(control, kFew, isPressed), many = SecondsOfDrag(control, kMany, isPressed);
        if (few < 0 || many < 0) return state.SkipWithError("the program did not run: build the target dist first");
        state.SetIterationTime(std::max(many - few, 0.0) / (kMany - kFew));
    }
}

void Once(benchmark::internal::Benchmark* benchmark) {
    benchmark->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
}

}  // namespace

BENCHMARK_CAPTURE(InterfaceStep, Hip, "View", true)->Apply(Once);
BENCHMARK_CAPTURE(InterfaceStep, CameraBall, "#36", true)->Apply(Once);
BENCHMARK_CAPTURE(InterfaceStep, LightBall, "Marker 1", true)->Apply(Once);
BENCHMARK_CAPTURE(InterfaceStep, Dial, "#205", true)->Apply(Once);
BENCHMARK_CAPTURE(InterfaceStep, HoverOverTools, "#90", false)->Apply(Once);
