#include "tavex/base/small_blocks.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>

#include "platform/memory.h"

#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#else
#define ASAN_POISON_MEMORY_REGION(address, size) ((void)0)
#define ASAN_UNPOISON_MEMORY_REGION(address, size) ((void)0)
#endif

namespace {

constexpr size_t kPageSize = 16384;
constexpr size_t kLargestSmallBlock = 4096;
constexpr size_t kAlignment = 16;
constexpr int kClassCount = 40;

enum class Tag : uint8_t { FreeSmall = 0xF3, UsedSmall = 0xA3, UsedLarge = 0xA1, FreedLarge = 0xF1 };

// Stands in front of every block that is handed out.
struct alignas(kAlignment) BlockHeader {
    Tag tag;
    uint8_t sizeClass;
    uint16_t offset;  // Free block: page offset of the next free one, 0 ends the list. Used block: its own page offset.
    uint64_t size;    // Large block: the size asked for.

    void* Data() { return this + 1; }
};
static_assert(sizeof(BlockHeader) == kAlignment);

struct alignas(kAlignment) Page {
    Page* next;
    Page* previous;
    uint16_t firstFree;  // Page offset, 0 = none.
    uint16_t sizeClass;
    int32_t used;

    BlockHeader* BlockAt(uint16_t offset) {
        return reinterpret_cast<BlockHeader*>(reinterpret_cast<uint8_t*>(this) + offset);
    }
};

struct SizeClass {
    Page* first;
    Page* last;
    Page* current;  // The page that served the last request.
};

SizeClass gClasses[kClassCount];

// Up to 32 bytes in steps of 4, then four classes for each doubling.
int ClassOf(size_t size) {
    if (size <= 32) return static_cast<int>(size - 1) / 4 + 1;
    const int log = std::bit_width(size - 1);
    return static_cast<int>((size - 1) >> (log - 3)) + 4 * log - 16;
}

size_t ClassSize(int sizeClass) {
    if (sizeClass <= 8) return sizeClass * 4;
    const int doubling = (sizeClass - 12) / 4, quarter = (sizeClass - 12) % 4;
    return (size_t{32} << doubling) + (size_t{8} << doubling) * (quarter + 1);
}

Page* NewPage(int sizeClass) {
    auto* page = static_cast<Page*>(SystemBlockAlloc(kPageSize));
    if (!page) return nullptr;

    SizeClass& list = gClasses[sizeClass];
    *page = {.next = nullptr, .previous = list.last, .firstFree = sizeof(Page), .sizeClass = uint16_t(sizeClass)};
    (list.last ? list.last->next : list.first) = page;
    list.last = page;

    const size_t stride = sizeof(BlockHeader) + (ClassSize(sizeClass) + kAlignment - 1) / kAlignment * kAlignment;
    for (size_t offset = sizeof(Page); offset + stride <= kPageSize; offset += stride) {
        const bool isLast = offset + 2 * stride > kPageSize;
        BlockHeader* block = page->BlockAt(offset);
        *block = {Tag::FreeSmall, uint8_t(sizeClass), uint16_t(isLast ? 0 : offset + stride), 0};
        ASAN_POISON_MEMORY_REGION(block->Data(), stride - sizeof(BlockHeader));
    }
    return page;
}

Page* PageWithRoom(int sizeClass) {
    SizeClass& list = gClasses[sizeClass];
    if (list.current && list.current->firstFree) return list.current;

    Page* page = list.first;
    while (page && !page->firstFree) page = page->next;
    if (!page) page = NewPage(sizeClass);
    if (page) list.current = page;
    return page;
}

void* AllocLarge(size_t size) {
    if (size > SIZE_MAX - sizeof(BlockHeader)) return nullptr;
    auto* block = static_cast<BlockHeader*>(SystemBlockAlloc(size + sizeof(BlockHeader)));
    if (!block) return nullptr;
    *block = {Tag::UsedLarge, 0, 0, size};
    return block->Data();
}

// The first page of each class stays even when it is empty, so that one object made and deleted in turn costs nothing.
void ReleasePageIfEmpty(Page* page) {
    SizeClass& list = gClasses[page->sizeClass];
    if (page->used > 0 || page == list.first) return;

    list.current = nullptr;
    page->previous->next = page->next;
    (page->next ? page->next->previous : list.last) = page->previous;
    ASAN_UNPOISON_MEMORY_REGION(page, kPageSize);
    SystemBlockFree(page);
}

size_t Capacity(const BlockHeader* block) {
    return block->tag == Tag::UsedLarge ? block->size : ClassSize(block->sizeClass);
}

}  // namespace

void* SystemBlockAlloc(size_t size) {
    return host::GlobalAlloc(0, size);
}
void SystemBlockFree(void* block) {
    host::GlobalFree(block);
}

void* BlockAlloc(size_t size) {
    if (size == 0) return nullptr;
    if (size > kLargestSmallBlock) return AllocLarge(size);

    Page* page = PageWithRoom(ClassOf(size));
    if (!page) return nullptr;

    const uint16_t offset = page->firstFree;
    BlockHeader* block = page->BlockAt(offset);
    page->firstFree = block->offset;
    ++page->used;
    block->tag = Tag::UsedSmall;
    block->offset = offset;
    ASAN_UNPOISON_MEMORY_REGION(block->Data(), ClassSize(block->sizeClass));
    return block->Data();
}

void BlockFree(void* data) {
    if (!data) return;
    BlockHeader* block = static_cast<BlockHeader*>(data) - 1;

    if (block->tag == Tag::UsedLarge) {
        block->tag = Tag::FreedLarge;
        SystemBlockFree(block);
    } else if (block->tag == Tag::UsedSmall) {
        const uint16_t offset = block->offset;
        Page* page = reinterpret_cast<Page*>(reinterpret_cast<uint8_t*>(block) - offset);
        block->tag = Tag::FreeSmall;
        block->offset = page->firstFree;
        ASAN_POISON_MEMORY_REGION(data, ClassSize(block->sizeClass));
        page->firstFree = offset;
        --page->used;
        ReleasePageIfEmpty(page);
    }
}

void* BlockRealloc(void* data, size_t size) {
    void* grown = BlockAlloc(size);
    if (!grown || !data) return grown;
    std::memcpy(grown, data, std::min(size, Capacity(static_cast<BlockHeader*>(data) - 1)));
    BlockFree(data);
    return grown;
}

void* SmallBlockObject::operator new(size_t size) {
    void* block = BlockAlloc(size);
    if (!block) throw EnewOOM();
    return std::memset(block, 0, size);
}
