// Work that is done on all processors at once. Its result must not depend on who does which part of it.
#pragma once

#include <algorithm>
#include <atomic>
#include <exception>
#include <system_error>
#include <thread>
#include <vector>

// Calls work on this thread and on as many others as are free to help, but on no more than `most`. Returns when all
// have come back.
template <typename Work>
void OnAllProcessors(int most, const Work& work) {
    std::vector<std::jthread> helpers;
    try {
        for (int i = 1; i < std::min(int(std::thread::hardware_concurrency()), most); ++i) helpers.emplace_back(work);
    } catch (const std::system_error&) {  // those that there are do it alone
    }
    work();
}

// Calls work(i) for each i below the count. What it throws comes out here.
template <typename Work>
void ForEachAtOnce(int count, const Work& work) {
    std::atomic<int> next = 0;
    std::atomic_flag hasFailed;
    std::exception_ptr failure;
    OnAllProcessors(count, [&] {
        try {
            for (int i; (i = next++) < count;) work(i);
        } catch (...) {
            next = count;
            if (!hasFailed.test_and_set()) failure = std::current_exception();
        }
    });
    if (failure) std::rethrow_exception(failure);
}
