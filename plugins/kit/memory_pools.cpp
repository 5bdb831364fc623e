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

// ---- Blocks of any size ----

namespace {

// Stands in the free memory itself, in the order of the addresses.
struct FreeRun {
    FreeRun* next = nullptr;
    int32_t size = 0;
    uint8_t* end() { return reinterpret_cast<uint8_t*>(this) + size; }
};

}  // namespace

struct VarChunk {
    VarChunk* next = nullptr;
    FreeRun* runs = nullptr;
};

namespace {

static_assert(sizeof(VarHead) >= sizeof(FreeRun), "a block that comes back has room for a run");

VarHead* HeadOf(void* block) {
    return static_cast<VarHead*>(block) - 1;
}

// From the front of the first run that is long enough. What would be left without room for a run goes along.
void* TakeFrom(VarChunk* chunk, int32_t needed) {
    for (FreeRun** link = &chunk->runs; *link; link = &(*link)->next) {
        FreeRun* run = *link;
        if (run->size < needed) continue;
        const FreeRun found = *run;
        const int32_t rest = found.size - needed;
        const bool isSplit = rest >= int32_t(sizeof(VarHead));
        *link = isSplit ? new (reinterpret_cast<uint8_t*>(run) + needed) FreeRun{found.next, rest} : found.next;
        return new (run) VarHead{1, isSplit ? needed : found.size, chunk} + 1;
    }
    return nullptr;
}

}  // namespace

struct VarPool {
    int32_t chunkSize = 0, runsPerChunk = 0;
    VarChunk* chunks = nullptr;
};

VarPool* NewVarPool(int32_t chunkSize, int32_t runsPerChunk) {
    void* memory = nullptr;
    if (chunkSize < int32_t(sizeof(VarHead)) || gBlockSuite->Allocate(sizeof(VarPool), &memory)) return nullptr;
    return new (memory) VarPool{.chunkSize = chunkSize / kAlign * kAlign, .runsPerChunk = runsPerChunk};
}

void* VarAlloc(VarPool* pool, int32_t size) {
    if (size < 0 || size > pool->chunkSize - int32_t(sizeof(VarHead))) return nullptr;
    const int32_t needed = RoundUp(size) + int32_t(sizeof(VarHead));
    for (VarChunk* chunk = pool->chunks; chunk; chunk = chunk->next)
        if (void* block = TakeFrom(chunk, needed)) return block;

    void* memory = nullptr;
    if (gBlockSuite->Allocate(pool->chunkSize + int32_t(sizeof(VarChunk)), &memory)) return nullptr;
    auto* chunk = new (memory) VarChunk{.next = pool->chunks};
    chunk->runs = new (chunk + 1) FreeRun{nullptr, pool->chunkSize};
    pool->chunks = chunk;
    return TakeFrom(chunk, needed);
}

void VarFree(VarPool* pool, void* block) {
    const VarHead head = *HeadOf(block);
    if (--HeadOf(block)->useCount > 0) return;

    auto* run = new (HeadOf(block)) FreeRun{nullptr, head.size};
    FreeRun* before = nullptr;
    for (FreeRun* other = head.chunk->runs; other && other < run; other = other->next) before = other;
    FreeRun*& link = before ? before->next : head.chunk->runs;
    run->next = link;
    link = run;
    const auto merge = [](FreeRun* first) {
        if (!first || !first->next || first->end() != reinterpret_cast<uint8_t*>(first->next)) return;
        first->size += first->next->size;
        first->next = first->next->next;
    };
    merge(run);
    merge(before);

    int32_t runs = 0;
    for (const FreeRun* other = head.chunk->runs; other; other = other->next) ++runs;
    if (runs > pool->runsPerChunk) link = run->next;
}

void DisposeVarPool(VarPool* pool) {
    while (VarChunk* chunk = pool->chunks) {
        pool->chunks = chunk->next;
        gBlockSuite->Free(chunk);
    }
    gBlockSuite->Free(pool);
}
