#include "tavex/base/vlcore/memory_zones.h"

#include "platform/memory.h"
#include "tavex/base/vlcore/platform_state.h"

static std::unique_ptr<TVLZone> gZone;

TVLZone* VLCurrentZone() {
    return gZone.get();
}

TVLZone::~TVLZone() = default;

namespace {

const TVLAllocatorTable kSystemAllocator = {
    .allocate = [](size_t size, bool clear) { return host::GlobalAlloc(clear ? host::GMEM_ZEROINIT : 0, size); },
    .free = [](void* block) { host::GlobalFree(block); },
    .resize = [](void* block, size_t size, bool clear) -> void* {
        return host::GlobalReAlloc(block, size, host::GMEM_MOVEABLE | (clear ? host::GMEM_ZEROINIT : 0));
    },
    .size = [](void* block) { return host::GlobalSize(block); },
    .newHandle = [](size_t size, bool clear) -> void* {
        return host::GlobalAlloc(host::GMEM_MOVEABLE | (clear ? host::GMEM_ZEROINIT : 0), size);
    },
    .disposeHandle = [](void* handle) { host::GlobalFree(handle); },
    .handleSize = [](void* handle) { return host::GlobalSize(handle); },
    .lockHandle = [](void* handle) { return host::GlobalLock(handle); },
    .unlockHandle = [](void* handle) { return host::GlobalUnlock(handle) != 0; },
};

const TVLAllocatorTable& Allocator() {
    return gZone ? gZone->allocator : kSystemAllocator;
}

// While the callback runs, nothing asks it again.
bool CallPurge(size_t size) {
    if (!gZone->purge) return false;
    gZone->purging = true;
    const bool freed = gZone->purge(size);
    gZone->purging = false;
    return freed;
}

// Purging may not help: the memory is taken all the same.
void PurgeForExcess(ptrdiff_t size) {
    if (!gZone || gZone->purging) return;
    if (const size_t excess = gZone->Excess(size)) CallPurge(excess);
}

}  // namespace

// How far the budget would be exceeded.
size_t TVLZone::Excess(ptrdiff_t size) const {
    const ptrdiff_t wanted = count + size;
    return budget && wanted > ptrdiff_t(budget) ? wanted - budget : 0;
}

bool VLMemOpen(size_t budget, VLPurgeCallback purge, const TVLAllocatorTable* allocator) {
    if (gZone) {
        ++gZone->references;
        return true;
    }
    gZone = std::make_unique<TVLZone>();
    gZone->allocator = allocator ? *allocator : kSystemAllocator;
    gZone->budget = budget;
    gZone->purge = purge;
    return true;
}

void VLMemClose() {
    if (gZone && --gZone->references == 0) gZone.reset();
}

void* VLMemAlloc(size_t size, bool clear) {
    PurgeForExcess(size);
    void* block = Allocator().allocate(size, clear);
    if (block) VLMemAdjustCount(Allocator().size(block));
    return block;
}

void VLMemFree(void* block) {
    if (!block) return;
    VLMemAdjustCount(-ptrdiff_t(Allocator().size(block)));
    Allocator().free(block);
}

void* VLMemRealloc(void* block, size_t size, bool clear) {
    if (!block) return nullptr;
    const size_t oldSize = Allocator().size(block);
    if (size > oldSize) PurgeForExcess(size - oldSize);
    void* resized = Allocator().resize(block, size, clear);
    if (resized) VLMemAdjustCount(ptrdiff_t(Allocator().size(resized)) - ptrdiff_t(oldSize));
    return resized;
}

void* VLMemNewHandle(size_t size, bool clear) {
    PurgeForExcess(size);
    void* handle = Allocator().newHandle(size, clear);
    if (handle) VLMemAdjustCount(Allocator().handleSize(handle));
    return handle;
}

void VLMemDisposeHandle(void* handle) {
    if (!handle) return;
    VLMemAdjustCount(-ptrdiff_t(Allocator().handleSize(handle)));
    Allocator().disposeHandle(handle);
}

void* VLMemLockHandle(void* handle) {
    return handle ? Allocator().lockHandle(handle) : nullptr;
}
bool VLMemUnlockHandle(void* handle) {
    return handle && Allocator().unlockHandle(handle);
}

// Never below 0, whatever was not counted when it was made.
void VLMemAdjustCount(ptrdiff_t size) {
    if (!gZone) return;
    ptrdiff_t before = gZone->count;
    while (!gZone->count.compare_exchange_weak(before, std::max<ptrdiff_t>(before + size, 0))) {
    }
}

size_t VLMemCount() {
    return gZone ? size_t(gZone->count) : 0;
}

bool VLMemReserve(size_t size) {
    const size_t excess = gZone ? gZone->Excess(size) : 0;
    return excess == 0 || VLMemPurge(excess);
}

bool VLMemPurge(size_t size) {
    if (!gZone || !gZone->budget || gZone->purging) return false;
    const size_t before = VLMemCount();
    return CallPurge(size) && VLMemCount() + size <= before;
}

static TVLZone::Slot* SlotAt(uint32_t index) {
    return gZone && index < kVLSlotCount ? &gZone->slots[index] : nullptr;
}

bool VLIsSlotAllocated(uint32_t index) {
    const TVLZone::Slot* slot = SlotAt(index);
    return slot && slot->allocated;
}

bool VLAllocSlot(uint32_t index) {
    TVLZone::Slot* slot = SlotAt(index);
    return slot && !std::exchange(slot->allocated, true);
}

void* VLGetSlotData(uint32_t index) {
    return VLIsSlotAllocated(index) ? SlotAt(index)->data : nullptr;
}

bool VLSetSlotData(uint32_t index, void* data) {
    if (!VLIsSlotAllocated(index)) return false;
    SlotAt(index)->data = data;
    return true;
}

bool VLFreeSlot(uint32_t index) {
    if (!VLIsSlotAllocated(index)) return false;
    *SlotAt(index) = {};
    return true;
}
