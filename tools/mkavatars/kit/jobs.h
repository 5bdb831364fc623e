// Work that does not depend on its order, spread over the processors.
#pragma once

#include <atomic>
#include <future>
#include <thread>
#include <vector>

// Calls work(0) to work(count - 1). What one of them throws comes out here.
template <typename Work>
void InParallel(size_t count, const Work& work) {
    std::atomic<size_t> next = 0;
    std::vector<std::future<void>> workers(std::min<size_t>(count, std::max(1u, std::thread::hardware_concurrency())));
    for (std::future<void>& worker : workers)
        worker = std::async(std::launch::async, [&] {
            for (size_t i = next++; i < count; i = next++) work(i);
        });
    for (std::future<void>& worker : workers) worker.get();
}
