// What the parts of the core library share behind the memory calls.
#pragma once

#include <array>
#include <atomic>
#include <memory>

#include "tavex/base/small_blocks.h"
#include "tavex/base/vlcore/PublicAPI/memory.h"

struct TVLPlatformState;

// One exists from the first VLMemOpen to the last VLMemClose.
struct TVLZone : SmallBlockObject {
    struct Slot {
        bool allocated = false;
        void* data = nullptr;
    };

    std::unique_ptr<TVLPlatformState> platform;
    TVLAllocatorTable allocator;
    std::atomic<ptrdiff_t> count = 0;  // Bytes allocated through the zone, as the allocator reports them.
    size_t budget = 0;
    VLPurgeCallback purge = nullptr;
    bool purging = false;
    int32_t references = 1;
    std::array<Slot, kVLSlotCount> slots;

    ~TVLZone();
    size_t Excess(ptrdiff_t size) const;
};

// Null before the first open and after the last close.
TVLZone* VLCurrentZone();
