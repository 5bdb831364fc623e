// Many small Toolbox handles against the host's own allocator.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "macshim/memory/memory_manager.h"
#include "macshim/session.h"

namespace {

constexpr int kBlocks = 1'000'000;
int SizeOf(int i) {
    return 16 + i % 80;
}

void Malloc(benchmark::State& state) {
    std::vector<void*> blocks(kBlocks);
    for (auto _ : state) {
        for (int i = 0; i < kBlocks; ++i) blocks[i] = calloc(1, SizeOf(i));
        for (int i = 0; i < kBlocks; ++i) blocks[i] = realloc(blocks[i], 2 * SizeOf(i));
        for (void* block : blocks) free(block);
    }
}
BENCHMARK(Malloc)->Name("Memory/calloc, realloc, free")->Unit(benchmark::kMillisecond);

void Handles(benchmark::State& state, uint32_t flags) {
    session.flags = flags;
    std::vector<Handle> handles(kBlocks);
    for (auto _ : state) {
        for (int i = 0; i < kBlocks; ++i) handles[i] = NewHandle(SizeOf(i));
        for (int i = 0; i < kBlocks; ++i) SetHandleSize(handles[i], 2 * SizeOf(i));
        for (Handle handle : handles) DisposeHandle(handle);
    }
    MemoryShutdown();
    session.flags = 0;
}
BENCHMARK_CAPTURE(Handles, plain, 0u)->Name("Memory/handles")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Handles, small, kFlagSubAllocator)
    ->Name("Memory/handles from the sub-allocator")
    ->Unit(benchmark::kMillisecond);

}  // namespace
