#include "plugins/kit/memory_pools.h"

#include <new>

#include "plugins/kit/rings.h"
#include "plugins/kit/suite_acquisition.h"

namespace {

constexpr int32_t kAlign = 8;

int32_t RoundUp(int32_t size) {
    return (size + kAlign - 1) / kAlign * kAlign;
}

// Followed by a byte for each block that tells whether it is in use, and the blocks. Each block begins with a pointer
// to its chunk.
struct FixedChunk : RingNode {
    FixedPool* pool = nullptr;
    uint8_t* blocks = nullptr;
    uint8_t* used() { return reinterpret_cast<uint8_t*>(this + 1); }
};

}  // namespace

struct FixedPool {
    FixedChunk* current = nullptr;
    int hint = 0;  // behind the block handed out last
    int blocksPerChunk = 0;
    int32_t stride = 0;
};

namespace {

FixedChunk* AddChunk(FixedPool* pool) {
    const int32_t head = RoundUp(int32_t(sizeof(FixedChunk)) + pool->blocksPerChunk);
    const int64_t size = head + int64_t(pool->stride) * pool->blocksPerChunk;
    void* memory = nullptr;
    if (size > INT32_MAX || gBlockSuite->Allocate(int32_t(size), &memory)) return nullptr;

    auto* chunk = new (memory) FixedChunk;
    chunk->pool = pool;
    chunk->blocks = static_cast<uint8_t*>(memory) + head;
    std::fill_n(chunk->used(), pool->blocksPerChunk, 0);
    if (pool->current) RingInsertAfter(pool->current, chunk);
    pool->current = chunk;
    pool->hint = 0;
    return chunk;
}

void* Take(FixedPool* pool, FixedChunk* chunk, int index) {
    chunk->used()[index] = true;
    uint8_t* block = chunk->blocks + int64_t(index) * pool->stride;
    *reinterpret_cast<FixedChunk**>(block) = chunk;
    pool->current = chunk;
    pool->hint = (index + 1) % pool->blocksPerChunk;
    return block + sizeof(FixedChunk*);
}

}  // namespace

FixedPool* NewFixedPool(int32_t blockSize, int16_t blocksPerChunk) {
    void* memory = nullptr;
    if (blockSize < 0 || blocksPerChunk < 1 || gBlockSuite->Allocate(sizeof(FixedPool), &memory)) return nullptr;
    auto* pool = new (memory)
        FixedPool{.blocksPerChunk = blocksPerChunk, .stride = RoundUp(blockSize) + int32_t(sizeof(FixedChunk*))};
    if (AddChunk(pool)) return pool;
    gBlockSuite->Free(pool);
    return nullptr;
}

void* FixedAlloc(FixedPool* pool) {
    // From the hint on through all chunks, and at last what lies before the hint.
    FixedChunk* const start = pool->current;
    FixedChunk* chunk = start;
    for (int index = pool->hint;; index = 0) {
        for (; index < pool->blocksPerChunk; ++index)
            if (!chunk->used()[index]) return Take(pool, chunk, index);
        chunk = static_cast<FixedChunk*>(chunk->next);
        if (chunk == start) break;
    }
    for (int index = 0; index < pool->hint; ++index)
        if (!start->used()[index]) return Take(pool, start, index);
    chunk = AddChunk(pool);
    return chunk ? Take(pool, chunk, 0) : nullptr;
}

FreeResult FixedFree(FixedPool* pool, void* block) {
    uint8_t* place = static_cast<uint8_t*>(block) - sizeof(FixedChunk*);
    FixedChunk* chunk = *reinterpret_cast<FixedChunk**>(place);
    if (chunk->pool != pool) return FreeResult::OfAnotherPool;
    const int64_t index = (place - chunk->blocks) / pool->stride;
    if (place < chunk->blocks || index >= pool->blocksPerChunk) return FreeResult::OutsideItsChunk;
    if (!chunk->used()[index]) return FreeResult::NotInUse;
    chunk->used()[index] = false;
    return FreeResult::Freed;
}

void DisposeFixedPool(FixedPool* pool) {
    while (!RingIsEmpty(pool->current)) {
        RingNode* other = pool->current->next;
        RingRemove(other);
        gBlockSuite->Free(other);
    }
    gBlockSuite->Free(pool->current);
    gBlockSuite->Free(pool);
}
