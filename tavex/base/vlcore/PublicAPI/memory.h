// The memory zone of the core library: every block it allocates is counted here, may come from an allocator of the
// application's own, and can be kept below a budget. Without an open zone the blocks come uncounted from the system.
#pragma once

#include <cstddef>
#include <cstdint>

// Takes the place of the system's memory. Sizes are in bytes; memory is cleared when asked.
struct TVLAllocatorTable {
    void* (*allocate)(size_t size, bool clear) = nullptr;
    void (*free)(void* block) = nullptr;
    void* (*resize)(void* block, size_t size, bool clear) = nullptr;
    size_t (*size)(void* block) = nullptr;
    void* (*newHandle)(size_t size, bool clear) = nullptr;
    void (*disposeHandle)(void* handle) = nullptr;
    size_t (*handleSize)(void* handle) = nullptr;
    void* (*lockHandle)(void* handle) = nullptr;
    bool (*unlockHandle)(void* handle) = nullptr;
};

// Asked to free so many bytes.
using VLPurgeCallback = bool (*)(size_t size);

// The first opener's arguments hold until the last one closes. A budget of 0 is none.
bool VLMemOpen(size_t budget = 0, VLPurgeCallback purge = nullptr, const TVLAllocatorTable* allocator = nullptr);
void VLMemClose();

void* VLMemAlloc(size_t size, bool clear);
void VLMemFree(void* block);
// Null leaves the old block as it is; of a null block comes nothing.
void* VLMemRealloc(void* block, size_t size, bool clear);

void* VLMemNewHandle(size_t size, bool clear);
void VLMemDisposeHandle(void* handle);
void* VLMemLockHandle(void* handle);
bool VLMemUnlockHandle(void* handle);

// For memory that is got elsewhere and shall count all the same.
void VLMemAdjustCount(ptrdiff_t size);
size_t VLMemCount();
// Whether so many bytes fit under the budget, after purging if need be.
bool VLMemReserve(size_t size);
bool VLMemPurge(size_t size);

// 32 places in which other parts of the program keep one shared object each. They need an open zone.
constexpr uint32_t kVLSlotCount = 32;
bool VLAllocSlot(uint32_t index);
bool VLIsSlotAllocated(uint32_t index);
void* VLGetSlotData(uint32_t index);
bool VLSetSlotData(uint32_t index, void* data);
bool VLFreeSlot(uint32_t index);
