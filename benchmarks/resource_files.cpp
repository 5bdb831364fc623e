// A resource file with very many resources, and a walk through a large folder.
#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>

#include "macshim/files/catalogue.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/memory/memory_manager.h"
#include "macshim/resources/open_resource_files.h"
#include "macshim/resources/resource_manager.h"
#include "platform/testing/temporary_folder.h"

namespace {

constexpr int kResources = 10'000;

std::string ManyResources() {
    const std::vector<uint8_t> data(50, 'x');
    std::vector<resfile::Item> items(kResources);
    for (int i = 0; i < kResources; ++i) items[i] = {.type = 'Many', .id = static_cast<int16_t>(i), .data = data};
    const auto bytes = *resfile::Write(items);
    return {bytes.begin(), bytes.end()};
}

void Open(benchmark::State& state) {
    const host::TemporaryFolder folder;
    folder.Write("many.rsr", ManyResources());
    for (auto _ : state) {
        const int16_t file = OpenResourceFile(folder.Windows("many.rsr"), true);
        state.PauseTiming();
        CloseResFile(file);
        state.ResumeTiming();
    }
}
BENCHMARK(Open)->Name("Resources/open a file with 10,000")->Unit(benchmark::kMillisecond);

void Find(benchmark::State& state) {
    const host::TemporaryFolder folder;
    folder.Write("many.rsr", ManyResources());
    const int16_t file = OpenResourceFile(folder.Windows("many.rsr"), true);
    SetResLoad(0);
    int16_t id = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(GetResource('Many', id = static_cast<int16_t>((id + 7919) % kResources)));
    SetResLoad(1);
    CloseResFile(file);
}
BENCHMARK(Find)->Name("Resources/find one of 10,000");

void Walk(benchmark::State& state) {
    const host::TemporaryFolder folder;
    for (int i = 0; i < kResources; ++i) folder.Write("file" + std::to_string(i));
    const int32_t directory = RegisterDirectory(folder.Windows());
    Str255 name;
    for (auto _ : state) {
        ParamBlockRec block = {.ioNamePtr = name, .ioDirID = directory};
        int16_t index = 1;
        while (block.ioFDirIndex = index++, block.ioDirID = directory, PBGetCatInfo(&block) == noErr) {
        }
        if (index != kResources + 2) state.SkipWithError("files are missing");
    }
}
BENCHMARK(Walk)->Name("Files/walk through 10,000")->Unit(benchmark::kMillisecond);

}  // namespace
