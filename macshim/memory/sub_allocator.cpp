#include "macshim/memory/sub_allocator.h"

#include <bit>

#include "macshim/memory/memory_manager.h"
#include "macshim/session.h"
#include "platform/sound.h"
#include "platform/ui.h"

namespace {

constexpr uint32_t kFree = 0xABF3BB5C, kUsed = 0x2BF33B5C, kSegmentEnd = 0x5E60E4D5;
constexpr uint32_t kGrain = 16, kLargestSegment = 0xFF00;

// Before each block's data. The size of the block in front lets a freed block join it.
struct alignas(16) Tag {
    uint32_t before;  // data bytes of the block in front; 0 for the first one
    uint32_t size;    // data bytes of this block, a multiple of 16
    uint32_t length;  // as asked for
    uint32_t state;

    Tag* Next() { return reinterpret_cast<Tag*>(reinterpret_cast<char*>(this + 1) + size); }
    Tag* Before() { return reinterpret_cast<Tag*>(reinterpret_cast<char*>(this) - before) - 1; }
};

struct FreeBlock : Tag {
    FreeBlock *next, *previous;  // in its bin
};

struct alignas(16) Segment {
    Segment *next, *previous;
    Tag* First() { return reinterpret_cast<Tag*>(this + 1); }
};

// Free blocks by size: one bin for each size below 1 KB, then one for each doubling. Whatever lies in a bin above the
// wanted size's own fits.
constexpr int kExactBins = 64, kBins = kExactBins + 22;
FreeBlock* bins[kBins];
uint64_t filledExact = 0, filledLarge = 0;
Segment* segments = nullptr;  // newest first

int BinOf(uint32_t size) {
    return size < kExactBins * kGrain ? static_cast<int>(size / kGrain) : kExactBins + std::bit_width(size) - 11;
}

void MarkBin(int bin, bool filled) {
    uint64_t& bits = bin < kExactBins ? filledExact : filledLarge;
    const uint64_t bit = uint64_t{1} << (bin % kExactBins);
    bits = filled ? bits | bit : bits & ~bit;
}

void PutInBin(Tag* tag, uint32_t size) {
    auto* block = static_cast<FreeBlock*>(tag);
    block->size = size;
    block->state = kFree;
    block->Next()->before = size;
    const int bin = BinOf(size);
    block->previous = nullptr;
    block->next = bins[bin];
    if (bins[bin]) bins[bin]->previous = block;
    bins[bin] = block;
    MarkBin(bin, true);
}

void TakeFromBin(Tag* tag) {
    auto* block = static_cast<FreeBlock*>(tag);
    const int bin = BinOf(block->size);
    if (block->next) block->next->previous = block->previous;
    (block->previous ? block->previous->next : bins[bin]) = block->next;
    if (!bins[bin]) MarkBin(bin, false);
}

FreeBlock* FindFree(uint32_t size) {
    const int own = BinOf(size);
    if (own < kExactBins) {
        if (const uint64_t fitting = filledExact >> own) return bins[own + std::countr_zero(fitting)];
    } else {
        for (FreeBlock* block = bins[own]; block; block = block->next)
            if (block->size >= size) return block;
    }
    const int above = std::max(own + 1, kExactBins) - kExactBins;
    const uint64_t fitting = filledLarge >> above;
    return fitting ? bins[kExactBins + above + std::countr_zero(fitting)] : nullptr;
}

uint32_t DataSize(Size length) {
    return std::max((static_cast<uint32_t>(length) + kGrain - 1) & ~(kGrain - 1), kGrain);
}

bool AddSegment(uint32_t atLeast) {
    const auto usual =
        static_cast<uint32_t>(std::min<intptr_t>(2 * librarySettings[kSettingSubAllocatorThreshold], kLargestSegment));
    const uint32_t size = DataSize(static_cast<Size>(std::max(usual, atLeast)));
    auto* segment =
        static_cast<Segment*>(AllocLocalBlock(0, static_cast<Size>(size + sizeof(Segment) + 2 * sizeof(Tag))));
    if (!segment) return false;
    segment->previous = nullptr;
    segment->next = segments;
    if (segments) segments->previous = segment;
    segments = segment;

    Tag* first = segment->First();
    first->before = 0;
    first->size = size;
    *first->Next() = {.before = size, .size = 0, .length = 0, .state = kSegmentEnd};
    PutInBin(first, size);
    return true;
}

void ReleaseSegment(Segment* segment) {
    if (segment->next) segment->next->previous = segment->previous;
    (segment->previous ? segment->previous->next : segments) = segment->next;
    FreeLocalBlock(segment);
}

// Frees what a block does not need, as far as it makes a block of its own.
void CutTo(Tag* block, uint32_t size) {
    if (block->size < size + sizeof(FreeBlock)) return;
    const uint32_t rest = block->size - size - static_cast<uint32_t>(sizeof(Tag));
    block->size = size;
    Tag* tail = block->Next();
    tail->before = size;
    PutInBin(tail, rest);
}

bool IsSound(Tag* block) {
    return block->state == kUsed && block->size >= kGrain && block->Next()->before == block->size;
}

Tag* TagOf(const void* block) {
    return static_cast<Tag*>(const_cast<void*>(block)) - 1;
}

bool ValidateSegment(Segment* segment) {
    uint32_t before = 0;
    for (Tag* block = segment->First(); block->state != kSegmentEnd; block = block->Next()) {
        const bool isFree = block->state == kFree;
        if ((!isFree && block->state != kUsed) || block->before != before || block->size < kGrain ||
            block->size % kGrain || (isFree && block->Next()->state == kFree))
            return ReportDamage(block + 1);
        before = block->size;
    }
    return true;
}

}  // namespace

bool ReportDamage(const void* where) {
    if (!HasFlag(kFlagDebug)) return false;
    host::MessageBeep(1);
    if (session.frameWindow)
        host::PostMessage(session.frameWindow, host::WM_USER + 2, 0, reinterpret_cast<host::LPARAM>(where));
    return false;
}

void* SubBlockAlloc(Size length) {
    ValidateHeaps(false);
    if (length < 0) return nullptr;
    const uint32_t size = DataSize(length);
    FreeBlock* free = FindFree(size);
    if (!free && AddSegment(size)) free = FindFree(size);
    if (!free) return nullptr;
    TakeFromBin(free);
    Tag* block = free;
    CutTo(block, size);
    block->state = kUsed;
    block->length = static_cast<uint32_t>(length);
    return memset(static_cast<void*>(block + 1), 0, block->size);
}

void SubBlockFree(void* data) {
    ValidateHeaps(false);
    if (!data) return;
    Tag* block = TagOf(data);
    if (!IsSound(block)) {
        ReportDamage(data);
        return;
    }
    uint32_t size = block->size;
    if (Tag* next = block->Next(); next->state == kFree) {
        TakeFromBin(next);
        size += next->size + static_cast<uint32_t>(sizeof(Tag));
    }
    if (block->before && block->Before()->state == kFree) {
        block->state = 0;
        block = block->Before();
        TakeFromBin(block);
        size += block->size + static_cast<uint32_t>(sizeof(Tag));
    }
    block->size = size;
    if (!block->before && block->Next()->state == kSegmentEnd)
        ReleaseSegment(reinterpret_cast<Segment*>(block) - 1);
    else
        PutInBin(block, size);
}

bool ResizeSubBlock(void* data, Size length) {
    ValidateHeaps(false);
    if (!data || length < 0) return false;
    Tag* block = TagOf(data);
    if (!IsSound(block)) return ReportDamage(data);
    const uint32_t size = DataSize(length), oldLength = block->length;
    Tag* next = block->Next();
    const uint32_t room = next->state == kFree ? next->size + static_cast<uint32_t>(sizeof(Tag)) : 0;
    if (block->size + room < size) return false;
    if (room && size != block->size) {
        TakeFromBin(next);
        block->size += room;
        block->Next()->before = block->size;
    }
    CutTo(block, size);
    block->length = static_cast<uint32_t>(length);
    if (block->length > oldLength) memset(static_cast<char*>(data) + oldLength, 0, block->length - oldLength);
    return true;
}

void* SubBlockRealloc(void* data, Size length) {
    if (ResizeSubBlock(data, length)) return data;
    if (!data || length < 0 || !IsSound(TagOf(data))) return nullptr;
    void* moved = SubBlockAlloc(length);
    if (!moved) return nullptr;
    memcpy(moved, data, std::min<size_t>(SubBlockSize(data), length));
    SubBlockFree(data);
    return moved;
}

Size SubBlockSize(const void* data) {
    return data ? static_cast<Size>(TagOf(data)->length) : 0;
}

bool IsSubBlock(const void* data) {
    return TagOf(data)->state == kUsed;
}

bool ValidateHeaps(bool all) {
    if (!HasFlag(kFlagDebug)) return true;
    for (Segment* segment = segments; segment; segment = all ? segment->next : nullptr)
        if (!ValidateSegment(segment)) return false;
    return true;
}

void ReleaseAllSegments() {
    while (segments) ReleaseSegment(segments);
    std::fill(std::begin(bins), std::end(bins), nullptr);
    filledExact = filledLarge = 0;
}
