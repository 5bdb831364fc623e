// Work that is done on all processors at once. Its result must not depend on who does which part of it.
#pragma once

#include <algorithm>
#include <atomic>
#include <climits>
#include <exception>
#include <functional>

// Calls work on this thread and on as many others as are free to help, but on no more than `most`. Returns when all
// have come back; who has not begun by then does not begin. The others are made once and sleep in between.
void OnAllProcessors(int most, const std::function<void()>& work);

// Calls work(i) for each i below the count, on no more than `most` processors. What it throws comes out here.
template <typename Work>
void ForEachAtOnce(int count, const Work& work, int most = INT_MAX) {
    std::atomic<int> next = 0;
    std::atomic_flag hasFailed;
    std::exception_ptr failure;
    OnAllProcessors(std::min(count, most), [&] {
        try {
            for (int i; (i = next++) < count;) work(i);
        } catch (...) {
            next = count;
            if (!hasFailed.test_and_set()) failure = std::current_exception();
        }
    });
    if (failure) std::rethrow_exception(failure);
}
