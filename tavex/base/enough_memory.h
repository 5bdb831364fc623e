// Work that memory may not suffice for.
#pragma once

#include <new>
#include <utility>

#include "tavex/base/arrays.h"

// False when memory has run out. What is half done is then given up, with some memory that was set aside for that.
// Nobody was told: the caller does it.
template <typename Work, typename GiveUp>
bool EnoughMemoryFor(Work work, GiveUp giveUp) {
    const MemoryFailureHandler tell = SetMemoryFailureHandler(nullptr);
    try {
        work();
    } catch (const std::bad_alloc&) {
        gMemoryFailed = true;
    }
    const bool isDone = !std::exchange(gMemoryFailed, false);
    if (!isDone) {
        FreeMemoryReserve();
        giveUp();
    }
    SetMemoryFailureHandler(tell);
    return isDone;
}
